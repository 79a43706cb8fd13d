/** How old the NAVs are, and how newer ones are fetched. */
import { useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { formatDay } from "../../shell/formats/dates";
import { messageOf } from "../../shell/message-of";
import { useSnackbar } from "../../shell/snackbar";
import { PriceStatus } from "../page/price-status";
import { mutualFundsService } from "./funds-service";

interface NavStatusProps {
  navDate?: string | null;
  updatedAt?: string | null;
  /** A refresh goes on while there is nothing to date. */
  isShown: boolean;
  /** Reads everything anew after the NAVs were refreshed. */
  onRefreshed(): Promise<void>;
}

export function NavStatus({ navDate, updatedAt, isShown, onRefreshed }: NavStatusProps) {
  const [isRefreshing, setRefreshing] = useState(false);
  const { showSnackbar } = useSnackbar();
  const fail = (message?: string) => showSnackbar(message || "Failed to refresh NAVs", "error");
  // The returns inside the try still pass through the finally, so the refreshing state ends on
  // each way out.
  const refresh = async () => {
    setRefreshing(true);
    try {
      const answer = await mutualFundsService.updateAllNavs();
      // A blocked write ends silently: no error is shown, and nothing is read anew.
      if (isWriteBlocked(answer)) return;
      if (!answer.success) return fail(answer.message);
      // Awaited before the success message, so the message comes once the figures are read anew.
      // If this rejects, the catch reports a failure although the NAVs were updated.
      await onRefreshed();
      showSnackbar(answer.message, "success");
    } catch (error) {
      fail(messageOf(error));
    } finally {
      setRefreshing(false);
    }
  };
  // Stands after the hooks, which have to run in the same order on each render. A refresh under
  // way keeps its state while nothing is drawn.
  if (!isShown) return null;
  return (
    <PriceStatus
      label="NAV as of"
      day={formatDay(navDate) || "N/A"}
      updatedAt={updatedAt}
      neverUpdated="No update information available"
      refresh="Refresh NAVs"
      isRefreshing={isRefreshing}
      onRefresh={refresh}
    />
  );
}

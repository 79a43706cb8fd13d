/** A demat account: who holds it where, what it is worth, and how to bring it up to date. */
import Chip from "@mui/material/Chip";
import { memo } from "react";
import { DEPOSITORIES, depositoryOf } from "../../../common/depositories";
import type { DematAccountView } from "../../../common/records/stocks";
import { initialOf } from "../../../common/text";
import { DayChangeLine } from "../../shell/charts/day-change";
import { maskBoid } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { AccountCard } from "../../shell/records/account-card";

/**
 * Each of the first three gets the account back as its argument, so one function can serve all
 * cards.
 */
export interface DematCardActions {
  onCardClick(item: DematAccountView): void;
  onSyncClick(item: DematAccountView): void;
  /**
   * The card calls this as soon as "Delete" is chosen and asks nothing itself; any confirmation is
   * up to the owner.
   */
  onDeleteClick(item: DematAccountView): void;
  /** Offered while some demat accounts belong to nobody. */
  onLinkClick?(): void;
}

interface DpAccountDetailsCardProps extends DematCardActions {
  item: DematAccountView;
}

/**
 * The memo compares props one by one, so it helps only while the owner passes the same handlers
 * and the same `item` object. An account changed in place would not be drawn again.
 */
export const DpAccountDetailsCard = memo((props: DpAccountDetailsCardProps) => {
  const { item, onCardClick, onSyncClick, onDeleteClick, onLinkClick } = props;
  // Holder and DP name may be missing or empty, and `||` treats both alike. The initial comes from
  // the holder, then from the DP name, then from "D"; the DP line falls back to a dash. The BOID
  // also decides which depository the chip names.
  const { boid, dpName, holderDisplayName } = item;
  const { isDataHidden } = usePrivacy();
  return (
    <AccountCard
      name={
        holderDisplayName ? <InlineSensitiveName value={holderDisplayName} /> : "Unnamed holder"
      }
      initial={initialOf(holderDisplayName || dpName || "D")}
      status={<Chip size="small" variant="outlined" label={DEPOSITORIES[depositoryOf(boid)]} />}
      details={
        <>
          <div style={{ overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" }}>
            {dpName || "—"}
          </div>
          BOID: {maskBoid(boid, isDataHidden)}
        </>
      }
      valueLabel="Total value"
      value={item.totalValue}
      renewed="synced"
      renewedAt={item.lastSyncedAt}
      onSync={() => onSyncClick(item)}
      profileName={item.profileName}
      onLink={onLinkClick}
      onOpen={() => onCardClick(item)}
      menu={[{ text: "Delete", icon: "trash", run: () => onDeleteClick(item), isDanger: true }]}
    >
      <DayChangeLine dayChange={item.dayChange} />
    </AccountCard>
  );
});

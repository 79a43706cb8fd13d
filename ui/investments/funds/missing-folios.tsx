/** Says that some folios are left out of the figures. */
import Alert from "@mui/material/Alert";
import type { FailedFolio } from "../../../common/records/funds";
import { counted } from "../../../common/text";

export function MissingFolios({ failedFolios = [] }: { failedFolios?: readonly FailedFolio[] }) {
  // An absent or empty list draws nothing, so this can be rendered without a check. One folio
  // gives "leave it out", two give "leave them out".
  if (failedFolios.length === 0) return null;
  return (
    <Alert severity="warning">
      {counted(failedFolios.length, "folio")} couldn't be worked out. The figures below leave{" "}
      {failedFolios.length === 1 ? "it" : "them"} out.
    </Alert>
  );
}

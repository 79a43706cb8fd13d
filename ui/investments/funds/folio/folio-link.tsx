/** The number of a folio, which opens its details. */
import Link from "@mui/material/Link";
import { linkAction } from "../../../shell/people/account-filter";
import { InlineSensitiveIdentifier } from "../../../shell/privacy/sensitive-data";

export function FolioLink({ folioNumber, onClick }: { folioNumber: string; onClick(): void }) {
  return (
    <Link component="button" type="button" onClick={onClick} sx={[linkAction, withinItsColumn]}>
      <InlineSensitiveIdentifier value={folioNumber} />
    </Link>
  );
}

/** Some houses give out very long numbers. */
const withinItsColumn = { maxWidth: 1, textAlign: "start", overflowWrap: "break-word" };

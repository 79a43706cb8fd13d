/** What can be deleted: a folio, or all folios of a family account. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { FolioDeleteEntry, FolioDeleteGroup } from "../../../../common/records/funds";
import { counted } from "../../../../common/text";
import { MinimalistIcon } from "../../../shell/icons";
import { borderedCard, cardTitle } from "../../bordered-card";
import { FolioDetailCard, MarketValue } from "./folio-detail-card";

interface DeleteProps {
  onDelete(): void;
  deleting?: boolean;
}

export function FolioDeleteCard({ folio, ...settings }: DeleteProps & { folio: FolioDeleteEntry }) {
  return (
    <FolioDetailCard folio={folio} action={<DeleteButton label="Delete folio" {...settings} />} />
  );
}

export function ProfileGroupCard({
  group,
  ...settings
}: DeleteProps & { group: FolioDeleteGroup }) {
  const { name, type, folioCount, transactionCount, marketValue } = group;
  const label =
    type === "NON_LINKED" ? "Delete all unlinked folios" : `Delete all ${name}'s folios`;
  return (
    <Box sx={borderedCard}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography sx={cardTitle}>{name}</Typography>
        <Typography variant="body2">
          {counted(folioCount, "folio")} · {counted(transactionCount, "txn")} · Market value{" "}
          <MarketValue amount={marketValue} />
        </Typography>
      </Box>
      <DeleteButton label={label} {...settings} />
    </Box>
  );
}

function DeleteButton({ label, onDelete, deleting }: DeleteProps & { label: string }) {
  return (
    <Tooltip title={label}>
      <IconButton
        size="small"
        color="error"
        aria-label={label}
        // Disabled, it would lose the keyboard's place, and the tooltip its owner.
        aria-disabled={deleting}
        onClick={() => !deleting && onDelete()}
      >
        <MinimalistIcon name="trash" size="sm" />
      </IconButton>
    </Tooltip>
  );
}

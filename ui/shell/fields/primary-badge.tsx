/** Marks the family member by whom a record is filed: the first one it is linked to. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import type { ReactNode } from "react";

const PRIMARY_MEMBER_LABEL = "Primary";

export function PrimaryBadge() {
  return (
    <Chip
      component="span"
      variant="outlined"
      size="small"
      label={PRIMARY_MEMBER_LABEL}
      sx={{
        flexShrink: 0,
        height: 18,
        fontSize: "0.625rem",
        fontWeight: 600,
        color: "inherit",
        "& .MuiChip-label": { px: 0.75, py: 0 },
      }}
    />
  );
}

export function ChipLabelWithPrimary(props: { label: ReactNode; isPrimary: boolean }) {
  return (
    <Box
      component="span"
      sx={{ display: "inline-flex", alignItems: "center", gap: 0.5, minWidth: 0, maxWidth: "100%" }}
    >
      <Box component="span" sx={{ overflow: "hidden", textOverflow: "ellipsis" }}>
        {props.label}
      </Box>
      {props.isPrimary && <PrimaryBadge />}
    </Box>
  );
}

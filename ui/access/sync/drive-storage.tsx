/** How full a drive is. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import LinearProgress from "@mui/material/LinearProgress";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { StorageQuota } from "../../../common/records/backup";
import { unlessQuick } from "../../shell/page/loading";
import { formatStorageQuota } from "../../shell/status/backup-status";

/** Percent of the drive that is taken; null when the drive doesn't say. */
function usedShare(quota: StorageQuota | null | undefined): number | null {
  // The figures come as text. A missing quota or a missing figure becomes "", which parseInt turns
  // into NaN, so the check below catches these cases together.
  const limit = Number.parseInt(quota?.limit ?? "", 10);
  const usage = Number.parseInt(quota?.usage ?? "", 10);
  if (Number.isNaN(limit) || Number.isNaN(usage)) return null;
  // A limit of 0 would make the division yield NaN or Infinity. The cap keeps the bar within 0 to
  // 100: 3 of 12 gives 25, while 15 of 12 gives 125 and is shown as 100.
  return limit === 0 ? 0 : Math.min(100, (usage / limit) * 100);
}

interface DriveStorageProps {
  /** Undefined while it is being asked for. */
  quota: StorageQuota | null | undefined;
}

export function DriveStorage({ quota }: DriveStorageProps) {
  // Strictly undefined: null means that the drive told nothing, and would spin forever if it were
  // let in here. The row is 30 pixels high like the finished bar, so the card doesn't jump when
  // the answer comes.
  if (quota === undefined) {
    return (
      <Box sx={[unlessQuick, { height: 30, display: "flex", alignItems: "center", gap: 1 }]}>
        <CircularProgress size={14} aria-hidden />
        <Typography variant="caption">Loading storage info...</Typography>
      </Box>
    );
  }
  const share = usedShare(quota);
  // A null quota already leads to a null share; testing it as well lets TypeScript accept
  // quota.usage below.
  if (!quota || share === null) return null;
  return (
    <Box sx={{ height: 30 }}>
      <Box sx={{ display: "flex", justifyContent: "space-between", mb: 0.5 }}>
        <Typography variant="caption">Storage</Typography>
        <Typography variant="caption" sx={{ fontVariantNumeric: "tabular-nums" }}>
          {formatStorageQuota(quota.usage)} of {formatStorageQuota(quota.limit)} used
        </Typography>
      </Box>
      <LinearProgress
        variant="determinate"
        aria-label="Storage used"
        value={share}
        sx={{
          height: 8,
          borderRadius: 1,
          backgroundColor: "divider",
          "& .MuiLinearProgress-bar": { backgroundColor: fill(share) },
        }}
      />
    </Box>
  );
}

/**
 * Returns a theme callback, which sx resolves. A share of 79.9 is still primary, 80 up to just
 * under 90 takes the second warning colour, and 90 or more the first.
 */
const fill = (share: number) => (theme: Theme) => {
  if (share < 80) return theme.palette.primary.main;
  const [full, nearlyFull] = theme.custom.config.colors.chart.warning;
  return share < 90 ? nearlyFull : full;
};

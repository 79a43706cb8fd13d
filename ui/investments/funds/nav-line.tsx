/** What a unit cost on average, and what it is worth. That is public, so privacy mode leaves it. */
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { formatDay } from "../../shell/formats/dates";
import { formatUnits } from "../fund-texts";

interface NavLineProps {
  avgNav: number | null | undefined;
  currentNav: number | null | undefined;
  navDate: string | null | undefined;
}

export function NavLine({ avgNav, currentNav, navDate }: NavLineProps) {
  // An empty day drops the "as of" part, so that the tooltip reads "Current NAV: ₹…" without a
  // date.
  const day = formatDay(navDate);
  // The rupee sign goes before whatever formatUnits returns, also for a missing NAV. The visible
  // text and the tooltip share this string, so they can't differ.
  const average = `₹${formatUnits(avgNav)}`;
  const current = `₹${formatUnits(currentNav)}`;
  return (
    <Typography
      variant="body2"
      component="div"
      sx={{ display: "flex", flexWrap: "wrap", columnGap: 1, fontVariantNumeric: "tabular-nums" }}
    >
      <Tooltip title={`Average purchase NAV: ${average}`} placement="top" describeChild>
        <span>Avg NAV: {average}</span>
      </Tooltip>
      <span aria-hidden>|</span>
      <Tooltip
        title={`Current NAV${day && ` as of ${day}`}: ${current}`}
        placement="top"
        describeChild
      >
        <span>Current NAV: {current}</span>
      </Tooltip>
    </Typography>
  );
}

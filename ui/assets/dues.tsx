/** What has to be paid next: on the cards of loans and policies, and counted above them. */
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { counted } from "../../common/text";
import { Amount, Hint } from "../shell/records/amount";
import { insuranceListMetricTextSx, insuranceSummaryMetricValueSx } from "../shell/records/look";
import { StatusChip } from "../shell/records/record-card";
import { SummaryTile, TileValue } from "../shell/records/summary-tile";
import { fmtIsoDate } from "../shell/records/values";

const SOON = "warning.dark";

interface DueStatusProps {
  /** Null unless they are few. */
  days: number | null;
  /** Takes the place of "Active". */
  ended: ReactNode;
}

/** Stands in a card's corner. */
export function DueStatus({ days, ended }: DueStatusProps) {
  if (days === null) return ended || <StatusChip label="Active" color="success" />;
  return (
    <Typography sx={[insuranceListMetricTextSx, { color: SOON }]}>
      {days === 0 ? "Due today" : `Due in ${counted(days, "day")}`}
    </Typography>
  );
}

export function DueDate({ date, isSoon }: { date: string | null; isSoon: boolean }) {
  const color = date === null ? "text.secondary" : isSoon ? SOON : "text.primary";
  return (
    <Typography sx={[insuranceListMetricTextSx, { color }]}>
      {date === null ? "—" : fmtIsoDate(date)}
    </Typography>
  );
}

interface SumTileProps {
  label: string;
  /** Missing while nobody knows all of it. */
  total?: number;
  /** What it is made of: "2 loans". */
  from?: string;
  isLoading: boolean;
}

export function SumTile({ label, total, from, isLoading }: SumTileProps) {
  return (
    <SummaryTile
      label={label}
      isLoading={isLoading}
      value={<Amount label={label} value={total} sx={insuranceSummaryMetricValueSx} />}
      caption={from && `From ${from}`}
    />
  );
}

interface DueCountProps {
  label: string;
  /** Missing while nobody knows all of them. */
  count?: number;
  caption: string;
  isLoading: boolean;
}

export function DueCount({ label, count, caption, isLoading }: DueCountProps) {
  if (count === undefined) {
    const unknown = <TileValue sx={{ color: "text.secondary" }}>—</TileValue>;
    return <SummaryTile label={label} value={unknown} isLoading={isLoading} />;
  }
  const look = { color: count > 0 ? SOON : undefined };
  return (
    <SummaryTile
      label={label}
      isLoading={isLoading}
      value={
        <Hint text={`${label}: ${count}`}>
          <TileValue sx={look}>{count}</TileValue>
        </Hint>
      }
      caption={
        <Typography variant="caption" sx={look}>
          {caption}
        </Typography>
      }
    />
  );
}

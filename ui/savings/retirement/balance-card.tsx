/** What accounts hold together, and the shares that it is made of. */
import Typography from "@mui/material/Typography";
import { isValid } from "date-fns";
import { Panel, PanelRow } from "../../shell/charts/panel";
import { type BarSegment, formatShare } from "../../shell/charts/shares";
import { parseUtcTimestamp } from "../../shell/formats/dates";
import { getReturnColor } from "../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { TotalCard } from "../../shell/records/total-card";
import type { Amounts } from "./scheme";

/** A share of the total, and what is told about it besides its size. */
interface Share extends BarSegment {
  amounts: Amounts;
  note?: string;
}

interface BalanceCardProps {
  /** Missing while some of the accounts couldn't be read. */
  total?: number;
  isLoading?: boolean;
  caption?: string;
  /** Without them nothing stands below the total. */
  shares?: readonly Share[];
  /** What they are shares of: "total balance". */
  whole: string;
  /** Said when there are none. */
  emptyMessage: string;
  onShareClick?(id: string): void;
}

export function BalanceCard(props: BalanceCardProps) {
  const { shares, whole, onShareClick, ...card } = props;
  const { isDataHidden } = usePrivacy();
  return (
    <TotalCard
      {...card}
      label="Total balance"
      color={getReturnColor(card.total ?? 0)}
      segments={shares}
      onSegmentClick={onShareClick && (({ id }) => onShareClick(id))}
      renderSegmentTooltip={({ id, label, sharePercent }) => {
        const share = shares?.find((each) => each.id === id);
        return (
          <Panel title={label}>
            {share?.amounts.map(([called, amount]) => (
              <PanelRow key={called} label={`${called}:`}>
                {maskCurrencyForDisplay(amount, isDataHidden)}
              </PanelRow>
            ))}
            <Typography variant="caption">
              {formatShare(sharePercent)} of {whole}
            </Typography>
            {share?.note && <Typography variant="caption">{share.note}</Typography>}
          </Panel>
        );
      }}
    />
  );
}

/** The newest of their last updates, leaving out what can't be read. */
export function lastSynced(accounts: readonly { last_synced_at: string | null }[]): string | null {
  const times = accounts.flatMap(({ last_synced_at }) => {
    const date = parseUtcTimestamp(last_synced_at);
    return date && isValid(date) ? date.getTime() : [];
  });
  return times.length > 0 ? new Date(Math.max(...times)).toISOString() : null;
}

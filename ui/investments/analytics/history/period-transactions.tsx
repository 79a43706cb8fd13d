/** The transactions of one month or financial year. */
import { useState } from "react";
import { INVESTMENT_HISTORY_MONTH_TRANSACTIONS_MODAL_MAX_WIDTH_PX as MAX_WIDTH } from "../../fund-texts";
import { WideDialog } from "../../wide-dialog";
import { RecentTransactionsPanel } from "../transactions/transactions-panel";

/**
 * The range to list, with the heading that goes with it. The dates are strings and are handed on
 * unchanged.
 */
export interface Period {
  title: string;
  subtitle?: string;
  dateFrom: string;
  dateTo: string;
}

interface TransactionsModalProps {
  /** Null while it is closed. */
  period: Period | null;
  onClose(): void;
  folioIds: readonly number[];
}

export function InvestmentHistoryTransactionsModal(props: TransactionsModalProps) {
  const { period, onClose, folioIds } = props;
  // It fades with what it showed.
  const [last, setLast] = useState(period);
  // Setting state during render makes React render this component again at once, before its
  // children. The comparison by identity ends the loop, as last then equals period. A null period
  // leaves last alone, so title, subtitle and list stay filled while the dialog closes. Before the
  // first choice last is null and no list is mounted.
  if (period && period !== last) setLast(period);
  return (
    <WideDialog
      open={period !== null}
      onClose={onClose}
      title={last ? `Transactions — ${last.title}` : "Transactions"}
      subtitle={last?.subtitle}
      width={MAX_WIDTH}
    >
      {last && (
        <RecentTransactionsPanel
          folioIds={folioIds}
          dateFrom={last.dateFrom}
          dateTo={last.dateTo}
          emptyHeadline="No activity this month"
          emptyDescription="No purchases or redemptions in the selected month for the current family accounts."
        />
      )}
    </WideDialog>
  );
}

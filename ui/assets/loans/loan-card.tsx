/** A loan on its page: what is owed, and when the next instalment is due. */
import Box from "@mui/material/Box";
import {
  daysUntilEmiDue,
  getEffectiveEmiDueDate,
  isEmiDueWithinDays,
  isLoanClosed,
  LOAN_EMI_DUE_SOON_DAYS,
} from "../../../common/dues/loans";
import { PeopleCoveredRow } from "../../shell/people/covered-people";
import { Amount } from "../../shell/records/amount";
import { MetricCell } from "../../shell/records/details";
import { CardMetrics, RecordCard, StatusChip } from "../../shell/records/record-card";
import type { CardProps } from "../../shell/records/record-page";
import { linkedMembers } from "../../shell/records/values";
import { DueDate, DueStatus } from "../dues";
import { linkedPropertyNames } from "../property/property-links";
import { linkedVehicleNames } from "../vehicles/vehicle-links";
import type { Collateral } from "./loan-dialog";
import type { LoanRows } from "./loan-page";
import { formatLoanTypeLabel } from "./loan-types";

/**
 * Amounts and dates are worked out from the row on each render; the names of vehicles and
 * properties come from the page's other lists, and those of borrowers from profilesById.
 */
export function LoanCard(props: CardProps<LoanRows, "loans", Collateral>) {
  const { row, others, profilesById, moment, actions } = props;
  const { loan, links } = row;
  // One answer drives three things: the status, the card's call for attention and the look of the
  // due date. The same `moment` is used for the closed check and the next date, so the parts of a
  // card cannot disagree about today.
  const isDueSoon = isEmiDueWithinDays(loan, LOAN_EMI_DUE_SOON_DAYS, moment);
  // Never empty, since a blank type gives "Loan". A loan without a lender therefore shows the type
  // alone, with no dot before it.
  const type = formatLoanTypeLabel(loan.loan_type);
  // Vehicles come before properties, whatever the loan's type is. Without any names the join gives
  // "", which is falsy and leaves out the whole collateral line.
  const collateral = [
    ...linkedVehicleNames(row.vehicleLinks, others.vehicles.rows),
    ...linkedPropertyNames(row.propertyLinks, others.properties.rows),
  ].join(", ");
  // Only links with the role "borrower" count here; when there are none, the row of people is left
  // out.
  const borrowers = linkedMembers(links, "borrower");
  // A missing amount is shown as 0 further down. `as const` keeps each pair a tuple, so that the
  // label is typed as text and the amount as an amount.
  const amounts = [
    ["Outstanding", loan.current_outstanding],
    ["Monthly EMI", loan.monthly_emi],
  ] as const;
  // The days are worked out only when the instalment is due soon; otherwise the status gets null.
  // An open loan passes false as `ended`, so no "Closed" chip is made.
  return (
    <RecordCard
      name={loan.display_name}
      meta={
        <>
          {[loan.lender_name?.trim(), type].filter(Boolean).join(" · ")}
          {collateral && (
            <Box component="span" sx={{ display: "block" }}>
              <strong>Collateral:</strong> {collateral}
            </Box>
          )}
        </>
      }
      status={
        <DueStatus
          days={isDueSoon ? daysUntilEmiDue(loan, moment) : null}
          ended={isLoanClosed(loan, moment) && <StatusChip label="Closed" color="default" />}
        />
      }
      needsAttention={isDueSoon}
      actions={actions}
    >
      <CardMetrics shares="1.4fr 1.4fr 0.8fr">
        {amounts.map(([label, amount]) => (
          <MetricCell
            key={label}
            label={label}
            value={<Amount label={label} value={amount ?? 0} />}
          />
        ))}
        <MetricCell
          label="EMI due"
          value={<DueDate date={getEffectiveEmiDueDate(loan, moment)} isSoon={isDueSoon} />}
        />
      </CardMetrics>
      {borrowers.length > 0 && (
        <PeopleCoveredRow label="Borrowers" profileIds={borrowers} profilesById={profilesById} />
      )}
    </RecordCard>
  );
}

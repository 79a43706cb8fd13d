/** An EPF account as it is read. */
import { isIsoDate } from "../../../../common/dates";
import type { FamilyProfile } from "../../../../common/records/family";
import type { EpfAccount } from "../../../../common/records/retirement";
import { toTitleCase } from "../../../../common/text";
import {
  formatDateDisplay,
  formatTimeAgo,
  formatTimestampLong,
} from "../../../shell/formats/dates";
import { formatCurrencyLong } from "../../../shell/formats/money";
import { PasswordDisplayWithToggle } from "../../../shell/privacy/password-display";
import { InlineSensitiveUAN } from "../../../shell/privacy/sensitive-data";
import { Hint } from "../../../shell/records/amount";
import {
  DetailRow,
  InsuranceDetailCurrency,
  InsuranceDetailIdentifier,
  InsuranceDetailValue,
  InsuranceFieldRow,
  InsuranceFormSection,
} from "../../../shell/records/details";
import { LinkedMember } from "../../../shell/records/record-fields";
import type { Draft } from "../../../shell/records/record-form";
import { parseOptionalNum } from "../../../shell/records/values";
import { personName } from "../account-dialog";
import { isFromPortal } from "../scheme";

/** The portal's password lies among the saved logins, but is typed in here. */
export interface EpfRecord extends EpfAccount {
  password: string;
}

export type EpfDraft = Draft<EpfRecord, "member">;

export type Balance =
  "total_epf_balance" | "epf_employee_share" | "epf_employer_share" | "total_eps_balance";

export const BALANCES: Balance[][] = [
  ["total_epf_balance", "epf_employee_share"],
  ["epf_employer_share", "total_eps_balance"],
];

export const LABELS: Record<Balance, string> = {
  total_epf_balance: "Total EPF balance",
  epf_employee_share: "Employee share",
  epf_employer_share: "Employer share",
  total_eps_balance: "Total EPS balance",
};

export const isTyped = (draft: EpfDraft) => !isFromPortal(draft);

interface EpfDetailsProps {
  draft: EpfDraft;
  profiles: readonly FamilyProfile[];
}

export function EpfDetails({ draft, profiles }: EpfDetailsProps) {
  const { uan, member_name, password, date_of_joining, last_synced_at } = draft;
  const isTypedIn = isTyped(draft);
  return (
    <>
      <InsuranceFormSection title="Account">
        <InsuranceFieldRow>
          <DetailRow label="UAN">{uan && <InlineSensitiveUAN value={uan} />}</DetailRow>
          {isTypedIn && (
            <DetailRow label="Password">
              <PasswordDisplayWithToggle value={password} />
            </DetailRow>
          )}
        </InsuranceFieldRow>
        <DetailRow label="Member name">{personName(toTitleCase(member_name))}</DetailRow>
      </InsuranceFormSection>
      <InsuranceFormSection title="Balances">
        {BALANCES.map((row) => (
          <InsuranceFieldRow key={row[0]}>
            {row.map((column) => (
              <StoredBalance key={column} draft={draft} column={column} />
            ))}
          </InsuranceFieldRow>
        ))}
      </InsuranceFormSection>
      <InsuranceFormSection title="Current employer">
        <InsuranceFieldRow>
          <InsuranceDetailValue
            label="Establishment"
            value={
              <InsuranceDetailIdentifier>
                {draft.current_establishment_name}
              </InsuranceDetailIdentifier>
            }
          />
          <InsuranceDetailValue
            label="Establishment ID"
            value={
              <InsuranceDetailIdentifier>
                {draft.current_establishment_id}
              </InsuranceDetailIdentifier>
            }
          />
        </InsuranceFieldRow>
        <DetailRow label="Date of joining">{dateOf(date_of_joining.trim())}</DetailRow>
      </InsuranceFormSection>
      <InsuranceFieldRow>
        <DetailRow label={isTypedIn ? "Last updated" : "Last synced"}>
          {last_synced_at && (
            <Hint text={formatTimestampLong(last_synced_at)}>{formatTimeAgo(last_synced_at)}</Hint>
          )}
        </DetailRow>
        <DetailRow label="Source">{isTypedIn ? "Manual" : "EPFO portal"}</DetailRow>
      </InsuranceFieldRow>
      <InsuranceDetailValue
        label="Family account"
        value={<LinkedMember profiles={profiles} id={draft.member[0]} />}
      />
    </>
  );
}

/** The portal writes dates in a way of its own, which stays as it is. */
function dateOf(text: string): string {
  return isIsoDate(text) ? formatDateDisplay(text) : text;
}

export function StoredBalance({ draft, column }: { draft: EpfDraft; column: Balance }) {
  const amount = parseOptionalNum(draft[column]);
  return (
    <InsuranceDetailValue
      label={LABELS[column]}
      value={
        <InsuranceDetailCurrency>
          {amount === null ? "—" : formatCurrencyLong(amount)}
        </InsuranceDetailCurrency>
      }
    />
  );
}

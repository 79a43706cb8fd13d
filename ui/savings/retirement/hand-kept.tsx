/** PPF and NPS accounts, which the user keeps by hand: their pages and dialogs, as two tables. */
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { WriteBlockedReply } from "../../../common/bridge/write-blocked";
import type { RecordResult } from "../../../common/records/results";
import type { NpsAccount, PpfAccount, RetirementEntry } from "../../../common/records/retirement";
import { npsTotalValue, ppfValue } from "../../../common/retirement-values";
import { formatTimeAgo, formatTimestampLong } from "../../shell/formats/dates";
import { formatCurrencyLong } from "../../shell/formats/money";
import { InlineSensitiveIdentifier } from "../../shell/privacy/sensitive-data";
import { InsuranceDetailText } from "../../shell/records/details";
import type { RecordForm } from "../../shell/records/record-form";
import { parseOptionalNum } from "../../shell/records/values";
import { AccountDialog, personName, told } from "./account-dialog";
import { AccountsPage } from "./accounts-page";
import { npsService, ppfService } from "./retirement-services";
import type { Scheme } from "./scheme";

const ppf: Scheme<"ppf"> = {
  name: "ppf",
  title: "Public Provident Fund",
  invitation: "Add your PPF account to track it alongside EPF and other retirement savings.",
  value: ppfValue,
  valueLabel: "Current value",
  meta: ({ institution_name, account_number }) => numbered(institution_name, account_number),
  amounts: (account) => [["Current value", formatCurrencyLong(ppfValue(account))]],
  remove: ppfService.deleteAccount,
  leaving: ({ account_number }) => leaving("PPF", account_number),
};

const nps: Scheme<"nps"> = {
  name: "nps",
  title: "National Pension System",
  invitation: "Add your NPS account to track it alongside EPF, PPF, and other retirement savings.",
  value: npsTotalValue,
  valueLabel: "Current value",
  meta: ({ pension_fund_manager, pran }) => numbered(pension_fund_manager, pran),
  amounts: (account) => [["Current value", formatCurrencyLong(npsTotalValue(account))]],
  remove: npsService.deleteAccount,
  leaving: ({ pran }) => leaving("NPS", pran),
};

function numbered(institution: string | null, number: string): ReactNode {
  return (
    <>
      {institution?.trim() && `${institution.trim()} · `}
      <InlineSensitiveIdentifier value={number} />
    </>
  );
}

function leaving(called: string, number: string): ReactNode {
  return (
    <>
      this {called} account (
      <strong>
        <InlineSensitiveIdentifier value={number} />
      </strong>
      )
    </>
  );
}

const holder = {
  kind: "text",
  column: "member_name",
  label: "Account holder",
  placeholder: "e.g. Asha Rao",
  required: "Please enter the account holder name.",
  section: "Account",
  show: ({ member_name }: { member_name: string }) => (
    <InsuranceDetailText>{personName(member_name) || "—"}</InsuranceDetailText>
  ),
} as const;

const dates = [
  { kind: "date", column: "opening_date", label: "Opening date", section: "Dates" },
  { kind: "date", column: "maturity_date", label: "Maturity date", section: "Dates" },
] as const;

const member = { kind: "member", picked: "member", label: "Family account" } as const;

/** What stands in every new account, or comes from the core alone. */
const START = {
  member_name: "",
  opening_date: "",
  maturity_date: "",
  credential_id: "",
  last_synced_at: "",
  last_sync_type: "",
  member: [],
};

const Updated = ({ last_synced_at: time }: { last_synced_at: string }) =>
  time && (
    <Typography variant="caption" component="p" sx={{ width: "100%", px: 3, mt: -1.5, pb: 1.5 }}>
      Last updated: {formatTimeAgo(time)} ({formatTimestampLong(time)})
    </Typography>
  );

const ppfForm: RecordForm<PpfAccount, "member", RetirementEntry<PpfAccount>> = {
  called: "PPF account",
  calledShort: "account",
  texts: () => ({
    add: "Add PPF account",
    edit: "Edit PPF account",
    added: "PPF account added.",
  }),
  name: ({ institution_name, member_name }) => institution_name.trim() || personName(member_name),
  beside: Updated,
  hasPlainDetails: true,
  notesPlaceholder: "Contribution history, branch details, or anything else to remember.",
  start: {
    ...START,
    account_number: "",
    institution_name: "",
    current_value: "",
    total_contribution: "",
  },
  fields: [
    holder,
    [
      {
        kind: "identifier",
        column: "account_number",
        label: "Account number",
        placeholder: "PPF account number",
        required: "Please enter a PPF account number.",
        fixed: "Account number cannot be changed.",
        section: "Account",
      },
      {
        kind: "text",
        column: "institution_name",
        label: "Institution",
        placeholder: "e.g. SBI / Post office",
        isOptional: true,
      },
    ],
    [
      {
        kind: "amount",
        column: "current_value",
        label: "Current value",
        placeholder: "500000",
        required: "Please enter the current value.",
        section: "Balance",
      },
      {
        kind: "amount",
        column: "total_contribution",
        label: "Total contribution",
        placeholder: "400000",
        isOptional: true,
      },
    ],
    [...dates],
    member,
  ],
  load: ppfService.getAccount,
  read: ({ account, profile }) => [account, { member: profile ? [profile.profileId] : [] }],
  check: (draft) =>
    brokenValue("Current value", draft.current_value) ??
    brokenAmount("Total contribution", draft.total_contribution),
  ...savedBy("ppf", ppfService.createOrUpdateAccount),
};

const npsForm: RecordForm<NpsAccount, "member", RetirementEntry<NpsAccount>> = {
  called: "NPS account",
  calledShort: "account",
  texts: () => ({
    add: "Add NPS account",
    edit: "Edit NPS account",
    added: "NPS account added.",
  }),
  name: ({ member_name, pension_fund_manager }) =>
    personName(member_name) || pension_fund_manager.trim(),
  beside: Updated,
  hasPlainDetails: true,
  notesPlaceholder: "Contribution history, scheme details, or anything else to remember.",
  start: {
    ...START,
    pran: "",
    pension_fund_manager: "",
    tier1_current_value: "",
    tier1_total_contribution: "",
    tier2_current_value: "",
    tier2_total_contribution: "",
  },
  fields: [
    holder,
    [
      {
        kind: "identifier",
        column: "pran",
        label: "PRAN",
        placeholder: "PRAN number",
        required: "Please enter a PRAN.",
        fixed: "PRAN cannot be changed.",
        section: "Account",
      },
      {
        kind: "text",
        column: "pension_fund_manager",
        label: "Pension fund manager",
        placeholder: "e.g. HDFC / ICICI / SBI",
        isOptional: true,
      },
    ],
    [
      {
        kind: "amount",
        column: "tier1_current_value",
        label: "Tier I current value",
        placeholder: "500000",
        required: "Please enter the Tier I current value.",
        section: "Tier I",
      },
      {
        kind: "amount",
        column: "tier1_total_contribution",
        label: "Tier I total contribution",
        placeholder: "400000",
        isOptional: true,
      },
    ],
    [
      {
        kind: "amount",
        column: "tier2_current_value",
        label: "Tier II current value",
        placeholder: "100000",
        isOptional: true,
        section: "Tier II",
      },
      {
        kind: "amount",
        column: "tier2_total_contribution",
        label: "Tier II total contribution",
        placeholder: "80000",
        isOptional: true,
      },
    ],
    [...dates],
    member,
  ],
  load: npsService.getAccount,
  read: ({ account, profile }) => [account, { member: profile ? [profile.profileId] : [] }],
  check: (draft) =>
    brokenValue("Tier I current value", draft.tier1_current_value) ??
    brokenAmount("Tier I total contribution", draft.tier1_total_contribution) ??
    brokenAmount("Tier II current value", draft.tier2_current_value) ??
    brokenAmount("Tier II total contribution", draft.tier2_total_contribution),
  ...savedBy("nps", npsService.createOrUpdateAccount),
};

type Save<Fields, Account> = (
  account: Fields,
  profileId: number | null,
  accountId: number | null,
) => Promise<RecordResult<RetirementEntry<Account>> | WriteBlockedReply>;

function savedBy<Fields, Account>(scheme: "ppf" | "nps", send: Save<Fields, Account>) {
  const save = (account: Fields, member: readonly number[], id: number | null) =>
    told(scheme, send(account, member[0] ?? null, id), ({ profile }) => profile !== null);
  type Chosen = { member: readonly number[] };
  return {
    create: (account: Fields, { member }: Chosen) => save(account, member, null),
    update: (id: number, account: Fields, { member }: Chosen) => save(account, member, id),
  };
}

/** The first amount has to be there. */
function brokenValue(name: string, text: string): string | undefined {
  if (parseOptionalNum(text) === null) return `Please enter the ${inSentence(name)}.`;
  return brokenAmount(name, text);
}

function brokenAmount(name: string, text: string): string | undefined {
  const amount = parseOptionalNum(text);
  if (amount === null) return text.trim() ? `Please enter a valid ${inSentence(name)}.` : undefined;
  return amount < 0 ? `${name} cannot be negative.` : undefined;
}

/** "total contribution", but "Tier I current value" */
function inSentence(name: string): string {
  return name.startsWith("Tier") ? name : name.toLowerCase();
}

export const PPFPage = () => (
  <AccountsPage scheme={ppf} dialog={(props) => <AccountDialog form={ppfForm} {...props} />} />
);

export const NPSPage = () => (
  <AccountsPage scheme={nps} dialog={(props) => <AccountDialog form={npsForm} {...props} />} />
);

/** PPF accounts: their page and dialog, as two tables. */
import type { PpfAccount, RetirementEntry } from "../../../common/records/retirement";
import { ppfValue } from "../../../common/retirement-values";
import { formatCurrencyLong } from "../../shell/formats/money";
import type { RecordForm } from "../../shell/records/record-form";
import { AccountDialog, personName } from "./account-dialog";
import { AccountsPage } from "./accounts-page";
import {
  brokenAmount,
  brokenValue,
  dates,
  holder,
  leaving,
  member,
  numbered,
  START,
  savedBy,
  Updated,
} from "./hand-kept";
import { ppfService } from "./retirement-services";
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

export const PPFPage = () => (
  <AccountsPage scheme={ppf} dialog={(props) => <AccountDialog form={ppfForm} {...props} />} />
);

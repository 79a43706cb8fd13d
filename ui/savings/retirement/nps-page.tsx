/** NPS accounts: their page and dialog, as two tables. */
import type { NpsAccount, RetirementEntry } from "../../../common/records/retirement";
import { npsTotalValue } from "../../../common/retirement-values";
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
import { npsService } from "./retirement-services";
import type { Scheme } from "./scheme";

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

export const NPSPage = () => (
  <AccountsPage scheme={nps} dialog={(props) => <AccountDialog form={npsForm} {...props} />} />
);

/**
 * The terms of a deposit as they stand in the fields of its dialog, and how they follow each other.
 * Tenure and maturity date say the same thing twice, so whichever is changed sets the other, and the
 * one that was typed last stays when the deposit begins on another day.
 */
import {
  isValidTenure,
  maturityDateFromTenure,
  normalizeTenure,
  type Tenure,
  tenureFromDates,
} from "../../../../common/deposit-interest/tenure";
import type { FixedDeposit, RecurringDeposit } from "../../../../common/records/deposits";
import type { EntityLink } from "../../../../common/records/household";
import type { Draft } from "../../../shell/records/record-form";
import { linkedMembers, parseOptionalNum } from "../../../shell/records/values";

/** Of both kinds; what a kind doesn't have stays empty. */
export type AnyDeposit = FixedDeposit & RecurringDeposit;
export type DepositDraft = Draft<AnyDeposit, "investors"> & {
  /** The maturity amount that was typed for the stored term, until another one is chosen. */
  stored_receipt: string;
  /** The maturity date if it was typed, and no tenure after it. */
  typed_maturity_date: string;
};

/** In which columns the two kinds keep what they have in common. */
export interface TermColumns {
  amount: "principal_amount" | "monthly_installment";
  start: "investment_date" | "start_date";
}

/** Stands in `savings_account_id` for an institution that is none of the user's bank accounts. */
export const FD_INSTITUTION_OTHER_VALUE = "__other__";

export const EMPTY_DEPOSIT: Omit<DepositDraft, "display_name" | "notes"> = {
  savings_account_id: "",
  institution_name: "",
  fd_number: "",
  rd_number: "",
  principal_amount: "",
  monthly_installment: "",
  investment_date: "",
  start_date: "",
  interest_rate: "",
  tenure_years: "0",
  tenure_months: "0",
  tenure_days: "0",
  maturity_date: "",
  interest_payout: "maturity",
  maturity_amount: "",
  maturity_amount_source: "calculated",
  stored_receipt: "",
  typed_maturity_date: "",
  investors: [],
};

export function isAtBankAccount({ savings_account_id: place }: DepositDraft): boolean {
  return place !== "" && place !== FD_INSTITUTION_OTHER_VALUE;
}

export function tenureOf(draft: DepositDraft): Tenure {
  return normalizeTenure({
    years: parseTenurePart(draft.tenure_years),
    months: parseTenurePart(draft.tenure_months),
    days: parseTenurePart(draft.tenure_days),
  });
}

function parseTenurePart(text: string): number {
  return Math.max(0, Math.trunc(parseOptionalNum(text) ?? 0));
}

function tenureTexts({ years, months, days }: Tenure) {
  return {
    tenure_years: String(Math.trunc(years)),
    tenure_months: String(Math.trunc(months)),
    tenure_days: String(Math.trunc(days)),
  };
}

/** After a change by the user, but for the maturity amount. */
export function keepInStep(
  { start }: TermColumns,
  draft: DepositDraft,
  last: DepositDraft,
): DepositDraft {
  const isNew = (...columns: (keyof DepositDraft)[]) =>
    columns.some((column) => draft[column] !== last[column]);
  if (isNew("savings_account_id")) {
    // A bank account brings its holders, and its bank.
    const institution_name = isAtBankAccount(draft) ? "" : draft.institution_name;
    return { ...draft, institution_name, investors: [] };
  }
  const byEnd = (maturity_date: string) => {
    const tenure = tenureFromDates(draft[start], maturity_date);
    return tenure && { maturity_date, ...tenureTexts(tenure) };
  };
  const byTenure = () => {
    const tenure = tenureOf(draft);
    if (!draft[start] || !isValidTenure(tenure)) return null;
    // The last date would contradict a tenure that is too long for one.
    return { maturity_date: maturityDateFromTenure(draft[start], tenure) ?? "" };
  };
  const { maturity_date: end, typed_maturity_date: typedEnd } = draft;
  if (isNew("maturity_date")) return { ...draft, typed_maturity_date: end, ...byEnd(end) };
  if (isNew("tenure_years", "tenure_months", "tenure_days"))
    return { ...draft, typed_maturity_date: "", ...byTenure() };
  // A new start moves the maturity date with it, but not one that was typed.
  return isNew(start) ? { ...draft, ...(byEnd(typedEnd) ?? byTenure() ?? byEnd(end)) } : draft;
}

/** Before the draft is checked and saved. */
export function withMaturityDate({ start }: TermColumns, draft: DepositDraft): DepositDraft {
  if (draft.maturity_date) return draft;
  return { ...draft, maturity_date: maturityDateFromTenure(draft[start], tenureOf(draft)) ?? "" };
}

/** What of the terms isn't stored as it stands in the fields. */
export function storedTerms({ start }: TermColumns, draft: DepositDraft) {
  const typed = tenureOf(draft);
  const tenure = isValidTenure(typed)
    ? typed
    : (tenureFromDates(draft[start], draft.maturity_date) ?? typed);
  return {
    savings_account_id: isAtBankAccount(draft) ? Number(draft.savings_account_id) : null,
    tenure_years: tenure.years,
    tenure_months: tenure.months,
    tenure_days: tenure.days,
    maturity_amount_source: draft.maturity_amount_source as "calculated" | "manual",
  };
}

/** What stands in the fields for a stored deposit where that isn't simply what its columns hold. */
export function shownTerms({ start }: TermColumns, deposit: AnyDeposit, links: EntityLink[]) {
  const account = deposit.savings_account_id;
  const stored = {
    years: deposit.tenure_years ?? 0,
    months: deposit.tenure_months ?? 0,
    days: deposit.tenure_days ?? 0,
  };
  const tenure = isValidTenure(stored)
    ? stored
    : tenureFromDates(deposit[start] ?? "", deposit.maturity_date ?? "");
  return {
    savings_account_id: account === null ? FD_INSTITUTION_OTHER_VALUE : String(account),
    investors: account === null ? linkedMembers(links, "investor") : [],
    ...tenureTexts(tenure ?? stored),
  };
}

/** The first rule that is broken, from the top of the form to its end. */
export function brokenTerm(
  { amount, start }: TermColumns,
  draft: DepositDraft,
): string | undefined {
  const rules: [isBroken: boolean, sentence: string][] = [
    [!draft.display_name.trim(), "Please enter a display name."],
    [!draft.savings_account_id, "Please select a bank or institution."],
    [
      !isAtBankAccount(draft) && !draft.institution_name.trim(),
      "Please enter an institution name.",
    ],
    [!((parseOptionalNum(draft[amount]) ?? 0) > 0), MISSING[amount]],
    [!((parseOptionalNum(draft.interest_rate) ?? -1) >= 0), "Please enter an interest rate."],
    [!draft[start], MISSING[start]],
    [
      !draft.maturity_date && !isValidTenure(tenureOf(draft)),
      "Please enter a tenure or a maturity date.",
    ],
    // It has been worked out by now, if that can be done.
    [!draft.maturity_date, "Unable to compute maturity date from tenure."],
    [
      !isAtBankAccount(draft) && draft.investors.length === 0,
      "Please select at least one investor.",
    ],
  ];
  return rules.find(([isBroken]) => isBroken)?.[1];
}

const MISSING = {
  principal_amount: "Please enter a principal amount.",
  monthly_installment: "Please enter a monthly installment.",
  investment_date: "Please enter an investment date.",
  start_date: "Please enter a start date.",
};

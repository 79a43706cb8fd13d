import { beforeEach, expect, test, vi } from "vitest";
import type { FixedDeposit, RecurringDeposit } from "../../../../common/records/deposits";
import { draftOf, emptyDraft, problemOf, recordOf } from "../../../shell/records/record-form";
import { FIXED, RECURRING } from "./deposit-dialogs";
import { depositForm } from "./deposit-form";
import type { DepositDraft } from "./deposit-terms";

const fixed = depositForm(FIXED, []);
const recurring = depositForm(RECURRING, []);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2025-06-15T12:00:00") });
  return () => vi.useRealTimers();
});

/** A new deposit's fields after the user has typed each of these, one after the other. */
function typed(form: typeof fixed, ...changes: Partial<DepositDraft>[]): DepositDraft {
  return retyped(form, emptyDraft(form) as DepositDraft, ...changes);
}

function retyped(form: typeof fixed, draft: DepositDraft, ...changes: Partial<DepositDraft>[]) {
  let last = draft;
  for (const change of changes) last = form.follow!({ ...last, ...change }, last, draft);
  return last;
}

const loaded = (form: typeof fixed, deposit: Partial<FixedDeposit | RecurringDeposit>) =>
  draftOf(form, { deposit: { savings_account_id: null, ...deposit }, links: [] }) as DepositDraft;

/** What is sent when the draft is saved. */
const sent = (form: typeof fixed, draft: DepositDraft) => recordOf(form, form.complete!(draft));

const FD = {
  principal_amount: 100000,
  interest_rate: 7,
  investment_date: "2024-01-01",
  maturity_date: "2026-01-01",
};
const money = { principal_amount: "100000", interest_rate: "7" };
const dates = { investment_date: "2024-01-01", maturity_date: "2026-01-01" };

test("tenure and maturity date follow each other", () => {
  const start = { investment_date: "2024-01-31" };
  let draft = typed(fixed, start, { tenure_months: "1" });
  expect(draft.maturity_date).toBe("2024-02-29");
  draft = retyped(fixed, draft, { tenure_years: "1" });
  expect(draft.maturity_date).toBe("2025-02-28");
  draft = retyped(fixed, draft, { investment_date: "" }, { investment_date: "2024-03-01" });
  expect(draft.maturity_date).toBe("2025-04-01");
  draft = retyped(fixed, draft, start, { maturity_date: "" }, { maturity_date: "2025-04-05" });
  expect(draft).toMatchObject({ tenure_years: "1", tenure_months: "2", tenure_days: "5" });
  expect(retyped(fixed, draft, { tenure_years: "9000" }).maturity_date).toBe("");

  const byDate = typed(fixed, { maturity_date: "2025-04-05" }, start);
  expect(byDate).toMatchObject({ tenure_years: "1", tenure_months: "2", tenure_days: "5" });
  const before = retyped(fixed, byDate, { maturity_date: "2024-01-01" });
  expect(before).toMatchObject({ tenure_years: "1", maturity_amount: "" });
});

test.each<[string, Partial<DepositDraft>[], string]>([
  ["the new maturity date comes first", [{ maturity_date: "2027-01-01" }], "2027-01-01"],
  [
    "a tenure is typed after it",
    [{ maturity_date: "2028-01-01" }, { tenure_years: "1" }],
    "2027-01-01",
  ],
  ["the last one was mended before", [{ maturity_date: "2025-12-31" }], "2027-12-31"],
  ["only the new start is typed", [], "2028-01-01"],
])("a renewed deposit ends on the day that is meant when %s", (_, changes, end) => {
  const steps = [...changes, { investment_date: "" }, { investment_date: "2042-01-01" }, renewed];
  expect(retyped(fixed, loaded(fixed, FD), ...steps).maturity_date).toBe(end);
});

test.each([
  ["fixed", FIXED],
  ["recurring", RECURRING],
] as const)("two changes to a %s deposit make the same in either order", (_, kind) => {
  const form = depositForm(kind, []);
  const money = { [kind.amount]: 5000, interest_rate: 7 };
  const term = { [kind.start]: "2024-01-01", maturity_date: "2026-01-01" };
  const drafts = [
    typed(form, { [kind.amount]: "5000", interest_rate: "7" }, term),
    loaded(form, { ...money, ...term }),
    loaded(form, { ...money, ...term, maturity_amount: 200000 }),
  ];
  const others: Partial<DepositDraft>[] = [
    { [kind.amount]: "6000" },
    { interest_rate: "8" },
    { [kind.start]: "2026-01-01" },
    { maturity_amount: "210000" },
  ];
  for (const draft of drafts)
    for (const end of [{ maturity_date: "2027-01-01" }, { tenure_years: "3" }])
      for (const one of [...others, end])
        for (const other of [...others, end])
          expect(sent(form, retyped(form, draft, one, other))).toEqual(
            sent(form, retyped(form, draft, other, one)),
          );
});

test("what is typed stays as it is, and is stored in whole years", () => {
  const draft = typed(recurring, { start_date: "2024-01-31" }, { tenure_months: "18" });
  expect(draft.tenure_months).toBe("18");
  expect(sent(recurring, { ...draft, maturity_date: "" })).toMatchObject({
    tenure_years: 1,
    tenure_months: 6,
    tenure_days: 0,
    maturity_date: "2025-07-31",
  });
  const byDate = { ...typed(recurring), start_date: "2024-01-31", maturity_date: "2024-02-29" };
  expect(sent(recurring, byDate)).toMatchObject({ tenure_months: 1, tenure_days: 0 });
});

test("a calculated amount follows the terms, and is blank while they lead to none", () => {
  let draft = typed(fixed, money, dates);
  expect(draft.maturity_amount).toBe("114888");
  draft = retyped(fixed, draft, { interest_payout: "monthly" });
  expect(draft.maturity_amount).toBe("100000");
  draft = retyped(fixed, draft, { principal_amount: "" });
  expect(draft).toMatchObject({ maturity_amount: "", maturity_amount_source: "calculated" });
  draft = retyped(fixed, draft, money, { maturity_amount: "120000" }, { interest_rate: "8" });
  expect(draft).toMatchObject({ maturity_amount: "120000", maturity_amount_source: "manual" });
  draft = retyped(fixed, draft, { maturity_amount: "100000" });
  expect(draft.maturity_amount_source).toBe("calculated");
  draft = retyped(fixed, draft, { maturity_amount: "" });
  expect(sent(fixed, draft)).toMatchObject({
    maturity_amount: null,
    maturity_amount_source: "manual",
  });
  const holiday = { monthly_installment: "5000", interest_rate: "6.5", start_date: "2025-01-10" };
  expect(typed(recurring, holiday, { tenure_years: "1" }).maturity_amount).toBe("62143");
});

test("a stored amount stays until something that it depends on changes, and no longer", () => {
  const draft = loaded(fixed, {
    ...FD,
    maturity_amount: 115000,
    maturity_amount_source: "calculated",
  });
  expect(draft).toMatchObject({ tenure_years: "2", tenure_months: "0" });
  const same = retyped(fixed, draft, { display_name: "FD" }, { interest_rate: "7." });
  expect(sent(fixed, same).maturity_amount).toBe(115000);
  expect(retyped(fixed, draft, { interest_rate: "" }).maturity_amount).toBe("");
  const back = retyped(fixed, draft, { interest_rate: "8" }, { interest_rate: "7" });
  expect(back.maturity_amount).toBe("114888");
});

const START = { investment_date: "2024-01-01" };
const renewed = { investment_date: "2026-01-01" };
const typedAmount = (maturity_amount: string) => ({
  maturity_amount,
  maturity_amount_source: "manual",
});
const estimated = (maturity_amount: string) => ({
  maturity_amount,
  maturity_amount_source: "calculated",
});

test.each<[string, Partial<DepositDraft>[], Partial<DepositDraft>]>([
  ["is renewed", [renewed], estimated("114888")],
  ["is renewed for longer", [{ tenure_years: "3" }, renewed], estimated("123144")],
  ["begins a day before the last end", [{ investment_date: "2025-12-31" }], typedAmount("115000")],
  [
    "is renewed, and brings as much again",
    [renewed, { maturity_amount: "115000" }, { interest_rate: "6.5" }],
    typedAmount("115000"),
  ],
  [
    "is renewed, brings as much again, and its date is mended then",
    [renewed, { maturity_amount: "115000" }, { investment_date: "" }, renewed],
    typedAmount("115000"),
  ],
  [
    "got our estimate before its date was mistyped",
    [{ maturity_amount: "114888" }, { investment_date: "2042-01-01" }, START],
    estimated("114888"),
  ],
  [
    "is renewed after its new receipt was typed",
    [{ maturity_amount: "116000" }, renewed],
    typedAmount("116000"),
  ],
  [
    "seemed to be renewed until the date was mended",
    [renewed, { investment_date: "" }, START],
    typedAmount("115000"),
  ],
])("the amount of a stored receipt, when the deposit %s", (_, changes, expected) => {
  const draft = loaded(fixed, { ...FD, maturity_amount: 115000 });
  expect(retyped(fixed, draft, ...changes)).toMatchObject(expected);
});

test("a renewed recurring deposit is estimated anew, a new deposit with last year's date isn't", () => {
  const stored = { monthly_installment: 5000, interest_rate: 6.5, tenure_years: 1 };
  const year = { start_date: "2024-01-10", maturity_date: "2025-01-10", maturity_amount: 62000 };
  const draft = loaded(recurring, { ...stored, ...year });
  expect(retyped(recurring, draft, { start_date: "2025-01-10" })).toMatchObject(estimated("62143"));
  const mended = typed(fixed, money, dates, { maturity_amount: "116000" }, renewed);
  expect(mended).toMatchObject(typedAmount("116000"));
});

test.each<[string, Partial<FixedDeposit>]>([
  ["calculated", { maturity_amount: 114888 }],
  ["manual", { maturity_amount: 114888, maturity_amount_source: "manual" }],
  ["manual", { maturity_amount: 115000 }],
  ["manual", { maturity_amount: 114888, interest_rate: null }],
  ["calculated", { maturity_amount: 0 }],
  ["calculated", { maturity_amount: null, interest_rate: null }],
])("an amount is %s in a stored deposit with %o", (source, changes) => {
  expect(loaded(fixed, { ...FD, ...changes }).maturity_amount_source).toBe(source);
});

test("a bank account brings its own people and bank", () => {
  const elsewhere = typed(
    fixed,
    { savings_account_id: "__other__" },
    { institution_name: " Post office ", investors: [3] },
  );
  expect(sent(fixed, elsewhere)).toMatchObject({
    savings_account_id: null,
    institution_name: "Post office",
  });
  const atBank = retyped(fixed, elsewhere, { savings_account_id: "12" });
  expect(atBank.investors).toEqual([]);
  expect(sent(fixed, atBank)).toMatchObject({ savings_account_id: 12, institution_name: null });
  expect(retyped(fixed, atBank, { savings_account_id: "__other__" }).institution_name).toBe("");
});

test("says what is missing from the top of the form to its end", () => {
  const steps: [sentence: string, then: Partial<DepositDraft>][] = [
    ["Please enter a display name.", { display_name: "Holiday" }],
    ["Please select a bank or institution.", { savings_account_id: "__other__" }],
    ["Please enter an institution name.", { institution_name: "Post office" }],
    ["Please enter a monthly installment.", { monthly_installment: "0" }],
    ["Please enter a monthly installment.", { monthly_installment: "5000" }],
    ["Please enter an interest rate.", { interest_rate: "." }],
    ["Please enter an interest rate.", { interest_rate: "0" }],
    ["Please enter a start date.", { start_date: "2025-01-10" }],
    ["Please enter a tenure or a maturity date.", { tenure_years: "9000" }],
    ["Unable to compute maturity date from tenure.", { tenure_years: "1" }],
    ["Please select at least one investor.", { investors: [3] }],
    ["", { maturity_amount: "." }],
    ["Please enter a valid number for maturity amount.", { maturity_amount: "" }],
  ];
  let draft = typed(recurring);
  for (const [sentence, then] of steps) {
    expect(problemOf(recurring, recurring.complete!(draft)) ?? "").toBe(sentence);
    draft = retyped(recurring, draft, then);
  }
});

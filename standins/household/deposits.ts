/** Bank accounts and deposits: some at those accounts, some elsewhere, one matured, two soon. */
import { type HouseholdPart, membersIn } from "./fill";

/**
 * Creates savings accounts first, then fixed and recurring deposits, since some deposits need the
 * id of an account made here. Deposits at such an account carry its id and no investors; the
 * others name an institution and an investor instead. Maturity dates are set around the
 * household's day, 2025-06-15, so moving that day changes which deposits count as matured or due
 * soon.
 */
export const part: HouseholdPart = {
  needs: ["members"],
  async add({ family, deposits }) {
    const people = membersIn(await family.listProfiles());
    const { savings, fixedDeposits, recurringDeposits } = deposits;

    // The answer is kept for its id, which the emergency fund refers to. The balance has a
    // fraction, 250000.5, unlike the others.
    const salary = await savings.createAccount(
      {
        display_name: "Salary",
        bank_name: "HDFC Bank",
        account_number: "50100482117730",
        account_type: "savings",
        current_balance: 250000.5,
      },
      people("holder", "Vikram", "Asha"),
    );
    const household = await savings.createAccount(
      {
        display_name: "Household",
        bank_name: "State Bank of India",
        account_number: "30217745190",
        account_type: "savings",
        current_balance: 84210,
      },
      people("holder", "Asha", "Vikram"),
    );
    await savings.createAccount(
      {
        display_name: "Clinic",
        bank_name: "ICICI Bank",
        account_number: "001105021946",
        account_type: "current",
        current_balance: 412300,
      },
      people("holder", "Asha"),
    );
    // Neither an account number nor a balance is given, which makes this the account with gaps.
    await savings.createAccount(
      { display_name: "Pension", bank_name: "Canara Bank", account_type: "savings" },
      people("holder", "Savitri"),
    );

    // "as const" keeps the literal type; as a plain string the value would lose it when spread
    // into the deposits below.
    const calculated = { maturity_amount_source: "calculated" } as const;
    // Compounded quarterly, 7% a year is 1.75% a quarter: 100000 × 1.0175^8 is about 114888 after
    // two years. The attachments part looks this deposit up by name, and its number is printed on
    // the receipt.
    await fixedDeposits.createDeposit(
      {
        display_name: "Emergency fund",
        savings_account_id: salary.account.id,
        fd_number: "50301142057",
        principal_amount: 100000,
        investment_date: "2024-01-01",
        maturity_date: "2026-01-01",
        tenure_years: 2,
        interest_rate: 7,
        interest_payout: "maturity",
        maturity_amount: 114888,
        ...calculated,
      },
      [],
    );
    // Matures on 2025-07-05, 20 days after the household's day.
    await fixedDeposits.createDeposit(
      {
        display_name: "Meera's college",
        savings_account_id: household.account.id,
        principal_amount: 500000,
        investment_date: "2023-07-05",
        maturity_date: "2025-07-05",
        tenure_years: 2,
        interest_rate: 7.1,
        interest_payout: "maturity",
        maturity_amount: 575586,
        ...calculated,
      },
      [],
    );
    // Interest is paid out each quarter and doesn't compound, so the maturity amount equals the
    // principal.
    await fixedDeposits.createDeposit(
      {
        display_name: "Senior citizens' deposit",
        institution_name: "Post office, Jayanagar",
        fd_number: "PO 4417 5380",
        principal_amount: 800000,
        investment_date: "2023-10-01",
        maturity_date: "2028-10-01",
        tenure_years: 5,
        interest_rate: 8.2,
        interest_payout: "quarterly",
        maturity_amount: 800000,
        ...calculated,
      },
      people("investor", "Savitri"),
    );
    // The one that has already matured: 2025-05-20 lies 26 days before the household's day. Its
    // monthly payouts leave the principal as the maturity amount.
    await fixedDeposits.createDeposit(
      {
        display_name: "Company deposit",
        institution_name: "Sundaram Finance",
        principal_amount: 200000,
        investment_date: "2022-05-20",
        maturity_date: "2025-05-20",
        tenure_years: 3,
        interest_rate: 7.25,
        interest_payout: "monthly",
        maturity_amount: 200000,
        ...calculated,
      },
      people("investor", "Vikram"),
    );
    // Twelve instalments of 5000 make 60000 paid in; the remaining 2143 of the maturity amount is
    // interest.
    await recurringDeposits.createDeposit(
      {
        display_name: "Holiday",
        institution_name: "Post office, Jayanagar",
        monthly_installment: 5000,
        start_date: "2025-01-10",
        maturity_date: "2026-01-10",
        tenure_years: 1,
        interest_rate: 6.5,
        maturity_amount: 62143,
        ...calculated,
      },
      people("investor", "Asha"),
    );
    // Matures on the household's day itself, the edge between running and matured.
    await recurringDeposits.createDeposit(
      {
        display_name: "Kabir's bicycle",
        savings_account_id: household.account.id,
        monthly_installment: 1500,
        start_date: "2024-06-15",
        maturity_date: "2025-06-15",
        tenure_years: 1,
        interest_rate: 6.7,
        ...calculated,
      },
      [],
    );
  },
};

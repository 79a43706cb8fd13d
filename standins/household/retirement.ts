/** Provident funds and pensions: one kept up to date by the portal, one forgotten, the rest in a drawer. */
import { plainTextToNoteDocJson } from "../../common/note-bodies";
import { EPFO_MEMBERS } from "../portals/people";
import { type HouseholdPart, membersIn } from "./fill";

/**
 * Accounts are linked to people by profile id, so the members must be there first.
 */
export const part: HouseholdPart = {
  needs: ["members"],
  async add({ family, epf, ppf, nps }, _pick, capture) {
    const people = membersIn(await family.listProfiles());
    // Borrows the id from the link that people() builds for a holder. An empty list gives null,
    // the same value that is passed below for an account without a linked person.
    const idOf = (name: string) => people("holder", name)[0]?.profile_id ?? null;

    // These accounts arrive as portal captures, while the ones below are entered directly through
    // the application's own calls.
    for (const member of EPFO_MEMBERS) await capture("epfo-payload-ready", member);
    // The balance is the sum of both shares, 107150 + 107150 = 214300. The pension balance of
    // 75000 is held apart and is not part of it.
    await epf.createOrUpdateAccount(
      {
        uan: "100301947752",
        member_name: "Asha Rao",
        total_epf_balance: 214300,
        epf_employee_share: 107150,
        epf_employer_share: 107150,
        total_eps_balance: 75000,
        current_establishment_name: "Jayanagar Clinic Staff Trust",
        date_of_joining: "2008-06-02",
        notes: plainTextToNoteDocJson(
          "From before the clinic was ours. To be moved to the new UAN.",
        ),
      },
      idOf("Asha"),
    );

    // "as const" keeps each row a tuple, so that current_value stays a number and the names stay
    // strings; without it every column would be typed as either. Both accounts share the dates
    // below.
    for (const [account_number, member_name, institution_name, current_value, member] of [
      ["31047752109", "Asha Rao", "State Bank of India", 1265000, "Asha"],
      ["0048 2117 55", "Meera Rao", "Post office, Jayanagar", 186400, "Meera"],
    ] as const)
      await ppf.createOrUpdateAccount(
        {
          account_number,
          member_name,
          institution_name,
          opening_date: "2012-04-05",
          maturity_date: "2028-04-01",
          current_value,
        },
        idOf(member),
      );

    // Values exceed contributions in both tiers, so each shows a gain: 734500 - 500000 = 234500 in
    // the first, and 62300 - 50000 = 12300 in the second.
    await nps.createOrUpdateAccount(
      {
        pran: "110048211773",
        member_name: "Vikram Rao",
        pension_fund_manager: "HDFC Pension",
        opening_date: "2017-09-11",
        tier1_current_value: 734500,
        tier1_total_contribution: 500000,
        tier2_current_value: 62300,
        tier2_total_contribution: 50000,
      },
      idOf("Vikram"),
    );
    // Carries Savitri's name but is passed null, so it is saved without a link to her profile.
    // With no contribution given, no gain can be worked out.
    await nps.createOrUpdateAccount(
      { pran: "110055380441", member_name: "Savitri Rao", tier1_current_value: 98200 },
      null,
    );
  },
};

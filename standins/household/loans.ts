/** What the family owes: the flat, the car, a card, Meera's studies, and a loan that is paid off. */
import { type HouseholdPart, membersIn } from "./fill";

/**
 * The loans link to profiles, a property and a vehicle by id, so those records have to exist
 * first.
 */
export const part: HouseholdPart = {
  needs: ["members", "assets"],
  async add({ family, liabilities, realEstate, otherAssets }) {
    const people = membersIn(await family.listProfiles());
    const { properties } = await realEstate.properties.listProperties();
    const { vehicles } = await otherAssets.vehicles.assets.listVehicles();
    // The flat and the car are found by their exact display names; renaming either one where it is
    // created makes the id lookup below throw.
    const flat = properties.find(({ property }) => property.display_name === "Jayanagar flat")!;
    const car = vehicles.find(({ vehicle }) => vehicle.display_name === "Family car")!;
    const { loans } = liabilities;

    // After the fields come the borrowers, then the vehicles, then the properties. The two link
    // lists are easy to swap: this loan leaves the first empty and fills the second, and the car
    // loan does the reverse.
    await loans.createLoan(
      {
        display_name: "Jayanagar home loan",
        lender_name: "State Bank of India",
        loan_type: "home_loan",
        current_outstanding: 4200000,
        monthly_emi: 38500,
        emi_due_date: "2025-01-31",
        loan_end_date: "2032-08-31",
      },
      people("borrower", "Asha", "Vikram"),
      [],
      [{ property_id: flat.property.id, display_order: 0 }],
    );
    await loans.createLoan(
      {
        display_name: "Car loan",
        lender_name: "ICICI Bank",
        loan_type: "vehicle_loan",
        current_outstanding: 480000,
        monthly_emi: 15200,
        emi_due_date: "2025-04-18",
        loan_end_date: "2028-03-18",
      },
      people("borrower", "Vikram"),
      [{ vehicle_id: car.vehicle.id, display_order: 0 }],
      [],
    );
    // A card has a due date but no monthly instalment and no end date, and it is tied to no asset.
    await loans.createLoan(
      {
        display_name: "HDFC credit card",
        lender_name: "HDFC Bank",
        loan_type: "credit_card",
        current_outstanding: 48250,
        emi_due_date: "2025-05-27",
      },
      people("borrower", "Asha"),
      [],
      [],
    );
    // Only an outstanding amount is known, so this loan has no date from which a payment could be
    // expected.
    await loans.createLoan(
      {
        display_name: "Meera's studies",
        lender_name: "Canara Bank",
        loan_type: "other",
        current_outstanding: 620000,
      },
      people("borrower", "Meera", "Asha"),
      [],
      [],
    );
    // Nothing is outstanding, yet the instalment and both dates stay filled in: a paid-off loan is
    // told by its zero balance, not by absent fields.
    await loans.createLoan(
      {
        display_name: "Kitchen renovation",
        lender_name: "Bajaj Finance",
        loan_type: "personal_loan",
        current_outstanding: 0,
        monthly_emi: 12500,
        emi_due_date: "2025-03-05",
        loan_end_date: "2025-04-05",
      },
      people("borrower", "Vikram"),
      [],
      [],
    );
  },
};

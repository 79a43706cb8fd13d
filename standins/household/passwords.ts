/** Saved logins. The first three are in every vault, and still wait for what belongs in them. */
import type { CredentialFields } from "../../common/records/credentials";
import type { HouseholdPart } from "./fill";

/**
 * Fields may be absent: the Wi-Fi login has no address, and the gate code has only a title and
 * notes, without username or password.
 */
const LOGINS: CredentialFields[] = [
  {
    title: "State Bank net banking",
    username: "asharao81",
    password: "Neem-Terrace-47",
    url: "https://netbanking.example",
    notes: "The customer number is on the cheque book.",
  },
  {
    title: "Electricity board",
    username: "4821773019",
    password: "monsoon-lamp",
    url: "https://power.example/login",
  },
  { title: "Home Wi-Fi", username: "Raos", password: "filter coffee at 6" },
  { title: "Kabir's school portal", username: "kabir.rao", password: "Banyan-2011" },
  { title: "Gate code", notes: "4471, changes every Diwali" },
];

/**
 * Usernames are plain text and link to no profile, so this part needs no other.
 */
export const part: HouseholdPart = {
  async add({ credentials }) {
    // Each login is awaited before the next, which keeps them in list order.
    for (const login of LOGINS) await credentials.create(login);
  },
};

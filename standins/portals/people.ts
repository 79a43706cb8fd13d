/** Who is known at the portals' doubles, and what they have there: the stand-in household. */
import type {
  CdslCapturePayload,
  EpfoScrapePayload,
  NsdlCapturePayload,
  PortalLogin,
} from "../../core/notices/captures";
import { cdslCapture, nsdlCapture } from "./captures";

/**
 * The first account has twelve holdings, more than the ten the details page asks for at first.
 * INE303C01015 lies in both accounts, 85 and 15, so adding up by ISIN gives 100.
 */
const ASHA = cdslCapture(
  {
    loginId: "asharao81",
    password: "Marigold-Steps-19",
    username: "ASHA RAO",
    email: "asha.rao@example.in",
    phone: "9800000000",
  },
  {
    "1203330004821773": {
      INE101A01019: 120,
      INE303C01015: 85,
      INE404D01013: 6,
      INE505E01011: 40,
      INE606F01018: 150,
      INE808H01014: 900,
      INE909J01012: 35,
      INE211L01018: 60,
      INE413N01014: 22,
      INE716R01016: 75,
      INE220V01017: 400,
      INF303S01AB4: 310,
    },
    "1203330009460182": { INE303C01015: 15, INE312M01016: 250, INF202K01AG7: 500 },
  },
);

/**
 * The login is a PAN, to be typed in the login page's PAN mode, and so there is no password. The
 * first account has exactly ten holdings, which the first request just covers; the second is
 * empty.
 */
const VIKRAM = cdslCapture(
  {
    loginId: "BCDPR2345G",
    username: "VIKRAM RAO",
    email: "vikram.rao@example.in",
    phone: "9800000001",
  },
  {
    "1204470005930118": {
      INE101A01019: 200,
      INE303C01015: 60,
      INE707G01016: 45,
      INE110K01010: 12,
      INE514P01011: 180,
      INE615Q01018: 30,
      INE817S01014: 25,
      INE918T01012: 220,
      INE119U01010: 48,
      INE321W25015: 320,
    },
    "1204470007711065": {},
  },
);

const SAVITRI = nsdlCapture(
  {
    loginId: "savitri51",
    password: "Jasmine-Verandah-7",
    username: "SAVITRI RAO",
    email: "savitri.rao@example.in",
  },
  "IN30000182694417",
  { INE303C01015: 240, INE202B01017: 310, INE404D01013: 9, IN0020200195: 40 },
);

const FIRM = nsdlCapture(
  {
    loginId: "raoandsons",
    password: "Ledger-Lamp-58",
    username: "RAO AND SONS",
    email: "accounts@raoandsons.example.in",
    dpName: "Kaveri Securities Private Limited",
  },
  "IN30000274120936",
  { INE505E01011: 18, INE606F01018: 95 },
);

/**
 * Each site searches only its own list, so a CDSL login typed at NSDL shows that site's `shows`.
 */
export const CDSL_INVESTORS: readonly CdslCapturePayload[] = [ASHA, VIKRAM];
export const NSDL_INVESTORS: readonly NsdlCapturePayload[] = [SAVITRI, FIRM];

/** Portals don't mind the letter case of a user name. */
export function investorBy<Investor extends { credentials: PortalLogin | null }>(
  user: string,
  investors: readonly Investor[],
): Investor | undefined {
  // Both sides are lowered, so "AshaRao81" finds "asharao81". An entry without credentials yields
  // undefined and never matches.
  const wanted = user.toLowerCase();
  return investors.find(({ credentials }) => credentials?.loginId.toLowerCase() === wanted);
}

/**
 * The same person as `VIKRAM` at CDSL, by name. The shares add up to the total: 968,400 + 874,250
 * = 1,842,650.
 */
export const EPFO_MEMBERS: readonly EpfoScrapePayload[] = [
  {
    uan: "100482117730",
    password: "Monsoon-Train-9",
    member_name: "VIKRAM RAO",
    total_epf_balance: 1842650,
    epf_employee_share: 968400,
    epf_employer_share: 874250,
    current_establishment_name: "DECCAN SOFTWARE PRIVATE LIMITED",
    current_establishment_id: "BGBNG0048211000",
    date_of_joining: "01/04/2015",
    verification: true,
    missing: [],
  },
];

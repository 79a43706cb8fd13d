/** What the portal windows would bring home from the depositories after a sign-in. */
import type {
  CapturedHolding,
  CdslCapturePayload,
  NsdlCapturePayload,
} from "../../core/notices/captures";

export interface SignIn {
  loginId: string;
  password?: string;
  username?: string;
  email?: string;
  phone?: string;
  /** The bank or broker that keeps the accounts. */
  dpName?: string;
}

/** Units by ISIN. */
export type Units = Record<string, number>;

/** The accounts by their BOIDs. */
export function cdslCapture(signIn: SignIn, accounts: Record<string, Units>): CdslCapturePayload {
  // The default applies only when no name is given; an empty string would be kept. All accounts in
  // one capture share the same name.
  const { dpName = "Kaveri Securities" } = signIn;
  return {
    ...identityOf(signIn),
    boids: Object.entries(accounts).map(([boid, units]) => ({
      dpDetails: { boid, dpName, registeredFor: "", category: "Individual - Resident" },
      holdingDetails: { portfoliodetail: listed(units, "2025-06-13T00:00:00") },
    })),
  };
}

/**
 * Takes one account, where cdslCapture takes several, and its closing date carries no time of day.
 */
export function nsdlCapture(signIn: SignIn, boid: string, units: Units): NsdlCapturePayload {
  const { dpName = "Sindhu Bank Limited" } = signIn;
  // The account number is split after eight characters: "ABCDEFGH12345678" gives "ABCDEFGH" and
  // "12345678".
  const [dpId, clientId] = [boid.slice(0, 8), boid.slice(8)];
  // The empty phone comes after the spread, so it replaces any given number. It also survives
  // identityOf, whose default fills in only for undefined.
  return {
    ...identityOf({ ...signIn, phone: "" }),
    dpDetails: { boid, dpId, clientId, dpName, registeredFor: "", category: "" },
    holdingDetails: { portfoliodetail: listed(units, "2025-06-13") },
  };
}

/**
 * Separates the sign-in from the personal details and fills in whatever the caller left out.
 */
function identityOf({ loginId, password = "", ...profile }: SignIn) {
  const { username = "Ravi Rao", email = "ravi@example.in", phone = "9800000001" } = profile;
  return { credentials: { loginId, password }, userProfile: { username, email, phone } };
}

/**
 * Every unit is free and none is pledged, at a fixed price of 100, so 12 units are worth 1200. No
 * units give an empty list.
 */
function listed(units: Units, isinCloseDate: string): CapturedHolding[] {
  return Object.entries(units).map(([isinCode, currentBalance]) => ({
    isinCode,
    isinDesc: `SECURITY ${isinCode}`,
    currentBalance,
    freeBalance: currentBalance,
    pledgeBalance: 0,
    isinClosePrice: 100,
    isinCloseDate,
  }));
}

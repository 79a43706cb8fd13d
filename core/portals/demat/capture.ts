/** What one sign-in at a depository brought, in the same form for both. */
import { depositoryOf } from "../../../common/depositories";
import { isNonEmptyString, normalizeEmail } from "../../../common/text";
import { logger } from "../../app/log";
import { isPanLikeLogin, normalizePanLogin, toTextOrNull } from "../../notices/captured-values";
import type { CdslCapturePayload } from "../../notices/captures";
import { type HoldingFigures, readHoldings } from "./captured-holdings";
import type { Depository } from "./depositories";

export interface DematCapture {
  loginId: string;
  /** None when somebody signed in without, or when the window had filled in the stored one. */
  password: string | null;
  email: string;
  displayName: string | null;
  phone: string | null;
  /** Those at this depository; there may be none. */
  accounts: CapturedAccount[];
  /** The numbers of those that the portal didn't get to show. */
  unread: string[];
}

interface CapturedAccount {
  boid: string;
  dpName: string | null;
  registeredFor: string | null;
  category: string | null;
  /** Null when the portal's list couldn't be read. */
  holdings: HoldingFigures[] | null;
}

/** Null unless login, e-mail address and the number of every account are there. */
export function readCapture(
  depository: Depository,
  payload: Partial<CdslCapturePayload> | null | undefined,
): DematCapture | null {
  const { credentials, userProfile } = payload ?? {};
  const loginId = toTextOrNull(credentials?.loginId);
  const email = toTextOrNull(userProfile?.email);
  const listed = Array.isArray(payload?.boids) ? payload.boids : [];
  const known = listed.filter((account) => isNonEmptyString(account?.dpDetails?.boid));
  if (!loginId || !email || known.length === 0 || known.length < listed.length) {
    logger.warn(`${depository.saveService}: the captured data are incomplete`, {
      hasLoginId: Boolean(loginId),
      hasEmail: Boolean(email),
      accounts: listed.length,
      accountsWithBoid: known.length,
    });
    return null;
  }
  // A portal that names an account of the other one would get at the login there.
  const isOwn = (boid: string) => depositoryOf(boid) === depository.id;
  const own = known.filter(({ dpDetails }) => isOwn(dpDetails.boid));
  if (own.length < known.length)
    logger.warn(`${depository.saveService}: left out accounts of another depository`, {
      accounts: known.length,
      own: own.length,
    });
  return {
    loginId: depository.takesPan && isPanLikeLogin(loginId) ? normalizePanLogin(loginId) : loginId,
    password: toTextOrNull(credentials?.password),
    email: normalizeEmail(email),
    displayName: toTextOrNull(userProfile?.username),
    phone: depository.tellsMore ? toTextOrNull(userProfile?.phone) : null,
    accounts: own.map(({ dpDetails, holdingDetails }) => ({
      boid: dpDetails.boid.trim(),
      dpName: toTextOrNull(dpDetails.dpName),
      registeredFor: toTextOrNull(dpDetails.registeredFor),
      category: toTextOrNull(dpDetails.category),
      holdings: readHoldings(depository, holdingDetails),
    })),
    unread: payload?.unread?.filter(isOwn) ?? [],
  };
}

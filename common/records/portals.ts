/** What the portal windows bring home, as far as the window learns of it. */
import type { Success } from "./results";

export type PortalProvider = "cams" | "cdsl" | "nsdl" | "epfo";

/** Whose login the portal window is filled in with. */
export interface PortalOptions {
  /** A stored demat account, for "cdsl" and "nsdl". */
  dpDetailId?: number;
  /** For "epfo". */
  uan?: string;
  /** Its window only has to come back to the front; no new one opens. */
  isOpen?: boolean;
}

export interface PortalDataReadyOutcome {
  outcome: "saved" | "invalid_data" | "save_failed";
  /** The saved EPF account, and whether it now belongs to a family member. */
  id?: number;
  linked?: boolean;
  /** How many of the login's demat accounts could be read. */
  boidCount?: number;
  /** What was saved isn't all that there is; follows the word of the success. */
  warning?: string;
  message?: string;
  error?: string;
}

/** What the user entered when asking for a statement; it opens the statement later. */
export interface CamsStatementSubmission {
  email: string;
  password: string;
}

export interface PortalRequests {
  /** What the portal brings home arrives later, as events. */
  open(provider: PortalProvider, options?: PortalOptions): Success;
}

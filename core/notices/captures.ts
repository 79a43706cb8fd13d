/**
 * What was read from the portal windows, on its way to the services that save it. These records
 * hold the user's logins and never leave the core.
 */

export interface PortalLogin {
  loginId: string;
  password: string;
}

export interface PortalUserProfile {
  username: string;
  phone: string;
  email: string;
}

/** One security as the depositories' pages give it. */
export interface CapturedHolding {
  isinCode?: string;
  isinDesc?: string;
  currentBalance?: number;
  freeBalance?: number | string;
  pledgeBalance?: number | string;
  isinClosePrice?: number;
  isinCloseDate?: string;
}

export interface CdslCapturePayload {
  credentials: PortalLogin | null;
  userProfile: PortalUserProfile | null;
  boids: {
    dpDetails: { boid: string; dpName: string; registeredFor: string; category: string };
    /** The portal's own answer, unchanged; null when the page sent none. */
    holdingDetails: { portfoliodetail?: CapturedHolding[] } | null;
  }[];
  /** The numbers of the login's other accounts, which couldn't be read. */
  unread?: string[];
}

export interface NsdlCapturePayload {
  credentials: PortalLogin | null;
  userProfile: PortalUserProfile | null;
  dpDetails: {
    boid: string;
    dpId: string;
    clientId: string;
    dpName: string;
    registeredFor: string;
    category: string;
  } | null;
  holdingDetails: { portfoliodetail: CapturedHolding[] };
}

export interface EpfoScrapePayload {
  member_name?: string | null;
  total_epf_balance?: number | null;
  epf_employee_share?: number | null;
  epf_employer_share?: number | null;
  current_establishment_name?: string | null;
  current_establishment_id?: string | null;
  date_of_joining?: string | null;
  /** The portal itself couldn't load a balance, so the sums are too low. */
  lacksBalance?: boolean;
  uan?: string;
  password?: string;
  /** True only when the page had settled and everything needed was there. */
  verification: boolean;
  missing: string[];
}

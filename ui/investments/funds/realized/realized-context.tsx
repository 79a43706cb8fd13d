/** Which selection the realized figures belong to. */
export type RealizedPAndLContext =
  | { kind: "portfolio_selection"; accountCount: number }
  | { kind: "folio"; folioNumber: string; schemeName: string }
  | { kind: "family_account"; name: string }
  | { kind: "category" | "amc" | "scheme"; name: string; accountCount: number };

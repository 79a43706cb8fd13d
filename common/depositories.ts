/** The two depositories that keep people's shares. */
export const DEPOSITORIES = { cdsl: "CDSL", nsdl: "NSDL" } as const;
export type Depository = keyof typeof DEPOSITORIES;

/** Where a demat account is: numbers that begin with "IN" are NSDL's. */
export function depositoryOf(boid: string): Depository {
  return boid.trim().toUpperCase().startsWith("IN") ? "nsdl" : "cdsl";
}

/** The vault's main account, as the window greets its owner. */
export interface AccountProfile {
  name: string;
  email: string;
}

export interface AccountRequests {
  getProfile(): AccountProfile | null;
}

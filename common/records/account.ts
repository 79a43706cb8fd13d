/** The vault's main account and the services that one can sign in with. */

export interface AccountProfile {
  name: string;
  email: string;
}

export interface SignInProvider {
  id: string;
  name: string;
  displayName: string;
  /** The provider's mark as SVG text. */
  logoSvg: string;
}

/**
 * Signing in with an account elsewhere: which providers there are, what a sign-in asks permission
 * for, and what the user reads when it fails.
 */

export interface ProviderInfo {
  id: string;
  name: string;
  displayName: string;
}

export interface SignInProviderInfo extends ProviderInfo {
  /** The mark that the provider wants on its sign-in button. */
  logoSvg: string;
}

const GOOGLE_MARK = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 18 18" aria-hidden="true">
<path fill="#4285F4" d="M17.64 9.2c0-.637-.057-1.251-.164-1.84H9v3.481h4.844c-.209 1.125-.843 2.078-1.796 2.717v2.258h2.908c1.702-1.567 2.684-3.874 2.684-6.615z"/>
<path fill="#34A853" d="M9 18c2.43 0 4.467-.806 5.956-2.18l-2.908-2.259c-.806.54-1.837.86-3.048.86-2.344 0-4.328-1.584-5.036-3.711H.957v2.332A8.997 8.997 0 0 0 9 18z"/>
<path fill="#FBBC05" d="M3.964 10.71A5.41 5.41 0 0 1 3.682 9c0-.593.102-1.17.282-1.71V4.958H.957A8.996 8.996 0 0 0 0 9c0 1.452.348 2.827.957 4.042l3.007-2.332z"/>
<path fill="#EA4335" d="M9 3.58c1.321 0 2.508.454 3.44 1.345l2.582-2.58C13.463.891 11.426 0 9 0A8.997 8.997 0 0 0 .957 4.958L3.964 7.29C4.672 5.163 6.656 3.58 9 3.58z"/>
</svg>`;

/** Where backups can go. */
export class StorageProviderRegistry {
  static readonly PROVIDERS: readonly ProviderInfo[] = [
    { id: "gmail", name: "Gmail", displayName: "Google Drive" },
  ];

  static getSupportedProviders(): ProviderInfo[] {
    return [...this.PROVIDERS];
  }

  static getProviderIds(): string[] {
    return this.PROVIDERS.map(({ id }) => id);
  }

  static getProviderInfo(id: string): ProviderInfo | null {
    return findProvider(this.PROVIDERS, id);
  }

  static isProviderSupported(id: string): boolean {
    return this.getProviderInfo(id) !== null;
  }
}

/** Whose accounts can be connected. */
export class SignInProviderRegistry {
  static readonly PROVIDERS: readonly SignInProviderInfo[] = [
    { id: "gmail", name: "Gmail", displayName: "Google", logoSvg: GOOGLE_MARK },
  ];

  static getSupportedProviders(): SignInProviderInfo[] {
    return [...this.PROVIDERS];
  }

  static getProviderIds(): string[] {
    return this.PROVIDERS.map(({ id }) => id);
  }

  static getProviderInfo(id: string): SignInProviderInfo | null {
    return findProvider(this.PROVIDERS, id);
  }

  static isProviderSupported(id: string): boolean {
    return this.getProviderInfo(id) !== null;
  }
}

function findProvider<T extends ProviderInfo>(providers: readonly T[], id: string): T | null {
  return providers.find((provider) => provider.id === id.toLowerCase()) ?? null;
}

export const DRIVE_SCOPE = "https://www.googleapis.com/auth/drive.appdata";
export const GMAIL_SCOPE = "https://www.googleapis.com/auth/gmail.readonly";

const IDENTITY_SCOPES = ["openid", "email", "profile"];

/** What a sign-in asks for, by its purpose: nobody is asked for more than it needs. */
export const OAuthScopeSet = {
  identity: IDENTITY_SCOPES,
  identity_drive: [...IDENTITY_SCOPES, DRIVE_SCOPE],
  identity_drive_email: [...IDENTITY_SCOPES, DRIVE_SCOPE, GMAIL_SCOPE],
} as const satisfies Record<string, readonly string[]>;

export type OAuthScopeSet = keyof typeof OAuthScopeSet;

export function isDriveScopeSet(key: OAuthScopeSet): boolean {
  return key === "identity_drive" || key === "identity_drive_email";
}

export const OAuthErrorMessage = {
  TIMEOUT: "Sign-in timed out. Please try again.",
  CANCELED: "Sign-in was cancelled. Please try again.",
  STATE_MISMATCH: "Security verification failed. Please try again.",
  NETWORK_ERROR: "Network error. Please check your connection and try again.",
  INVALID_CODE: "Invalid authorization code. Please try again.",
  TOKEN_EXCHANGE_FAILED: "Failed to complete sign-in. Please try again.",
  USER_INFO_FAILED: "Failed to retrieve user information. Please try again.",
  DRIVE_SETUP_FAILED: "Failed to setup cloud backup. Please try again.",
  TOKEN_STORAGE_FAILED: "Failed to save credentials. Please try again.",
  SCOPE_EMAIL_MISSING: "Email permission is required. Please grant email access and try again.",
  SCOPE_PROFILE_MISSING:
    "Profile permission is required. Please grant profile access and try again.",
  SCOPE_DRIVE_MISSING:
    "Drive access permission is required for cloud backup. Please grant Drive access and try again.",
  SCOPE_GMAIL_MISSING:
    "Gmail read permission is required. Please grant Gmail access and try again.",
  UNKNOWN_ERROR: "An unexpected error occurred. Please try again.",
} as const;

export type OAuthErrorCode = keyof typeof OAuthErrorMessage;

/** Each code under its own name. */
export const OAuthErrorCode = Object.fromEntries(
  Object.keys(OAuthErrorMessage).map((code) => [code, code]),
) as { readonly [Code in OAuthErrorCode]: Code };

/** What the user reads for a failure's code, also for one that nobody foresaw. */
export function messageForSignInFailure(code: unknown): string {
  const isKnown = typeof code === "string" && Object.hasOwn(OAuthErrorMessage, code);
  return OAuthErrorMessage[isKnown ? (code as OAuthErrorCode) : "UNKNOWN_ERROR"];
}

const SIGN_IN_FAILURE = /keystore|oauth token|invalid[_ ]grant|unauthorized/i;

/** Does a failed upload's text say that only a new sign-in helps? */
export function isSignInFailure(error: string | null | undefined): boolean {
  return SIGN_IN_FAILURE.test(error ?? "");
}

/** The way in for everybody who lets the user sign in with an e-mail account, whoever provides it. */
import {
  type OAuthScopeSet,
  type SignInProviderInfo,
  SignInProviderRegistry,
} from "../../../common/sign-in";
import { OAUTH_TIMEOUT_MS } from "./callback-listener";
import {
  GmailProviderService,
  type ProviderSignInResult,
  type RegisterEmailOptions,
} from "./google-sign-in";

export class EmailProviderFactory {
  static getProviderService(provider: string): GmailProviderService {
    if (!SignInProviderRegistry.isProviderSupported(provider))
      throw new Error(
        `Provider '${provider}' is not supported. Supported providers: ${this.getSupportedProviders().join(", ")}`,
      );
    if (provider.toLowerCase() === "gmail") return GmailProviderService.getInstance();
    throw new Error(`Provider '${provider}' not implemented`);
  }

  static getSupportedProviders(): string[] {
    return SignInProviderRegistry.getProviderIds();
  }

  static getProviderInfo(): SignInProviderInfo[] {
    return SignInProviderRegistry.getSupportedProviders();
  }
}

/** Each call fails only for a provider that isn't supported; all else is in the answer. */
export class EmailSignInService {
  private static instance: EmailSignInService | null = null;

  static getInstance(): EmailSignInService {
    EmailSignInService.instance ??= new EmailSignInService();
    return EmailSignInService.instance;
  }

  async registerEmail(
    provider: string,
    scopeSet: OAuthScopeSet,
    cancellationId?: string,
    options?: RegisterEmailOptions,
  ): Promise<ProviderSignInResult> {
    const service = EmailProviderFactory.getProviderService(provider);
    return service.registerEmail(scopeSet, cancellationId, options);
  }

  async signInForIdentity(
    provider: string,
    cancellationId?: string,
  ): Promise<ProviderSignInResult> {
    return EmailProviderFactory.getProviderService(provider).signInForIdentity(cancellationId);
  }

  async signInWithDriveAccess(
    provider: string,
    cancellationId?: string,
  ): Promise<ProviderSignInResult> {
    return EmailProviderFactory.getProviderService(provider).signInWithDriveAccess(cancellationId);
  }

  cancelOAuthFlow(provider: string, flowKey: string): boolean {
    if (!SignInProviderRegistry.isProviderSupported(provider)) return false;
    return EmailProviderFactory.getProviderService(provider).cancelOAuthFlow(flowKey);
  }

  /** How long the user has in the browser, in seconds. */
  getOAuthTimeout(): number {
    return OAUTH_TIMEOUT_MS / 1000;
  }
}

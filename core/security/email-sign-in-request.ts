/** Whose e-mail account the window wants connected; only what can be answered gets to a service. */
import type { EmailSignInRequest } from "../../common/records/onboarding";
import { SignInProviderRegistry } from "../../common/sign-in";

type Asked = { provider: string; cancellationId?: string } | { error: string };

/** A provider's name alone is fine too; then the sign-in can't be called off. */
export function readSignInRequest(request: EmailSignInRequest | string | undefined): Asked {
  const { provider, cancellationId }: Partial<EmailSignInRequest> =
    typeof request === "string" ? { provider: request } : { ...request };
  if (!provider) return { error: "Provider is required" };
  if (SignInProviderRegistry.isProviderSupported(provider)) return { provider, cancellationId };
  const supported = SignInProviderRegistry.getProviderIds().join(", ");
  return { error: `Provider '${provider}' is not supported. Supported providers: ${supported}` };
}

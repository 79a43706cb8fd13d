/** The sign-in with which a first run connects an account, from the button to what came of it. */
import { useEffect, useState } from "react";
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import type { EmailSignInRequest, EmailSignInResult } from "../../../common/records/onboarding";
import type { SignInProviderInfo } from "../../../common/sign-in";
import { track } from "../../shell/analytics";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { emailProviderService } from "../../shell/bridge/readers";
import { findSignInFailure, getGoogleSignInFailureReason } from "./sign-in-failure";
import { SIGN_IN_CANCELED, useBrowserSignIn } from "./use-browser-sign-in";

type Onboarding = BridgeApi["onboarding"];

interface SignInKind {
  /** Under which name the usage events go out. */
  event: string;
  ask(onboarding: Onboarding, request: EmailSignInRequest): Promise<EmailSignInResult>;
  /** The user, or the clock, has called it off. */
  onCancel?(): void;
}

export type GoogleSignIn = Omit<ReturnType<typeof useGoogleSignIn>, "signIn">;

export function useGoogleSignIn(kind: SignInKind) {
  const { provider, providerError } = useProvider();
  const browser = useBrowserSignIn();
  const [signInError, setSignInError] = useState<string | null>(null);

  const fail = (text: string) => {
    track(`${kind.event}_failed`, { reason: getGoogleSignInFailureReason(text) });
    setSignInError(text);
  };

  /** Answers null when it came to nothing; the error tells why. */
  const signIn = async (): Promise<EmailSignInResult | null> => {
    track(kind.event);
    setSignInError(null);
    const { onboarding } = desktopBridge()?.api ?? {};
    if (!onboarding || !provider) {
      setSignInError("Signing in isn't possible here.");
      return null;
    }
    const name = provider.displayName || provider.name || "email provider";
    try {
      const answer = await browser.signIn(provider.id, (cancellationId) =>
        kind.ask(onboarding, { provider: provider.id, cancellationId }),
      );
      if (typeof answer === "string") {
        setSignInError(SIGN_IN_CANCELED);
        kind.onCancel?.();
        return null;
      }
      const failure = findSignInFailure(answer, name);
      if (!failure) return answer;
      fail(failure);
    } catch {
      fail(`Failed to sign in with ${name}`);
    }
    return null;
  };

  return { ...browser, provider, providerError, error: providerError ?? signInError, signIn };
}

/** The first provider that the core knows; undefined until it answers. Only Google is offered so far. */
function useProvider() {
  const [provider, setProvider] = useState<SignInProviderInfo | null>();
  const [providerError, setProviderError] = useState<string | null>(null);
  useEffect(() => {
    emailProviderService.getSupportedProviders().then(
      ([first]) => {
        setProvider(first ?? null);
        if (first && first.id.toLowerCase() !== "gmail") {
          setProviderError("Only Google sign-in is currently supported. Please contact support.");
        }
      },
      (error) => {
        logger.error("Failed to load providers:", error);
        setProviderError("Failed to load email providers. Please try again.");
      },
    );
  }, []);
  return { provider, providerError };
}

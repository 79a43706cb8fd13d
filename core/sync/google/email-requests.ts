/** What the window asks about sign-ins with e-mail accounts. */
import type { RequestHandlers } from "../../app/requests";
import { EmailProviderFactory, EmailSignInService } from "./email-sign-in";

export const emailRequests: RequestHandlers<"email"> = {
  getSupportedProviders: () => EmailProviderFactory.getProviderInfo(),
  getOAuthTimeout: () => ({ timeoutSeconds: EmailSignInService.getInstance().getOAuthTimeout() }),
  cancelOAuthFlow: ({ provider, cancellationId }) => {
    try {
      const success = EmailSignInService.getInstance().cancelOAuthFlow(provider, cancellationId);
      return { success };
    } catch {
      return { success: false };
    }
  },
};

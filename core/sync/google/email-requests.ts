/** What the window asks about sign-ins with e-mail accounts. */
import type { Feature, RequestHandlers } from "../../app/requests";
import { provideOwnerIdentity } from "../../data-service/service-access";
import { EmailProviderFactory, EmailSignInService } from "./email-sign-in";
import { getOwnerIdentityToken } from "./owner-identity";

export const emailRequests: RequestHandlers<"email"> = {
  getSupportedProviders: () => EmailProviderFactory.getProviderInfo(),
  getOAuthTimeout: () => ({ timeoutSeconds: EmailSignInService.getInstance().getOAuthTimeout() }),
  cancelOAuthFlow: (request) => {
    try {
      const { provider, cancellationId } = request;
      const success = EmailSignInService.getInstance().cancelOAuthFlow(provider, cancellationId);
      return { success };
    } catch {
      return { success: false };
    }
  },
};

export const googleAccounts: Feature = {
  requests: { email: emailRequests },
  start: () => provideOwnerIdentity(getOwnerIdentityToken),
};

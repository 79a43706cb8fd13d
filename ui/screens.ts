/** The screens outside all pages: before somebody is signed in, over the pages, and in their frame. */
import { screen } from "./shell/page/routing";

export const LoginScreenWithLanding = screen(
  async () => (await import("./access/unlock/login-screen")).LoginScreenWithLanding,
);
export const OnboardingFlow = screen(
  async () => (await import("./access/first-run/onboarding-flow")).OnboardingFlow,
);
export const ImportStatementStep = screen(
  async () =>
    (await import("./investments/funds/import/import-statement-step")).ImportStatementStep,
);
export const ClosingSessionOverlay = screen(
  async () => (await import("./access/unlock/closing-overlay")).ClosingSessionOverlay,
);
export const VaultStatus = screen(async () => (await import("./access/vault-status")).VaultStatus);
export const UpdatePill = screen(
  async () => (await import("./access/updates/update-pill")).UpdatePill,
);

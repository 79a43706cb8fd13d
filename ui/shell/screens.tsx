/**
 * The screens that the root, the frame and the routes show but other folders build. Each is loaded
 * when it is first needed, so that the window opens fast.
 */
import { type ComponentType, lazy } from "react";

function screen<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return lazy(async () => ({ default: await load() }));
}

/** Stands there until any of the others has loaded. */
export { LoadingScreen } from "./loading-screen";

export const LoginScreenWithLanding = screen(
  async () => (await import("../access/unlock/login-screen")).LoginScreenWithLanding,
);
export const OnboardingFlow = screen(
  async () => (await import("../access/first-run/onboarding-flow")).OnboardingFlow,
);
export const ClosingSessionOverlay = screen(
  async () => (await import("../access/unlock/closing-overlay")).ClosingSessionOverlay,
);
export const SyncStatusIndicator = screen(
  async () => (await import("../access/sync/sync-status-indicator")).SyncStatusIndicator,
);
export const ReadOnlyPill = screen(
  async () => (await import("../access/read-only/read-only-pill")).ReadOnlyPill,
);
export const SettingsPage = screen(
  async () => (await import("../access/settings/settings-page")).SettingsPage,
);

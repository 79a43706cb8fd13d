/** What the window asks about signing in and out, and about the session's time limit. */
import { AnalyticsService } from "../app/analytics";
import { answerOr } from "../app/refusal";
import { askingWindow, type Feature, type RequestHandlers } from "../app/requests";
import { platform } from "../platform/platform";
import { BackgroundTaskManager } from "../sync/background-task-manager";
import { SecurityService } from "./security-service";

const STAYS_ON_TOP_MS = 100;

export const securityRequests: Pick<
  RequestHandlers<"security">,
  | "verifyPassword"
  | "authenticateWithBiometrics"
  | "isBiometricAvailable"
  | "getBiometricType"
  | "logout"
  | "checkAuth"
  | "updateActivity"
  | "checkTimeout"
  | "getTimeout"
  | "setTimeout"
  | "setWindowTitle"
> = {
  async verifyPassword(password) {
    let isRight = false;
    try {
      isRight = await SecurityService.getInstance().authenticate(password);
      return isRight;
    } finally {
      reportSignIn(isRight ? "signed in" : "failed", "password");
    }
  },

  authenticateWithBiometrics: (reason) =>
    answerOr(
      async () => {
        if (platform().application.osName === "win32") await bringToFront();
        const result = await SecurityService.getInstance().authenticateWithBiometrics(reason);
        if (!result.cancelled) reportSignIn(result.success ? "signed in" : "failed", "biometric");
        return result;
      },
      "Error authenticating with biometrics:",
      () => {
        reportSignIn("failed", "biometric");
        return { success: false, error: "Internal error" };
      },
    ),

  isBiometricAvailable: () => SecurityService.getInstance().isBiometricAvailable(),
  getBiometricType: () => SecurityService.getInstance().getBiometricType(),

  logout: (reason) =>
    answerOr(
      async () => {
        await SecurityService.getInstance().logout();
        AnalyticsService.getInstance().track("user_logout", { reason: reason ?? "manual" });
        return true;
      },
      "Error logging out:",
      () => false,
    ),

  checkAuth() {
    const security = SecurityService.getInstance();
    return security.isAuthenticated() && !security.isSigningOut();
  },
  updateActivity() {
    SecurityService.getInstance().updateLastActivity();
    return true;
  },
  checkTimeout: () => SecurityService.getInstance().checkSessionTimeout(),
  getTimeout: () => SecurityService.getInstance().getSessionTimeout(),
  setTimeout: (seconds) =>
    answerOr(
      () => {
        SecurityService.getInstance().setSessionTimeout(seconds);
        return true;
      },
      "Error setting session timeout:",
      () => false,
    ),

  setWindowTitle: (title) =>
    answerOr(
      async () => {
        if (typeof title !== "string") return false;
        const window = askingWindow();
        if (window && !window.isDestroyed()) await window.setTitle(title);
        return true;
      },
      "Error setting window title:",
      () => false,
    ),
};

export const security: Feature = { requests: { security: securityRequests } };

/** The readiness of the vault and the background work go on behind the window's answer. */
function reportSignIn(outcome: "signed in" | "failed", method: "password" | "biometric"): void {
  if (outcome === "signed in") void BackgroundTaskManager.getInstance().onUserLogin();
  const event = outcome === "signed in" ? "user_login" : "user_login_failed";
  AnalyticsService.getInstance().track(event, { auth_method: method });
}

/** Windows shows its prompt above the window that is in front. */
async function bringToFront(): Promise<void> {
  const window = askingWindow();
  if (!window || window.isDestroyed()) return;
  await window.show();
  await window.setAlwaysOnTop(true);
  await window.focus();
  platform().clock.after(STAYS_ON_TOP_MS, () => {
    if (!window.isDestroyed()) void window.setAlwaysOnTop(false).catch(() => {});
  });
}

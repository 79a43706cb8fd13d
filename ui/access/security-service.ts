/** Sign-in, session and password reset. Each screen deals with failures in its own way. */
import type { BridgeApi } from "../../common/bridge/desktop-bridge";
import { buildFacade } from "../shell/bridge/facade";
import { logger } from "../shell/bridge/logger";

/**
 * Two operations answer with this wrapped form. `retryPasswordResetUpload` answers with the inner
 * object alone, so its entry takes that out.
 */
const noReset = { passwordReset: { success: false, message: "Not available in web" } };

/**
 * Each `outside` value is what a screen gets where there is no bridge, in the shape that the real
 * operation answers with. That way a screen needs no check of its own: `getTimeout`, for one,
 * still gives 600.
 */
export const securityService = buildFacade(
  "SecurityService",
  (api) => api.security && securityOperations(api.security),
  {
    verifyPassword: { outside: false },
    authenticateWithBiometrics: { outside: { success: false, error: "Not available in web" } },
    isBiometricAvailable: { outside: false },
    getBiometricType: { outside: null },
    validateRecoveryKeysAndFetchEmail: { outside: { canReset: false } },
    verifyEmailOwnership: {
      outside: {
        verified: false,
        errorCode: "UNAVAILABLE",
        message: "Not available in web environment",
      },
    },
    acquireSyncLock: { outside: { ready: false, reason: "failed" } },
    resetPassword: { outside: noReset },
    commitPasswordReset: { outside: noReset },
    retryPasswordResetUpload: { outside: noReset.passwordReset },
    cleanupPasswordResetSession: { outside: { success: false, error: "Not available in web" } },
    logout: { outside: false },
    clearRecoverySession: { outside: false },
    checkAuth: { outside: false },
    updateActivity: { outside: false },
    checkTimeout: { outside: false },
    getTimeout: { outside: 600 },
    setTimeout: { outside: false },
  },
);

/**
 * Takes `setWindowTitle` out, so screens can't reach it through this service. The rest is spread
 * in as it is, and the two operations below must come after the spread to replace their namesakes.
 */
function securityOperations({ setWindowTitle: _, ...group }: BridgeApi["security"]) {
  return {
    ...group,
    async getBiometricType() {
      logger.debug("🔒 SecurityService: Requesting biometric type from backend...");
      const type = await group.getBiometricType();
      logger.debug("🔒 SecurityService: Received biometric type:", type);
      return type;
    },
    // An empty id counts as none: the bridge is then called with no argument at all, not with an
    // object that holds an empty id.
    verifyEmailOwnership: (cancellationId?: string) =>
      cancellationId
        ? group.verifyEmailOwnership({ cancellationId })
        : group.verifyEmailOwnership(),
  };
}

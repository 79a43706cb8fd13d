/**
 * A sign-in that runs in the system's browser and can be called off from here. Whether it was called
 * off in time is for the core to say: one that had gone through already counts, whatever was pressed.
 */
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";

export interface SignInAttempt<Answer> {
  /** What came of it; null when it was called off. It fails as the request does. */
  outcome: Promise<Answer | null>;
  /** Only the first call asks the core. */
  cancel(): Promise<void>;
}

export function beginSignIn<Answer extends object>(
  provider: string,
  request: (cancellationId: string) => Promise<Answer>,
): SignInAttempt<Answer> {
  const cancellationId = crypto.randomUUID();
  let cancelling: Promise<void> | undefined;
  let endAsCancelled = () => {};

  const outcome = new Promise<Answer | null>((resolve, reject) => {
    endAsCancelled = () => resolve(null);
    // An answer that comes while the core is still being asked waits for what the core says.
    request(cancellationId)
      .finally(() => cancelling)
      .then(resolve, reject);
  });

  const askToCancel = async () => {
    if (await cancelFlow({ provider: provider.toLowerCase(), cancellationId })) endAsCancelled();
  };
  return {
    outcome,
    cancel() {
      cancelling ??= askToCancel();
      return cancelling;
    },
  };
}

/** When nobody can say, the user's word holds. */
async function cancelFlow(flow: { provider: string; cancellationId: string }): Promise<boolean> {
  try {
    return (await desktopBridge()?.api.email.cancelOAuthFlow(flow))?.success ?? true;
  } catch (error) {
    logger.error("Failed to cancel OAuth flow:", error);
    return true;
  }
}

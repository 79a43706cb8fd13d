/**
 * A sign-in that runs in the system's browser and can be called off from here. Whether it was called
 * off in time is for the core to say: one that had gone through already counts, whatever was pressed.
 */
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";

/** How a sign-in was called off: by the user, or because the time was up. */
export type CalledOff = "cancelled" | "timeout";

export interface SignInAttempt<Answer> {
  /** What came of it, or how it was called off. It fails as the request does. */
  outcome: Promise<Answer | CalledOff>;
  /** Only the first call asks the core. */
  cancel(how: CalledOff): Promise<void>;
}

export function beginSignIn<Answer extends object>(
  provider: string,
  request: (cancellationId: string) => Promise<Answer>,
): SignInAttempt<Answer> {
  const cancellationId = crypto.randomUUID();
  let cancelling: Promise<void> | undefined;
  let callOff = (_how: CalledOff) => {};

  const outcome = new Promise<Answer | CalledOff>((resolve, reject) => {
    callOff = resolve;
    // An answer that comes while the core is still being asked waits for what the core says.
    request(cancellationId)
      .finally(() => cancelling)
      .then(resolve, reject);
  });

  const askToCancel = async (how: CalledOff) => {
    if (await cancelFlow({ provider: provider.toLowerCase(), cancellationId })) callOff(how);
  };
  return {
    outcome,
    cancel(how) {
      cancelling ??= askToCancel(how);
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

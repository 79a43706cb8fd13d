/** What the window asks about new versions of the application. */
import type { CommandResult, Failure } from "../../common/records/results";
import type { UpdateRequests } from "../../common/records/updates";
import { answerOr, readableMessageOf } from "../app/refusal";
import type { Feature, RequestHandlers } from "../app/requests";
import { requestsEnded } from "../app/unanswered";
import { platform } from "../platform/platform";
import { AutoUpdateService } from "./auto-update-service";

/** A statement or a scan may be on its way into the vault, which closes for the installer. */
const LAST_REQUESTS_QUIET_MS = 100;
const LAST_REQUESTS_LIMIT_MS = 10_000;

const service = () => AutoUpdateService.getInstance();
const failure = (error: unknown): Failure => ({
  success: false,
  error: readableMessageOf(error) ?? "Unknown error",
});

const updateRequests: RequestHandlers<"update"> = {
  check: () =>
    answerOr(
      async (): Promise<ReturnType<UpdateRequests["check"]>> => {
        if (!platform().application.isPackaged) {
          const message = "Updates are disabled in development.";
          return { success: true, skipped: true, message };
        }
        await service().checkForUpdates();
        return { success: true };
      },
      "Error checking for updates:",
      failure,
    ),
  install: () =>
    answerOr(
      async (): Promise<CommandResult> => {
        if (service().getUpdateStatus().downloaded)
          await requestsEnded(LAST_REQUESTS_QUIET_MS, LAST_REQUESTS_LIMIT_MS, 1);
        await service().installUpdate();
        return { success: true };
      },
      "Error installing update:",
      failure,
    ),
  getStatus: () =>
    answerOr(
      () => service().getUpdateStatus(),
      "Error getting update status:",
      () => null,
    ),
  getPostUpdateInfo: () =>
    answerOr(
      () => service().getPostUpdateInfo(),
      "Error getting post-update info:",
      () => ({ show: false, version: "" }),
    ),
  setBetaChannel: (enabled) =>
    answerOr<CommandResult>(
      () => {
        service().setBetaChannel(enabled);
        return { success: true };
      },
      "Error setting beta channel:",
      failure,
    ),
  isBetaEnabled: () =>
    answerOr(
      () => service().isBetaChannelEnabled(),
      "Error checking beta status:",
      () => false,
    ),
};

export const updates: Feature = { requests: { update: updateRequests } };

/** Where the application's own updates stand. */
import type { CommandResult, Failure, Success } from "./results";

export interface UpdateStatus {
  checking: boolean;
  available: boolean;
  downloaded: boolean;
  version?: string;
  releaseDate?: string;
  releaseNotes?: string;
  error?: string;
}

/** `show` is true once, at the first start after an update. */
export interface PostUpdateInfo {
  show: boolean;
  version: string;
}

export interface UpdateRequests {
  check(): Success<{ skipped?: true; message?: string }> | Failure;
  install(): CommandResult;
  getStatus(): UpdateStatus | null;
  getPostUpdateInfo(): PostUpdateInfo;
  setBetaChannel(enabled: boolean): CommandResult;
  isBetaEnabled(): boolean;
}

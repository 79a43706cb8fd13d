/** What a failure of Google Drive means: whether to try again, and what the user reads. */
import { SIGN_IN_HAS_ENDED } from "../../app/kept-failures";
import { GoogleError } from "./google-request";

const RATE_LIMITS = ["userRateLimitExceeded", "rateLimitExceeded", "dailyLimitExceeded"];
const PASSING_STATUSES = [429, 500, 502, 503, 504];

/** Troubles that pass by themselves. Google answers 403 both for "too fast" and for "not allowed". */
export function isRetryableError(error: unknown): boolean {
  if (!(error instanceof GoogleError)) return false;
  if (error.status === undefined) return error.code !== undefined;
  if (error.status === 403) return RATE_LIMITS.includes(getErrorReason(error) ?? "");
  return PASSING_STATUSES.includes(error.status);
}

export function getErrorReason(error: unknown): string | undefined {
  return error instanceof GoogleError ? error.reason : undefined;
}

/** The sign-in was made without leave to use Drive, and only another one can give it. */
export function lacksPermission(error: unknown): boolean {
  return getErrorReason(error) === "insufficientPermissions";
}

const SENTENCES: Record<number, string> = {
  403: "Access denied. Please check your Google Drive permissions.",
  404: "Drive folder not found.",
  429: "Rate limit exceeded. Please try again later.",
  500: "Google Drive service temporarily unavailable. Please try again.",
  502: "Google Drive service temporarily unavailable. Please try again.",
  503: "Google Drive service temporarily unavailable. Please try again.",
};

function formatDriveError({ reason, status, failureCode, message }: GoogleError): string {
  if (reason === "storageQuotaExceeded")
    return "Your Google storage is full. Please free up some space and try again.";
  if (status === 403 && RATE_LIMITS.includes(reason ?? "")) return SENTENCES[429] as string;
  if (failureCode === "signInLapsed") return SIGN_IN_HAS_ENDED;
  if (failureCode === "notSecure") return message;
  return SENTENCES[status ?? 0] ?? `Drive operation failed: ${message || "Unknown error"}`;
}

/** Its message is the user's sentence already. */
export class DriveError extends GoogleError {}

/**
 * The same failure with the user's sentence; it keeps the status, which callers decide by. What did
 * not come from Google stays as it is.
 */
export function asDriveError(error: unknown): unknown {
  // A write can fail with what was met before it, at the look at the edit lock.
  if (!(error instanceof GoogleError) || error instanceof DriveError) return error;
  return new DriveError(formatDriveError(error), error);
}

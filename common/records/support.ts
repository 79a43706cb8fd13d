/** A message to the support team. */

export const SUPPORT_CATEGORIES = [
  "General question",
  "Feature request",
  "Something isn't working",
] as const;

export const SUPPORT_SUBJECT_MAX_LENGTH = 200;

export const SUPPORT_UNREACHABLE = "Couldn’t send right now. Check your connection and try again.";

/**
 * Category and subject are plain strings: the compiler holds them neither to SUPPORT_CATEGORIES
 * nor to SUPPORT_SUBJECT_MAX_LENGTH, so that takes a check at run time.
 */
export interface ContactSupportRequest {
  category: string;
  subject: string;
  body: string;
}

export interface ContactSupportResult {
  success: boolean;
  submissionId?: string;
  error?: string;
}

export interface SupportRequests {
  submitContact(request: ContactSupportRequest): ContactSupportResult;
}

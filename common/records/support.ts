/** A message to the support team. */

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

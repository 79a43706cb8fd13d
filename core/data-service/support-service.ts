/** Sends a message to the support team, once: whether it arrived is for the sender to know. */
import {
  type ContactSupportRequest,
  type ContactSupportResult,
  SUPPORT_CATEGORIES,
  SUPPORT_SUBJECT_MAX_LENGTH,
  SUPPORT_UNREACHABLE,
} from "../../common/records/support";
import { ConfigService } from "../app/config";
import { HttpAuthError, HttpClientError, HttpServerError } from "../app/http-errors";
import { logger } from "../app/log";
import { DatabaseService } from "../store/database";
import { VantrelApiClient } from "./api-client";

const BODY_MAX_LENGTH = 10_000;
const LIMIT_MS = 30_000;

export async function submitContact(request: ContactSupportRequest): Promise<ContactSupportResult> {
  const { category = "", subject = "", body = "" } = request;
  const message = { category: category.trim(), title: subject.trim(), body: body.trim() };
  const fault = faultOf(message);
  if (fault) return { success: false, error: fault };
  try {
    const answer = await VantrelApiClient.getInstance().post<{ id?: string }>(
      "/api/v1/support/contact",
      {
        ...message,
        diagnostics: null,
        metadata: {
          app_version: ConfigService.getInstance().getAppVersion(),
          db_schema_version: DatabaseService.getInstance().getDbSchemaVersion(),
        },
      },
      { timeoutMs: LIMIT_MS },
    );
    const submissionId = answer?.id;
    logger.info("SupportService: contact submitted", { submissionId, category: message.category });
    return { success: true, ...(submissionId && { submissionId }) };
  } catch (error) {
    logger.error("SupportService: contact submit failed", error);
    return { success: false, error: sentenceFor(error) };
  }
}

function faultOf(message: { category: string; title: string; body: string }): string | undefined {
  const { category, title, body } = message;
  if (!SUPPORT_CATEGORIES.some((known) => known === category))
    return "Please choose what we can help with.";
  if (!title) return "Subject is required.";
  if (title.length > SUPPORT_SUBJECT_MAX_LENGTH) return "Subject is too long.";
  if (!body) return "Body is required.";
  return body.length > BODY_MAX_LENGTH ? "Body is too long." : undefined;
}

function sentenceFor(error: unknown): string {
  if (error instanceof HttpAuthError) return "Please sign in and try again.";
  if (error instanceof HttpClientError)
    return error.status === 422
      ? "Message is too long or invalid. Please check and try again."
      : "Could not send your message. Please try again.";
  if (error instanceof HttpServerError)
    return "Support is temporarily unavailable. Please try again shortly.";
  return SUPPORT_UNREACHABLE;
}

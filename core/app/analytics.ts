/**
 * The one gate for usage events, the core's own and the window's. It lets through a name and at
 * most ten short values, and never disturbs its callers.
 */
import { searchable } from "../../common/text";
import { setting } from "../platform/settings";
import { AnalyticsClient, type EventProperties } from "./analytics-client";
import { withoutPaths } from "./disk-paths";
import { logger } from "./log";

const MOST_PROPERTIES = 10;
const LONGEST_TEXT = 100;
/** Failures name the account that they happened to. */
const EMAIL_ADDRESS = /[^\s"'<>(),:;]+@[^\s"'<>(),:;]+/g;

export class AnalyticsService {
  private static instance: AnalyticsService | null = null;

  private enabled = true;
  private client: AnalyticsClient | null = null;

  static getInstance(): AnalyticsService {
    AnalyticsService.instance ??= new AnalyticsService();
    return AnalyticsService.instance;
  }

  initialize(): void {
    if (this.client) {
      logger.debug("AnalyticsService already initialized");
      return;
    }
    const key = setting("ZELVANTI_ANALYTICS_KEY");
    if (!key) {
      logger.warn("Analytics key not configured, analytics disabled");
      this.enabled = false;
      return;
    }
    try {
      this.client = new AnalyticsClient(setting("ZELVANTI_ANALYTICS_URL") ?? "", key);
      logger.info("AnalyticsService initialized successfully");
    } catch (error) {
      logger.error("Failed to initialize AnalyticsService:", error);
      this.enabled = false;
    }
  }

  track(eventName: string, properties?: Record<string, unknown>): void {
    if (!this.enabled || !this.client) return;
    const allowed = sanitize(properties);
    const sending = this.client.send(
      eventName,
      Object.keys(allowed).length > 0 ? allowed : undefined,
    );
    sending.catch((error) => logger.error(`Analytics event failed: ${eventName}`, error));
  }

  setEnabled(enabled: boolean): void {
    this.enabled = enabled;
    logger.info(`Analytics ${enabled ? "enabled" : "disabled"}`);
  }

  isAnalyticsEnabled(): boolean {
    return this.enabled && this.client !== null;
  }

  trackAuthSidecarFailure(operation: string, message: string): void {
    this.track("auth_sidecar_failed", { operation, error_message: message });
  }

  trackAuthKeyringFailure(operation: string, message: string): void {
    this.track("auth_keyring_failed", { operation, error_message: message });
  }

  trackAuthDatabaseFailure(operation: string, message: string): void {
    this.track("auth_database_failed", { operation, error_message: message });
  }
}

function sanitize(properties?: Record<string, unknown> | null): EventProperties {
  const allowed: EventProperties = {};
  for (const [name, value] of Object.entries(properties ?? {})) {
    if (Object.keys(allowed).length === MOST_PROPERTIES) break;
    if (typeof value === "string") {
      const withoutEmails = searchable(value).replace(EMAIL_ADDRESS, "[email]");
      allowed[name] = withoutPaths(withoutEmails).slice(0, LONGEST_TEXT);
    }
    if (typeof value === "number" || typeof value === "boolean") allowed[name] = value;
  }
  return allowed;
}

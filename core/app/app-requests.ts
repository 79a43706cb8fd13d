/** What the window asks of the application itself rather than of the vault. */
import { isAbsolute, relative, resolve, sep } from "node:path";
import type { CommandResult } from "../../common/records/results";
import { platform } from "../platform/platform";
import { AnalyticsService } from "./analytics";
import { ConfigService } from "./config";
import { type AuditEvent, auditLog, logger } from "./log";
import { PathManager } from "./paths";
import { messageOf } from "./refusal";
import { askingWindow, type Feature, type RequestHandlers } from "./requests";

export const appRequests: Omit<RequestHandlers<"app">, "getDbSchemaVersion"> = {
  getVersion: () => ConfigService.getInstance().getAppVersion(),
  getVaultLocation: () => ({ vaultPath: PathManager.getInstance().getVaultRoot() }),
  openVaultFolder,
};

async function openVaultFolder(): Promise<CommandResult> {
  try {
    const vault = resolve(PathManager.getInstance().getVaultRoot());
    const path = relative(resolve(PathManager.getInstance().getUserDataPath()), vault);
    const isOutside = path === ".." || path.startsWith(`..${sep}`) || isAbsolute(path);
    if (isOutside) return { success: false, error: "Invalid vault path" };
    const error = await platform().files.openFolder(vault);
    return error ? { success: false, error } : { success: true };
  } catch (error) {
    return { success: false, error: messageOf(error) || "Failed to open vault folder" };
  }
}

export const tourRequests: RequestHandlers<"tours"> = {
  isCompleted(tourId) {
    try {
      return isName(tourId) && ConfigService.getInstance().isTourCompleted(tourId);
    } catch (error) {
      logger.error("Error checking tour completion:", error);
      return false;
    }
  },
  markCompleted(tourId) {
    if (!isName(tourId)) return false;
    try {
      ConfigService.getInstance().markTourCompleted(tourId);
      return true;
    } catch (error) {
      logger.error("Error marking tour complete:", error);
      return false;
    }
  },
};

function isName(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

const analyticsRequests: RequestHandlers<"analytics"> = {
  track: (event, properties) => AnalyticsService.getInstance().track(event, properties),
};

export const linkRequests: Pick<RequestHandlers<"background">, "openExternal"> = {
  async openExternal(url) {
    const link = typeof url === "string" && URL.canParse(url) ? new URL(url) : null;
    if (!link || !["http:", "https:", "mailto:"].includes(link.protocol))
      return { success: false, error: "Only web and mail links can be opened." };
    // The rest of an address can hold names, codes and the text of a mail.
    const shown = link.protocol === "mailto:" ? link.protocol : `${link.protocol}//${link.host}`;
    try {
      await platform().files.openLink(link.href);
      logger.info("Opened external link:", shown);
      return { success: true };
    } catch (error) {
      logger.error("Failed to open external link:", shown, error);
      return { success: false, error: messageOf(error) || "Unknown error" };
    }
  },
};

/** The asking window draws its own title bar and controls itself through these. */
export const windowRequests: RequestHandlers<"window"> = {
  minimize: async () => askingWindow()?.minimize(),
  async maximize() {
    const window = askingWindow();
    if (await window?.isMaximized()) await window?.restore();
    else await window?.maximize();
  },
  close: async () => askingWindow()?.close(),
  isMaximized: async () => (await askingWindow()?.isMaximized()) ?? false,
  isFullScreen: async () => (await askingWindow()?.isFullScreen()) ?? false,
  async toggleFullScreen() {
    const window = askingWindow();
    await window?.setFullScreen(!(await window.isFullScreen()));
  },
};

const logRequests: RequestHandlers<"logger"> = {
  ...logger,
  // The names are the pages' own; the log takes them as they are.
  audit: { log: (event, ...details) => auditLog(event as AuditEvent, ...details) },
};

export const application: Feature = {
  requests: {
    app: appRequests,
    tours: tourRequests,
    analytics: analyticsRequests,
    background: linkRequests,
    window: windowRequests,
    logger: logRequests,
  },
};

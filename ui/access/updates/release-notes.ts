/** Shows what is new in a version, in the system's browser. */
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { getReleaseNotesUrlForVersion } from "../../shell/status/releases";

export async function openReleaseNotes(version?: string): Promise<void> {
  const url = getReleaseNotesUrlForVersion(version);
  logger.info("openReleaseNotes: opening", { url, version });
  const bridge = desktopBridge();
  if (!bridge) {
    window.open(url, "_blank", "noopener,noreferrer");
    return logger.info("openReleaseNotes: opened in a new tab");
  }
  if (!bridge.api.background?.openExternal) {
    return logger.warn("openReleaseNotes: background.openExternal not available");
  }
  const failed = (error: unknown) =>
    logger.error("openReleaseNotes: openExternal failed", { url, version, error });
  try {
    const answer = await bridge.api.background.openExternal(url);
    if (answer.success) logger.info("openReleaseNotes: opened successfully");
    else failed(answer.error);
  } catch (error) {
    failed(error);
  }
}

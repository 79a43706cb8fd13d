/**
 * The log of all pages. Its lines go to the core's log files without their secrets; during
 * development they also show in the window's console, errors always do.
 */
import { redactSensitive } from "../../../common/redaction";
import { desktopBridge, isAppDevelopment } from "./desktop-shell";

type Level = "info" | "warn" | "error" | "debug";

/** Begin with the name of the component and a colon; details follow as further values. */
export const logger = {
  info: (...values: unknown[]) => write("info", values, isAppDevelopment()),
  warn: (...values: unknown[]) => write("warn", values, isAppDevelopment()),
  error: (...values: unknown[]) => write("error", values, true),
  debug(...values: unknown[]) {
    if (isAppDevelopment()) write("debug", values, true);
  },
};

function write(level: Level, values: unknown[], isShown: boolean): void {
  const safe = redactSensitive(values) as unknown[];
  if (isShown) console[level](...safe);
  desktopBridge()?.logger?.[level]({ source: "frontend" }, ...safe);
}

/**
 * The two logs: `logger` for everything worth knowing when something went wrong, `auditLog` for
 * what happened to the vault's security. Both are files of one JSON record per line.
 */
import { join } from "node:path";
import { inspect } from "node:util";
import { redactSensitive } from "../../common/redaction";
import { now } from "../platform/now";
import { platform } from "../platform/platform";
import { setting } from "../platform/settings";
import { configureLogRotation, LogFile } from "./log-file";
import { PathManager } from "./paths";

export type LogLevel = "error" | "warn" | "info" | "debug";

export type AuditEvent =
  | "LOGIN"
  | "LOGOUT"
  | "PASSWORD_RESET"
  | "ONBOARDING"
  | "MUTUAL_FUND_STATEMENT_IMPORT"
  | "DOCUMENT_ADDED";

export interface LogRecord {
  time: Date;
  level: LogLevel;
  /** What the caller handed over. A first record with a `source` says who speaks, if not the core. */
  args: unknown[];
}

interface Logs {
  main: LogFile;
  audit: LogFile;
  isDevelopment: boolean;
  isPrinted: boolean;
}

/** Until the start has set the logs up, and in tests of single services, nothing is written. */
let logs: Logs | null = null;
/** In a thread beside the core, which must not write to the core's files itself. */
let passOn: ((level: LogLevel, args: unknown[]) => void) | null = null;

export function configureLogging(): void {
  const folder = PathManager.getInstance().getLogsDir();
  logs?.main.close();
  logs?.audit.close();
  const isDevelopment = !platform().application.isPackaged;
  logs = {
    main: new LogFile(join(folder, "zelvanti-main.jsonl")),
    audit: new LogFile(join(folder, "zelvanti-audit.jsonl")),
    isDevelopment,
    isPrinted: isDevelopment && setting("ZELVANTI_PRINT_LOG") !== "0",
  };
  configureLogRotation(logs.main, 3);
  configureLogRotation(logs.audit, 3);
}

export function passLogsOn(to: (level: LogLevel, args: unknown[]) => void): void {
  passOn = to;
}

export const logger = {
  info: (...args: unknown[]) => writeMain("info", args),
  warn: (...args: unknown[]) => writeMain("warn", args),
  error: (...args: unknown[]) => writeMain("error", args),
  debug: (...args: unknown[]) => writeMain("debug", args),
};

export function auditLog(event: AuditEvent, ...details: unknown[]): void {
  const current = logs;
  if (!current) return;
  neverFail(() => {
    const record = recordOf("info", [event, ...details]);
    if (current.isPrinted) print(record, "AUDIT");
    current.audit.append(formatAuditLogLine(record));
  });
}

function writeMain(level: LogLevel, args: unknown[]): void {
  if (passOn) return neverFail(() => passOn?.(level, args));
  const current = logs;
  if (!current || (level === "debug" && !current.isDevelopment)) return;
  neverFail(() => {
    const record = recordOf(level, args);
    if (current.isPrinted) print(record, level);
    current.main.append(formatMainLogLine(record));
  });
}

/** A full disk or an odd value must not stop the work that is being logged. */
function neverFail(write: () => void): void {
  try {
    write();
  } catch {}
}

function recordOf(level: LogLevel, args: unknown[]): LogRecord {
  const time = now();
  return { time, level, args: redactSensitive(args) as unknown[] };
}

export function formatMainLogLine({ time, level, args }: LogRecord): string {
  const { source, rest } = takeSource(args);
  return `${JSON.stringify({ timestamp: time.toISOString(), level, source, message: rest })}\n`;
}

export function formatAuditLogLine({ time, args }: LogRecord): string {
  const [event, ...given] = args;
  const { source, rest } = takeSource(given);
  return `${JSON.stringify({
    timestamp: time.toISOString(),
    source,
    event: event || "UNKNOWN_EVENT",
    details: rest.length === 1 ? rest[0] : rest,
  })}\n`;
}

function takeSource(args: unknown[]): { source: unknown; rest: unknown[] } {
  const [first, ...others] = args;
  if (typeof first !== "object" || first === null || !("source" in first)) {
    return { source: "backend", rest: args };
  }
  const { source, ...fields } = first;
  return { source, rest: Object.keys(fields).length === 0 ? others : [fields, ...others] };
}

function print({ time, args }: LogRecord, label: string): void {
  const two = (part: number) => String(part).padStart(2, "0");
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join(":");
  const milliseconds = String(time.getMilliseconds()).padStart(3, "0");
  const text = args.map((arg) => (typeof arg === "string" ? arg : inspect(arg))).join(" ");
  console.log(`${clock}.${milliseconds} [${label}] ${text}`);
}

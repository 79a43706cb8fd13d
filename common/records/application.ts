/** What the window asks of the application itself rather than of the vault. */
import type { CommandResult } from "./results";

export interface TourRequests {
  isCompleted(tourId: string): boolean;
  markCompleted(tourId: string): boolean;
}

export interface AnalyticsRequests {
  track(event: string, properties?: Record<string, unknown>): void;
}

export interface AppRequests {
  getVersion(): string;
  /** Null while the vault is closed. */
  getDbSchemaVersion(): number | null;
  getVaultLocation(): { vaultPath: string };
  openVaultFolder(): CommandResult;
}

/** Acts on the window that asks. */
export interface WindowRequests {
  minimize(): void;
  maximize(): void;
  close(): void;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  toggleFullScreen(): void;
}

/** The window's own lines in the core's two logs. */
export interface LogRequests {
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
  debug(...values: unknown[]): void;
  audit: { log(event: string, ...details: unknown[]): void };
}

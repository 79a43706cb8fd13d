export const CONNECTING_TO_DRIVE =
  "Connecting to your Google Drive. This usually takes a few seconds.";

/** Which explanations of the read-only state last, as opposed to those that pass by themselves. */
const DURABLE_KINDS = new Set([
  "locked",
  "offline",
  "refused",
  "signInRequired",
  "passwordChanged",
  "dataUpToDateFailed",
  "appOutdated",
  "failed",
]);

/** The read-only notice opens its dialog by itself for these. */
export function isDurableReadOnly(feedback: { kind: string } | null | undefined): boolean {
  return DURABLE_KINDS.has(feedback?.kind ?? "");
}

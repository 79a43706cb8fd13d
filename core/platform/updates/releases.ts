/** The maker's list of releases: where it is read from, and which of its entries can be trusted. */
import { createPublicKey, verify } from "node:crypto";
import { isNewer, isPreRelease } from "./versions";

export interface Release {
  version: string;
  date: string;
  /** A text, or a list of texts and of records with a `note`. */
  notes?: unknown;
  url: string;
  /** Of the package at `url`, in hexadecimal digits. */
  sha256: string;
  /** The maker's own, in base64, over what `signedText` says. */
  signature: string;
}

/** The highest one above the running version; null when there is none. */
export function newestRelease(
  list: unknown,
  running: string,
  withPreReleases: boolean,
): Release | null {
  if (!Array.isArray(list)) throw new Error("The list of new versions can't be read.");
  const newer = list
    .filter(isRelease)
    .filter(({ version }) => isNewer(version, running))
    .filter(({ version }) => withPreReleases || !isPreRelease(version));
  return newer.reduce<Release | null>(
    (best, release) => (best && !isNewer(release.version, best.version) ? best : release),
    null,
  );
}

function isRelease(entry: unknown): entry is Release {
  const { version, date, url, sha256, signature } = (entry ?? {}) as Record<string, unknown>;
  return [version, date, url, sha256, signature].every((field) => typeof field === "string");
}

/** Binds the package to its version: an older one can't be passed off as new. */
export const signedText = ({ version, sha256 }: Pick<Release, "version" | "sha256">) =>
  Buffer.from(`${version} ${sha256}`);

/** `makersKey` is an Ed25519 key, its standard form in base64. */
export function isSigned(release: Release, makersKey: string): boolean {
  const key = Buffer.from(makersKey, "base64");
  const publicKey = createPublicKey({ key, format: "der", type: "spki" });
  return verify(null, signedText(release), publicKey, Buffer.from(release.signature, "base64"));
}

/** Where a version's release notes are. */
import { APP_CONFIG } from "../app-config";

const { BASE, TAG_PREFIX } = APP_CONFIG.URLS.RELEASES;

export function getReleasesIndexUrl(): string {
  return BASE;
}

export function getReleaseTagUrl(version: string): string {
  const name = version.trim();
  const tag = name.startsWith(TAG_PREFIX) ? name : TAG_PREFIX + name;
  return `${BASE}/tag/${encodeURIComponent(tag)}`;
}

/** The page of all releases when the version isn't known. */
export function getReleaseNotesUrlForVersion(version: string | null | undefined): string {
  return version?.trim() ? getReleaseTagUrl(version) : getReleasesIndexUrl();
}

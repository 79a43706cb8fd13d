/** Where the icons of websites come from, for the pages that ask and the policy that lets them. */
import { testSetting } from "../platform/settings";

/** The first is asked by a site's domain, the second by the name of an icon file. */
const SERVICES = "https://www.google.com https://icons.duckduckgo.com";

export function iconServices(): string {
  return testSetting("ZELVANTI_ICON_SERVICES") ?? SERVICES;
}

/**
 * Every setting that the environment can give, in one list. The file "zelvanti.env" beside the
 * application may hold them too; a variable of the process goes first.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { PortalProvider } from "../../common/records/portals";

const SETTINGS = {
  ZELVANTI_DATA_FOLDER: "the per-user data folder, in place of the system's usual one",
  ZELVANTI_OS:
    'which system the application takes itself for elsewhere: "win32" (default) or "darwin"',
  ZELVANTI_BROWSER: "full path of the Chromium, Chrome or Edge that shows the windows",
  ZELVANTI_BROWSER_PORT:
    "lets a test reach the window of a development start; 0 takes any free port",
  ZELVANTI_COMPUTER_NAME: "this computer's name, in place of the system's",
  ZELVANTI_HARDWARE_ID: "what tells this computer from others, in place of the system's",
  ZELVANTI_OPENED_LINKS: "a file that takes down links in place of opening them",
  ZELVANTI_SAVE_TO: "the save dialog's answer, in place of asking",
  ZELVANTI_FRAMELESS: '"1" shows the window buttons that the pages draw for a frameless window',
  ZELVANTI_PAGE_SERVER: "where a development start finds its pages, in place of the built ones",
  ZELVANTI_PACKAGED: '"1" makes a development start behave like an installed build',
  ZELVANTI_VERSION: "the version that a development start takes itself for",
  ZELVANTI_CLOCK_AHEAD:
    "by how many milliseconds the clock of a development start, pages included, is ahead of the true time",
  ZELVANTI_SERVICE_URL:
    "base address of the scheme, price and support service; a release takes it only with https",
  ZELVANTI_ICON_SERVICES:
    "base addresses of the two services that have websites' icons, with a blank between them",
  ZELVANTI_GOOGLE_URL: "base address that stands in for all of Google's (a local double)",
  ZELVANTI_UPDATE_FEED: "where a development start finds the list of new versions",
  ZELVANTI_UPDATE_KEY: "the public key of whoever signs them there",
  ZELVANTI_INSTALLER: "the program that installs them there",
  ZELVANTI_CAMS_URL: "the page that sends fund statements, in place of the registrar's own",
  ZELVANTI_CDSL_URL: "the login page of the depository CDSL, in place of its own",
  ZELVANTI_NSDL_URL: "the login page of the depository NSDL, in place of its own",
  ZELVANTI_EPFO_URL: "the login page of the provident fund's portal, in place of its own",
  ZELVANTI_PORTAL_PATIENCE:
    "how many times longer than usual a development start waits for the portals' pages",
  ZELVANTI_PORTAL_DUMPS:
    '"1" lets a development start write the portals\' pages, holdings and all, to files in its data folder',
  ZELVANTI_DEVICE_UNLOCK: "the device-unlock program of a development start",
  ZELVANTI_ANALYTICS_URL: "where usage events go",
  ZELVANTI_ANALYTICS_KEY: "the application's key there; empty turns usage events off",
  ZELVANTI_PRINT_LOG: '"0" keeps the log of a development start off the terminal',
  ZELVANTI_STATEMENT_DUMPS:
    '"1" lets a development start write what it reads in statements, PANs and all, to temporary files',
  GOOGLE_OAUTH_CLIENT_ID: "identifier of the desktop sign-in client",
  GOOGLE_OAUTH_CLIENT_SECRET: "its secret",
} as const;

export type SettingName = keyof typeof SETTINGS;

export function setting(name: SettingName): string | null {
  return process.env[name] || null;
}

/**
 * A release is built with its maker's key and the address of its maker's list. Nothing around it takes
 * their place, and no setting that is meant for tests counts there.
 */
export const makersKey: string | null = import.meta.env.VITE_UPDATE_KEY || null;
const makersFeed: string | null = import.meta.env.VITE_UPDATE_FEED || null;

/** Null in a release. */
export function testSetting(name: SettingName): string | null {
  return makersKey ? null : setting(name);
}

/** Access tokens go there, so in a release nobody may read them on the way. */
export function serviceAddress(): string | null {
  const address = setting("ZELVANTI_SERVICE_URL");
  return makersKey && !address?.startsWith("https:") ? null : address;
}

export function updateSource(): { feed: string | null; makersKey: string | null } {
  return makersKey
    ? { makersKey, feed: makersFeed }
    : { makersKey: setting("ZELVANTI_UPDATE_KEY"), feed: setting("ZELVANTI_UPDATE_FEED") };
}

const PORTALS: Record<PortalProvider, [SettingName, address: string]> = {
  cams: [
    "ZELVANTI_CAMS_URL",
    "https://www.camsonline.com/Investors/Statements/Consolidated-Account-Statement",
  ],
  cdsl: ["ZELVANTI_CDSL_URL", "https://web.cdslindia.com/myeasitoken/Home/Login"],
  nsdl: ["ZELVANTI_NSDL_URL", "https://eservices.nsdl.com/SecureWeb/HomeLogin.jsp"],
  epfo: ["ZELVANTI_EPFO_URL", "https://passbook.epfindia.gov.in/MemberPassBook/login"],
};

/** The public page on which people sign in there; saved logins name it. */
export function portalAddress(provider: PortalProvider): string {
  return PORTALS[provider][1];
}

/** Where its window opens, and stored passwords go: outside of a release, a setting may choose the page. */
export function portalWindowAddress(provider: PortalProvider): string {
  return testSetting(PORTALS[provider][0]) ?? portalAddress(provider);
}

/** Names the data folder to a start that gets no variables of ours, as one by a link. */
export const FOLDER_ARGUMENT = "--data-folder=";

/** Reads `NAME=value` lines; what the process already has stays. */
export function loadSettingsFile(applicationFolder: string): void {
  // Only the first argument: what a link carries comes behind it.
  const argument = process.argv[2];
  if (argument?.startsWith(FOLDER_ARGUMENT))
    process.env.ZELVANTI_DATA_FOLDER = argument.slice(FOLDER_ARGUMENT.length);
  const path = join(applicationFolder, "..", "zelvanti.env");
  if (existsSync(path)) process.loadEnvFile(path);
}

/** Our own images and the marks of the storage providers. */
import { SignInProviderRegistry } from "../../common/sign-in";

/** Beside the page, from the `assets` folder. */
export const BRANDING_ASSETS = {
  LOGO_ICON: "./logo-icon.svg",
  LOGO_PRIMARY: "./logo-primary.svg",
  LOGO_WITH_TAGLINE: "./logo-with-tagline.svg",
  GOOGLE_DRIVE_MARK: "./google-drive.svg",
};

/**
 * One entry of DEFAULT_LOGOS. name and displayName may differ, as for gmail, which is shown as
 * Google. logoSvg holds SVG markup itself, not a path as in BRANDING_ASSETS.
 */
interface ProviderMark {
  id: string;
  name: string;
  displayName: string;
  logoSvg: string;
}

/**
 * Looked up once, when the module loads, and shared by the gmail and google entries. Without that
 * provider or its mark it is an empty string, so logoSvg stays a string.
 */
const googleMark = SignInProviderRegistry.getProviderInfo("gmail")?.logoSvg ?? "";

const dropboxMark = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 18 18" aria-hidden="true">
<path fill="#0061FF" d="M5 2 1 4.6 5 7.2l4-2.6zM13 2 9 4.6l4 2.6 4-2.6zM1 9.8l4 2.6 4-2.6-4-2.6zM13 7.2 9 9.8l4 2.6 4-2.6zM5 13.3l4 2.6 4-2.6-4-2.6z"/>
</svg>`;

/**
 * OneDrive and iCloud share this shape and differ only in the fill. The colour goes into the
 * markup as it is, so pass fixed values such as #0078D4.
 */
const cloud = (color: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" aria-hidden="true">
<path fill="${color}" d="M18.5 10.2A6.5 6.5 0 0 0 6.1 8.7 5.5 5.5 0 0 0 6.5 19.5h11.3a4.7 4.7 0 0 0 .7-9.3z"/>
</svg>`;

/** By lower-case id, for a provider that brings no mark of its own. */
export const DEFAULT_LOGOS: Record<string, ProviderMark> = {
  gmail: { id: "gmail", name: "Gmail", displayName: "Google", logoSvg: googleMark },
  google: { id: "google", name: "Google", displayName: "Google", logoSvg: googleMark },
  dropbox: { id: "dropbox", name: "Dropbox", displayName: "Dropbox", logoSvg: dropboxMark },
  onedrive: {
    id: "onedrive",
    name: "OneDrive",
    displayName: "Microsoft OneDrive",
    logoSvg: cloud("#0078D4"),
  },
  icloud: {
    id: "icloud",
    name: "iCloud",
    displayName: "Apple iCloud",
    logoSvg: cloud("#555555"),
  },
};

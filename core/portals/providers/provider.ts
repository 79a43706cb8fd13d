/** What the portals differ in, as one table for each, and what a capture sees of its window. */
import type { PortalProvider } from "../../../common/records/portals";
import type { EventPayloads } from "../../notices/event-broadcaster";
import type { PortalFrame } from "../../platform/platform";
import type { PortalPage } from "../windows/portal-page";

export interface PortalProviderConfig {
  id: PortalProvider;
  windowTitle: string;
  windowSize: { width: number; height: number };
  userAgent?: string;
  /** Tells by its address the page with the login form. */
  loginPage: RegExp;
  credentialCapture: CredentialSelectors;
  prefill: {
    /** The form can be used once this field shows. */
    waitForSelector: string;
    waitTimeoutMs: number;
    waitPollIntervalMs: number;
    /** Where each value goes, if not into the fields that the login is read from. */
    fields?: Record<string, string>;
    /** Choices to make in the form before. */
    steps?: PrefillStep[];
    focus?: string;
  };
  /** For a form that takes either of two logins: the choice to make, and the field that then shows. */
  loginModes?: Record<LoginMode, { choice: string; field: string }>;
  /** Shows while the portal asks for the one-time password. */
  otpSelector?: string;
  canceled: "cams-statement-canceled" | "cdsl-canceled" | "nsdl-canceled" | "epfo-canceled";
  analyticsOpened: string;
  /** Takes over what happens in a window once it is open. */
  startCapture(visit: Visit): PortalCapture;
}

type LoginMode = "pan" | "username";

/** By name, as typed at the login. */
export type PortalCredentials = Record<string, string>;

/** Where the login is read from, at the moment when it goes out. */
export interface CredentialSelectors {
  triggerSelector: string;
  fields: PortalCredentials;
  /** Fields whose content the portal replaces, so that what was typed counts. */
  passwordFields?: PortalCredentials;
  /** Signing in with a PAN alone: whether it was chosen, and the field. */
  panLogin?: { tabSelector: string; flagSelector: string; fieldSelector: string };
}

export type PrefillStep = { delayAfterMs: number } & (
  | { click: string }
  | { clickRadioByLabel: string }
);

/** What a login form is filled in with. */
export interface PortalPrefill {
  values: PortalCredentials;
  loginMode?: LoginMode;
}

/** One opened window, as its capture sees it. */
export interface Visit {
  readonly page: PortalPage;
  /** Hands over, once, what the window was opened for. */
  deliver<Name extends PayloadName>(name: Name, payload: EventPayloads[Name]): void;
  close(): void;
}

export type PayloadName =
  "cams-statement-submitted" | "cdsl-payload-ready" | "nsdl-payload-ready" | "epfo-payload-ready";

/** All of it happens on the portal's own pages only. Failures are logged, and the window stays. */
export interface PortalCapture {
  /** At every click on the login button, or Enter in a login field. */
  onCredentials(credentials: PortalCredentials): unknown;
  /** Nothing of the page has arrived yet. */
  onStart?(path: string): unknown;
  onLoad?(address: URL): unknown;
  onFrameLoad?(frame: PortalFrame): unknown;
  /** CDSL's own answer about an account. */
  onHoldings?(answer: unknown): unknown;
}

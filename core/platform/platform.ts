/**
 * The one door to the machine. Everything that the core asks of the operating system or of the
 * shell around its windows goes through this contract, so that another shell can take the place of
 * the present one by one new folder.
 */

/** The two systems the application is made for; on any other one a setting chooses. */
export type OsName = "darwin" | "win32";

export interface Platform {
  readonly application: Application;
  readonly windows: Windows;
  readonly files: Files;
  readonly secrets: Secrets;
  readonly deviceUnlock: DeviceUnlock;
  readonly updates: Updates;
  readonly clock: Clock;
}

// --- application ---------------------------------------------------------------------------------

export interface Application {
  /** What the shell around the windows can do; the pages draw only what makes sense there. */
  readonly abilities: {
    readonly framelessWindow: boolean;
    readonly alwaysOnTop: boolean;
    readonly developerTools: boolean;
  };
  readonly osName: OsName;
  /** The processor's name, "arm64" or "x64". */
  readonly architecture: string;
  /** True for an installed build. */
  readonly isPackaged: boolean;
  readonly version: string;
  readonly folders: {
    /** Where everything of this user lies; one running application per such folder. */
    readonly userData: string;
    /** The application's own files: pages, bridge script, pictures. */
    readonly application: string;
    /** What the installer put beside the application, when there is such a folder. */
    readonly resources: string | null;
  };
  /** The name people gave this computer. */
  computerName(): string;
  /** A text that stays with this computer's hardware and differs on any other; empty when unknown. */
  hardwareId(): string;

  /** Resolves when windows can be opened. */
  whenReady(): Promise<void>;
  /** Asks the application to end; listeners of `onQuitRequest` can hold it back. */
  requestQuit(): void;
  onQuitRequest(listener: (request: QuitRequest) => void): void;
  onSignal(signal: "SIGINT" | "SIGTERM" | "SIGHUP", listener: () => void): void;
  onLastWindowClosed(listener: () => void): void;
  /** The user brought the application to the front, or started it once more. */
  onActivated(listener: () => void): void;
  /** The system handed over a link of the application's own scheme. */
  onLinkOpened(listener: (url: string) => void): void;
  /** Ends the process at once. */
  exit(status: number): void;
  /**
   * For a start that can't go on: says why, on the terminal and, where there is a display, in a small
   * window of the system's, and ends the process once that was read.
   */
  giveUp(reason: string): Promise<void>;

  /**
   * Takes the one lock of the data folder. False: another process holds it and has been handed this
   * start's arguments. One that is ending is waited for; rejects when that takes longer than
   * `patienceMs`.
   */
  takeFolderLock(
    patienceMs: number,
    onLaterStart: (commandLine: string[]) => void,
  ): Promise<boolean>;
  /** Makes the system hand links of `scheme` to this application; throws when it refuses. */
  registerLinkScheme(scheme: string): void;
  /** Whether it did. */
  hasLinkScheme(): boolean;
  /** Follows the test that started this process, and nobody else; never in an installed build. */
  onDirection(follow: (name: string, args: unknown[]) => unknown): void;
}

export interface QuitRequest {
  /** Keeps the application running; whoever holds a request back asks again when ready. */
  holdBack(): void;
}

// --- windows and pages ---------------------------------------------------------------------------

export interface Windows {
  /** Answers every request of the main window's pages for one of the application's own addresses. */
  servePages(handler: (url: string) => Promise<PageAnswer>): void;
  /** The headers that every answer to the main window gets, in place of any it had. */
  setPageHeaders(headers: Record<string, string>): void;
  /** Answers requests of the main window's pages. A rejection reaches the page as an error with the same message. */
  onRequest(handler: (channel: string, args: unknown[], from: AppWindow) => Promise<unknown>): void;
  /** Takes one-way messages of the main window's pages. */
  onMessage(handler: (channel: string, args: unknown[], from: AppWindow) => void): void;

  open(options: WindowOptions): Promise<AppWindow>;
  /** Every open main window, the oldest first. */
  all(): AppWindow[];
  openPortal(options: PortalOptions): Promise<PortalWindow>;
}

export interface PageAnswer {
  status: number;
  headers?: Record<string, string>;
  body: Buffer | string;
}

export interface WindowOptions {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  maxWidth: number;
  maxHeight: number;
  icon: string | null;
  /** The script that runs before the first script of every page and publishes the bridge. */
  bridgeScript: string;
  /** Handed to the bridge script as the page's start arguments. */
  startArguments: string[];
}

export interface AppWindow {
  load(url: string): Promise<void>;
  /** Another one after each load, so that one can tell whether the page that asked is still there. */
  readonly pageNumber: number;
  /**
   * Sends to the page, in order; lost when nobody listens there. Ends when the page has dealt with it:
   * what it asked at once in return has arrived by then.
   */
  push(channel: string, ...args: unknown[]): Promise<void>;
  /**
   * Whether the user gave the present page the file at this path. The page was told the path just
   * before, and each time it was told counts once.
   */
  takePickedFile(path: string): boolean;
  isDestroyed(): boolean;

  minimize(): Promise<void>;
  maximize(): Promise<void>;
  restore(): Promise<void>;
  close(): Promise<void>;
  show(): Promise<void>;
  focus(): Promise<void>;
  setFullScreen(on: boolean): Promise<void>;
  isMinimized(): Promise<boolean>;
  isMaximized(): Promise<boolean>;
  isFullScreen(): Promise<boolean>;
  setTitle(title: string): Promise<void>;
  setAlwaysOnTop(on: boolean): Promise<void>;
  openDeveloperTools(): Promise<void>;

  on(event: "loaded" | "focused" | "closed", listener: () => void): void;
  on(event: "load-failed", listener: (code: string, description: string) => void): void;
  on(event: "process-gone", listener: (details: string) => void): void;
}

/** A window on a foreign site: its own memory-only cookies, gone when it closes. */
export interface PortalOptions {
  url: string;
  title: string;
  /** Of the page, not of the window around it. It opens over the middle of the main window. */
  width: number;
  height: number;
  userAgent?: string;
  /** Lies over the page, and over those that follow, until it is taken away. */
  cover?: PortalCover;
  /**
   * Runs in every page and in its frames of the same site, before their own scripts, in a world that
   * these can't see. It finds one function there, `portal.send(channel, ...args)`, for plain values,
   * and nothing else of the application.
   */
  pageScript?: string;
  onMessage?: (channel: string, args: unknown[], from: PortalSender) => void;
}

/** Says where a message comes from, whatever the page there would like to be. */
export interface PortalSender {
  readonly origin: string;
  /** False in frames and pop-ups. */
  readonly isMainPage: boolean;
}

/** What people read while they wait. */
export interface PortalCover {
  label: string;
  /** What is said below it when it has taken so long. */
  statuses: { afterMs: number; text: string }[];
}

export interface PortalFrame {
  readonly id: string;
  readonly name: string;
  readonly url: string;
}

/** Its events tell of the main page and its frames, not of pop-ups. */
export interface PortalWindow {
  /** Never fails; "load-failed" tells. */
  load(url: string): Promise<void>;
  url(): string;
  /**
   * Runs a script beside the page, or beside one of its frames, and answers its value. It shares only
   * the elements with the page, which can neither read nor bend it.
   */
  run<T>(script: string, frameId?: string): Promise<T>;
  /** Runs it among the page's own scripts, for what only these have. It must hold no secret. */
  runInPage<T>(script: string): Promise<T>;
  frames(): PortalFrame[];
  uncover(): Promise<void>;
  focus(): Promise<void>;
  close(): Promise<void>;
  isDestroyed(): boolean;
  on(event: "page-loaded", listener: (url: string) => void): void;
  on(event: "frame-loaded", listener: (frame: PortalFrame) => void): void;
  on(event: "load-failed", listener: (url: string, description: string) => void): void;
  on(event: "closed", listener: () => void): void;
}

// --- files ---------------------------------------------------------------------------------------

export interface Files {
  /** Asks where to save; null when the user thought better of it. Rejects when nobody could be asked. */
  askWhereToSave(options: { title: string; suggestedName: string }): Promise<string | null>;
  /** Opens a folder in the system's file manager; answers the system's error text, empty when it worked. */
  openFolder(path: string): Promise<string>;
  /** Opens a web or mail link in the program the user has for it. Callers check the link first. */
  openLink(url: string): Promise<void>;
}

// --- secrets -------------------------------------------------------------------------------------

export interface Secrets {
  /** The system's credential store, by service and account name. Each call may reject. */
  readonly store: CredentialStore;
  /** Sealing for this user and this process only: what was sealed can't be opened after a restart. */
  canSeal(): boolean;
  seal(secret: Uint8Array): Buffer;
  /** A fresh copy, which the caller wipes. */
  open(sealed: Uint8Array): Buffer;
}

export interface CredentialStore {
  set(service: string, account: string, value: string): Promise<void>;
  get(service: string, account: string): Promise<string | null>;
  /** False when there was no such entry. */
  delete(service: string, account: string): Promise<boolean>;
}

// --- device unlock -------------------------------------------------------------------------------

/** The small program beside the application that unlocks with the device's own means. */
export interface DeviceUnlock {
  /** Where the program should lie on this system; null when a development start has none. */
  programPath(): string | null;
  /**
   * Starts the program, hands it one line and waits until it ends; it is ended at the limit. The end of
   * the application doesn't wait for a question, which changes nothing.
   */
  run(
    program: string,
    line: string,
    limitMs: number,
    isQuestion?: boolean,
  ): Promise<ProgramOutcome>;
}

export interface ProgramOutcome {
  ended: "by-itself" | "at-limit" | "not-started";
  exitCode: number | null;
  output: string;
  errorOutput: string;
}

// --- updates -------------------------------------------------------------------------------------

/** Newer versions of the application, from its maker's list; what is offered there is fetched at once. */
export interface Updates {
  /** Whether the end of the application installs what is ready. */
  installsAtEnd: boolean;
  /** Pre-releases count as well, or no longer: then one that was fetched is given up. */
  offerPreReleases(on: boolean): void;
  /** Ends when it is known what there is; a package may still be on its way then. */
  check(): Promise<void>;
  /**
   * Null unless the fetched package is still what its maker signed. The answer ends the application,
   * installs the package unseen and starts the new version.
   */
  prepareInstall(): Promise<(() => Promise<void>) | null>;
  onEvent(listener: (event: UpdateEvent) => void): void;
}

/** `notes` are as the maker's list has them. */
export type UpdateEvent =
  | { type: "checking" }
  /** `isThere`: it was fetched before. */
  | { type: "available"; version: string; date: string; notes: unknown; isThere: boolean }
  | { type: "not-available"; version: string }
  | { type: "progress"; percent: number; transferred: number; total: number }
  | { type: "downloaded"; version: string; notes: unknown }
  | { type: "error"; error: unknown };

// --- clock ---------------------------------------------------------------------------------------

/** Time and timers. Tests put their own in place. */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number;
  /** Runs once after a while; the answer takes it back. */
  after(ms: number, run: () => void): () => void;
  /** Runs again and again; the answer stops it. */
  every(ms: number, run: () => void): () => void;
  sleep(ms: number): Promise<void>;
  /**
   * Milliseconds that this process has computed. None pass while the computer sleeps, and few while it
   * is busy with other programs.
   */
  computed(): number;
}

// --- the one in use ------------------------------------------------------------------------------

let current: Platform | null = null;

/** Puts a platform in place; the start does so first of all, and so does every test. */
export function usePlatform(platform: Platform): void {
  current = platform;
}

export function platform(): Platform {
  if (!current) throw new Error("No platform is in use yet");
  return current;
}

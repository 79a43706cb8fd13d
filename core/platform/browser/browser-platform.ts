/** The platform of this application: an installed browser for the windows, the system for the rest. */
import { existsSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { BrowserContext, Page } from "playwright-core";
import { PAGES_ORIGIN } from "../../../common/pages";
import { clockAhead, systemClock } from "../clock";
import { computerName, hardwareId, osName, registerLinkScheme, userDataFolder } from "../computer";
import { switchCrashReportsOff } from "../crash-reports";
import { openCredentialStore } from "../credential-store";
import { refuseDebuggers, withoutDebugger } from "../debugger";
import { openDeviceUnlock } from "../device-unlock";
import { systemFiles } from "../files";
import { refuseLaterStarts, releaseFolderLock, takeFolderLock } from "../folder-lock";
import { showMessageBox } from "../message-box";
import type {
  Application,
  AppWindow,
  Platform,
  QuitRequest,
  WindowOptions,
  Windows,
} from "../platform";
import { linesPrinted } from "../printer.mjs";
import { processSealing } from "../sealing";
import { FOLDER_ARGUMENT, makersKey, setting, testSetting, updateSource } from "../settings";
import { followStarter } from "../starter";
import { trustWhatSystemTrusts } from "../system-certificates";
import { startInstaller } from "../updates/installer";
import { UpdateClient } from "../updates/update-client";
import { hasDisplay, outlivesItsWindows, startBrowser } from "./browser";
import { Listeners } from "./listeners";
import { type MainWindow, openMainWindow, type WindowHandlers } from "./main-window";
import { passOnPages } from "./ordinary-browser";
import { openPortalWindow } from "./portal-window";

/** How long the browser, and a program that unlocks with the device, may take to end. */
const CLOSING_LIMIT_MS = 5000;
/** How long after its last window a browser that was quit may take to end. */
const QUITTING_MS = 2000;

/**
 * `applicationFolder` holds what the build made: the pages, the bridge script, the core. `report` takes
 * lines for the log, which isn't set up yet.
 */
export function createBrowserPlatform(
  applicationFolder: string,
  report: (line: string) => void,
): Platform {
  switchCrashReportsOff();
  refuseDebuggers();
  trustWhatSystemTrusts(osName(), report);
  const listeners = new Listeners();
  const userData = userDataFolder();
  const isPackaged = makersKey !== null || setting("ZELVANTI_PACKAGED") === "1";
  const ahead = isPackaged ? 0 : Number(setting("ZELVANTI_CLOCK_AHEAD"));
  let hasLinkScheme = false;
  const windows = new BrowserWindows(
    applicationFolder,
    join(userData, "browser"),
    ahead,
    () => listeners.emit("last-window-closed"),
    () => application.requestQuit(),
  );

  const deviceUnlock = openDeviceUnlock({
    isPackaged,
    osName: osName(),
    resources: join(applicationFolder, ".."),
    dataFolder: userData,
  });

  const end = (status: number) => {
    const ended = Promise.all([windows.end(), deviceUnlock.end(CLOSING_LIMIT_MS)]);
    const lastSteps = ended.then(() => updates.applicationEnds());
    void lastSteps.finally(linesPrinted).finally(() => process.exit(status));
  };

  const application: Application = {
    // An installed browser draws its own frame; journeys look at the pages' buttons all the same.
    abilities: {
      framelessWindow: setting("ZELVANTI_FRAMELESS") === "1",
      alwaysOnTop: false,
      developerTools: false,
    },
    osName: osName(),
    architecture: process.arch,
    isPackaged,
    version: testSetting("ZELVANTI_VERSION") ?? applicationVersion(applicationFolder),
    folders: { userData, application: applicationFolder, resources: null },
    computerName,
    hardwareId,
    whenReady: async () => {},
    requestQuit() {
      refuseLaterStarts();
      windows.cancelQuestions();
      let held = false;
      const request: QuitRequest = {
        holdBack: () => {
          held = true;
        },
      };
      listeners.emit("quit-request", request);
      if (!held) end(0);
    },
    onQuitRequest: (listener) => listeners.on("quit-request", listener),
    onSignal: (signal, listener) =>
      void process.on(signal, () => {
        refuseLaterStarts();
        windows.cancelQuestions();
        listener();
      }),
    onLastWindowClosed: (listener) => listeners.on("last-window-closed", listener),
    onActivated: (listener) => listeners.on("activated", listener),
    // A link comes as an argument of a later start.
    onLinkOpened: () => {},
    exit: end,
    async giveUp(reason) {
      await windows.end();
      // Whoever mends the cause and starts again needn't close the message first.
      refuseLaterStarts();
      releaseFolderLock();
      const title = "Zelvanti can't start";
      console.error(`${title}.\n${reason}`);
      if (hasDisplay()) await showMessageBox(title, reason);
      await linesPrinted();
      process.exit(1);
    },
    async takeFolderLock(patienceMs, onLaterStart) {
      const commandLine = process.argv.slice(2);
      const isFirst = await takeFolderLock(userData, commandLine, patienceMs, (later) => {
        onLaterStart(later);
        // Starting the application once more is how one comes back to it.
        listeners.emit("activated");
      });
      // Without a window nothing else would keep the process running until somebody ends it.
      if (isFirst) systemClock.every(3_600_000, () => {});
      return isFirst;
    },
    registerLinkScheme(scheme) {
      registerLinkScheme(scheme, [
        process.execPath,
        ...withoutDebugger(...process.argv.slice(1, 2)),
        ...(setting("ZELVANTI_DATA_FOLDER") ? [FOLDER_ARGUMENT + resolve(userData)] : []),
      ]);
      hasLinkScheme = true;
    },
    hasLinkScheme: () => hasLinkScheme,
    onDirection(follow) {
      if (!isPackaged) followStarter(follow);
    },
  };

  const updates = new UpdateClient({
    ...updateSource(),
    version: application.version,
    folder: join(userData, "updates"),
    startInstaller: (...args) => startInstaller(testSetting("ZELVANTI_INSTALLER"), ...args),
    requestQuit: application.requestQuit,
  });

  return {
    application,
    windows,
    updates,
    files: systemFiles,
    secrets: { store: openCredentialStore(userData, report), ...processSealing },
    deviceUnlock,
    clock: clockAhead(ahead),
  };
}

function applicationVersion(applicationFolder: string): string {
  for (const folder of [applicationFolder, join(applicationFolder, "..")]) {
    const file = join(folder, "package.json");
    if (existsSync(file)) return JSON.parse(readFileSync(file, "utf8")).version;
  }
  return "0.0.0";
}

class BrowserWindows implements Windows {
  private browser: Promise<BrowserContext> | null = null;
  private open_: MainWindow[] = [];
  /** The windows open one after the other, so that each gets a page of its own. */
  private opening: Promise<unknown> = Promise.resolve();
  /** One that we have let go of already. */
  private closing: Promise<void> = Promise.resolve();
  private ending: Promise<void> | null = null;
  private isPictureTaken = false;
  private readonly handlers: WindowHandlers = {
    page: async () => ({ status: 404, body: "" }),
    headers: {},
    request: async () => {
      throw new Error("Nobody answers here yet");
    },
    message: () => {},
    openLink: (url) => void openOutside(url),
  };

  constructor(
    private readonly applicationFolder: string,
    private readonly profileFolder: string,
    private readonly clockAhead: number,
    private readonly onLastClosed: () => void,
    /** The person quit the browser, which on macOS is a program like any other. */
    private readonly onQuit: () => void,
  ) {}

  servePages: Windows["servePages"] = (handler) => {
    this.handlers.page = handler;
  };
  setPageHeaders: Windows["setPageHeaders"] = (headers) => {
    this.handlers.headers = headers;
  };
  onRequest: Windows["onRequest"] = (handler) => {
    this.handlers.request = handler;
  };
  onMessage: Windows["onMessage"] = (handler) => {
    this.handlers.message = handler;
  };

  open: Windows["open"] = (options) => this.inTurn(() => this.openNext(options));

  private inTurn<Window>(open: () => Promise<Window>): Promise<Window> {
    const opened = this.opening.then(open);
    this.opening = opened.catch(() => {});
    return opened;
  }

  private async openNext(options: WindowOptions): Promise<MainWindow> {
    const context = await this.runningBrowser(options);
    const page = this.unusedPage(context) ?? (await context.newPage());
    const scripts = [
      join(this.applicationFolder, "platform", "page-transport.js"),
      options.bridgeScript,
    ];
    const window = await openMainWindow(
      page,
      options,
      {
        platform: osName(),
        startArguments: options.startArguments,
        clockAhead: this.clockAhead,
      },
      scripts.map((script) => readFileSync(script, "utf8")),
      this.handlers,
    );
    this.open_.push(window);
    window.on("closed", () => this.closed(window));
    if (!hasDisplay() && setting("ZELVANTI_BROWSER_PORT") === null)
      window.on("loaded", () => void this.showPicture(window).catch(() => {}));
    return window;
  }

  /** Without a display nobody sees the window, so its first page, and only that, is there as a picture. */
  private async showPicture(window: MainWindow): Promise<void> {
    if (this.isPictureTaken) return;
    this.isPictureTaken = true;
    const path = join(this.profileFolder, "..", "window.png");
    await systemClock.sleep(1500);
    await window.picture(path);
    console.log(`There is no display here, so its window can't be seen. Its first page: ${path}`);
  }

  all = (): AppWindow[] => this.open_.filter((window) => !window.isDestroyed());

  cancelQuestions(): void {
    for (const window of this.open_) window.cancelQuestion();
  }

  openPortal: Windows["openPortal"] = (options) =>
    this.inTurn(async () => {
      const browser = (await this.browser)?.browser();
      if (!browser) throw new Error("A portal needs the main window to be open");
      return openPortalWindow(browser, options, (await this.open_[0]?.place()) ?? null);
    });

  /** Whoever asks again waits for the same end: until then the browser still writes. */
  end(): Promise<void> {
    this.ending ??= Promise.all([this.closing, closeInTime(this.browser)]).then(() => {});
    return this.ending;
  }

  private runningBrowser(size: { width: number; height: number }): Promise<BrowserContext> {
    if (this.browser) return this.browser;
    const started = startBrowser(this.profileFolder, size);
    this.browser = started;
    started.then(
      (context) => {
        context.on("close", () => {
          // We let go of it before we close it.
          if (this.browser !== started || this.ending) return;
          this.browser = null;
          if (outlivesItsWindows()) this.onQuit();
        });
        context.on("page", (page) => void this.closeStray(page).catch(() => {}));
        if (osName() === "darwin") void passOnPages(context).catch(() => {});
      },
      () => {
        this.browser = null;
      },
    );
    return started;
  }

  /** What the browser opens besides our windows (by a menu, a shortcut, a page) closes at once. */
  private async closeStray(page: Page): Promise<void> {
    await this.opening;
    const isOurs = this.open_.some((window) => window.shows(page));
    if (!isOurs && !page.url().startsWith("devtools:")) await page.close();
  }

  /** A started browser has one empty page already. */
  private unusedPage(context: BrowserContext): Page | undefined {
    return this.open_.length === 0 ? context.pages()[0] : undefined;
  }

  private closed(window: MainWindow): void {
    this.open_ = this.open_.filter((one) => one !== window);
    if (this.open_.length > 0 || this.ending) return;
    this.onLastClosed();
    // The next window waits until it is known what closed this one.
    this.opening = this.opening.then(() => this.closeUnusedBrowser());
  }

  /**
   * The browser goes with its last window, and the next one starts it afresh. One that is being quit
   * closes its windows first, too, but then it ends by itself.
   */
  private async closeUnusedBrowser(): Promise<void> {
    const { browser } = this;
    await systemClock.sleep(QUITTING_MS);
    if (this.browser !== browser) return;
    this.browser = null;
    this.closing = closeInTime(browser);
    await this.closing;
  }
}

/** One that no longer answers is ended by the end of this process. */
async function closeInTime(browser: Promise<BrowserContext> | null): Promise<void> {
  const closed = browser?.then((context) => context.close()).catch(() => {});
  await Promise.race([closed, systemClock.sleep(CLOSING_LIMIT_MS)]);
}

/** Links lead out only to the web and to mail; a dropped file or anything else leads nowhere. */
async function openOutside(url: string): Promise<void> {
  if (!/^(https?|mailto):/i.test(url) || url.startsWith(PAGES_ORIGIN)) return;
  await systemFiles.openLink(url).catch(() => {});
}

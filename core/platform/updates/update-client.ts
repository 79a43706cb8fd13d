/**
 * Keeps the newest version of the application ready in the data folder. Nothing counts as ready, and
 * nothing is installed, that the maker hasn't signed.
 */
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { readText } from "../answer-length";
import type { UpdateEvent, Updates } from "../platform";
import { rename } from "../rename.mjs";
import { download, get, sha256Of } from "./download";
import { isSigned, newestRelease, type Release } from "./releases";
import { isPreRelease } from "./versions";

interface UpdateClientOptions {
  /** The running version. */
  version: string;
  /** Belongs to the client alone. */
  folder: string;
  /** Address of the maker's list; null in a build without one. */
  feed: string | null;
  /** The maker's public key; null in a build without one. */
  makersKey: string | null;
  /** Resolves once the installer has taken over: it waits for the end of this process. */
  startInstaller(packagePath: string, options: { startAgain: boolean }): Promise<void>;
  requestQuit(): void;
}

export class UpdateClient implements Updates {
  installsAtEnd = false;
  private offersPreReleases = false;
  private checking: Promise<void> | null = null;
  private underWay: { version: string; stop: AbortController; ended: Promise<void> } | null = null;
  private ready: Release | null = null;
  /** Belongs to the installer: whatever a check finds out meanwhile, its package stays. */
  private installing: Release | null = null;
  private lastStep: Promise<void> | null = null;
  private listener: (event: UpdateEvent) => void = () => {};

  constructor(private readonly options: UpdateClientOptions) {}

  onEvent(listener: (event: UpdateEvent) => void): void {
    this.listener = listener;
  }

  offerPreReleases(on: boolean): void {
    this.offersPreReleases = on;
    const { underWay } = this;
    // Switched on, the next check may find something better than what is on its way.
    if (underWay && (on || isPreRelease(underWay.version))) underWay.stop.abort();
    if (!on && this.ready && isPreRelease(this.ready.version)) {
      this.ready = null;
      this.removeAllBut(null);
    }
  }

  /** While a version is on its way, that is the answer. */
  async check(): Promise<void> {
    if (this.underWay && !this.underWay.stop.signal.aborted) return;
    this.checking ??= this.look().finally(() => {
      this.checking = null;
    });
    await this.checking;
  }

  private async look(): Promise<void> {
    this.listener({ type: "checking" });
    try {
      await this.underWay?.ended;
      const found = await this.find();
      if (!found) return this.listener({ type: "not-available", version: this.options.version });
      const { release, isThere } = found;
      const { version, date, notes } = release;
      this.ready = isThere ? release : null;
      this.listener({ type: "available", version, date, notes, isThere });
      if (isThere) this.listener({ type: "downloaded", version, notes });
      else this.fetch(release);
    } catch (error) {
      this.listener({ type: "error", error });
      throw error;
    }
  }

  private async find(): Promise<{ release: Release; isThere: boolean } | null> {
    const release = await this.newest();
    this.removeAllBut(release ?? this.ready);
    if (!release) return null;
    const { offersPreReleases } = this;
    const isThere = await this.isWhole(release);
    // The channel may have been changed while a large package was read.
    return offersPreReleases === this.offersPreReleases ? { release, isThere } : this.find();
  }

  private async newest(): Promise<Release | null> {
    const { feed, makersKey, version } = this.options;
    if (!feed || !makersKey) throw new Error("This build can't look for new versions.");
    const list = await readText(await get(feed))
      .then(JSON.parse)
      .catch(() => null);
    const release = newestRelease(list, version, this.offersPreReleases);
    if (release && !isSigned(release, makersKey))
      throw new Error(`Version ${release.version} isn't signed by its maker.`);
    return release;
  }

  private fetch(release: Release): void {
    const stop = new AbortController();
    const ended = this.fetchUntil(stop.signal, release).finally(() => {
      this.underWay = null;
    });
    this.underWay = { version: release.version, stop, ended };
  }

  /** Fails by its event only. */
  private async fetchUntil(stopped: AbortSignal, release: Release): Promise<void> {
    const path = this.pathOf(release);
    const unchecked = `${path}.part`;
    try {
      mkdirSync(this.options.folder, { recursive: true, mode: 0o700 });
      const sha256 = await download(release.url, unchecked, stopped, (progress) =>
        this.listener({ type: "progress", ...progress }),
      );
      stopped.throwIfAborted();
      if (sha256 !== release.sha256)
        throw new Error(`Version ${release.version} arrived damaged. It will be fetched again.`);
      rename(unchecked, path);
      this.ready = release;
      const { version, notes } = release;
      this.listener({ type: "downloaded", version, notes });
    } catch (error) {
      try {
        rmSync(unchecked, { force: true });
      } catch {} // On Windows a virus scanner may have it open; the next check removes it.
      if (!stopped.aborted) this.listener({ type: "error", error });
    }
  }

  // --- installing --------------------------------------------------------------------------------

  async prepareInstall(): Promise<(() => Promise<void>) | null> {
    const release = this.ready;
    this.installing = release;
    if (release && (await this.isWhole(release))) return () => this.install(release);
    this.installing = null;
    return null;
  }

  private async install(release: Release): Promise<void> {
    try {
      await this.startInstaller(release, { startAgain: true });
    } catch (error) {
      this.installing = null;
      throw error;
    }
    this.options.requestQuit();
  }

  /** The last thing that the application does, once, however often it is told to end. Never rejects. */
  applicationEnds(): Promise<void> {
    this.lastStep ??= this.installAtEnd();
    return this.lastStep;
  }

  private async installAtEnd(): Promise<void> {
    if (!this.installsAtEnd || !this.ready || this.installing) return;
    await this.startInstaller(this.ready, { startAgain: false }).catch(() => {});
  }

  /** The package has to be whole at this very moment. */
  private async startInstaller(release: Release, options: { startAgain: boolean }): Promise<void> {
    if (!(await this.isWhole(release))) throw new Error("No update downloaded");
    await this.options.startInstaller(this.pathOf(release), options);
  }

  // --- packages ----------------------------------------------------------------------------------

  private pathOf({ version }: Release): string {
    return join(this.options.folder, `${version}.package`);
  }

  private async isWhole(release: Release): Promise<boolean> {
    return (await sha256Of(this.pathOf(release))) === release.sha256;
  }

  private removeAllBut(kept: Release | null): void {
    const { folder } = this.options;
    const staying = [kept, this.installing].map((release) => release && this.pathOf(release));
    try {
      for (const name of readdirSync(folder))
        if (!staying.includes(join(folder, name))) rmSync(join(folder, name));
    } catch {} // There is no such folder yet, or the next check tries again.
  }
}

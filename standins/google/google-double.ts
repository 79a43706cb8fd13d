/**
 * A local double of Google: sign-in, user info and the application-data files of Drive, each account
 * with its own. It speaks the real protocols over HTTP, and can be told to make trouble.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { deserialize, serialize } from "node:v8";
import { answerControl, isControlRequest, type RunningServer, serve } from "../controls";
import { Accounts, DRIVE_SCOPE, SCOPES, type TokenAnswer } from "./accounts";
import { DriveApi } from "./drive-api";
import type { PlacedFile, StoredFile } from "./drive-space";
import { SearchIndex } from "./search-index";
import { CLIENT, SignInApi } from "./sign-in-api";
import {
  Dropped,
  type Operation,
  type SeenRequest,
  type Step,
  Steps,
  type Trouble,
  type Which,
} from "./steps";

export interface GoogleDoubleOptions {
  port?: number;
  /** The time by which files are stamped and tokens run out. */
  now?: () => number;
  /** A file in which accounts and their files outlast a restart, for a development start. */
  keepIn?: string;
  /** What another double remembers, to begin with. */
  copyOf?: Buffer;
}

export async function startGoogleDouble(options: GoogleDoubleOptions = {}): Promise<GoogleDouble> {
  const google = new GoogleDouble(options);
  await google.listen(options.port);
  return google;
}

const UNITS: Partial<Record<Operation, number>> = {
  get: 5,
  about: 5,
  list: 100,
  download: 200,
  create: 50,
  update: 50,
  delete: 50,
};

/** How a person answers the consent page. */
export interface ConsentAnswer {
  email: string;
  /** Permissions left unticked. */
  refuse?: ("email" | "profile" | "drive")[];
  cancel?: boolean;
}

/** Every public method is a control; another process reaches them with `controlsAt<GoogleDouble>(url)`. */
export class GoogleDouble {
  private server: RunningServer | null = null;
  private readonly accounts: Accounts;
  private readonly steps = new Steps();
  private readonly signIn: SignInApi;
  private readonly drive: DriveApi;
  private readonly searchIndex: SearchIndex;

  private readonly now: () => number;
  private readonly keepIn?: string;
  private hasRecalled = false;

  constructor({ now = Date.now, keepIn, copyOf }: GoogleDoubleOptions) {
    this.now = now;
    this.keepIn = keepIn;
    this.accounts = new Accounts(now);
    if (copyOf) this.accounts.recall(deserialize(copyOf));
    this.signIn = new SignInApi(this.accounts, this.steps);
    this.searchIndex = new SearchIndex(now);
    this.drive = new DriveApi(this.accounts, this.steps, this.searchIndex);
  }

  get url(): string {
    return this.server?.url ?? "";
  }

  async listen(port?: number): Promise<void> {
    this.server = await serve((request, response) => this.handle(request, response), port);
  }

  async close(): Promise<void> {
    this.calm();
    await this.server?.close();
  }

  /** The settings with which the application uses this Google in place of the real one. */
  settings(): Record<string, string> {
    return {
      ZELVANTI_GOOGLE_URL: this.url,
      GOOGLE_OAUTH_CLIENT_ID: CLIENT.id,
      GOOGLE_OAUTH_CLIENT_SECRET: CLIENT.secret,
    };
  }

  // --- people ------------------------------------------------------------------------------------

  /** Tokens as after a full consent, in the form in which the application keeps them. */
  tokensFor(email: string): Omit<TokenAnswer, "expires_in"> & { expiry_date: number } {
    const scopes = ["openid", "email", "profile", DRIVE_SCOPE].map(
      (scope) => SCOPES[scope]?.answered ?? scope,
    );
    const { expires_in, ...tokens } = this.accounts.issue({ email, scopes });
    return { ...tokens, expiry_date: this.now() + expires_in * 1000 };
  }

  /**
   * Answers a sign-in page as a person would, follows the way back to the application, and answers
   * the page that shows there.
   */
  async consent(address: string, { email, refuse = [], cancel }: ConsentAnswer): Promise<string> {
    const refused: string[] = refuse.map((name) => (name === "drive" ? DRIVE_SCOPE : name));
    const asked = (new URL(address).searchParams.get("scope") ?? "").split(" ");
    const form = new URLSearchParams({ email, answer: cancel ? "cancel" : "continue" });
    for (const scope of asked) if (!refused.includes(scope)) form.append("scope", scope);
    const back = await fetch(address, { method: "POST", body: form });
    const page = await back.text();
    if (!back.ok) throw new Error(`The sign-in page answered ${back.status}`);
    return page;
  }

  /** Every code, verifier and token so far, to make sure that none is found in a log or file. */
  secrets(): string[] {
    return [...this.accounts.secrets];
  }

  /** The account goes by a new address; the old one stays an alias. */
  changeAddress(email: string, newEmail: string, newName?: string): void {
    this.accounts.changeAddress(email, newEmail, newName);
  }

  /** The account's access tokens stop working; the next request has to refresh. */
  expireAccessTokens(email: string): void {
    this.accounts.expireAccess(email);
  }

  /** The person takes the permission back: every later refresh answers "invalid_grant". */
  revokeAccess(email: string): void {
    this.accounts.revoke(email);
  }

  // --- files -------------------------------------------------------------------------------------

  /** Everything in the account's space, without the contents. */
  files(email: string): (Omit<StoredFile, "content"> & { size: number })[] {
    return [...this.accounts.of(email).space.files.values()].map(({ content, ...file }) => ({
      ...file,
      size: content.length,
    }));
  }

  /** A file's content in Base64, by id or by name; null when there is none. */
  read(email: string, idOrName: string): string | null {
    return this.find(email, idOrName)?.content.toString("base64") ?? null;
  }

  /** A JSON file's value, by id or by name; null when there is none. */
  readJson(email: string, idOrName: string): unknown {
    const file = this.find(email, idOrName);
    return file ? JSON.parse(file.content.toString("utf8")) : null;
  }

  /** Puts a file into the space behind the application's back and answers its id. */
  place(email: string, file: PlacedFile): string {
    const placed = this.accounts.of(email).space.place(file);
    if (!file.createdTime) this.searchIndex.fileMade(placed);
    return placed.id;
  }

  /** Removes a file by id or name; without one, everything in the space. */
  remove(email: string, idOrName?: string): void {
    const { space } = this.accounts.of(email);
    const named = idOrName === undefined ? undefined : this.find(email, idOrName);
    for (const file of idOrName === undefined ? [...space.files.values()] : [named]) {
      if (file && space.files.delete(file.id)) this.searchIndex.fileRemoved(space, file);
    }
  }

  /**
   * From now on the search by name finds a new file so long after it was made, and lists a deleted one
   * as long; with a seed, each time up to so long. In a new double it never lags.
   */
  delaySearch(ms: number, seed?: number): void {
    this.searchIndex.delay(ms, seed);
  }

  /** How many bytes the account may hold. */
  setStorageLimit(email: string, bytes: number): void {
    this.accounts.of(email).space.limit = bytes;
  }

  /** All accounts with their files and permissions, for a copy of this Google. */
  remember(): Buffer {
    return serialize(this.accounts.remember());
  }

  // --- trouble -----------------------------------------------------------------------------------

  /** The next matching requests run into trouble. */
  trouble(trouble: Trouble): void {
    this.steps.addTrouble(trouble);
  }

  /** Holds the next matching request back, before or after it takes effect; answers the hold's id. */
  hold(which: Which, when: "before" | "after"): string {
    return this.steps.hold(which, when);
  }

  /** Resolves when a request stands at the hold. */
  held(id: string): Promise<Step> {
    return this.steps.arrival(id);
  }

  letGo(id: string): void {
    this.steps.letGo(id);
  }

  /**
   * Downloads are answered by a redirect to the first of these servers, from there to the next, and so
   * on. The application asks this Google for whatever lies on any of them.
   */
  redirectDownloads(...servers: string[]): void {
    this.drive.fileServers = servers;
  }

  /** No more trouble, and nothing is held back. */
  calm(): void {
    this.steps.clear();
    this.drive.fileServers = [];
  }

  /** What reached Google, in the order in which it ended. */
  requests(): SeenRequest[] {
    return [...this.steps.seen];
  }

  /** What these requests have cost of the quota that all users of the application share. */
  unitsSpent(): number {
    return this.steps.seen.reduce((sum, { operation }) => sum + (UNITS[operation] ?? 0), 0);
  }

  forgetRequests(): void {
    this.steps.seen = [];
  }

  // --- inside ------------------------------------------------------------------------------------

  private find(email: string, idOrName: string): StoredFile | undefined {
    const { files } = this.accounts.of(email).space;
    return files.get(idOrName) ?? [...files.values()].find((file) => file.name === idOrName);
  }

  /** Not before it is asked: an application that is just closing may still send to the one before. */
  private recallOnce(): void {
    if (!this.keepIn || this.hasRecalled) return;
    this.hasRecalled = true;
    if (existsSync(this.keepIn)) this.accounts.recall(deserialize(readFileSync(this.keepIn)));
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    this.recallOnce();
    if (isControlRequest(request)) return answerControl(this, request, response);
    const url = new URL(request.url ?? "/", this.url);
    try {
      if (url.pathname === "/o/oauth2/v2/auth")
        await this.signIn.consent(url.searchParams, request, response);
      else if (url.pathname === "/token") await this.signIn.tokens(request, response);
      else await this.drive.handle(url, request, response);
    } catch (error) {
      if (!(error instanceof Dropped)) throw error;
      response.destroy();
    }
    if (this.keepIn && request.method !== "GET") writeFileSync(this.keepIn, this.remember());
  }
}

/** A local double of the maker's list of releases, with their packages. It signs with a key of its own. */
import { createHash, generateKeyPairSync, type KeyObject, sign } from "node:crypto";
import { once } from "node:events";
import type { IncomingMessage, ServerResponse } from "node:http";
import { resolve } from "node:path";
import { type Release, signedText } from "../../core/platform/updates/releases";
import { answerJson, type RunningServer, serve } from "../controls";

export async function startUpdateFeed(): Promise<UpdateFeed> {
  const feed = new UpdateFeed();
  await feed.listen();
  return feed;
}

/** Of what a package is made, after the version in its first line. */
const FILLING = Buffer.alloc(1 << 20, "Zelvanti ");

interface OfferOptions {
  date?: string;
  notes?: unknown;
  /** How many megabytes the package has. */
  size?: number;
  /** Another one than the maker signs it. */
  signer?: KeyObject;
}

export class UpdateFeed {
  /** What the list holds now. */
  readonly releases: Release[] = [];
  /** Every request so far: "/releases.json", "/1.6.0", or "/moved-to/" and another address. */
  readonly asked: string[] = [];
  /** Changes what is sent of a package. */
  onSend: (part: Buffer, place: number) => Buffer | Promise<Buffer> = (part) => part;
  private readonly keys = generateKeyPairSync("ed25519");
  private readonly sizes = new Map<string, number>();
  private server: RunningServer | null = null;

  async listen(): Promise<void> {
    this.server = await serve((request, response) => this.answer(request, response));
  }

  async close(): Promise<void> {
    await this.server?.close();
  }

  get url(): string {
    if (!this.server) throw new Error("The update feed is not running");
    return this.server.url;
  }

  /** Its public key, as a build carries it. */
  get makersKey(): string {
    return this.keys.publicKey.export({ format: "der", type: "spki" }).toString("base64");
  }

  settings(): Record<string, string> {
    return {
      ZELVANTI_UPDATE_FEED: `${this.url}/releases.json`,
      ZELVANTI_UPDATE_KEY: this.makersKey,
      ZELVANTI_INSTALLER: resolve("standins", "updates", "installer.mjs"),
    };
  }

  offer(version: string, options: OfferOptions = {}): Release {
    const { date = "2026-01-15", notes, size = 1, signer = this.keys.privateKey } = options;
    this.sizes.set(version, size);
    const hash = createHash("sha256");
    for (const part of this.packageOf(version)) hash.update(part);
    const sha256 = hash.digest("hex");
    const signature = sign(null, signedText({ version, sha256 }), signer).toString("base64");
    const release = { version, date, notes, url: `${this.url}/${version}`, sha256, signature };
    this.releases.push(release);
    return release;
  }

  private *packageOf(version: string): Generator<Buffer> {
    yield Buffer.from(`${version}\n`);
    for (let part = 0; part < (this.sizes.get(version) ?? 0); part++) yield FILLING;
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url ?? "";
    this.asked.push(path);
    if (path === "/releases.json") return answerJson(response, 200, this.releases);
    if (path.startsWith("/moved-to/")) {
      const headers = { Location: decodeURIComponent(path.slice("/moved-to/".length)) };
      return void response.writeHead(302, headers).end();
    }
    const version = path.slice(1);
    const size = this.sizes.get(version);
    if (size === undefined) return void response.writeHead(404).end();
    const length = version.length + 1 + size * FILLING.length;
    response.writeHead(200, { "Content-Length": length });
    let place = 0;
    for (const part of this.packageOf(version)) {
      if (!response.write(await this.onSend(part, place++))) await once(response, "drain");
    }
    response.end();
  }
}

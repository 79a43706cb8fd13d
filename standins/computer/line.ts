/**
 * The network line between one computer and the local double of Google. Each request waits on it
 * until it is let in, and its answer until it is delivered, so that a story decides who comes first;
 * either can be lost.
 */
import { type IncomingHttpHeaders, request as openRequest, type ServerResponse } from "node:http";
import { type RunningServer, readBody, serve } from "../controls";
import type { GoogleDouble } from "../google/google-double";

interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  body: Buffer;
}

/** How one answer of Drive can be wrong, though everything is in order there. */
export type Lie = "half of it" | "not found" | "an empty list" | "an old list";

type Listed = { id: string; name: string; createdTime: string; modifiedTime: string };

/** What lay in Drive before each of the last writes, the latest one first. */
const pastListings = new WeakMap<GoogleDouble, Listed[][]>();
const MOST_LISTINGS = 12;
const ALL_FILES = "all files";

export function forgetPastListings(google: GoogleDouble): void {
  pastListings.delete(google);
}

/** The computer numbers its requests: two that leave at once may arrive in any order. */
export const ORDER_HEADER = "x-order";

export interface HeldRequest {
  readonly order: number;
  /** What it does, in the story's words: "read sync_lock.json". */
  readonly label: string;
  readonly isWrite: boolean;
  /** Changes nothing and tells nothing: it isn't worth a step of the story. */
  readonly isTrivial: boolean;
  /** The vault's image or a document: it may take minutes, everything else is small. */
  readonly isLong: boolean;
  readonly length: number;
  readonly sentAt: number;
  /** There once the request has taken effect. */
  answer: Answer | null;
  /** How many steps of the story it has waited. */
  age: number;
  readonly send: () => Promise<Answer>;
  readonly response: ServerResponse;
}

/** In bytes a second: the image of the stories' vault takes a minute or more. */
export const SLOW_LINE = 10_000;

export class Line {
  readonly held: HeldRequest[] = [];
  isOffline = false;
  /** Lets everything through at once, as far as it has had the time. */
  isOpen = false;
  /** In bytes a second. */
  speed = Number.POSITIVE_INFINITY;
  /** The story's time. */
  now = 0;
  private server: RunningServer | null = null;
  private arrived = new Set<number>();
  private whenOneArrives = () => {};
  private readonly uploads = new Map<string, string>();

  constructor(
    private readonly google: GoogleDouble,
    private readonly email: string,
  ) {}

  async connect(): Promise<void> {
    this.server = await serve(async (request, response) => {
      const { method = "GET", url = "/", headers } = request;
      const body = await readBody(request);
      const order = Number(headers[ORDER_HEADER]);
      this.arrived.add(order);
      this.whenOneArrives();
      if (this.isOffline) return void response.destroy();
      const label = this.describe(method, url);
      const isWrite = label !== null && (method === "PUT" || method === "DELETE");
      this.held.push({
        order,
        label: label ?? "",
        isTrivial: label === null,
        isWrite,
        isLong: isWrite && /\.(enc|pdf)$/.test(label),
        length: body.length,
        sentAt: this.now,
        answer: null,
        age: 0,
        send: () => this.forward(method, url, headers, body),
        response,
      });
      this.held.sort((one, other) => one.order - other.order);
    });
  }

  get url(): string {
    return this.server?.url ?? "";
  }

  /** A computer that was switched on anew counts from the beginning. */
  startCounting(): void {
    this.arrived = new Set();
  }

  get lastArrived(): number {
    return this.arrived.size;
  }

  async allArrived(lastRequest: number): Promise<void> {
    while (this.arrived.size < lastRequest) {
      await new Promise<void>((resolve) => {
        this.whenOneArrives = resolve;
      });
    }
  }

  /** The next one that goes through without the story deciding about it. */
  get nextToPass(): HeldRequest | undefined {
    return this.held.find((held) => held.isTrivial || (this.isOpen && this.hasPassed(held)));
  }

  /** Whether there was time for all of it. */
  hasPassed({ sentAt, length }: HeldRequest): boolean {
    return sentAt + (length / this.speed) * 1000 <= this.now;
  }

  /** The request takes effect at Google. */
  async letIn(held: HeldRequest): Promise<void> {
    held.answer = await held.send();
    held.age = 0;
  }

  deliver(held: HeldRequest): void {
    this.drop(held);
    if (!held.answer) return;
    const { status, headers, body } = held.answer;
    held.response.writeHead(status, headers).end(body);
  }

  /** The connection breaks; what has taken effect stays. */
  cut(held: HeldRequest): void {
    this.drop(held);
    held.response.destroy();
  }

  /** What may be wrong about that request's answer. */
  liesAbout({ label }: HeldRequest): Lie[] {
    if (label.startsWith("find ")) return ["an empty list", "an old list"];
    if (label.startsWith("look for ")) return ["not found"];
    return label.startsWith("read ") ? ["half of it", "not found"] : [];
  }

  /** The request has its answer, but another one is delivered. */
  deliverWrong(held: HeldRequest, lie: Lie): void {
    const { answer } = held;
    if (!answer) throw new Error(`"${held.label}" has no answer yet`);
    let { status, body } = answer;
    if (lie === "half of it") body = body.subarray(0, body.length >> 1);
    else if (lie === "not found") [status, body] = [404, Buffer.from("{}")];
    else {
      const files = lie === "an old list" ? this.oldList(held.label.replace("find ", "")) : [];
      body = Buffer.from(JSON.stringify({ files }));
    }
    const { "transfer-encoding": _, ...headers } = answer.headers;
    held.answer = { status, headers: { ...headers, "content-length": String(body.length) }, body };
    this.deliver(held);
  }

  /** Google says no, and trying again won't help. */
  refuse(held: HeldRequest): void {
    this.drop(held);
    held.response.writeHead(400).end();
  }

  cutAll(): void {
    for (const held of [...this.held]) this.cut(held);
  }

  async close(): Promise<void> {
    this.cutAll();
    await this.server?.close();
  }

  private drop(held: HeldRequest): void {
    const place = this.held.indexOf(held);
    if (place >= 0) this.held.splice(place, 1);
  }

  private forward(
    method: string,
    path: string,
    headers: IncomingHttpHeaders,
    body: Buffer,
  ): Promise<Answer> {
    if (method === "PUT" || method === "DELETE") this.keepListing();
    return new Promise((resolve, reject) => {
      // The host stays, so that an upload's address leads back over this line.
      const sent = openRequest(this.google.url + path, { method, headers }, (answer) => {
        readBody(answer).then((content) => {
          const { statusCode: status = 0 } = answer;
          this.rememberUpload(answer.headers.location, body);
          resolve({ status, headers: answer.headers, body: content });
        }, reject);
      });
      sent.on("error", reject);
      sent.end(body);
    });
  }

  /** The files of that name before the last of them was made, if that wasn't long ago. */
  private oldList(wanted: string): Listed[] {
    const isWanted = ({ name }: Listed) => name === wanted || wanted === ALL_FILES;
    const named = (files: Listed[]) => files.filter(isWanted);
    const now = named(this.listing());
    const lacksOne = (files: Listed[]) =>
      now.some(({ id }) => files.every((file) => file.id !== id));
    return pastListings.get(this.google)?.map(named).find(lacksOne) ?? now;
  }

  private listing(): Listed[] {
    return this.google.files(this.email).map(({ id, name, createdTime, modifiedTime }) => {
      return { id, name, createdTime, modifiedTime };
    });
  }

  private keepListing(): void {
    const past = pastListings.get(this.google) ?? [];
    pastListings.set(this.google, [this.listing(), ...past].slice(0, MOST_LISTINGS));
  }

  /** Null for a trivial one. */
  private describe(method: string, path: string): string | null {
    const url = new URL(path, "http://google");
    const upload = url.searchParams.get("upload_id");
    if (upload) return `write ${this.uploads.get(upload) ?? "?"}`;
    if (!url.pathname.includes("/drive/v3/files") || method === "POST" || method === "PATCH") {
      return null;
    }
    const query = url.searchParams.get("q");
    if (query) return `find ${query.match(/'(.*)'/)?.[1] ?? ALL_FILES}`;
    const id = url.pathname.split("/files/")[1];
    if (!id) return null;
    const name = this.nameOf(id);
    if (method === "DELETE") return `delete ${name}`;
    return `${url.searchParams.get("alt") === "media" ? "read" : "look for"} ${name}`;
  }

  private nameOf(id: string): string {
    return (
      this.google.files(this.email).find((file) => file.id === id)?.name ?? "a file that is gone"
    );
  }

  /** An upload is announced with its file's name; the bytes go to an address of their own. */
  private rememberUpload(address: string | undefined, announcement: Buffer): void {
    const upload = address && new URL(address).searchParams.get("upload_id");
    if (upload) this.uploads.set(upload, JSON.parse(announcement.toString("utf8")).name);
  }
}

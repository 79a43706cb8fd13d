/**
 * A local double of the data service: schemes with their NAVs, share prices, depository participants
 * and the support form, for whoever signed in with Google's double.
 */
import { randomUUID } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import {
  answerControl,
  answerJson,
  isControlRequest,
  type RunningServer,
  readBody,
  serve,
} from "../controls";
import { readIdentityToken } from "../google/identity-token";
import {
  DEPOSITORY_PARTICIPANTS,
  SCHEMES,
  type SchemeRecord,
  STOCKS,
  type StockRecord,
} from "./catalogue";

export interface DataServiceDoubleOptions {
  port?: number;
  now?: () => number;
}

export async function startDataServiceDouble(
  options: DataServiceDoubleOptions = {},
): Promise<DataServiceDouble> {
  const service = new DataServiceDouble(options.now ?? Date.now);
  await service.listen(options.port);
  return service;
}

/** What the next matching requests run into; without a path it is any request. */
export interface ServiceTrouble {
  /** The path, or its beginning. */
  path?: string;
  status?: number;
  /** The service's own explanation. */
  detail?: string;
  /** Cuts the connection instead of an answer. */
  drop?: boolean;
  /** Waits before it answers. */
  delayMs?: number;
  /** Waits for this before it answers. */
  until?: Promise<void>;
  /** Starts an answer and never ends it. */
  neverEnds?: boolean;
  /** How many requests meet it, 1 unless given. */
  times?: number | "always";
}

export interface SeenServiceRequest {
  method: string;
  path: string;
  body: unknown;
  status: number | "dropped" | "waiting";
}

interface Answer {
  status: number;
  body: unknown;
}

type Route = [method: string, path: RegExp, answer: (found: string, body: never) => Answer];

/** Every public method is a control; another process reaches them with `controlsAt<DataServiceDouble>(url)`. */
export class DataServiceDouble {
  private server: RunningServer | null = null;
  private readonly schemes = new Map(SCHEMES.map((scheme) => [scheme.isin, scheme]));
  private readonly stocks = new Map(STOCKS.map((stock) => [stock.isin, stock]));
  private readonly accessTokens = new Set<string>();
  private readonly support: unknown[] = [];
  private troubles: ServiceTrouble[] = [];
  private seen: SeenServiceRequest[] = [];

  constructor(private readonly now: () => number) {}

  get url(): string {
    return this.server?.url ?? "";
  }

  async listen(port?: number): Promise<void> {
    this.server = await serve((request, response) => this.handle(request, response), port);
  }

  async close(): Promise<void> {
    await this.server?.close();
  }

  /** The settings with which the application uses this service. */
  settings(): Record<string, string> {
    return { ZELVANTI_SERVICE_URL: this.url };
  }

  addScheme(scheme: SchemeRecord): void {
    this.schemes.set(scheme.isin, scheme);
  }

  addStock(stock: StockRecord): void {
    this.stocks.set(stock.isin, stock);
  }

  /** The service no longer knows this scheme or share. */
  forget(isin: string): void {
    this.schemes.delete(isin);
    this.stocks.delete(isin);
  }

  /** What people wrote in the support form. */
  supportMessages(): unknown[] {
    return [...this.support];
  }

  /** A token that the service accepts, without a sign-in. */
  grantAccess(): string {
    const token = randomUUID();
    this.accessTokens.add(token);
    return token;
  }

  /** Every access token that works now, to make sure that none is found in a log or file. */
  secrets(): string[] {
    return [...this.accessTokens];
  }

  /** No access token works any longer. */
  revokeAccess(): void {
    this.accessTokens.clear();
  }

  trouble(trouble: ServiceTrouble): void {
    this.troubles.push({ times: 1, ...trouble });
  }

  /** The next request for this path waits until the answer is called. */
  hold(path: string): () => void {
    let release = () => {};
    const until = new Promise<void>((resolve) => {
      release = resolve;
    });
    this.trouble({ path, until });
    return release;
  }

  calm(): void {
    this.troubles = [];
  }

  requests(): SeenServiceRequest[] {
    return [...this.seen];
  }

  // --- inside ------------------------------------------------------------------------------------

  private readonly routes: Route[] = [
    ["GET", /^\/api\/v1\/schemes\/([^/]+)$/, (isin) => this.scheme(isin)],
    [
      "POST",
      /^\/api\/v1\/schemes\/batch$/,
      (_, { isins }: { isins: string[] }) => {
        return found({ schemes: pick(isins, (isin) => this.schemeToday(isin)) });
      },
    ],
    [
      "POST",
      /^\/api\/v1\/equity\/prices\/batch$/,
      (_, { isins }: { isins: string[] }) => {
        return found({ prices: pick(isins, (isin) => this.priceToday(isin)) });
      },
    ],
    [
      "GET",
      /^\/api\/v1\/demat\/nsdl\/dp-details\/([^/]+)$/,
      (id) => {
        const dp_name = DEPOSITORY_PARTICIPANTS[id];
        return dp_name ? found({ dp_id: id, dp_name }) : NOT_FOUND;
      },
    ],
    [
      "POST",
      /^\/api\/v1\/support\/contact$/,
      (_, message: unknown) => {
        this.support.push(message);
        return found({ id: `support-${this.support.length}` });
      },
    ],
  ];

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (isControlRequest(request)) return answerControl(this, request, response);
    const method = request.method ?? "GET";
    const path = request.url ?? "/";
    const text = (await readBody(request)).toString("utf8");
    const body = text ? JSON.parse(text) : undefined;
    const seen: SeenServiceRequest = { method, path, body, status: "waiting" };
    this.seen.push(seen);
    const trouble = this.meetTrouble(path);
    if (trouble?.delayMs) await new Promise((resolve) => setTimeout(resolve, trouble.delayMs));
    await trouble?.until;
    const answer = trouble?.status
      ? { status: trouble.status, body: { detail: trouble.detail } }
      : this.answer(method, path, request.headers.authorization, body);
    seen.status = trouble?.drop ? "dropped" : answer.status;
    if (trouble?.drop) response.destroy();
    else if (trouble?.neverEnds) {
      response.writeHead(200, { "Content-Type": "application/json" });
      response.write("{");
    } else answerJson(response, answer.status, answer.body);
  }

  private answer(method: string, path: string, authorization = "", body: unknown): Answer {
    if (method === "POST" && path === "/api/v1/auth/google") return this.signIn(body);
    if (!this.accessTokens.has(authorization.replace(/^Bearer /, "")))
      return { status: 401, body: { detail: "Could not validate credentials" } };
    for (const [wanted, pattern, answer] of this.routes) {
      const match = method === wanted && pattern.exec(path);
      if (match) return answer(decodeURIComponent(match[1] ?? ""), body as never);
    }
    return NOT_FOUND;
  }

  private signIn(body: unknown): Answer {
    const { id_token = "" } = (body ?? {}) as { id_token?: string };
    if (!readIdentityToken(id_token, this.now()))
      return { status: 401, body: { detail: "Invalid Google token" } };
    return found({ access_token: this.grantAccess(), token_type: "bearer" });
  }

  private scheme(isin: string): Answer {
    const scheme = this.schemeToday(isin);
    return scheme ? found(scheme) : NOT_FOUND;
  }

  private schemeToday(isin: string) {
    const scheme = this.schemes.get(isin);
    return scheme && { nav_date: this.workingDay(1), prev_nav_date: this.workingDay(2), ...scheme };
  }

  private priceToday(isin: string) {
    const stock = this.stocks.get(isin);
    const origin = { series: "EQ", segment: "CM", source: "NSE" };
    return stock && { ...origin, price_date: this.workingDay(1), ...stock };
  }

  /** The date so many working days ago. */
  private workingDay(back: number): string {
    const day = new Date(this.now());
    for (let left = back; left > 0; ) {
      day.setUTCDate(day.getUTCDate() - 1);
      if (day.getUTCDay() % 6 !== 0) left--;
    }
    return day.toISOString().slice(0, 10);
  }

  private meetTrouble(path: string): ServiceTrouble | undefined {
    const trouble = this.troubles.find((each) => path.startsWith(each.path ?? ""));
    if (trouble && typeof trouble.times === "number" && --trouble.times <= 0)
      this.troubles = this.troubles.filter((each) => each !== trouble);
    return trouble;
  }
}

const NOT_FOUND: Answer = { status: 404, body: { detail: "Not found" } };
const found = (body: unknown): Answer => ({ status: 200, body });

/** What is known, by ISIN; the rest is left out. */
function pick<Value>(isins: string[], find: (isin: string) => Value | undefined) {
  return Object.fromEntries(
    isins.flatMap((isin) => {
      const value = find(isin);
      return value ? [[isin, value]] : [];
    }),
  );
}

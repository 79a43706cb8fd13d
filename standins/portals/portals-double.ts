/**
 * A local double of the four portals on which people sign in themselves: one server, with a host name
 * and so an origin for each. Any other name under "localhost" shows a foreign page with the same fields.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { PortalProvider } from "../../common/records/portals";
import { answerJson, type RunningServer, readBody, serve } from "../controls";
import { CamsSite } from "./cams-site";
import { CdslSite } from "./cdsl-site";
import { EpfoSite } from "./epfo-site";
import { foreignPage } from "./foreign-page";
import { NsdlSite } from "./nsdl-site";
import type { Site, Visit } from "./site";

export async function startPortalsDouble(): Promise<PortalsDouble> {
  const double = new PortalsDouble();
  await double.listen();
  return double;
}

/** How the pages whose address holds a text fare. */
type Trouble = { kind: "dead" } | { kind: "held"; until: Promise<void> };

/** What each portal shows is a plain property of its site here, and can be changed at any time. */
export class PortalsDouble {
  readonly cams = new CamsSite();
  readonly cdsl = new CdslSite();
  readonly nsdl = new NsdlSite();
  readonly epfo = new EpfoSite();
  private server!: RunningServer;
  private readonly troubles = new Map<string, Trouble>();
  private readonly visits: Record<string, string>[] = [];
  private readonly seen: string[] = [];

  async listen(): Promise<void> {
    this.server = await serve((request, response) => this.handle(request, response));
  }

  async close(): Promise<void> {
    await this.server.close();
  }

  /** The settings with which the application's windows open here. */
  settings(): Record<string, string> {
    return {
      ZELVANTI_CAMS_URL: this.address("cams", this.cams.loginPath),
      ZELVANTI_CDSL_URL: this.address("cdsl", this.cdsl.loginPath),
      ZELVANTI_NSDL_URL: this.address("nsdl", this.nsdl.loginPath),
      ZELVANTI_EPFO_URL: this.address("epfo", this.epfo.loginPath),
    };
  }

  address(host: string, path = "/"): string {
    return `${this.server.url.replace("127.0.0.1", `${host}.localhost`)}${path}`;
  }

  /** Every page that was asked for, the oldest first: "nsdl /SecureWeb/AccessController.do?SCREEN=1". */
  requests(): string[] {
    return [...this.seen];
  }

  /** Pages whose address holds this text break off. */
  kill(part: string): void {
    this.troubles.set(part, { kind: "dead" });
  }

  /** They keep people waiting until the answer is called. */
  hold(part: string): () => void {
    let release = () => {};
    const until = new Promise<void>((resolve) => {
      release = resolve;
    });
    this.troubles.set(part, { kind: "held", until });
    return () => {
      this.troubles.delete(part);
      release();
    };
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const host = (request.headers.host ?? "").split(".")[0] ?? "";
    const { pathname, searchParams } = new URL(request.url ?? "/", "http://portal");
    if (pathname === "/favicon.ico") return void response.writeHead(404).end();
    this.seen.push(`${host} ${request.url}`);
    for (const [part, trouble] of this.troubles) {
      if (!request.url?.includes(part)) continue;
      if (trouble.kind === "dead") return void request.socket.destroy();
      await trouble.until;
    }
    const site: Site | undefined = { ...this.sites }[host as PortalProvider];
    const visit: Visit = {
      path: pathname.toLowerCase(),
      query: searchParams,
      form: new URLSearchParams((await readBody(request)).toString("utf8")),
      visitor: this.visitor(request, response),
    };
    const answer = site ? site.answer(visit) : foreignPage();
    if (answer === null) response.writeHead(404).end();
    else if (typeof answer === "string")
      response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" }).end(answer);
    else if ("to" in answer) response.writeHead(302, { Location: answer.to }).end();
    else answerJson(response, 200, answer.json);
  }

  private get sites(): Record<PortalProvider, Site> {
    const { cams, cdsl, nsdl, epfo } = this;
    return { cams, cdsl, nsdl, epfo };
  }

  /** What the site remembers of somebody, by a cookie. */
  private visitor(request: IncomingMessage, response: ServerResponse): Record<string, string> {
    const known = this.visits[Number(/visit=(\d+)/.exec(request.headers.cookie ?? "")?.[1])];
    if (known) return known;
    const visitor = {};
    response.setHeader("Set-Cookie", `visit=${this.visits.push(visitor) - 1}; Path=/`);
    return visitor;
  }
}

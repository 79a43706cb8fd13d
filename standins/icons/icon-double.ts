/** A local double of both services that have websites' icons: a coloured tile for each site. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { type RunningServer, serve } from "../controls";

export async function startIconDouble(): Promise<IconDouble> {
  const double = new IconDouble();
  await double.listen();
  return double;
}

export class IconDouble {
  /** Every request so far, in the order of arrival. */
  readonly asked: { path: string; referrer?: string }[] = [];
  /** What neither service can show; the first one also lacks what begins with "power". */
  private readonly unknown = /^nowhere\./;
  private server: RunningServer | null = null;

  async listen(): Promise<void> {
    this.server = await serve((request, response) => this.answer(request, response));
  }

  get url(): string {
    if (!this.server) throw new Error("The icon double is not running");
    return this.server.url;
  }

  async close(): Promise<void> {
    await this.server?.close();
  }

  private answer(request: IncomingMessage, response: ServerResponse): void {
    const { pathname, searchParams, search } = new URL(request.url ?? "", this.url);
    this.asked.push({ path: pathname + search, referrer: request.headers.referer });
    const byDomain = pathname === "/s2/favicons";
    const host = byDomain ? searchParams.get("domain") : /^\/ip3\/(.+)\.ico$/.exec(pathname)?.[1];
    if (!host || this.unknown.test(host) || (byDomain && host.startsWith("power")))
      return void response.writeHead(404).end();
    const hue = [...host].reduce((sum, letter) => sum + letter.charCodeAt(0) * 7, 0) % 360;
    response.writeHead(200, { "Content-Type": "image/svg+xml" }).end(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">
        <rect width="64" height="64" fill="hsl(${hue} 55% 40%)"/>
        <text x="32" y="45" font-family="sans-serif" font-size="36" fill="white" text-anchor="middle"
          >${host.charAt(0).toUpperCase()}</text></svg>`,
    );
  }
}

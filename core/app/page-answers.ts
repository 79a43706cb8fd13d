/** Gives the main window its pages, from the folder that the build made, and the policy they live by. */
import { readFile } from "node:fs/promises";
import { extname, join, normalize, sep } from "node:path";
import { PAGES_ORIGIN } from "../../common/pages";
import { type PageAnswer, platform } from "../platform/platform";
import { setting } from "../platform/settings";
import { iconServices } from "./icon-services";
import { logger } from "./log";

export const START_PAGE = `${PAGES_ORIGIN}/index.html`;

const CONTENT_TYPES: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".mjs": "text/javascript; charset=utf-8",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".woff2": "font/woff2",
};

export async function handleAppProtocolRequest(url: string): Promise<PageAnswer> {
  try {
    const path = pathOf(url);
    const pageServer = setting("ZELVANTI_PAGE_SERVER");
    if (pageServer && !platform().application.isPackaged)
      return await askPageServer(pageServer, path);

    const folder = pageFolder();
    const file = normalize(join(folder, path));
    if (file !== folder && !file.startsWith(folder + sep)) {
      logger.error(`🚨 SECURITY: Blocked directory traversal attempt: ${url}`);
      return { status: 403, body: "Forbidden" };
    }
    logger.debug(`Protocol handler: ${url} -> ${file}`);
    const contentType = CONTENT_TYPES[extname(file)] ?? "application/octet-stream";
    return { status: 200, headers: { "Content-Type": contentType }, body: await readFile(file) };
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") throw error;
    logger.error("Protocol handler error:", error);
    return { status: 500, body: "Internal Server Error" };
  }
}

/** The path below the page folder. The pages route by fragment, so that goes. */
function pathOf(url: string): string {
  const path = url.startsWith(PAGES_ORIGIN) ? url.slice(PAGES_ORIGIN.length) : url;
  return path.replace(/^\//, "").replace(/#.*$/s, "");
}

function pageFolder(): string {
  return normalize(join(platform().application.folders.application, "ui"));
}

/** While pages are being written, their own server has the newest ones. */
async function askPageServer(address: string, path: string): Promise<PageAnswer> {
  const answer = await fetch(new URL(path, address));
  return {
    status: answer.status,
    headers: { "Content-Type": answer.headers.get("Content-Type") ?? "text/plain" },
    body: Buffer.from(await answer.arrayBuffer()),
  };
}

/** What the pages may load, and from where. Development adds what a page server needs. */
export function contentSecurityPolicy(isDevelopment: boolean): string {
  const development = (sources: string) => (isDevelopment ? sources : "");
  return [
    "default-src 'self'",
    `script-src 'self'${development(" 'unsafe-inline' 'unsafe-eval'")}`,
    "style-src 'self' 'unsafe-inline' https://fonts.googleapis.com",
    "font-src 'self' https://fonts.gstatic.com data:",
    `img-src 'self' data: blob: ${iconServices()} https://*.googleusercontent.com` +
      " https://*.gstatic.com",
    "frame-src 'self'",
    `connect-src 'self' blob:${development(" ws://localhost:5173")}`,
    "object-src 'none'",
    "base-uri 'self'",
    ...(isDevelopment ? [] : ["form-action 'none'"]),
  ].join("; ");
}

/** Waits on this computer for the browser to come back from a sign-in, and tells it where to go next. */
import { randomBytes } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { OAuthErrorCode } from "../../../common/sign-in";
import { logger } from "../../app/log";
import { platform } from "../../platform/platform";

export const OAUTH_TIMEOUT_MS = 120_000;
const OAUTH_CALLBACK_PATH = "/callback";
const DEEP_LINK = "zelvanti://oauth-complete";

/** A sign-in that ended early; the code decides what the user reads. */
export class SignInFailure extends Error {
  constructor(readonly code: OAuthErrorCode) {
    super(code);
  }
}

export interface CallbackListener {
  readonly redirectUri: string;
  /** Known to this sign-in and to Google; whoever comes without it isn't heard. */
  readonly state: string;
  /** The authorization code, or a `SignInFailure`. */
  readonly code: Promise<string>;
  /** Ends the waiting; false when it had ended already. */
  fail(code: OAuthErrorCode): boolean;
  /** The browser that brought the code waits to hear how the sign-in ended. */
  tellBrowser(isSignedIn: boolean): void;
}

/** Heard on the loopback address only, for one sign-in, and no longer than the time limit. */
export async function listenForCallback(): Promise<CallbackListener> {
  const state = randomBytes(16).toString("base64url");
  let settle: (outcome: string | SignInFailure) => boolean = () => false;
  let waiting: ServerResponse | null = null;
  const server = createServer((request, response) => {
    // A browser may have connected earlier; whoever comes back late must not read of a success.
    if (!server.listening) return void request.destroy();
    try {
      const outcome = hear(request, response, state);
      if (typeof outcome === "string") waiting = response;
      if (outcome) settle(outcome);
    } catch {
      settle(new SignInFailure("NETWORK_ERROR"));
    }
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(0, "127.0.0.1", resolve);
  });
  const { port } = server.address() as AddressInfo;

  const code = new Promise<string>((resolve, reject) => {
    const stopTimer = platform().clock.after(OAUTH_TIMEOUT_MS, () => {
      settle(new SignInFailure("TIMEOUT"));
    });
    let isSettled = false;
    settle = (outcome) => {
      if (isSettled) return false;
      isSettled = true;
      stopTimer();
      // Answer pages still go out; connections without a request end now.
      server.close((error) => error && logger.warn("Sign-in listener did not close:", error));
      server.closeIdleConnections();
      if (typeof outcome === "string") resolve(outcome);
      else reject(outcome);
      return true;
    };
  });
  server.on("error", () => settle(new SignInFailure("NETWORK_ERROR")));
  return {
    redirectUri: `http://127.0.0.1:${port}${OAUTH_CALLBACK_PATH}`,
    state,
    code,
    fail: (reason) => settle(new SignInFailure(reason)),
    tellBrowser(isSignedIn) {
      if (waiting) answer(waiting, isSignedIn ? "Authentication successful." : FAILED);
    },
  };
}

const FAILED = "Authentication failed.";

/** What a request brings, if anything. One with a code gets its answer later. */
function hear(
  request: IncomingMessage,
  response: ServerResponse,
  expectedState: string,
): string | SignInFailure | null {
  if (!request.url?.startsWith(OAUTH_CALLBACK_PATH)) {
    response.writeHead(404, { "Content-Type": "text/plain", Connection: "close" });
    response.end("Not Found");
    return null;
  }
  const { searchParams } = new URL(request.url, "http://127.0.0.1");
  // Any page can find the port; only Google's answer may end the sign-in, a refusal no less.
  if (searchParams.get("state") !== expectedState) {
    logger.warn("Sign-in listener: Ignored a request that doesn't belong to this sign-in");
    answer(response, "Invalid authentication state.");
    return null;
  }
  if (searchParams.has("error")) {
    answer(response, FAILED);
    return new SignInFailure("TOKEN_EXCHANGE_FAILED");
  }
  const code = searchParams.get("code");
  if (code) return code;
  answer(response, "Authentication canceled.");
  return new SignInFailure("CANCELED");
}

function answer(response: ServerResponse, message: string): void {
  response.writeHead(200, { "Content-Type": "text/html", Connection: "close" });
  response.end(getOAuthResponseHtml(message));
}

function getOAuthResponseHtml(message: string): string {
  // Where the system knows no such link, the browser would end on an error.
  const [redirect, wayBack] = platform().application.hasLinkScheme()
    ? [
        REDIRECT,
        `If you are not redirected automatically, <a href="${DEEP_LINK}">open Zelvanti</a>.`,
      ]
    : ["", "You can go back to Zelvanti."];
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Zelvanti</title>
${redirect}
<style>
:root { color-scheme: light dark; }
body { font: 16px/1.5 system-ui, sans-serif; text-align: center; text-wrap: balance; margin: 20vh 1rem; }
</style>
</head>
<body>
<h2>${message}</h2>
<p>${wayBack}</p>
</body>
</html>`;
}

const REDIRECT = `<meta http-equiv="refresh" content="0;url=${DEEP_LINK}">
<script>setTimeout(() => { window.location.href = "${DEEP_LINK}"; }, 50);</script>`;

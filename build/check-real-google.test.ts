import { spawn } from "node:child_process";
import { createServer, request } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, it, onTestFinished } from "vitest";
import { type GoogleDouble, startGoogleDouble } from "../standins/google/google-double";

const ASHA = "asha@example.com";
const LISTS_LAG = "A list without a name finds new files late";
const DELETED_STAY = "A deleted file is still found by its id";
let google: GoogleDouble;

beforeEach(async () => {
  google = await startGoogleDouble();
  google.place(ASHA, { name: "zelvanti.enc", text: "her vault" });
  google.place(ASHA, { name: "zelvanti-check.json", text: "of a run that lost its line" });
});
afterEach(() => google.close());

/** Runs with this Google, and signs in there as soon as it is asked to. */
async function check(url = google.url, whileRunning = async (_interrupt: () => void) => {}) {
  const env = { ...process.env, ...google.settings(), ZELVANTI_GOOGLE_URL: url, ROUNDS: "1" };
  const script = spawn(process.execPath, ["build/check-real-google.mjs"], { env });
  const ended = new Promise((resolve) => script.on("close", resolve));
  let output = "";
  for (const stream of [script.stdout, script.stderr])
    stream.on("data", (part) => {
      output += part;
    });
  const signInPage = () => /^http.+(?=\n)/m.exec(output)?.[0];
  await expect.poll(signInPage).toBeTruthy();
  await google.consent(signInPage() as string, { email: ASHA });
  await whileRunning(() => script.kill("SIGINT"));
  await ended;
  return { output, left: google.files(ASHA).map(({ name }) => name) };
}

it("measures with files of its own, and leaves all others alone", async () => {
  const { output, left } = await check();
  expect(output).toMatch(/in a list without a name: +0\n/);
  expect(output).toContain("All is as expected.");
  expect(left).toEqual(["zelvanti.enc"]);
});

it("says not to release when more than the search by name lags", async () => {
  const { output, left } = await check(await startLateGoogle());
  expect(output).toContain(`DON'T RELEASE`);
  expect(output).toContain(LISTS_LAG);
  expect(output).toContain(DELETED_STAY);
  expect(left).toEqual(["zelvanti.enc"]);
});

/** On Windows a signal from another process ends this one on the spot. */
it.skipIf(process.platform === "win32")("takes its files away when it is broken off", async () => {
  const look = google.hold({ operation: "get" }, "before");
  const { output, left } = await check(google.url, async (interrupt) => {
    await google.held(look);
    expect(google.files(ASHA)).toHaveLength(2);
    interrupt();
    google.letGo(look);
  });
  expect(output).toContain("Broken off.");
  expect(left).toEqual(["zelvanti.enc"]);
});

/**
 * The same Google, but no list has a file that it hasn't left out once, and a file that is gone is there
 * when it is asked for the first time.
 */
async function startLateGoogle(): Promise<string> {
  const leftOut = new Set<string>();
  const missed = new Set<string>();
  const server = createServer(async (incoming, response) => {
    const { method, url = "", headers } = incoming;
    if (!url.startsWith("/drive/v3/files?")) {
      const onward = request(google.url + url, { method, headers }, (answer) => {
        const isMissed = method === "GET" && answer.statusCode === 404 && !missed.has(url);
        if (isMissed) missed.add(url);
        response.writeHead(isMissed ? 200 : (answer.statusCode ?? 500), answer.headers);
        answer.pipe(response);
      });
      return incoming.pipe(onward);
    }
    const { authorization = "" } = headers;
    const answer = await fetch(google.url + url, { headers: { authorization } });
    const { files } = (await answer.json()) as { files: { id: string }[] };
    const known = files.filter(({ id }) => leftOut.has(url + id));
    for (const { id } of files) leftOut.add(url + id);
    response.end(JSON.stringify({ files: known }));
  });
  onTestFinished(() => void server.close());
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

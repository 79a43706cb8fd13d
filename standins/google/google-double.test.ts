import { createHash } from "node:crypto";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { controlsAt } from "../controls";
import { type GoogleDouble, startGoogleDouble } from "./google-double";

const EMAIL = "asha@example.com";
let google: GoogleDouble;

beforeEach(async () => {
  google = await startGoogleDouble();
});
afterEach(() => google.close());

test("a code is worth tokens once, and only with its own verifier and redirect", async () => {
  const { GOOGLE_OAUTH_CLIENT_ID = "", GOOGLE_OAUTH_CLIENT_SECRET = "" } = google.settings();
  const redirect_uri = "http://127.0.0.1:1/callback";
  const page = `${google.url}/o/oauth2/v2/auth?${new URLSearchParams({
    client_id: GOOGLE_OAUTH_CLIENT_ID,
    response_type: "code",
    scope: "openid email",
    redirect_uri,
    code_challenge: createHash("sha256").update("verifier").digest("base64url"),
    code_challenge_method: "S256",
  })}`;
  const newCode = async () => {
    const body = new URLSearchParams({ email: EMAIL, scope: "openid" });
    const answer = await fetch(page, { method: "POST", body, redirect: "manual" });
    return new URL(answer.headers.get("location") ?? "").searchParams.get("code") ?? "";
  };
  const redeem = async (code: string, changes: Record<string, string> = {}) => {
    const body = new URLSearchParams({
      grant_type: "authorization_code",
      client_id: GOOGLE_OAUTH_CLIENT_ID,
      client_secret: GOOGLE_OAUTH_CLIENT_SECRET,
      redirect_uri,
      code_verifier: "verifier",
      code,
      ...changes,
    });
    return (await fetch(`${google.url}/token`, { method: "POST", body })).status;
  };
  const code = await newCode();
  expect(await redeem(code)).toBe(200);
  expect(await redeem(code)).toBe(400);
  expect(await redeem(await newCode(), { code_verifier: "guessed" })).toBe(400);
  expect(await redeem(await newCode(), { redirect_uri: "http://127.0.0.1:2/callback" })).toBe(400);
  expect(await redeem(await newCode(), { client_secret: "wrong" })).toBe(401);
  expect((await fetch(page.replace("%2F127.0.0.1%3A", "%2Fexample.com%3A"))).status).toBe(400);
});

test("another process holds a write back and sees what it does", async () => {
  const controls = controlsAt<GoogleDouble>(google.url);
  const fileId = await controls.place(EMAIL, { name: "sync_lock.json", text: '{"state":"free"}' });
  expect(await controls.readJson(EMAIL, "sync_lock.json")).toEqual({ state: "free" });

  const before = await controls.hold({ operation: "delete" }, "before");
  const after = await controls.hold({ operation: "write" }, "after");
  const headers = { Authorization: `Bearer ${google.tokensFor(EMAIL).access_token}` };
  const removal = fetch(`${google.url}/drive/v3/files/${fileId}`, { method: "DELETE", headers });
  expect(await controls.held(before)).toEqual({
    operation: "delete",
    email: EMAIL,
    name: "sync_lock.json",
  });
  expect(await controls.files(EMAIL)).toHaveLength(1);
  await controls.letGo(before);
  await controls.held(after);
  expect(await controls.files(EMAIL)).toHaveLength(0);
  await controls.letGo(after);
  expect((await removal).status).toBe(204);
});

test("an account keeps its number, its files and its permissions under a new address", async () => {
  const whoIs = async ({ access_token }: { access_token: string }) => {
    const headers = { Authorization: `Bearer ${access_token}` };
    return (await fetch(`${google.url}/oauth2/v2/userinfo`, { headers })).json();
  };
  const tokens = google.tokensFor(EMAIL);
  const before = await whoIs(tokens);
  google.place(EMAIL, { name: "metadata.json", text: "{}" });
  google.changeAddress(EMAIL, "asha.rao@example.com");
  expect(await whoIs(tokens)).toEqual({ ...before, email: "asha.rao@example.com" });
  expect(google.files("asha.rao@example.com")).toEqual(google.files(EMAIL));
  expect(google.files(EMAIL)).toHaveLength(1);
  google.revokeAccess("asha.rao@example.com");
  expect(await whoIs(tokens)).toHaveProperty("error");
});

test("accounts and their files outlast a restart when there is a place to keep them", async () => {
  const keepIn = join(mkdtempSync(join(tmpdir(), "google-")), "google.bin");
  const before = await startGoogleDouble({ keepIn });
  const { refresh_token } = before.tokensFor("asha@example.com");
  before.place("asha@example.com", { name: "metadata.json", text: "{}" });
  await fetch(`${before.url}/token`, { method: "POST", body: "" });
  await before.close();

  const after = await startGoogleDouble({ keepIn });
  const { GOOGLE_OAUTH_CLIENT_ID: client_id, GOOGLE_OAUTH_CLIENT_SECRET: client_secret } =
    after.settings();
  const body = new URLSearchParams({
    grant_type: "refresh_token",
    refresh_token: refresh_token ?? "",
    client_id: client_id ?? "",
    client_secret: client_secret ?? "",
  });
  expect((await fetch(`${after.url}/token`, { method: "POST", body })).status).toBe(200);
  expect(after.readJson("asha@example.com", "metadata.json")).toEqual({});
  await after.close();
});

test("a search by name lags behind, a list of everything doesn't", async () => {
  let now = Date.now();
  const slow = await startGoogleDouble({ now: () => now });
  slow.place(EMAIL, { name: "lock", id: "old" });
  slow.delaySearch(5_000);
  slow.remove(EMAIL, "old");
  slow.place(EMAIL, { name: "lock", id: "new" });

  const headers = { Authorization: `Bearer ${slow.tokensFor(EMAIL).access_token}` };
  const find = async (q: string) => {
    const query = new URLSearchParams({ spaces: "appDataFolder", q });
    const answer = await fetch(`${slow.url}/drive/v3/files?${query}`, { headers });
    return (await answer.json()).files.map(({ id }: { id: string }) => id);
  };
  expect(await find("name = 'lock'")).toEqual(["old"]);
  expect(await find("trashed = false")).toEqual(["new"]);
  now += 5_000;
  expect(await find("name = 'lock'")).toEqual(["new"]);
  expect(slow.unitsSpent()).toBe(300);
  await slow.close();
});

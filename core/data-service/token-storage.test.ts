import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { beforeEach, expect, it } from "vitest";
import { PathManager } from "../app/paths";
import { OSKeystoreService } from "../keys/key-ring-store";
import { SessionManager } from "../keys/session";
import { type TestPlatform, useTestPlatform } from "../platform/test-platform";
import { SERVICE_ACCESS_TOKEN, TokenStorage } from "./token-storage";

let computer: TestPlatform;
let path: string;

beforeEach(() => {
  computer = useTestPlatform();
  PathManager.getInstance().ensureDirectories();
  path = PathManager.getInstance().getAuthSyncPath();
});

const restarted = () => new TokenStorage(path);
const read = () => JSON.parse(readFileSync(path, "utf8"));

it("keeps the data service's token sealed, so that it opens again after a restart", async () => {
  const [one, two] = await Promise.all([
    restarted().storeToken("other", "plain"),
    restarted().storeToken(SERVICE_ACCESS_TOKEN, "secret"),
  ]);
  expect([one, two]).toEqual([true, true]);
  expect(read()[SERVICE_ACCESS_TOKEN]).toMatch(/^sealed:/);
  expect(await restarted().getToken(SERVICE_ACCESS_TOKEN)).toBe("secret");
  if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);
});

it("takes an old token that lies there in the clear, and seals it", async () => {
  writeFileSync(path, JSON.stringify({ [SERVICE_ACCESS_TOKEN]: "secret" }));
  expect(await restarted().getToken(SERVICE_ACCESS_TOKEN)).toBe("secret");
  expect(read()[SERVICE_ACCESS_TOKEN]).toMatch(/^sealed:/);
  expect(await restarted().getToken(SERVICE_ACCESS_TOKEN)).toBe("secret");
});

it("moves a text out of the credential store once", async () => {
  computer.credentials.set("Zelvanti/account", "text");
  expect(await restarted().getToken("account")).toBe("text");
  expect(computer.credentials.has("Zelvanti/account")).toBe(false);
  expect(await restarted().getToken("account")).toBe("text");
  const store = restarted();
  expect(await store.deleteToken("account")).toBe(true);
  expect(await store.getToken("account")).toBeNull();
});

it("prefers a text stored meanwhile to the old one from the credential store", async () => {
  computer.credentials.set("Zelvanti/account", "old");
  const tokens = restarted();
  const read = tokens.getToken("account");
  await tokens.storeToken("account", "new");
  expect(await read).toBe("new");
  expect(await restarted().getToken("account")).toBe("new");
});

it("loses nothing over a file that can't be read for a moment", async () => {
  const tokens = restarted();
  mkdirSync(path);
  expect(await tokens.getToken("account")).toBeNull();
  expect(await tokens.storeToken("account", "new")).toBe(false);
  expect(await tokens.deleteToken("account")).toBe(false);
  rmSync(path, { recursive: true });
  writeFileSync(path, '{"account":"text"}');
  expect(await tokens.getToken("account")).toBe("text");
});

it.each(["[1]", '{"acc', ""])("puts a file with %j aside and starts anew", async (content) => {
  writeFileSync(path, content);
  expect(await restarted().storeToken("account", "text")).toBe(true);
  const aside = readdirSync(dirname(path)).find((name) => /\.corrupt-\d+$/.test(name));
  expect(readFileSync(`${dirname(path)}/${aside}`, "utf8")).toBe(content);
  expect(read()).toEqual({ account: "text" });
});

it("finds an account's tokens however its address is written", async () => {
  SessionManager.getInstance().setOAuthKey(Buffer.alloc(32, 1));
  const keystore = OSKeystoreService.getInstance();
  const tokens = { access_token: "a", refresh_token: "r", expiry_date: 5 };
  expect(await keystore.storeEncryptedOAuthData("Asha@Example.com", tokens as never)).toBe(true);
  expect(await keystore.getEncryptedOAuthData(" asha@example.com ")).toEqual(tokens);
  expect(await keystore.deleteEncryptedOAuthData("ASHA@example.com")).toBe(true);
  expect(await keystore.getEncryptedOAuthData("Asha@Example.com")).toBeNull();
  SessionManager.getInstance().clearSession();
});

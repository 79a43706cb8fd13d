import { beforeEach, expect, it, vi } from "vitest";
import { platform } from "../platform/platform";
import { useTestPlatform } from "../platform/test-platform";
import { SafeMemory, SecureWipeService } from "./secure-memory";
import { SessionManager } from "./session";

beforeEach(() => void useTestPlatform());

it("wipes keys and the texts among tokens", () => {
  const key = Buffer.alloc(32, 7);
  const tokens = { access_token: "secret", expiry_date: 5 };
  const wiping = SecureWipeService.getInstance();
  wiping.wipeMultiple(key, null, Buffer.alloc(0));
  wiping.wipeOAuthTokens(tokens);
  expect(key).toEqual(Buffer.alloc(32));
  expect(tokens).toEqual({ access_token: "", expiry_date: 5 });
});

it("hands out copies of what it holds, until it is disposed", () => {
  const holder = new SafeMemory(32);
  expect(() => holder.getBuffer()).toThrow("SafeMemory already disposed");
  expect(() => holder.write(Buffer.alloc(33))).toThrow("Data exceeds allocated size");
  holder.write(Buffer.alloc(16, 7));
  holder.getBuffer().fill(0);
  expect(holder.getBuffer()).toEqual(Buffer.alloc(16, 7));
  holder.dispose();
  holder.dispose();
  expect(() => holder.getBuffer()).toThrow("SafeMemory already disposed");
  expect(() => holder.write(Buffer.alloc(1))).toThrow("Cannot write to disposed SafeMemory");
  expect(() => new SafeMemory(0)).toThrow("SafeMemory size must be positive");
});

it("seals a key as bytes, for a text of it could not be wiped", () => {
  const seal = vi.spyOn(platform().secrets, "seal");
  const key = Buffer.alloc(32, 7);
  new SafeMemory(32).write(key);
  expect(seal).toHaveBeenCalledExactlyOnceWith(key);
});

it("keeps a session's time limit between 5 seconds and an hour, across sign-outs", () => {
  const session = new SessionManager();
  expect(session.getSessionTimeout()).toBe(600);
  for (const seconds of [5, 3600]) {
    session.setSessionTimeout(seconds);
    expect(session.getSessionTimeout()).toBe(seconds);
  }
  for (const seconds of [4, 3601, Number.NaN, "30" as unknown as number]) {
    const message = "Timeout must be between 5 and 3600 seconds";
    expect(() => session.setSessionTimeout(seconds)).toThrow(message);
  }
  session.clearSession();
  expect(session.getSessionTimeout()).toBe(3600);
});

/**
 * The device behind the program, for tests that would start a process a thousand times. As on macOS it
 * keeps the password key itself, as on Windows it seals it and hands the result back.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** @param {{ isMac: boolean, dataFolder: string }} options */
export function openDevice({ isMac, dataFolder }) {
  const folder = join(dataFolder, "device-unlock");
  const files = {
    /** What the hardware would never give away. */
    hardwareKey: join(folder, "hardware.key"),
    keychain: join(folder, "keychain.sealed"),
  };

  const actions = {
    setup: ({ data }) => keep(data),
    update: ({ data }) => keep(data),
    decrypt: ({ data }) => {
      const sealed = isMac ? readText(files.keychain) : data;
      if (!sealed) return { success: false, error: "The item was not found (-25300)" };
      return { success: true, data: open(sealed) };
    },
    "biometric-type": () => ({ success: true, data: isMac ? "TouchID" : "WindowsHello" }),
    "check-enrollment": () => ({ success: true, data: "enrolled" }),
  };

  return (request) =>
    actions[request.action]?.(request) ?? { success: false, error: "Unknown action" };

  function keep(key) {
    const sealed = seal(key);
    if (!isMac) return { success: true, data: sealed };
    write(files.keychain, sealed);
    return { success: true };
  }

  function seal(text) {
    const nonce = randomBytes(12);
    const cipher = createCipheriv("aes-256-gcm", hardwareKey(), nonce);
    const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString("base64");
  }

  function open(text) {
    const bytes = Buffer.from(text, "base64");
    const decipher = createDecipheriv("aes-256-gcm", hardwareKey(), bytes.subarray(0, 12));
    decipher.setAuthTag(bytes.subarray(12, 28));
    return decipher.update(bytes.subarray(28), undefined, "utf8") + decipher.final("utf8");
  }

  function hardwareKey() {
    const known = readText(files.hardwareKey);
    if (known) return Buffer.from(known, "hex");
    const made = randomBytes(32);
    write(files.hardwareKey, made.toString("hex"));
    return made;
  }

  function readText(path) {
    try {
      return readFileSync(path, "utf8");
    } catch {
      return null;
    }
  }

  /**
   * Whole or not at all: tests kill the core, and the device with it, at any moment. Brings no folder
   * back that was removed after an application which had just asked for a key.
   */
  function write(path, text) {
    if (!existsSync(folder)) mkdirSync(folder);
    writeFileSync(`${path}.tmp`, text, { mode: 0o600 });
    renameSync(`${path}.tmp`, path);
  }
}

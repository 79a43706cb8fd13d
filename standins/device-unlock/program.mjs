#!/usr/bin/env node
/**
 * Stands in for the two programs that unlock with the device's own means: one JSON request line in,
 * one JSON answer out. As on macOS it keeps the password key itself, as on Windows it seals it and
 * hands the result back. It never asks anybody; `controls.ts` says what goes wrong.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const isMac = process.env.ZELVANTI_OS === "darwin";
const folder = join(process.env.ZELVANTI_DATA_FOLDER ?? ".", "device-unlock");
const files = {
  /** What the hardware would never give away. */
  hardwareKey: join(folder, "hardware.key"),
  keychain: join(folder, "keychain.sealed"),
  controls: join(folder, "controls.json"),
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

const request = JSON.parse(readFileSync(0, "utf8"));
const readTrouble = () => JSON.parse(readText(files.controls) || "{}")[request.action];
let trouble = readTrouble();
while (trouble?.kind === "waits") {
  await new Promise((resume) => setTimeout(resume, 50));
  trouble = readTrouble();
}
if (trouble) makeTrouble(trouble);
else answer(actions[request.action]?.(request) ?? { success: false, error: "Unknown action" });

function answer(value) {
  process.stdout.write(`${JSON.stringify(value)}\n`);
}

function makeTrouble({ kind, text }) {
  const dismissed = isMac ? "USER_CANCELLED" : "The operation was canceled by the user.";
  if (kind === "dismissed") answer({ success: false, error: dismissed });
  if (kind === "error") answer({ success: false, error: text });
  if (kind === "data") answer({ success: true, data: text });
  if (kind === "silence") setInterval(() => {}, 60_000);
  if (kind === "two answers") {
    answer({ success: true });
    answer({ success: true });
  }
  if (kind === "exit code 1") {
    process.stderr.write("The device is busy\n");
    process.exitCode = 1;
  }
}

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

/** Whole or not at all: tests kill the core, and with it sometimes this program, at any moment. */
function write(path, text) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(`${path}.tmp`, text, { mode: 0o600 });
  renameSync(`${path}.tmp`, path);
}

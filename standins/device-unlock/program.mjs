#!/usr/bin/env node
/**
 * Stands in for the two programs that unlock with the device's own means: one JSON request line in,
 * one JSON answer out. It never asks anybody; `controls.ts` says what goes wrong.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { openDevice } from "./device.mjs";

const isMac = process.env.ZELVANTI_OS === "darwin";
const dataFolder = process.env.ZELVANTI_DATA_FOLDER ?? ".";

const request = JSON.parse(readFileSync(0, "utf8"));
let trouble = readTrouble();
while (trouble?.kind === "waits") {
  await new Promise((resume) => setTimeout(resume, 50));
  trouble = readTrouble();
}
if (trouble) makeTrouble(trouble);
else answer(openDevice({ isMac, dataFolder })(request));

function readTrouble() {
  try {
    const controls = readFileSync(join(dataFolder, "device-unlock", "controls.json"), "utf8");
    return JSON.parse(controls)[request.action];
  } catch {
    return undefined;
  }
}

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

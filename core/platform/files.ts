/** Folders, links and the save dialog, by the programs that the system brings for them. */
import { execFile, spawn } from "node:child_process";
import { appendFileSync, existsSync, mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { extname, join } from "node:path";
import { findBrowser } from "./browser/find-browser.mjs";
import { systemClock } from "./clock";
import type { Files } from "./platform";
import { testSetting } from "./settings";
import { windowsProgram } from "./windows-programs";

export const systemFiles: Files = {
  async askWhereToSave({ title, suggestedName: wish }) {
    const suggestedName = fileNameFrom(wish);
    const chosen = testSetting("ZELVANTI_SAVE_TO");
    if (chosen) return chosen;
    const [program, args] = saveDialog(title, suggestedName);
    const answer = await run(program, args, {
      ZELVANTI_TITLE: title,
      ZELVANTI_NAME: suggestedName,
    });
    // Without a dialog program the file goes where downloads go, beside any of the same name.
    if (answer === "no such program") return freeName(join(homedir(), "Downloads"), suggestedName);
    return answer.trim() || null;
  },

  // Windows would show another folder in its place, and say nothing.
  openFolder: async (path) =>
    existsSync(path) ? openWithSystem(openerOfFolders(path)) : "The folder is no longer there.",

  async openLink(url) {
    const record = testSetting("ZELVANTI_OPENED_LINKS");
    if (record) return appendFileSync(record, `${url}\n`);
    let failure = await openWithSystem(openerOfLinks(url));
    const browser = failure && browserForRoot(url);
    if (browser) failure = await openWithSystem(browser);
    if (failure) throw new Error(failure);
  },
};

/** An opener may itself become the browser or file manager, which runs for as long as it is used. */
const ANSWER_LIMIT_MS = 5000;

interface Opener {
  program: string;
  args: string[];
  /** Whether its exit status tells if it worked. */
  isStatusTrue: boolean;
}

function openerOfFolders(path: string): Opener {
  // The Explorer reports a failure even when the folder is there to see.
  if (process.platform === "win32")
    return { program: windowsProgram("explorer.exe"), args: [path], isStatusTrue: false };
  return openerElsewhere(path);
}

function openerOfLinks(url: string): Opener {
  if (process.platform !== "win32") return openerElsewhere(url);
  // This program takes the rest of its command line as it stands, so nothing in it may need quotes.
  const address = url.replaceAll(" ", "%20").replaceAll('"', "%22");
  const args = ["url.dll,FileProtocolHandler", address];
  return { program: windowsProgram("rundll32.exe"), args, isStatusTrue: false };
}

/** A browser refuses to run as root unless it is told to, and the system's opener doesn't tell it. */
function browserForRoot(url: string): Opener | null {
  const program = process.getuid?.() === 0 && /^https?:/i.test(url) ? findBrowser() : null;
  return program ? { program, args: ["--no-sandbox", url], isStatusTrue: true } : null;
}

function openerElsewhere(target: string): Opener {
  const program = process.platform === "darwin" ? "open" : "xdg-open";
  return { program, args: [target], isStatusTrue: true };
}

/** Answers why it didn't work, empty when it did. */
export function openWithSystem({ program, args, isStatusTrue }: Opener): Promise<string> {
  return new Promise((answer) => {
    const child = spawn(program, args, { stdio: "ignore", detached: true });
    const stopWaiting = systemClock.after(ANSWER_LIMIT_MS, () => answer(""));
    child.unref();
    child.on("error", (error) => {
      stopWaiting();
      answer(error.message);
    });
    child.on("exit", (status) => {
      stopWaiting();
      const hasFailed = isStatusTrue && status !== 0;
      answer(hasFailed ? `The system could not open it (${program}: ${status}).` : "");
    });
  });
}

/** Title and name travel as arguments or variables, never inside a script's text. */
function saveDialog(title: string, name: string): [program: string, args: string[]] {
  if (process.platform === "darwin") {
    const script = [
      "on run argv",
      "POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv))",
      "end run",
    ];
    return ["osascript", [...script.flatMap((line) => ["-e", line]), title, name]];
  }
  if (process.platform === "win32") {
    const script =
      // Else it would go on without a dialog, and end as if somebody had cancelled it.
      "$ErrorActionPreference = 'Stop';" +
      "Add-Type -AssemblyName System.Windows.Forms;" +
      "$d = New-Object System.Windows.Forms.SaveFileDialog;" +
      "$d.Title = $env:ZELVANTI_TITLE; $d.FileName = $env:ZELVANTI_NAME;" +
      "$d.DefaultExt = [IO.Path]::GetExtension($env:ZELVANTI_NAME);" +
      // Without an owner on top it would open behind our window.
      "$owner = New-Object System.Windows.Forms.Form -Property @{TopMost=$true};" +
      "if ($d.ShowDialog($owner) -eq 'OK') { [Console]::OutputEncoding = [Text.Encoding]::UTF8; $d.FileName }";
    return [windowsProgram("powershell.exe"), ["-NoProfile", "-STA", "-Command", script]];
  }
  return [
    "zenity",
    [
      "--file-selection",
      "--save",
      "--confirm-overwrite",
      `--title=${title}`,
      `--filename=${join(homedir(), name)}`,
    ],
  ];
}

function run(program: string, args: string[], variables: Record<string, string>): Promise<string> {
  return new Promise((answer, fail) => {
    const env = { ...process.env, ...variables };
    const dialog = execFile(program, args, { env }, (error, output, complaint) => {
      process.off("exit", close);
      if (!error) answer(output);
      else if (error.code === "ENOENT") answer("no such program");
      else if (wasCancelled(complaint)) answer("");
      // Its own words repeat the document's name.
      else fail(new Error(`The save dialog could not be opened (${program}: ${error.code}).`));
    });
    // Left behind by the application, it would take a name, and nothing would be saved.
    const close = () => void dialog.kill();
    process.once("exit", close);
  });
}

/** A dialog that ended with an error. On Windows one that is cancelled ends without. */
function wasCancelled(complaint: string): boolean {
  if (process.platform === "darwin") return complaint.includes("(-128)");
  return process.platform !== "win32";
}

const LONGEST_NAME_BYTES = 200;

/** A name from another system may be too long here, hold what this one refuses, or lead elsewhere. */
function fileNameFrom(wish: string): string {
  const characters = [...wish.replace(/[\\/:*?"<>|\p{Cc}]/gu, "-")];
  // The last ones say what kind of file it is.
  while (Buffer.byteLength(characters.join("")) > LONGEST_NAME_BYTES) characters.splice(-20, 1);
  return characters.join("");
}

function freeName(folder: string, name: string): string {
  mkdirSync(folder, { recursive: true });
  const extension = extname(name);
  const base = name.slice(0, name.length - extension.length);
  let path = join(folder, name);
  for (let copy = 2; existsSync(path); copy++) path = join(folder, `${base} (${copy})${extension}`);
  return path;
}

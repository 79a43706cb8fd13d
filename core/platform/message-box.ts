/** The system's own small window with a sentence in it: it needs no browser and no room on the disk. */
import { execFile } from "node:child_process";
import { windowsProgram } from "./windows-programs";

/** Resolves when the person has read it, or at once where the system has no program for it. */
export function showMessageBox(title: string, text: string): Promise<void> {
  const [program, args] = messageBox(title, text);
  const env = { ...process.env, ZELVANTI_TITLE: title, ZELVANTI_TEXT: text };
  return new Promise((resolve) => {
    execFile(program, args, { env }, () => resolve());
  });
}

/** Title and text travel as arguments or variables, never inside a script's text. */
function messageBox(title: string, text: string): [program: string, args: string[]] {
  if (process.platform === "darwin") {
    const script = [
      "on run argv",
      "display alert (item 1 of argv) message (item 2 of argv) as critical",
      "end run",
    ];
    return ["osascript", [...script.flatMap((line) => ["-e", line]), title, text]];
  }
  if (process.platform === "win32") {
    const script =
      "Add-Type -AssemblyName System.Windows.Forms;" +
      "[void][System.Windows.Forms.MessageBox]::Show($env:ZELVANTI_TEXT, $env:ZELVANTI_TITLE, 'OK', 'Error')";
    return [windowsProgram("powershell.exe"), ["-NoProfile", "-STA", "-Command", script]];
  }
  return ["zenity", ["--error", "--no-markup", `--title=${title}`, `--text=${text}`]];
}

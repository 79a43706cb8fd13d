/** Why the application can't start, in words for the person who started it. */
import { dirname } from "node:path";
import { DISK_FULL, isDiskFull } from "./app/disk-full";
import { messageOf } from "./app/refusal";

/** The system's word for it, and what it means for a folder. */
const FOLDER_FAULTS: Record<string, string> = {
  EACCES: "your user isn't allowed to write there",
  EPERM: "your user isn't allowed to write there",
  EROFS: "the disk is read-only",
  ENOTDIR: "there is a file in its place",
  EEXIST: "there is a file in its place",
  ENOENT: "it can't be made there",
};

/** A cause that people can mend by themselves gets its own sentence here. */
export function whyNotStarted(error: unknown): string {
  if (isDiskFull(error)) return DISK_FULL;
  const { code = "", path, syscall } = (error ?? {}) as NodeJS.ErrnoException;
  const fault = FOLDER_FAULTS[code];
  if (fault && path) {
    const folder = syscall === "mkdir" ? path : dirname(path);
    return `It can't use the folder ${folder}: ${fault}.`;
  }
  return messageOf(error);
}

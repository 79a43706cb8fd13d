/** What kind of file a document is. */
import { logger } from "../../app/log";
import { nameInLog } from "../../app/name-in-log";

const OFFICE = "application/vnd.openxmlformats-officedocument";

const BY_EXTENSION: Record<string, string> = {
  ".pdf": "application/pdf",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".png": "image/png",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".doc": "application/msword",
  ".docx": `${OFFICE}.wordprocessingml.document`,
  ".xls": "application/vnd.ms-excel",
  ".xlsx": `${OFFICE}.spreadsheetml.sheet`,
  ".ppt": "application/vnd.ms-powerpoint",
  ".pptx": `${OFFICE}.presentationml.presentation`,
  ".txt": "text/plain",
  ".csv": "text/csv",
  ".json": "application/json",
  ".xml": "application/xml",
  ".zip": "application/zip",
};

/** What the window can show must be what it is called; for all else the name is good enough. */
const BY_FIRST_BYTES: [start: RegExp, extension: string][] = [
  [/^%PDF-/, ".pdf"],
  [/^\xff\xd8\xff/, ".jpg"],
  [/^\x89PNG\r\n/, ".png"],
  [/^GIF8[79]a/, ".gif"],
  [/^RIFF.{4}WEBP/s, ".webp"],
];

const DATABASE_START = Buffer.from("SQLite format 3\0");

export function isDatabase(content: Uint8Array): boolean {
  return DATABASE_START.equals(content.subarray(0, DATABASE_START.length));
}

/** The content is believed rather than the name. */
export function detectMimeType(name: string, content: Uint8Array): string {
  const byName = detectMimeTypeFromExtension(name);
  const start = Buffer.from(content.subarray(0, 16)).toString("latin1");
  const found = BY_FIRST_BYTES.find(([pattern]) => pattern.test(start))?.[1];
  if (!found) return byName;
  const mimeType = detectMimeTypeFromExtension(found);
  if (name.includes(".") && byName !== mimeType)
    logger.warn("A document's name doesn't fit its content", {
      name: nameInLog(name),
      extension: found,
      mimeType,
    });
  return mimeType;
}

function detectMimeTypeFromExtension(name: string): string {
  const extension = name.slice(name.lastIndexOf(".")).toLowerCase();
  const known = Object.hasOwn(BY_EXTENSION, extension) && BY_EXTENSION[extension];
  return known || "application/octet-stream";
}

/** How the files of the documents vault read wherever one is shown. */
import { alpha, type Theme } from "@mui/material/styles";
import { FILE_NOT_FOUND, type VaultDocument } from "../../../common/records/documents";
import { counted } from "../../../common/text";
import { formatTimeAgo } from "../formats/dates";

export function formatVaultFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(2)} MB`;
}

/** For the viewer: nobody knows how large a file of no bytes is meant to be. */
export function formatFileSize(bytes: number | null | undefined): string {
  return bytes ? formatVaultFileSize(bytes) : "Unknown size";
}

const KIND_LABELS: Record<string, string> = {
  "application/pdf": "PDF",
  "image/jpeg": "JPG",
  "image/jpg": "JPG",
  "image/svg+xml": "SVG",
  "text/plain": "TXT",
  "application/msword": "DOC",
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document": "DOCX",
  "application/vnd.ms-excel": "XLS",
  "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet": "XLSX",
};

/** Most types say it themselves: "image/png" is "PNG". */
export function vaultFileKindLabel(mimeType: string): string {
  const type = mimeType.trim().toLowerCase();
  const [, subtype = ""] = /\/([^;+]*)/.exec(type) ?? [];
  return KIND_LABELS[type] ?? (subtype.trim().toUpperCase().slice(0, 10) || "FILE");
}

/** "PDF · 1.4 MB · 3 days ago" */
export function vaultFileCaption({ mimeType, fileSize, createdAt }: VaultDocument): string {
  const parts = [
    vaultFileKindLabel(mimeType),
    formatVaultFileSize(fileSize),
    formatTimeAgo(createdAt),
  ];
  return parts.join(" · ");
}

/** Why a document doesn't open. "File not found" beside "Delete" would make people give it up for lost. */
export function documentProblem(error: string): string {
  return error === FILE_NOT_FOUND ? NOT_HERE_YET : error;
}

const NOT_HERE_YET =
  "This document isn't on this computer yet. It comes from Google Drive once the computer that added it has sent it and this one is online.";

export const REMOVE_ATTACHMENT_EXPLAINER =
  "Removing this attachment only unlinks the file from here. The file remains safely in your Vault.";

/** "2 folders · 1 document" */
export function formatDocumentsRootSummary(folders: number, documents: number): string {
  return `${counted(folders, "folder")} · ${counted(documents, "document")}`;
}

/** Keeps the beginning, the end and the kind of file. */
export function truncateFilenameMiddle(name: string, maxLength = 30): string {
  if (name.length <= maxLength) return name;
  const dot = name.lastIndexOf(".");
  const stem = dot < 0 ? name : name.slice(0, dot);
  const extension = name.slice(stem.length);
  const room = Math.max(0, maxLength - extension.length - 3);
  const end = stem.length - Math.ceil(room / 2);
  return `${stem.slice(0, Math.floor(room / 2))}...${stem.slice(end)}${extension}`;
}

const tint =
  (colour: "primary" | "secondary") =>
  ({ palette }: Theme) => ({
    color: palette[colour].main,
    backgroundColor: alpha(palette[colour].main, palette.mode === "dark" ? 0.22 : 0.12),
  });

export const vaultFolderIconTint = tint("primary");
export const vaultFileIconTint = tint("secondary");

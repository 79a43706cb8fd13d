/** The documents vault: files in folders, and their attachments to records. */
import { OTHER_ASSET_TABLES } from "./assets";
import type { CommandResult, Failure, RecordResult, Success } from "./results";

export interface VaultDocument {
  id: string;
  originalFilename: string;
  mimeType: string;
  /** Bytes of the plain file. */
  fileSize: number;
  createdAt: string;
}

export interface VaultFolder {
  id: number;
  name: string;
  sort_order: number;
  created_at: string;
  updated_at: string;
  file_count: number;
  last_updated: string;
}

/** The kinds of household records that documents can be attached to, by the name of their table. */
export const RECORD_TABLES = [
  "savings_accounts",
  "fixed_deposits",
  "recurring_deposits",
  "real_estate_properties",
  ...Object.values(OTHER_ASSET_TABLES),
  "loans",
  "life_insurance_policies",
  "health_insurance_policies",
  "vehicle_insurance_policies",
] as const;
export type RecordTable = (typeof RECORD_TABLES)[number];

/** Members' identity documents can have some too. */
export const ENTITY_TABLES = [
  ...RECORD_TABLES,
  "pans",
  "aadhaars",
  "driving_licenses",
  "voter_ids",
  "passports",
] as const;
export type EntityTableName = (typeof ENTITY_TABLES)[number];

export const ATTACH_DOCUMENTS_TO_ENTITY_MAX = 5;

/** What the vault's root is called, beside the names of its folders. */
export const ROOT_LABEL = "Documents";

/** The core's words for a document whose file isn't on this computer. */
export const FILE_NOT_FOUND = "File not found";

export const FOLDER_NAME_TAKEN = "Folder with this name already exists.";

export type DocumentListResult =
  Success<{ documents: VaultDocument[] }> | (Failure & { documents?: VaultDocument[] });

export type DocumentContentResult =
  Success<{ data: Uint8Array; mimeType: string; originalFilename: string }> | Failure;

export type DocumentSaveResult =
  | Success<{ savedPath: string }>
  | { success: false; canceled: true; error?: undefined }
  | (Failure & { canceled?: undefined });

export type DocumentAddResult =
  | Success<{ documentId: string; isNew: boolean; isDuplicate: boolean; reactivated: boolean }>
  | Failure;

/** "HAS_ENTITY_LINKS": some record still has the document attached. */
export type DocumentRemoveResult =
  Success<{ documentDeleted: true }> | (Failure & { code?: "HAS_ENTITY_LINKS" });

export interface DocumentRequests {
  list(table: EntityTableName, entityId: number): DocumentListResult;
  attachToEntity(
    documentIds: string[],
    table: EntityTableName,
    entityId: number,
  ): RecordResult<{ documentIds: string[]; attachedCount: number }>;
  getContent(documentId: string): DocumentContentResult;
  /** Ends the attachment; the document stays in the vault. */
  remove(documentId: string, table: EntityTableName, entityId: number): CommandResult;
  saveToFile(documentId: string): DocumentSaveResult;
}

export interface FolderRequests {
  listFolders(): RecordResult<{ folders: VaultFolder[] }>;
  listRootFiles(): RecordResult<{ documents: VaultDocument[] }>;
  listFolderFiles(folderId: number): RecordResult<{ documents: VaultDocument[] }>;
  create(name: string): RecordResult<{ folder: VaultFolder }>;
  rename(folderId: number, name: string): RecordResult<{ folder: VaultFolder }>;
  delete(folderId: number): CommandResult;
  addToRoot(filePath: string): DocumentAddResult;
  addToFolder(filePath: string, folderId: number): DocumentAddResult;
  removeFile(documentId: string): DocumentRemoveResult;
  /** To the vault's root without a folder. */
  moveFile(documentId: string, folderId: number | null): RecordResult<{ unchanged?: true }>;
}

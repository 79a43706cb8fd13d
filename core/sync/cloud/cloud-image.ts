/**
 * The vault's image in Drive: finds the one that counts, opens it with the backup key, and prepares
 * it beside the live database.
 */
import { createHash } from "node:crypto";
import { CLOUD_DATABASE_FILENAME } from "../../../common/cloud-objects";
import { logger } from "../../app/log";
import { PathManager } from "../../app/paths";
import { DatabaseService } from "../../store/database";
import { sealOf } from "../../store/sealed-bytes";
import type { Search } from "../google/drive-store";
import { GoogleError } from "../google/google-request";
import {
  ApplicationOutdated,
  type CloudVault,
  downloadIfThere,
  type OpenDrive,
} from "./cloud-vault";

export interface VaultKeys {
  dek: Buffer;
  bek: Buffer;
}

/** Ends a comparison with the cloud with the sentence that the user reads. */
export class CheckFailed extends Error {
  constructor(
    readonly reason: "cloudUnavailable" | "appOutdated" | "failed",
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** The line broke while the image was on its way, and the next download begins at its start again. */
export class DownloadBroken extends CheckFailed {
  constructor() {
    super("cloudUnavailable", CANT_DOWNLOAD);
  }
}

/** Newer data, prepared beside the live database under the same key. */
export interface StagedImage {
  fileId: string;
  /** Tells the image from every other one. */
  seal: string;
  version: number;
}

interface Staging {
  keys: VaultKeys;
  /** Whether the bundle holds the backup key as this computer has it. */
  isOwnBundle: boolean;
  /** Throws when the result is no longer wanted. */
  stopWhenOver: () => void;
}

const CANT_DOWNLOAD = "Couldn't download the latest data from Google Drive";
const CANT_PREPARE = "Couldn't prepare the latest data on this device";

/**
 * Stages the image that the bundle names; without a readable bundle the newest one that this vault's
 * backup key opens. Null when there is none: then nothing in Drive is worth keeping for this vault.
 */
export async function stageNewestImage(
  drive: OpenDrive,
  vault: CloudVault | null,
  staging: Staging,
): Promise<StagedImage | null> {
  if (vault) {
    const image = await stageImage(drive, vault.imageFileId, staging);
    // Damaged for good, it would keep every other computer read-only; another vault's stays as it is.
    if (image || staging.isOwnBundle) return image;
    throw new CheckFailed("failed", CANT_PREPARE);
  }
  for (const fileId of await listImages(drive)) {
    const image = await stageImage(drive, fileId, staging);
    if (image) return image;
  }
  return null;
}

/** The newest first. An empty list may be a wrong answer, so it takes two. */
async function listImages({ storage, email, clients }: OpenDrive): Promise<string[]> {
  const list = (search: Search) =>
    storage.listFilesByName(email, CLOUD_DATABASE_FILENAME, clients, search);
  const first = await list("by-name");
  const files = first.length > 0 ? first : await list("among-all");
  return files
    .sort((a, b) => b.modifiedTime.localeCompare(a.modifiedTime))
    .map(({ fileId }) => fileId);
}

/** Null when the backup key doesn't open what lies there. */
async function stageImage(
  drive: OpenDrive,
  fileId: string,
  { keys, stopWhenOver }: Staging,
): Promise<StagedImage | null> {
  const stage = async (image: Buffer) => {
    stopWhenOver();
    const seal = sealOf(image);
    const version = await prepare(image, keys);
    stopWhenOver();
    return version === null ? null : { fileId, seal, version };
  };
  const staged = await stage(await download(drive, fileId));
  if (staged) return staged;

  // What was damaged on its way says nothing about the one in Drive.
  const image = await download(drive, fileId);
  const { md5Checksum } = await drive.storage.getFileInfo(drive.email, fileId, drive.clients);
  if (md5Checksum !== createHash("md5").update(image).digest("hex")) {
    throw new CheckFailed("cloudUnavailable", CANT_DOWNLOAD);
  }
  return stage(image);
}

async function download(drive: OpenDrive, fileId: string): Promise<Buffer> {
  const image = await downloadIfThere(drive, fileId).catch((error) => {
    logger.warn("CloudImage: The image can't be downloaded", error);
    const isAnswer = error instanceof GoogleError && error.status !== undefined;
    if (!isAnswer) throw new DownloadBroken();
    return null;
  });
  if (image) return image;
  throw new CheckFailed("cloudUnavailable", CANT_DOWNLOAD);
}

/** Answers the data's version; null when the key doesn't open the image. Uses up its memory. */
async function prepare(image: Buffer, { dek, bek }: VaultKeys): Promise<number | null> {
  const paths = PathManager.getInstance();
  const database = DatabaseService.getInstance();
  try {
    // Another check may still be writing there.
    await database.imagesEnded();
    paths.clearVaultCloudDir();
    const target = paths.getVaultCloudStagingDbPath();
    const staged = await database.materializeSealedImageToDekFile(image, bek, dek, target);
    if (staged.success) return staged.dataVersion;
    if (staged.staysSealed) return null;
    if (staged.isFromLaterVersion) throw new ApplicationOutdated();
    // The thread that did it only tells whether the disk was full.
    throw Object.assign(new Error(staged.error), staged.isDiskFull && { code: "ENOSPC" });
  } catch (error) {
    if (error instanceof ApplicationOutdated) throw new CheckFailed("appOutdated", error.message);
    logger.error("CloudImage: The new data can't be prepared", error);
    throw new CheckFailed("failed", CANT_PREPARE, { cause: error });
  }
}

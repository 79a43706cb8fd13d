/**
 * Sends the vault's image to one drive. On a slow line that takes minutes, so what was broken off goes
 * on where it was, as long as the image is still the same.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { CLOUD_DATABASE_FILENAME } from "../../../common/cloud-objects";
import { sealOfFile } from "../../store/sealed-bytes";
import type { OpenDrive } from "../cloud/cloud-vault";
import type { UploadResult, WriteOptions } from "../google/drive-store";
import { addressOfUpload, keepUpload } from "./documents/unfinished-uploads";

export class ImageUpload {
  /** One for each drive: an image that came later makes the one before useless. */
  private readonly name: string;
  private readonly image: string;
  private readonly progress: { address: string | null };

  constructor(
    private readonly drive: OpenDrive,
    private readonly path: string,
    private readonly existingFileId: string | null,
  ) {
    this.name = [drive.email, CLOUD_DATABASE_FILENAME].join(" ");
    this.image = [existingFileId, sealOfFile(path)].join(" ");
    const [address, ...image] = addressOfUpload(this.name)?.split(" ") ?? [];
    this.progress = { address: (image.join(" ") === this.image && address) || null };
  }

  async send(writing: WriteOptions): Promise<UploadResult> {
    const { drive, path, existingFileId, progress } = this;
    const hasBegun = progress.address !== null;
    const { storage, email, clients } = drive;
    const options = { ...writing, progress };
    const name = CLOUD_DATABASE_FILENAME;
    const sent = await storage.uploadBackup(email, path, existingFileId, name, clients, options);
    const isBrokenOff = !sent.success && sent.status === undefined;
    if (!isBrokenOff) progress.address = null;
    this.keepProgress();
    // One that had come to its end before it was broken off may have been replaced or deleted since.
    const isThere = !sent.success || !hasBegun || (await this.isOnDrive(sent.fileId));
    return isThere ? sent : this.send(writing);
  }

  /** Needs the session. */
  keepProgress(): void {
    const { address } = this.progress;
    keepUpload(this.name, address && [address, this.image].join(" "));
  }

  private async isOnDrive(fileId: string): Promise<boolean> {
    const { storage, email, clients } = this.drive;
    const { md5Checksum } = await storage.getFileInfo(email, fileId, clients);
    const digest = createHash("md5");
    for await (const part of createReadStream(this.path)) digest.update(part);
    return md5Checksum === digest.digest("hex");
  }
}

/** The few calls of Google Drive that the backups need, all in the account's application-data space. */
import type { GoogleAccountClient } from "./google-auth";
import {
  askGoogle,
  type FilePart,
  type GoogleAnswer,
  GoogleError,
  googleAddress,
  readJson,
  refusalOf,
} from "./google-request";

/** A file as Drive describes it; only the fields that were asked for are there. */
export interface DriveEntry {
  id?: string;
  name?: string;
  size?: string;
  mimeType?: string;
  createdTime?: string;
  modifiedTime?: string;
  md5Checksum?: string;
  trashed?: boolean;
}

export interface DriveListing {
  files?: DriveEntry[];
  nextPageToken?: string;
}

export interface ListQuery {
  fields: string;
  pageSize: number;
  q?: string;
  pageToken?: string;
}

/** How far an upload has come. Kept by the caller, it lets a later one go on with the same bytes. */
export interface UploadProgress {
  /** Where Google takes the bytes, once the upload has been announced. */
  address: string | null;
}

export interface UploadOptions {
  /** May call the upload off: much can happen between its announcement and its bytes. */
  beforeBytes?: () => void | Promise<void>;
  /** Cuts the transfer off. */
  signal?: AbortSignal;
}

export const APP_DATA_FOLDER = "appDataFolder";

export class DriveClient {
  constructor(private readonly account: GoogleAccountClient) {}

  async list(query: ListQuery): Promise<DriveListing> {
    return this.getJson("/files", { spaces: APP_DATA_FOLDER, ...query });
  }

  async describe(fileId: string, fields: string): Promise<DriveEntry> {
    return this.getJson(`/files/${encodeURIComponent(fileId)}`, { fields });
  }

  async about(fields: string): Promise<{ storageQuota?: Record<string, string> }> {
    return this.getJson("/about", { fields });
  }

  async download(fileId: string): Promise<Buffer> {
    const url = `${googleAddress("drive")}/files/${encodeURIComponent(fileId)}?alt=media`;
    const lengthOfFile = async () => Number((await this.describe(fileId, "size")).size);
    return (await this.account.request({ method: "GET", url, lengthOfFile })).body;
  }

  async remove(fileId: string): Promise<void> {
    const url = `${googleAddress("drive")}/files/${encodeURIComponent(fileId)}`;
    await this.account.request({ method: "DELETE", url });
  }

  /** Prepares an upload; an existing file keeps its id. */
  upload(
    name: string,
    content: Uint8Array | FilePart,
    existingFileId: string | null,
    progress: UploadProgress = { address: null },
  ): DriveUpload {
    return new DriveUpload(this.account, name, content, existingFileId, progress);
  }

  private async getJson<T>(path: string, query: object): Promise<T> {
    const parameters = new URLSearchParams(
      Object.entries(query).flatMap(([name, value]) =>
        value === undefined ? [] : [[name, String(value)]],
      ),
    );
    const url = `${googleAddress("drive")}${path}?${parameters}`;
    return readJson(await this.account.request({ method: "GET", url }));
  }
}

/**
 * One upload. After a failure `send` can be called again: it goes on where the line broke, and finds
 * out when only the answer was lost, so that no file is made twice.
 */
class DriveUpload {
  constructor(
    private readonly account: GoogleAccountClient,
    private readonly name: string,
    private readonly content: Uint8Array | FilePart,
    private readonly existingFileId: string | null,
    private readonly progress: UploadProgress,
  ) {}

  /** Answers the file's id. */
  async send({ beforeBytes, signal }: UploadOptions = {}): Promise<string> {
    const { progress } = this;
    if (progress.address) {
      const soFar = await this.askHowFar(progress.address);
      if (soFar.status === 308) {
        const arrived = Number(soFar.headers.range?.split("-")[1] ?? -1) + 1;
        return idFrom(await this.sendFrom(progress.address, arrived, signal));
      }
      if (!isForgotten(soFar)) return idFrom(soFar);
    }
    progress.address = await this.announce();
    await beforeBytes?.();
    return idFrom(await this.sendFrom(progress.address, 0, signal));
  }

  private async announce(): Promise<string> {
    const query = "uploadType=resumable&fields=id,name";
    const described = this.existingFileId
      ? { name: this.name }
      : { name: this.name, parents: [APP_DATA_FOLDER] };
    const target = this.existingFileId ? `/${encodeURIComponent(this.existingFileId)}` : "";
    const answer = await this.account.request({
      method: this.existingFileId ? "PATCH" : "POST",
      url: `${googleAddress("driveUploads")}${target}?${query}`,
      headers: {
        "Content-Type": "application/json; charset=UTF-8",
        "X-Upload-Content-Type": "application/octet-stream",
        "X-Upload-Content-Length": this.content.length,
      },
      body: JSON.stringify(described),
    });
    return String(answer.headers.location);
  }

  private sendFrom(address: string, start: number, signal?: AbortSignal): Promise<GoogleAnswer> {
    const { content } = this;
    const { length } = content;
    return askGoogle({
      method: "PUT",
      url: address,
      headers: start > 0 ? { "Content-Range": `bytes ${start}-${length - 1}/${length}` } : {},
      body:
        content instanceof Uint8Array
          ? content.subarray(start)
          : { ...content, start: content.start + start, length: length - start },
      signal,
    });
  }

  private askHowFar(address: string): Promise<GoogleAnswer> {
    const headers = { "Content-Range": `bytes */${this.content.length}` };
    return askGoogle({ method: "PUT", url: address, headers });
  }
}

/** Google can forget an announced upload; that says nothing about the file, and a new one helps. */
const isForgotten = ({ status }: GoogleAnswer) => status === 404 || status === 410;

function idFrom(answer: GoogleAnswer): string {
  if (answer.status === 308 || isForgotten(answer))
    throw new GoogleError("Google didn't take the whole upload", { status: 503 });
  if (answer.status >= 300) throw refusalOf(answer);
  return readJson<{ id: string }>(answer).id;
}

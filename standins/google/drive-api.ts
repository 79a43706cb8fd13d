/** Google's services behind an access token: who the user is, and the application-data files of Drive. */
import { randomBytes } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { answerJson, readBody } from "../controls";
import { type Account, type Accounts, DRIVE_SCOPE } from "./accounts";
import { type DriveSpace, describeFile, pickFields, type StoredFile } from "./drive-space";
import type { SearchIndex } from "./search-index";
import { Dropped, Refusal, type Steps } from "./steps";

const FILES = "/drive/v3/files";
const UPLOADS = "/upload/drive/v3/files";

/** An upload that was announced; its bytes may come in several requests. */
interface Upload {
  account: Account;
  target: StoredFile | null;
  name: string;
  size: number | null;
  received: Buffer;
  fields: string;
  finished: StoredFile | null;
}

interface Call {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  /** The answer's wanted parts, as the caller named them. */
  fields: string;
}

export class DriveApi {
  /** The servers, one after the other, that a download is sent to; with none, the file comes at once. */
  fileServers: string[] = [];
  private readonly elsewhere = new Map<string, (call: Call) => Promise<void>>();
  private readonly uploads = new Map<string, Upload>();

  constructor(
    private readonly accounts: Accounts,
    private readonly steps: Steps,
    private readonly searchIndex: SearchIndex,
  ) {}

  async handle(url: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const fields = url.searchParams.get("fields") ?? "";
      await this.route({ request, response, url, fields });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const { status, reason, message } = error;
      const errors = [{ domain: "global", reason, message }];
      answerJson(response, status, { error: { errors, code: status, message } });
    }
  }

  private async route(call: Call): Promise<void> {
    const { pathname, searchParams } = call.url;
    const method = call.request.method ?? "GET";
    if (method === "GET" && pathname === "/oauth2/v2/userinfo") return this.userInfo(call);
    // The address of an announced upload is a secret of its own; no token goes with it.
    const uploadId = searchParams.get("upload_id");
    if (method === "PUT" && pathname === UPLOADS && uploadId) return this.takeBytes(call, uploadId);
    const download = this.elsewhere.get(pathname);
    if (method === "GET" && download) return download(call);

    const account = this.driveAccount(call.request);
    if (method === "GET" && pathname === "/drive/v3/about") return this.about(call, account);
    if (method === "GET" && pathname === FILES) return this.list(call, account);
    if (method === "POST" && pathname === UPLOADS) return this.announce(call, account, null);
    const [, base, id = ""] = pathname.match(/^(.*\/files)\/([^/]+)$/) ?? [];
    const file = account.space.files.get(decodeURIComponent(id)) ?? null;
    if (method === "GET" && base === FILES) return this.get(call, account, file);
    if (method === "DELETE" && base === FILES) return this.remove(call, account, file);
    if (method === "PATCH" && base === UPLOADS) return this.announce(call, account, existing(file));
    throw new Refusal(404, "notFound", "Not Found");
  }

  // --- reading -----------------------------------------------------------------------------------

  private async userInfo({ request, response }: Call): Promise<void> {
    const { scopes, email: givenBy } = this.grantOf(request);
    const { id, email, name } = this.accounts.of(givenBy);
    const answer = await this.steps.through({ operation: "userinfo", email, name: null }, () => ({
      id,
      ...(scopes.some((scope) => scope.endsWith("email")) && { email, verified_email: true }),
      ...(scopes.some((scope) => scope.endsWith("profile")) && { name }),
    }));
    answerJson(response, 200, answer);
  }

  private async about({ response, fields }: Call, { email, space }: Account): Promise<void> {
    if (!fields) throw new Refusal(400, "required", "The 'fields' parameter is required");
    const answer = await this.steps.through({ operation: "about", email, name: null }, () => {
      const usage = String(space.usage());
      const storageQuota = {
        limit: String(space.limit),
        usage,
        usageInDrive: usage,
        usageInDriveTrash: "0",
      };
      return pickFields({ storageQuota }, fields);
    });
    answerJson(response, 200, answer);
  }

  private async list(call: Call, { email, space }: Account): Promise<void> {
    const { searchParams } = call.url;
    const query = searchParams.get("q");
    const name = query?.match(/name\s*=\s*'(.*?)'/)?.[1] ?? null;
    const answer = await this.steps.through({ operation: "list", email, name }, () => {
      if (searchParams.get("spaces") !== "appDataFolder")
        throw new Refusal(
          403,
          "insufficientScopes",
          "The granted scopes do not give access to all of the requested spaces.",
        );
      const found = space.search(query, name ? this.searchIndex.filesOf(space) : undefined);
      const size = Number(searchParams.get("pageSize") ?? 100);
      const start = Number(searchParams.get("pageToken")?.replace(/^page-/, "") ?? 0);
      if (!found || !(size >= 1 && size <= 1000) || !(start >= 0))
        throw new Refusal(400, "invalid", "Invalid Value");
      const end = start + size;
      return {
        kind: "drive#fileList",
        incompleteSearch: false,
        files: found.slice(start, end).map(describeFile),
        ...(end < found.length && { nextPageToken: `page-${end}` }),
      };
    });
    const fields =
      call.fields || "kind,incompleteSearch,nextPageToken,files(kind,id,name,mimeType)";
    answerJson(call.response, 200, pickFields(answer, fields));
  }

  private async get(call: Call, account: Account, file: StoredFile | null): Promise<void> {
    if (call.url.searchParams.get("alt") === "media") return this.download(call, account, file);
    const step = { operation: "get", email: account.email, name: file?.name ?? null } as const;
    const found = await this.steps.through(step, () => existing(file));
    answerJson(call.response, 200, describe(found, call.fields));
  }

  private async download(
    call: Call,
    account: Account,
    file: StoredFile | null,
    redirects = 0,
  ): Promise<void> {
    const server = this.fileServers[redirects];
    if (server && file) {
      const Location = this.moveTo(server, (next) =>
        this.download(next, account, file, redirects + 1),
      );
      return void call.response.writeHead(302, { Location, "Content-Length": 0 }).end();
    }
    const step = { operation: "download", email: account.email, name: file?.name ?? null } as const;
    const found = await this.steps.through(step, () =>
      // It may have been deleted while the request was held.
      existing((file && account.space.files.get(file.id)) ?? null),
    );
    call.response.writeHead(200, {
      "Content-Type": "application/octet-stream",
      "Content-Length": found.content.length,
    });
    const cut = this.steps.cutOf(step);
    if (cut >= found.content.length) return void call.response.end(found.content);
    call.response.write(found.content.subarray(0, cut), () => call.response.destroy());
  }

  /** Answers the address there. On some servers it is a secret, and no token goes with it. */
  private moveTo(server: string, download: (call: Call) => Promise<void>): string {
    const { href, hostname, pathname } = new URL(
      `/download/${randomBytes(24).toString("base64url")}`,
      server,
    );
    const isSecret = hostname.endsWith("googleusercontent.com");
    if (isSecret) this.accounts.secrets.add(pathname);
    this.elsewhere.set(pathname, async (call) => {
      if (!isSecret) this.driveAccount(call.request);
      else if (call.request.headers.authorization)
        throw new Refusal(400, "badRequest", "A token has no business here");
      return download(call);
    });
    return href;
  }

  // --- writing -----------------------------------------------------------------------------------

  private async remove(call: Call, { email, space }: Account, file: StoredFile | null) {
    await this.steps.through({ operation: "delete", email, name: file?.name ?? null }, () => {
      const removed = existing(file);
      if (space.files.delete(removed.id)) this.searchIndex.fileRemoved(space, removed);
    });
    call.response.writeHead(204).end();
  }

  /** The first step of an upload: name and size come first, the bytes go to the address answered. */
  private async announce(call: Call, account: Account, target: StoredFile | null): Promise<void> {
    const { url, request, response, fields } = call;
    const described = JSON.parse((await readBody(request)).toString("utf8") || "{}");
    if (url.searchParams.get("uploadType") !== "resumable")
      throw new Refusal(400, "badRequest", "Only resumable uploads are known here");
    if (!target && described.parents?.[0] !== "appDataFolder")
      throw new Refusal(
        403,
        "insufficientPermissions",
        "Insufficient permissions for the specified parent.",
      );
    const stated = request.headers["x-upload-content-length"];
    const upload: Upload = {
      account,
      target,
      name: described.name ?? target?.name ?? "Untitled",
      size: stated === undefined ? null : Number(stated),
      received: Buffer.alloc(0),
      fields,
      finished: null,
    };
    await this.steps.begin(stepOf(upload));
    refuseWhenFull(account.space, target, upload.size ?? 0);
    const id = randomBytes(24).toString("base64url");
    this.uploads.set(id, upload);
    const address = `http://${request.headers.host}${UPLOADS}?uploadType=resumable&upload_id=${id}`;
    response.writeHead(200, { Location: address, "Content-Length": 0 }).end();
  }

  private async takeBytes({ request, response }: Call, uploadId: string): Promise<void> {
    const upload = this.uploads.get(uploadId);
    if (!upload) throw new Refusal(404, "notFound", "No such upload");
    const [, start, total] =
      (request.headers["content-range"] ?? "").match(/^bytes (?:(\d+)-\d+|\*)\/(\d+|\*)$/) ?? [];
    const isQuestion = request.headers["content-range"] !== undefined && start === undefined;
    if (!isQuestion) await this.receive(upload, request, Number(start ?? 0));
    const size = total && total !== "*" ? Number(total) : (upload.size ?? upload.received.length);
    if (!upload.finished && upload.received.length < size) {
      const last = upload.received.length - 1;
      response.writeHead(308, {
        "Content-Length": 0,
        ...(last >= 0 && { Range: `bytes=0-${last}` }),
      });
      return void response.end();
    }
    if (!upload.finished) await this.steps.land(stepOf(upload), () => this.finish(upload));
    answerJson(response, 200, describe(existing(upload.finished), upload.fields));
  }

  /** What arrived stays, also when the connection ends in the middle. */
  private async receive(upload: Upload, request: IncomingMessage, start: number): Promise<void> {
    if (start !== upload.received.length)
      throw new Refusal(400, "badRequest", "Invalid Content-Range");
    const cut = this.steps.cutOf(stepOf(upload));
    const parts = [upload.received];
    let length = start;
    try {
      for await (const part of request) {
        parts.push(part as Buffer);
        length += (part as Buffer).length;
        if (length - start >= cut) throw new Dropped();
      }
    } finally {
      upload.received = Buffer.concat(parts);
    }
  }

  /** Takes effect once, also when the application asked again while the first request was held. */
  private finish(upload: Upload): void {
    if (upload.finished) return;
    const { account, target, name, received } = upload;
    const { space } = account;
    refuseWhenFull(space, target, received.length);
    if (target) {
      upload.finished = space.update(existing(space.files.get(target.id) ?? null), name, received);
    } else {
      upload.finished = space.create(name, received);
      this.searchIndex.fileMade(upload.finished);
    }
  }

  // --- permission --------------------------------------------------------------------------------

  private grantOf(request: IncomingMessage) {
    const token = (request.headers.authorization ?? "").replace(/^Bearer /, "");
    const grant = this.accounts.grantOf(token);
    if (!grant) throw new Refusal(401, "authError", "Invalid Credentials");
    return grant;
  }

  private driveAccount(request: IncomingMessage): Account {
    const { email, scopes } = this.grantOf(request);
    if (!scopes.includes(DRIVE_SCOPE))
      throw new Refusal(
        403,
        "insufficientPermissions",
        "Request had insufficient authentication scopes.",
      );
    return this.accounts.of(email);
  }
}

function stepOf({ account, target, name }: Upload) {
  return { operation: target ? "update" : "create", email: account.email, name } as const;
}

function refuseWhenFull(space: DriveSpace, target: StoredFile | null, size: number): void {
  if (space.usage() - (target?.content.length ?? 0) + size > space.limit)
    throw new Refusal(
      403,
      "storageQuotaExceeded",
      "The user's Drive storage quota has been exceeded.",
    );
}

function existing(file: StoredFile | null): StoredFile {
  if (!file) throw new Refusal(404, "notFound", "File not found.");
  return file;
}

const describe = (file: StoredFile, fields: string) =>
  pickFields(describeFile(file), fields || "kind,id,name,mimeType");

/** The household's papers: what was filed opens again, whatever happened in between. */
import {
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { VaultDocument, VaultFolder } from "../common/records/documents";
import type { ProfileIdentity } from "../common/records/family";
import { launch, type RunningApp } from "./app";
import { OWNER } from "./prepared-vaults";

type Added = { success: boolean; documentId: string; error?: string };

let app: RunningApp;
const desk = mkdtempSync(join(tmpdir(), "zelvanti-desk-"));

beforeAll(async () => {
  app = await launch({ vault: "new" });
});
afterAll(async () => {
  await app?.close();
  rmSync(desk, { recursive: true });
});

function paper(name: string, text: string): string {
  const path = join(desk, name);
  writeFileSync(path, text);
  return path;
}

const folders = async () =>
  (await app.call<{ folders: VaultFolder[] }>("documentFolder.listFolders")).folders;
const addToFolder = async (path: string, folderId: number | undefined) =>
  app.call<Added>("documentFolder.addToFolder", await app.pick(path), folderId);

/** Through the page, as text. */
async function read(documentId: string): Promise<string> {
  return app.page.evaluate(async (id) => {
    const { zelvanti } = globalThis as unknown as {
      zelvanti: { api: { document: { getContent(id: string): Promise<{ data?: Uint8Array }> } } };
    };
    const { data } = await zelvanti.api.document.getContent(id);
    return data ? new TextDecoder().decode(data) : "closed";
  }, documentId);
}

test("a new vault has its first folders, notes and logins", async () => {
  expect((await folders()).map(({ name }) => name)).toEqual([
    "Health Insurance",
    "Life Insurance",
    "Property Documents",
    "Vehicles Documents",
  ]);
  expect(await app.call("notes.list")).toMatchObject([
    { title: "Important contact details & instructions", is_pinned: 1 },
    { title: "Bank locker details", is_pinned: 0 },
  ]);
  expect(await app.call("credentials.list")).toMatchObject([
    { title: "Laptop password", password: null, source: "bootstrap" },
    { title: "ATM card PIN" },
    { title: "Mobile PIN" },
  ]);
});

test("a member's paper lies sealed in the vault, and stays as long as a record shows it", async () => {
  const { profile } = await app.call<{ profile: { id: number; name: string } }>(
    "family.createProfile",
    { name: "mARY   ann-LEE" },
  );
  expect(profile.name).toBe("Mary Ann-lee");
  const folder = (await folders()).at(-1);
  expect(folder?.name).toBe("Mary Ann-lee");

  const text = "permanent account number ".repeat(40);
  const { documentId } = await addToFolder(paper("pan.txt", text), folder?.id);
  expect(await read(documentId)).toBe(text);
  const inVault = readdirSync(app.dataFolder, { recursive: true, withFileTypes: true });
  const files = inVault.filter((entry) => entry.isFile() && !entry.parentPath.includes("browser"));
  const bytes = files.map(({ parentPath, name }) => readFileSync(join(parentPath, name)));
  expect(files[bytes.findIndex(({ length }) => length === 1028)]?.name).toBe(`${documentId}.enc`);
  expect(bytes.filter((content) => content.includes("permanent account"))).toEqual([]);

  await app.call("family.addProfilePan", { profileId: profile.id, panValue: "ABCDE1234F" });
  const { pan } = await app.call<ProfileIdentity>("family.getProfileIdentity", profile.id);
  await app.call("document.attachToEntity", [documentId], "pans", pan?.id);
  await app.call("document.attachToEntity", [documentId], "loans", 7);
  expect(await app.call("documentFolder.removeFile", documentId)).toEqual({
    success: false,
    code: "HAS_ENTITY_LINKS",
    error:
      "Can't delete this file — it's attached to Mary Ann-lee's PAN (and 1 other place). Remove the attachment and try again.",
  });
});

test("only a file that the user gave the page is taken, and once for each time", async () => {
  const secret = paper("id_rsa", "a key of this computer");
  /** As a script would that got into the page: the bridge's own messages are bent on their way out. */
  const sendPath = (operation: string, args: unknown[]) =>
    app.page.evaluate(
      async ([operation, args]) => {
        const { zelvanti } = globalThis as unknown as {
          zelvanti: { api: { tours: { isCompleted(id: string): Promise<unknown> } } };
        };
        const real = JSON.stringify;
        JSON.stringify = ((value: unknown, ...rest: []) =>
          Array.isArray(value) && value[2] === "tours.isCompleted"
            ? real(["request", value[1], operation, real(args)])
            : real(value, ...rest)) as typeof real;
        const answer = zelvanti.api.tours.isCompleted("");
        JSON.stringify = real;
        return await answer;
      },
      [operation, args] as const,
    );
  const refusal = { success: false, error: "Invalid file path" };
  const [folder] = await folders();
  expect(await sendPath("documentFolder.addToRoot", [secret])).toEqual(refusal);
  expect(await sendPath("documentFolder.addToFolder", [secret, folder?.id])).toEqual(refusal);
  expect(await sendPath("file.processStatement", [{ filePath: secret, password: "" }])).toEqual({
    success: false,
    error: "Invalid file path received",
  });

  const given = await Promise.all([0, 1].map(() => addToFolder(secret, folder?.id)));
  expect(given.map(({ success }) => success)).toEqual([true, true]);
  expect(await sendPath("documentFolder.addToRoot", [secret])).toEqual(refusal);
});

test("a damaged document is mended from the drive, else by adding it again", async () => {
  const path = paper("deed.txt", "the deed");
  const [folder] = await folders();
  const { documentId } = await addToFolder(path, folder?.id);
  // Where one is on its way by itself, the next one follows.
  const backUp = () => app.call("backup.triggerSync").catch(() => {});
  const onDrive = () => app.world.google.files(OWNER).find(({ name }) => name === "deed.txt");
  await backUp();
  await expect.poll(onDrive).toBeTruthy();

  const sealed = join(app.dataFolder, "vault", "documents", `${documentId}.enc`);
  const damage = () => truncateSync(sealed, 20);
  damage();
  expect(await read(documentId)).toBe("the deed");
  app.world.google.remove(OWNER, "deed.txt");
  damage();
  expect(await read(documentId)).toBe("closed");

  // As if another computer had added it, and not sent it yet.
  rmSync(sealed);
  await app.open(`/vault/documents/${folder?.id}`);
  const onItsWay = app.page.getByText(
    "This document isn't on this computer yet. It comes from Google Drive once the computer that added it has sent it and this one is online.",
    { exact: true },
  );
  await app.page.getByRole("button", { name: "Download deed.txt" }).click();
  await onItsWay.waitFor();
  await onItsWay.waitFor({ state: "detached" });
  await app.page.getByRole("button", { name: "deed.txt", exact: true }).click();
  await app.page.getByRole("dialog").locator(onItsWay).waitFor();

  expect(await addToFolder(path, folder?.id)).toMatchObject({ documentId, isDuplicate: true });
  expect(await read(documentId)).toBe("the deed");
  await backUp();
  await expect.poll(onDrive).toBeTruthy();
});

test("a kill in the middle of an import leaves what opens, and the rest can be added again", async () => {
  const [folder] = await folders();
  const listed = async () =>
    (
      await app.call<{ documents: VaultDocument[] }>("documentFolder.listFolderFiles", folder?.id)
    ).documents.filter(({ originalFilename }) => originalFilename.startsWith("bill"));
  const names = Array.from({ length: 40 }, (_, index) => `bill ${index}.txt`);
  const bill = (name: string) => paper(name, name.repeat(20_000));
  const importAll = () =>
    names.reduce(
      (before, name) => before.then(() => addToFolder(bill(name), folder?.id)),
      Promise.resolve<unknown>(null),
    );
  const importing = importAll().catch(() => {});
  await expect.poll(async () => (await listed()).length).toBeGreaterThan(4);
  await app.kill();
  await importing;

  await app.start();
  await app.signIn();
  const kept = await listed();
  expect(kept.length).toBeGreaterThan(4);
  for (const { id, originalFilename } of kept)
    expect(await read(id)).toBe(originalFilename.repeat(20_000));
  await importAll();
  expect((await listed()).map(({ originalFilename }) => originalFilename).sort()).toEqual(
    names.sort(),
  );
});

/**
 * What lies in Drive counts, whatever one answer says, and what a computer knows of it holds for its
 * own database only.
 */
import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { Computer } from "../standins/computer/computer";
import { Household } from "../standins/computer/household";
import type { Lie } from "../standins/computer/line";

/** So many edits that their data version is above that of a computer which has sent a few. */
const MANY = Array.from({ length: 20 }, (_, index) => `number ${index}`);

let household: Household;
let a: Computer;
let b: Computer;

beforeAll(async () => {
  household = await Household.setUp();
  ({ a, b } = household);
});
beforeEach(() => household.startAnew());
afterAll(() => household?.close());

/** A keeps these to itself, and ends; B takes the editing over and adds one of its own. */
async function editApart(edits: string[]): Promise<void> {
  await household.signIn(a);
  a.line.isOffline = true;
  for (const text of edits) await a.do("type", text);
  await a.kill();
  a.line.isOffline = false;
  await household.signIn(b);
  await b.do("takeOver");
  await household.quiet();
  await b.do("type", "typed on B");
}

describe("B said that all is synced, and never comes back", () => {
  beforeEach(async () => {
    await editApart(MANY);
    expect(await household.see(b)).toMatchObject({ backup: "synced" });
    await household.signOut(b);
    await b.kill();
  });

  async function expectBothSides(): Promise<void> {
    await household.finish(a);
    const { texts, keptCopies } = await household.signIn(a);
    expect(texts).toEqual(["first", "typed on B"]);
    expect(keptCopies.map((copy) => copy.texts)).toEqual([["first", ...MANY]]);
  }

  it.each<[string, Lie]>([
    ["find metadata.json", "an empty list"],
    ["find metadata.json", "an old list"],
    ["read metadata.json", "half of it"],
    ["look for zelvanti.enc", "not found"],
    ["read sync_state.json", "half of it"],
  ])('"%s" is answered with %s', async (label, lie) => {
    const asked = await household.holdBack(a, label, () => a.do("signIn"));
    await a.line.letIn(asked);
    a.line.deliverWrong(asked, lie);
    await expectBothSides();
  });

  it.each(["metadata.json", "sync_state.json"])("%s is damaged for good", async (name) => {
    household.google.remove(household.email, name);
    household.google.place(household.email, { name, text: '{ "half' });
    await household.signIn(a);
    await expectBothSides();
  });
});

it("asks for an update where a later version has written the bundle in a format of its own", async () => {
  const { google, email } = household;
  await household.signIn(b);
  await b.do("type", "typed on B");
  await household.quiet();
  await household.signOut(b);
  const text = JSON.stringify({ version: 3, createdBy: email, vault: "in a way unknown here" });
  google.remove(email, "metadata.json");
  google.place(email, { name: "metadata.json", text });

  const { canWrite, gates } = await household.signIn(a);
  expect({ canWrite, gates }).toMatchObject({
    canWrite: false,
    gates: { dataUpToDate: "appOutdated" },
  });
  await a.do("tryAgain");
  expect(await household.see(a)).toMatchObject({ canWrite: false });
  await household.signOut(a);
  expect(google.readJson(email, "metadata.json")).toEqual(JSON.parse(text));
});

it.each([
  ["few", ["one"]],
  ["many", MANY],
])("keeps both sides when a database with %s edits is put back by hand", async (_, edits) => {
  await editApart(edits);
  await household.signOut(b);
  await household.signIn(a);
  await household.finish(a);
  const [copy] = (await household.signIn(a)).keptCopies;
  await household.signOut(a);
  await a.kill();

  // The notice names the file, so somebody gives it the vault's own name.
  const folder = join(a.setup.folder, "vault");
  renameSync(join(folder, copy?.name ?? ""), join(folder, "zelvanti.db"));
  await household.signIn(a);
  await household.finish(a);
  const { texts, keptCopies } = await household.signIn(a);
  expect(texts).toEqual(["first", "typed on B"]);
  expect(keptCopies.map((kept) => kept.texts)).toEqual([["first", ...edits]]);
});

it("goes on without an image that is damaged for good, and without the computer that sent it", async () => {
  const { google, email } = household;
  await household.signIn(b);
  await b.do("type", "typed on B");
  await household.signOut(b);
  await b.kill();
  const image = google.files(email).find(({ name }) => name === "zelvanti.enc");
  google.place(email, { name: "zelvanti.enc", id: image?.id, text: "no image at all" });

  expect(await household.signIn(a)).toMatchObject({ canWrite: true, texts: ["first"] });
  await a.do("type", "typed on A");
  expect(await household.see(a)).toMatchObject({ backup: "synced" });
});

it("backs up again after the configuration has lost the salt, which the bundle still has", async () => {
  const path = join(a.setup.folder, "config.json");
  const { security: _, ...config } = JSON.parse(readFileSync(path, "utf8"));
  writeFileSync(path, JSON.stringify(config));
  await household.signIn(a);
  await a.do("type", "typed on A");
  expect(await household.see(a)).toMatchObject({ backup: "synced" });
  expect(JSON.parse(readFileSync(path, "utf8")).security.salt).toBe(a.setup.salt);
});

/*
 * An answer of 40 MiB is added in two pieces, then fetched from the address that `offer` gives or
 * read with `part` from a byte offset. The tests compare what arrives with what was added, and
 * check when address, connection and ticket stop working.
 */
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { connect } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import { LargeAnswers } from "./large-answers";
import { LARGE_ANSWERS } from "./messages";

const paper = randomBytes(40 << 20);

function offered() {
  const answers = new LargeAnswers();
  const { ticket } = answers.add([paper.subarray(0, 5), paper.subarray(5)]);
  const wanted = (start: number) => `${LARGE_ANSWERS}${ticket}/${start}`;
  const offer = async () => (await answers.offer(wanted(0))) as string;
  return { answers, ticket, wanted, offer };
}

async function bytesOf(address: string): Promise<Buffer> {
  return Buffer.from(await (await fetch(address)).arrayBuffer());
}

afterEach(() => vi.useRealTimers());

test("whoever has the address gets the answer once; nobody else gets anything", async () => {
  const { offer } = offered();
  const address = await offer();
  // `fetch` resolves even for a 404, so a rejection means that no proper reply came at all. The
  // right address has to survive these tries.
  for (const path of ["/", "/index.html", `${new URL(address).pathname}x`])
    await expect(fetch(new URL(path, address)), path).rejects.toThrow();
  expect((await bytesOf(address)).equals(paper)).toBe(true);
  await expect(fetch(address)).rejects.toThrow();
});

test("whoever only connects neither holds the answer up nor keeps it in memory", async () => {
  const address = await offered().offer();
  const connection = connect(Number(new URL(address).port), "127.0.0.1").resume();
  await once(connection, "connect");
  // Listening starts before the download, because the close may come during it and would be missed
  // afterwards.
  const letGo = once(connection, "close");
  expect((await bytesOf(address)).equals(paper)).toBe(true);
  await letGo;
});

test("an address that nobody asks for is soon gone, and the answer still comes in parts", async () => {
  const { answers, ticket, wanted, offer } = offered();
  // Advancing reaches a timer that `offer` starts only if the clock was replaced before.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const address = await offer();
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await expect(fetch(address)).rejects.toThrow();

  expect(await answers.offer(wanted(0))).toBeNull();
  const first = answers.part(wanted(0)).body as Buffer;
  // The second part starts where the first ended, and the two have to make up the whole.
  const second = answers.part(wanted(first.length)).body as Buffer;
  expect(Buffer.concat([first, second]).equals(paper)).toBe(true);
  answers.remove(ticket);
  expect(answers.part(wanted(0)).status).toBe(404);
});

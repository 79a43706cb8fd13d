/*
 * Sends values through `encode` and `decode`, as text alone and with large bytes set apart, and
 * checks absent fields, several byte lists and a field named `__proto__`.
 */
import { expect, test } from "vitest";
import { decode, encode } from "./wire";

test.each([
  [undefined],
  [null],
  [[]],
  [[undefined, null, [], "", 0, -0, Number.NaN, Number.POSITIVE_INFINITY]],
  [new Date("2025-04-01T00:00:00.123Z")],
  [new Date(Number.NaN)],
  [{ $: "date", v: 5 }],
  [{ nested: { $: { $: "record" } }, rupees: "₹1,23,456.78" }],
  [new Uint8Array([0, 1, 254, 255])],
  [new Uint8Array(20_000).map((_, place) => place)],
])("a value arrives as it left: %#", (value) => {
  expect(decode(encode(value))).toStrictEqual(value);
  // Only the list of 20,000 bytes exceeds the 16,384 that stay inline, so for the other rows this
  // remains empty.
  const beside: Uint8Array[] = [];
  const text = encode(value, beside);
  expect(decode(text, new Uint8Array(Buffer.concat(beside)))).toStrictEqual(value);
});

test("an absent field is absent, a null one is null", () => {
  expect(encode({ a: undefined, b: null })).toBe('{"b":null}');
});

test("several large byte lists find their own places", () => {
  const beside: Uint8Array[] = [];
  const files = [new Uint8Array(20_000).fill(1), new Uint8Array(30_000).fill(2)];
  // The first list takes places 0 to 19,999 and the second starts at 20,000; read from 0, its
  // first byte would be 1.
  const [first, second] = decode(encode(files, beside), Buffer.concat(beside)) as Uint8Array[];
  expect([first?.length, first?.[19_999], second?.length, second?.[0]]).toEqual([
    20_000, 1, 30_000, 2,
  ]);
});

test("a field named __proto__ changes no prototype", () => {
  const record = decode('{"__proto__":{"admin":true}}') as { admin?: boolean };
  expect(record.admin).toBeUndefined();
  expect(Object.keys(record)).toEqual(["__proto__"]);
});

/*
 * Pins down what redactSensitive lets through to a log, by comparing its whole answer for made-up
 * values. Field names are tried first, then nesting, then the texts themselves: web addresses,
 * very long input and PANs. Each test stands alone and shares no state.
 */
import { expect, test } from "vitest";
import { redactSensitive } from "./redaction";

// Spellings that take different routes: "PANNumber" is split before its last capital, "otp2" at
// the digit, while "passCode" matches only as one lower-case word.
test.each([
  "password",
  "userPassword",
  "client_secret",
  "PIN",
  "apiKey",
  "accessToken",
  "refresh_token",
  "panNumber",
  "PANNumber",
  "aadhaar_no",
  "bearertoken",
  "passCode",
  "otp2",
])("blanks out %s, whatever it holds", (name) => {
  // The name decides before the value is looked at, so null is blanked out too and a record goes
  // as a whole.
  for (const value of ["x", 7, null, ["x"], { name: "x" }]) {
    expect(redactSensitive({ [name]: value })).toEqual({ [name]: "[REDACTED]" });
  }
});

// Words are compared whole, so the "pan" in "companyName" and the "auth" in "author" don't count.
// "passwordSetup" does count, but its boolean passes.
test("leaves names that only look alike, and mere yes and no", () => {
  const harmless = {
    companyName: "Japan Pens",
    keyboard: "en",
    author: "Asha",
    pinned: 1,
    passwordSetup: true,
    hasToken: false,
  };
  expect(redactSensitive(harmless)).toEqual(harmless);
});

test("looks into nested records, lists and errors, and changes nothing in place", () => {
  const given = { member: { pin: "1234", name: "Asha" }, list: [{ token: "t" }] };
  expect(redactSensitive([given])).toEqual([
    { member: { pin: "[REDACTED]", name: "Asha" }, list: [{ token: "[REDACTED]" }] },
  ]);
  expect(given.member.pin).toBe("1234");

  // An error is reduced to message, stack and name, so the attached `config` has to vanish.
  const error = Object.assign(new TypeError("broken"), { config: { headers: "Bearer x" } });
  expect(redactSensitive(error)).toEqual({
    message: "broken",
    stack: error.stack,
    name: "TypeError",
  });
});

test.each([
  [
    "GET https://user:pw@drive.example:8443/f?id=1&code=abc failed",
    "GET https://drive.example:8443 failed",
  ],
  ["see (https://mail.example/a(b)?q=secret).", "see (https://mail.example)."],
  ["see (https://mail.example).", "see (https://mail.example)."],
  ['{"url":"http://a.example/t/x","n":1}', '{"url":"http://a.example","n":1}'],
  ["HTTPS://A.example/#access=1 and wss://b.example/x", "https://a.example and wss://b.example"],
  [
    "at https://app.zelvanti.local/assets/x.js:1:2",
    "at https://app.zelvanti.local/assets/x.js:1:2",
  ],
  ["https://app.zelvanti.local.evil.example/x", "https://app.zelvanti.local.evil.example"],
  ["https://[broken/secret", "[web address]"],
])("keeps only scheme and host of a web address: %s", (text, expected) => {
  expect(redactSensitive(text)).toBe(expected);
});

test("a long row of closing signs holds nobody up", () => {
  // One unbroken word: the cut at 4000 characters walks back to the last space, finds none and
  // leaves an empty text.
  const address = `https://a.example/${")".repeat(100_000)}x`;
  // The processor's time for this process alone: a busy machine slows nothing.
  const before = process.cpuUsage();
  redactSensitive([address, `${address} failed`, new Error(address)]);
  // Microseconds, so the limit is 0.2 seconds.
  expect(process.cpuUsage(before).user).toBeLessThan(200_000);
});

test("writes bytes as their number, times as text, and survives a record that holds itself", () => {
  const record: Record<string, unknown> = {
    bytes: Buffer.from("secret key material"),
    at: new Date(0),
    link: new URL("https://a.example/private"),
    count: 5n,
  };
  record.self = record;
  expect(redactSensitive(record)).toEqual({
    bytes: "[19 bytes]",
    at: "1970-01-01T00:00:00.000Z",
    link: "https://a.example",
    count: "5",
    self: "[Circular]",
  });
});

test("shows only the ends of a PAN, wherever in a text it stands", () => {
  const error = new Error("Failed to link new PAN ABCDE1234F to profile 7");
  // Field names are shortened as well. Slash and underscore end a PAN, letters and digits don't;
  // the ISIN lacks the five leading letters.
  expect(redactSensitive([error, { abcde1234f: "x/ABCDE1234F_1", isin: "INF000A01AA1" }])).toEqual([
    expect.objectContaining({ message: "Failed to link new PAN AB******4F to profile 7" }),
    { "ab******4f": "x/AB******4F_1", isin: "INF000A01AA1" },
  ]);
});

import { expect, test } from "vitest";
import { withShortTexts } from "./short-texts";

test("each text ends after 500 letters, wherever it stands, and never within a sign", () => {
  const long = "x".repeat(501);
  const short = "x".repeat(500);
  const half = `${"x".repeat(499)}🙂`;
  expect(withShortTexts({ names: [long, { half }], short, units: 1.5, date: undefined })).toEqual({
    names: [short, { half: "x".repeat(499) }],
    short,
    units: 1.5,
    date: undefined,
  });
});

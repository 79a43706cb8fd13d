import { expect, test } from "vitest";
import { isNewer, isPreRelease } from "./versions";

test("versions follow each other as Semantic Versioning says", () => {
  const inOrder = [
    "1.0.0-alpha",
    "1.0.0-alpha.1",
    "1.0.0-alpha.beta",
    "1.0.0-beta",
    "1.0.0-beta.2",
    "1.0.0-beta.11",
    "1.0.0-rc.1",
    "1.0.0",
    "1.9.0",
    "1.10.0",
    "2.0.0-beta.1+build.7",
    "2.0.0",
  ];
  for (const [place, version] of inOrder.entries())
    for (const [otherPlace, other] of inOrder.entries())
      expect([version, other, isNewer(version, other)]).toEqual([
        version,
        other,
        place > otherPlace,
      ]);
  expect(inOrder.filter(isPreRelease)).toHaveLength(8);
});

test.each(["", "2", "2.0", "v2.0.0", "2.0.0 ", "2.0.0/../x", "latest"])(
  "%j is no version",
  (text) => {
    expect([isNewer(text, "1.0.0"), isNewer("1.0.0", text)]).toEqual([false, false]);
  },
);

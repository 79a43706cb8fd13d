import { expect, test } from "vitest";
import { depositoryOf } from "./depositories";

test("an account's number tells its depository", () => {
  expect(["  in30154912345678", "1208160012345678"].map(depositoryOf)).toEqual(["nsdl", "cdsl"]);
});

import { expect, test } from "vitest";
import { latestAnswer } from "./latest-answer";

test("only the last question's outcome counts, in whatever order they come", async () => {
  const page = latestAnswer();
  const seen: unknown[] = [];
  const see = (outcome: unknown) => void seen.push(outcome);
  const third = Promise.resolve("third");
  const second = third.then(() => Promise.reject("second"));
  const first = second.catch(() => "first");
  // Whoever waits for a dropped answer isn't left waiting.
  await Promise.all([first, second, third].map((request) => page.ask(request, see, see)));
  expect(seen).toEqual(["third"]);

  await page.ask(Promise.reject("fourth"), see, see);
  const late = page.ask(Promise.resolve("fifth"), see, see);
  page.drop();
  await late;
  expect(seen).toEqual(["third", "fourth"]);
});

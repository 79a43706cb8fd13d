import { expect, test } from "vitest";
import { latestAnswer } from "./latest-answer";

test("only the last question's outcome counts, in whatever order they come", async () => {
  const page = latestAnswer();
  const seen: unknown[] = [];
  const see = (outcome: unknown) => void seen.push(outcome);
  let answerFirst = (_: string) => {};
  let failSecond = (_: string) => {};
  const asked = [
    page.ask(new Promise((answer) => void (answerFirst = answer)), see, see),
    page.ask(new Promise((_, fail) => void (failSecond = fail)), see, see),
    page.ask(Promise.resolve("third"), see, see),
  ];
  await asked[2];
  failSecond("second");
  answerFirst("first");
  // Whoever waits for a dropped answer isn't left waiting.
  await Promise.all(asked);
  expect(seen).toEqual(["third"]);

  await page.ask(Promise.reject("fourth"), see, see);
  const late = page.ask(Promise.resolve("fifth"), see, see);
  page.drop();
  await late;
  expect(seen).toEqual(["third", "fourth"]);
});

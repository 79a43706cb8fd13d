import { expect, it } from "vitest";
import { performShutdownCleanup } from "./shutdown";
import { openTestVault } from "./store/test-vault";

it("leaves no thread with the vault open, which the end of the process would tear out", async () => {
  const { database } = await openTestVault();
  let isOver = false;
  const check = database
    .isIntact()
    .catch(() => {})
    .finally(() => {
      isOver = true;
    });
  await performShutdownCleanup({ releaseLock: true });
  expect(isOver).toBe(true);
  await check;
});

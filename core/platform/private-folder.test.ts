import { chmodSync, statSync } from "node:fs";
import { expect, test } from "vitest";
import { refuseLaterStarts, releaseFolderLock, takeFolderLock } from "./folder-lock";
import { freshFolder } from "./test-platform";

test.skipIf(process.platform === "win32")(
  "a start closes a folder that was open to others",
  async () => {
    const folder = freshFolder();
    chmodSync(folder, 0o755);
    expect(await takeFolderLock(folder, [], 0, () => {})).toBe(true);
    expect((statSync(folder).mode & 0o777).toString(8)).toBe("700");
    refuseLaterStarts();
    releaseFolderLock();
  },
);

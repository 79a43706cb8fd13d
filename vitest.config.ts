/** Two kinds of tests: rules and figures beside the code, and journeys through the built application. */
import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";

process.env.TZ = "Asia/Kolkata";
// A password's key is made in 64 MB of memory, which takes a virtual machine far longer in small pages.
process.env.GLIBC_TUNABLES ??= "glibc.malloc.hugetlb=1";

/**
 * Only what hangs meets these limits: how busy the machine is must not decide about a test, so tests
 * set none of their own. A long search such as `CRASH_ROUNDS=1000` goes with `--testTimeout=0`.
 */
const LIMITS = {
  testTimeout: 600_000,
  hookTimeout: 600_000,
  expect: { poll: { timeout: 120_000 } },
};

/** As in the build: the project may be read through a link (build/vite-folder.mjs). */
const resolve = { preserveSymlinks: true };

/**
 * Without the times of an earlier run the largest files go first. These are small and take long: one that
 * began last would run on alone.
 */
const SMALL_AND_LONG =
  /(interruptions|typed-password|build\/build|portal-passwords|two-computers-stories)\.test/;

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) => Number(SMALL_AND_LONG.test(moduleId));
    return (await super.sort(files)).sort((one, other) => isLong(other) - isLong(one));
  }
}

export default defineConfig({
  resolve,
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        resolve,
        test: {
          ...LIMITS,
          name: "rules",
          include: ["{core,common,ui,standins,build}/**/*.test.{ts,tsx}"],
          unstubEnvs: true,
          globalSetup: "core/platform/test-set-up.ts",
          setupFiles: "core/store/test-set-up.ts",
          env: { TZ: "Asia/Kolkata", SQLITE_USE_URI: "1" },
        },
      },
      {
        resolve,
        test: {
          ...LIMITS,
          name: "journeys",
          include: ["journeys/**/*.test.ts"],
          unstubEnvs: true,
          globalSetup: "journeys/set-up.ts",
          setupFiles: ["journeys/warm-up.ts", "core/store/test-set-up.ts"],
          env: { TZ: "Asia/Kolkata" },
          maxWorkers: "75%",
          // After the quick ones, so that a browser isn't kept waiting for them.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});

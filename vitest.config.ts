/** Two kinds of tests: rules and figures beside the code, and journeys through the built application. */
import { defineConfig } from "vitest/config";

process.env.TZ = "Asia/Kolkata";

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "rules",
          include: ["{core,common,ui,standins}/**/*.test.{ts,tsx}"],
          env: { TZ: "Asia/Kolkata", SQLITE_USE_URI: "1" },
          testTimeout: 20_000,
        },
      },
      {
        test: {
          name: "journeys",
          include: ["journeys/**/*.test.ts"],
          globalSetup: "journeys/set-up.ts",
          setupFiles: "journeys/warm-up.ts",
          env: { TZ: "Asia/Kolkata" },
          testTimeout: 120_000,
          hookTimeout: 60_000,
          maxWorkers: 4,
          // After the quick ones, so that a browser isn't kept waiting for them.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});

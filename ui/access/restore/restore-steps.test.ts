/*
 * Checks the decisions of the restore path without rendering a page. Vaults made by one helper go
 * through the view of the search, the titles and dates on the cards, and the wizard's choice of a
 * vault. `isSelectable` decides whether a vault can be restored, and `isPreferred` only how it is
 * named.
 */
import { expect, it } from "vitest";
import type { DiscoveredVault } from "../../../common/records/onboarding";
import { chooseVault, sidebarSteps, startOver, startWizard } from "../first-run/wizard";
import { viewOf } from "./restore-discover-step";
import { formatLastUpdated, vaultTitle } from "./vault-lines";

const email = "asha@example.com";
/**
 * Without overrides this is an own vault that is neither preferred nor selectable. The overrides
 * are spread last, so they win.
 */
const vault = (id: string, is: Partial<DiscoveredVault> = {}): DiscoveredVault => ({
  id,
  createdBy: email,
  databaseFilename: "zelvanti.enc",
  lastUpdatedAt: "2025-03-05T16:11:00.000Z",
  appVersion: "1.0.0",
  role: "own",
  isPreferred: false,
  isSelectable: false,
  ...is,
});
const newest = vault("newest", { isPreferred: true, isSelectable: true });
const shared = vault("shared", { role: "shared" });

it("shows vaults only when one of them can be restored", () => {
  const found = (vaults: DiscoveredVault[]) =>
    viewOf({ success: true, signedInEmail: email, vaults });
  expect(found([newest, shared])).toMatchObject({ is: "vaults", email });
  // A list with nothing selectable in it gives the same view as an empty list.
  expect([found([]), found([shared])]).toEqual(Array(2).fill({ is: "empty", email }));
});

it.each([
  ["drive_error", "Couldn't reach Google Drive. Please try again.", true],
  ["timeout", "Search timed out. Please try again.", true],
  ["no_session", "Couldn't continue. Sign out and try again.", false],
] as const)("never shows the core's own words for %s", (code, message, canRetry) => {
  // The error text passed in differs from all three expected messages, so a view that repeated it
  // would fail.
  const view = viewOf({ success: false, code, error: "Drive folder not found." });
  expect(view).toEqual({ is: "error", message, canRetry });
});

it("names each vault, and its age unless that is no date", () => {
  expect([newest, vault("older"), shared].map(vaultTitle)).toEqual([
    "Your Zelvanti",
    "Duplicate Zelvanti",
    "Shared Zelvanti",
  ]);
  // 16:11 UTC is 09:41 PM at UTC+5:30. The formatter uses the computer's own time zone, so this
  // holds only where the tests run in that one.
  expect(formatLastUpdated(newest.lastUpdatedAt)).toBe("Mar 5, 2025, 09:41 PM");
  expect(formatLastUpdated("yesterday")).toBe("yesterday");
});

it("goes on with the one vault that can be restored", () => {
  const wizard = startWizard("restore", "restore-discover");
  // The older vault comes first but isn't selectable, so taking the first of the list would fail
  // here.
  expect(chooseVault(wizard, [vault("older"), newest])).toMatchObject({
    stepId: "restore-password",
    restoreVault: newest,
  });
  expect(chooseVault(wizard, [shared]).restoreVault).toBeUndefined();
});

it("looks towards the restore once a new vault was given up for it", () => {
  const wizard = startOver();
  expect([wizard.path, wizard.stepId]).toEqual([null, "path-choice"]);
  expect(sidebarSteps(wizard)[1]?.name).toBe("Sign in to Drive");
});

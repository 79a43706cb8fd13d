import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { OnboardingPath } from "../../../common/records/onboarding";

const setPath = vi.fn();
const setupPassword = vi.fn();
const track = vi.fn();
/**
 * One object serves both the stub at load time and the stubs of the single tests, so a facade that
 * took hold of it while loading still reaches the mocks that the tests set up.
 */
const bridge = {
  platform: "darwin",
  api: { onboarding: { setPath, setupPassword }, analytics: { track } },
};
// The facades look for the bridge when they load.
vi.stubGlobal("zelvanti", bridge);
/**
 * A static import would be hoisted above the stub and load the facades without a bridge, so the
 * wizard is imported dynamically here.
 */
const {
  choosePath,
  createVault,
  goBackToWelcome,
  goToNextStep,
  leavePath,
  sidebarSteps,
  startWizard,
} = await import("./wizard");

beforeEach(() => {
  // Needed again for each test, because `unstubAllGlobals` also takes away the stub that was made
  // before the import.
  vi.stubGlobal("zelvanti", bridge);
  // Clears calls and answers alike, so the default answer of `setPath` has to be set after it.
  vi.resetAllMocks();
  setPath.mockResolvedValue({ success: true });
});
afterEach(() => vi.unstubAllGlobals());

/** The sidebar in short: a tick for what is done, an arrow for where the wizard stands. */
const sidebar = (wizard: Parameters<typeof sidebarSteps>[0]) =>
  sidebarSteps(wizard)
    .map(({ name, status }) => ({ completed: "✓ ", active: "→ ", pending: "" })[status] + name)
    .join(", ");

describe("where the wizard stands", () => {
  // The second row asks for a step that no path has been chosen for: "account-setup" isn't among
  // the two steps before any path, so the wizard falls back to the first, and the names after it
  // come from the "new" preview.
  it.each<[path: OnboardingPath, step: string, expected: string]>([
    [null, "welcome", "→ Welcome, Master Password, Account Setup, Import Investments, Finish"],
    [
      null,
      "account-setup",
      "→ Welcome, Master Password, Account Setup, Import Investments, Finish",
    ],
    [
      "new",
      "master-password",
      "✓ Welcome, → Master Password, Account Setup, Import Investments, Finish",
    ],
    [
      "new",
      "import-statement",
      "✓ Welcome, ✓ Master Password, ✓ Account Setup, → Import Investments, Finish",
    ],
    [
      "restore",
      "restore-setup",
      "✓ Welcome, → Sign in to Drive, Find your Zelvanti, Master Password, Finish",
    ],
  ])("%s path, resumed at %s", (path, step, expected) => {
    expect(sidebar(startWizard(path, step))).toBe(expected);
  });

  it("shows the steps of the path that is being looked at until one is chosen", async () => {
    // With no path, the step after "welcome" is "path-choice". It is hidden from the sidebar, so
    // the arrow stays on Welcome while the preview decides which steps follow.
    const choosing = {
      ...goToNextStep(startWizard(null, "welcome")),
      previewPath: "restore" as const,
    };
    expect(sidebar(choosing)).toMatch(/^→ Welcome, Sign in to Drive/);
    // Going back also resets the preview to "new", so the restore steps disappear.
    expect(sidebar(goBackToWelcome(choosing))).toMatch(/^→ Welcome, Master Password/);
    // Both paths hold "path-choice" at index 1, so the step chosen here is the one at index 2.
    expect((await choosePath("new")).stepId).toBe("master-password");
    expect((await choosePath("restore")).stepId).toBe("restore-setup");
  });
});

describe("what the core refuses", () => {
  // The core's own error text wins for both calls. Without one, or when the request itself fails,
  // each call falls back to its own sentence.
  it.each([
    [{ success: false, error: "Disk full" }, "Disk full", "Disk full"],
    [{ success: false }, "Failed to save setup choice", "Failed to clear setup choice"],
    [new Error("No answer"), "Failed to save setup choice", "Failed to clear setup choice"],
  ])("%j leaves the path as it was", async (answer, saving, clearing) => {
    if (answer instanceof Error) setPath.mockRejectedValue(answer);
    else setPath.mockResolvedValue(answer);
    await expect(choosePath("new")).rejects.toThrow(saving);
    await expect(leavePath()).rejects.toThrow(clearing);
  });

  it.each([
    ["darwin", "Failed to set up master password", "unknown"],
    ["win32", "tpm_and_windows_hello", "tpm_and_windows_hello"],
  ])("a vault that couldn't be made on %s", async (platform, message, reason) => {
    // A copy with another platform but the same mocks, since the failure message depends on the
    // platform at the time of the call.
    vi.stubGlobal("zelvanti", { ...bridge, platform });
    const wizard = startWizard("new", "master-password");
    // The first call is answered with false and the second rejects; `createVault` must treat both
    // alike.
    setupPassword.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error("No answer"));
    await expect(createVault(wizard, "a password")).rejects.toThrow(message);
    await expect(createVault(wizard, "a password")).rejects.toThrow(message);
    expect(track).toHaveBeenCalledWith("onboarding_create_password_failed", { reason });
  });

  it("a made vault leads to the account", async () => {
    setupPassword.mockResolvedValue(true);
    const wizard = await createVault(startWizard("new", "master-password"), " blanks stay ");
    // The password must reach the core untrimmed, blanks included.
    expect(setupPassword).toHaveBeenCalledWith(" blanks stay ");
    expect(wizard.stepId).toBe("account-setup");
  });
});

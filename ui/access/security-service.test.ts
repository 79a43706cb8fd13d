/*
 * Loads the service against a stubbed bridge, then without one, to check how failures, the
 * optional id and the fallback answers reach a screen.
 */
import { expect, test, vi } from "vitest";

const security = { verifyPassword: vi.fn(), verifyEmailOwnership: vi.fn() };
const log = vi.fn();
// The facades look for the bridge when they load.
vi.stubGlobal("zelvanti", { api: { security }, logger: { error: log } });
/**
 * A static import would be hoisted above the stub, and the facades would find no bridge.
 */
const { securityService } = await import("./security-service");

test("each screen gets the failures as they are, and nothing else hears of them", async () => {
  security.verifyPassword.mockRejectedValue(new Error("The vault is locked"));
  await expect(securityService.verifyPassword("x")).rejects.toThrow("The vault is locked");
  expect(log).not.toHaveBeenCalled();
});

test("a proof of the address that can't be called off is asked for without an id", async () => {
  await securityService.verifyEmailOwnership("");
  await securityService.verifyEmailOwnership("id");
  expect(security.verifyEmailOwnership.mock.calls).toEqual([[], [{ cancellationId: "id" }]]);
});

test("outside the application there is the usual time limit to show", async () => {
  vi.unstubAllGlobals();
  // Without the reset, the second import would return the module already loaded with the stub.
  vi.resetModules();
  const { securityService } = await import("./security-service");
  expect(await securityService.getTimeout()).toBe(600);
});

import { expect, test, vi } from "vitest";

const fail = () => Promise.reject(new Error("The vault is locked"));
// The facades look for the bridge when they load.
vi.stubGlobal("zelvanti", { api: { epf: { deleteAccount: fail, getAccountsSummary: fail } } });
const { epfService, ppfService } = await import("./retirement-services");

test("a failure gives its sentence, and no family accounts where these were asked for", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect(await epfService.deleteAccount(1)).toEqual({
    success: false,
    error: "The vault is locked",
  });
  expect(await epfService.getAccountsSummary()).toEqual([]);
});

test("where there is nothing to ask there are no accounts", async () => {
  expect(await ppfService.listAccounts()).toEqual({ success: true, accounts: [] });
});

/*
 * Checks what callers get when the bridge rejects: a result with the error's own words, a result
 * with a fixed text, or the rejection itself.
 */
import { expect, test, vi } from "vitest";

const fail = () => Promise.reject(new Error("The vault is locked"));
const demat = { unlinkDp: fail, updateEquityPrices: fail, getAccountsSummary: fail };
// The facades look for the bridge when they load.
vi.stubGlobal("zelvanti", { api: { demat } });
/**
 * Imported here because a static import would be hoisted above the stub and run first.
 */
const { stocksService } = await import("./stocks-service");

test("failures read as the stocks page needs them", async () => {
  // Keeps the expected failures out of the test output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect(await stocksService.unlinkDp(1)).toEqual({
    success: false,
    message: "The vault is locked",
  });
  expect(await stocksService.updateEquityPrices()).toMatchObject({
    message: "Prices could not be updated. Please try again.",
  });
  await expect(stocksService.getAccountsSummary()).rejects.toThrow("The vault is locked");
});

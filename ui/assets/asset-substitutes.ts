/** What the services of assets answer when a request fails, and where there is no application. */
import { failure } from "../shell/bridge/facade";

export const outside = (what: string) => ({
  success: false as const,
  error: `${what} only available in the desktop app.`,
});

export const NO_SUMMARY = { getAccountsSummary: { fails: () => [], outside: [] } };

/** For a kind whose records are just called assets. */
export const assetSubstitutes = (what: string) => ({
  listAssets: { fails: failure("Failed to load assets."), outside: outside(what) },
  getAsset: { fails: failure("Failed to load asset."), outside: outside(what) },
  createAsset: { fails: failure("Failed to create asset."), outside: outside(what) },
  updateAsset: { fails: failure("Failed to update asset."), outside: outside(what) },
  deleteAsset: { fails: failure("Failed to delete asset."), outside: outside(what) },
});

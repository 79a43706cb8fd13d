/** The accounts of the three retirement schemes. */
import { buildFacade, failure, rethrow, unavailable } from "../../shell/bridge/facade";

export const epfService = buildFacade("EpfService", (api) => api.epf, {
  listAccounts: { fails: rethrow, outside: [] },
  getAccountsSummary: { fails: () => [], outside: [] },
  getAccount: { fails: rethrow, outside: null },
  createOrUpdateAccount: { fails: failure("Failed to save EPF account."), outside: unavailable },
  updatePortalMetadata: { fails: failure("Failed to update EPF account."), outside: unavailable },
  deleteAccount: { fails: failure("Failed to delete EPF account."), outside: unavailable },
});

export const ppfService = buildFacade("PpfService", (api) => api.ppf, {
  listAccounts: {
    fails: failure("Unable to load PPF accounts."),
    outside: { success: true, accounts: [] },
  },
  getAccountsSummary: { fails: () => [], outside: [] },
  getAccount: { fails: failure("Unable to load PPF account."), outside: unavailable },
  createOrUpdateAccount: { fails: failure("Failed to save PPF account."), outside: unavailable },
  deleteAccount: { fails: failure("Failed to delete PPF account."), outside: unavailable },
});

export const npsService = buildFacade("NpsService", (api) => api.nps, {
  listAccounts: {
    fails: failure("Unable to load NPS accounts."),
    outside: { success: true, accounts: [] },
  },
  getAccountsSummary: { fails: () => [], outside: [] },
  getAccount: { fails: failure("Unable to load NPS account."), outside: unavailable },
  createOrUpdateAccount: { fails: failure("Failed to save NPS account."), outside: unavailable },
  deleteAccount: { fails: failure("Failed to delete NPS account."), outside: unavailable },
});

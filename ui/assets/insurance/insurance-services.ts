/** Life, health and vehicle insurance policies. */
import { buildFacade, failure, unavailable } from "../../shell/bridge/facade";

/**
 * One set for all three kinds, whose methods have the same names. The messages therefore say
 * "policy" without telling which kind failed.
 */
const SUBSTITUTES = {
  listPolicies: { fails: failure("Failed to load policies."), outside: unavailable },
  getPolicy: { fails: failure("Failed to load policy."), outside: unavailable },
  createPolicy: { fails: failure("Failed to create policy."), outside: unavailable },
  updatePolicy: { fails: failure("Failed to update policy."), outside: unavailable },
  deletePolicy: { fails: failure("Failed to delete policy."), outside: unavailable },
};

export const lifeInsurancePolicyService = buildFacade(
  "LifeInsurancePolicyService",
  (api) => api.insurance?.life,
  SUBSTITUTES,
);

export const healthInsurancePolicyService = buildFacade(
  "HealthInsurancePolicyService",
  (api) => api.insurance?.health,
  SUBSTITUTES,
);

export const vehicleInsurancePolicyService = buildFacade(
  "VehicleInsurancePolicyService",
  (api) => api.insurance?.vehicle,
  SUBSTITUTES,
);

/**
 * The summary answers with an empty list both when it fails and outside the application, so the
 * page gets no accounts instead of an error that it would have to tell apart.
 */
export const insuranceSummaryService = buildFacade(
  "InsuranceSummaryService",
  (api) => api.insurance?.summary,
  { getAccountsSummary: { fails: () => [], outside: [] } },
);

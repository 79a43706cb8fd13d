/** How far the first run has come; its steps call the rest of the group themselves. */
import type { BridgeApi } from "../../../common/bridge/desktop-bridge";
import { buildFacade } from "../../shell/bridge/facade";

export const onboardingService = buildFacade(
  "OnboardingService",
  (api): Pick<BridgeApi["onboarding"], FirstRunState> | undefined => api.onboarding,
  {
    checkStatus: { outside: false },
    getStep: { outside: "password" },
    getPath: { outside: null },
    setPath: { outside: { success: false, error: "" } },
    setupPassword: { outside: false },
  },
);
type FirstRunState = "checkStatus" | "getStep" | "getPath" | "setPath" | "setupPassword";

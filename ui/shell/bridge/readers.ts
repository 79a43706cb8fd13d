/** Small reads about the application itself. Failures pass to the caller. */
import { desktopBridge } from "./desktop-shell";

/**
 * Asks for the bridge at each call, not once on loading as a facade does. A missing bridge, group
 * or method ends in the same null as an empty answer.
 */
export async function getAccountProfile() {
  return (await desktopBridge()?.api.account?.getProfile?.()) ?? null;
}

export async function getAppVersion(): Promise<string> {
  return (await desktopBridge()?.api.app?.getVersion?.()) ?? "0.0.0";
}

export async function getDbSchemaVersion(): Promise<number | null> {
  return (await desktopBridge()?.api.app?.getDbSchemaVersion?.()) ?? null;
}

export const updateService = {
  async checkForUpdates() {
    // Without the group the chain stops before check, but a group that is there must have it.
    const answer = await desktopBridge()?.api.update?.check();
    return answer ?? { success: false as const, error: "Not available outside desktop app." };
  },
  async getStatus() {
    return (await desktopBridge()?.api.update?.getStatus()) ?? null;
  },
};

export const emailProviderService = {
  async getSupportedProviders() {
    return (await desktopBridge()?.api.email?.getSupportedProviders?.()) ?? [];
  },
};

/** Where the vault lies on this computer, and the way to that folder. */
import { desktopBridge } from "../../shell/bridge/desktop-shell";

export const dataLocationService = {
  async getVaultLocation() {
    return (await desktopBridge()?.api.app?.getVaultLocation?.()) ?? null;
  },
  async openVaultFolder() {
    const answer = await desktopBridge()?.api.app?.openVaultFolder?.();
    return answer ?? { success: false as const, error: "Not available in this environment" };
  },
};

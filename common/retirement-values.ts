/** What a retirement account is worth, in rupees, wherever such accounts are added up. */
import type { EpfAccount, NpsAccount, PpfAccount } from "./records/retirement";

export const epfValue = ({ total_epf_balance }: EpfAccount): number => total_epf_balance ?? 0;

export const ppfValue = ({ current_value }: PpfAccount): number => current_value;

/** Both tiers; the second one needn't exist. */
export const npsTotalValue = ({ tier1_current_value, tier2_current_value }: NpsAccount): number =>
  tier1_current_value + (tier2_current_value ?? 0);

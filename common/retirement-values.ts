/** What a retirement account is worth, in rupees, wherever such accounts are added up. */
import type { EpfAccount, NpsAccount, PpfAccount } from "./records/retirement";

/** Its total, else the shares that are known. */
export const epfValue = (account: EpfAccount): number =>
  account.total_epf_balance ??
  (account.epf_employee_share ?? 0) + (account.epf_employer_share ?? 0);

export const ppfValue = ({ current_value }: PpfAccount): number => current_value;

/** Both tiers; the second one needn't exist. */
export const npsTotalValue = ({ tier1_current_value, tier2_current_value }: NpsAccount): number =>
  tier1_current_value + (tier2_current_value ?? 0);

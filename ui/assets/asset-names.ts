/** What each kind of asset is called on the pages that show several, and where its own page is. */
import type { AssetName } from "../../common/records/net-worth";

interface Naming {
  /** In the net worth. */
  label: string;
  path: string;
  /** Above its page, if that isn't the label. */
  tab?: string;
}

export const ASSETS: Record<AssetName, Naming> = {
  mutualFunds: { label: "Mutual funds", path: "/assets/mutual-funds" },
  stocks: { label: "Stocks & ETFs", path: "/assets/stocks" },
  retirement: { label: "Retirement (EPF, PPF, NPS)", path: "/assets/fixed-income" },
  deposits: { label: "Bank & Deposits", path: "/assets/deposits" },
  realEstate: { label: "Real Estate", path: "/assets/real-estate" },
  goldSilver: { label: "Gold & silver", path: "/assets/other/gold-silver", tab: "Gold & Silver" },
  vehicles: { label: "Vehicles", path: "/assets/other/vehicles" },
  misc: { label: "Other assets", path: "/assets/other/misc", tab: "Other" },
};

export const tabOf = (name: AssetName): string => ASSETS[name].tab ?? ASSETS[name].label;

/** The tabs above everything that the household owns besides money and property. */
import { TabbedPageLayout } from "../../shell/page/tabbed-page-layout";

const TABS = [
  { label: "Overview", path: "/assets/other/overview" },
  { label: "Gold & Silver", path: "/assets/other/gold-silver" },
  { label: "Vehicles", path: "/assets/other/vehicles" },
  { label: "Other", path: "/assets/other/misc" },
];

export const OtherAssetsLayout = () => <TabbedPageLayout tabs={TABS} />;

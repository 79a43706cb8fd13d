/** The tabs above everything that the household owns besides money and property. */
import { OTHER_ASSET_NAMES } from "../../../common/records/assets";
import { TabbedPageLayout } from "../../shell/page/tabbed-page-layout";
import { ASSETS, tabOf } from "../asset-names";

const TABS = [
  { label: "Overview", path: "/assets/other/overview" },
  ...OTHER_ASSET_NAMES.map((name) => ({ label: tabOf(name), path: ASSETS[name].path })),
];

export const OtherAssetsLayout = () => <TabbedPageLayout tabs={TABS} />;

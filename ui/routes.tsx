/** Every page of a signed-in user: each feature brings its own. Other addresses show an empty frame. */
import type { RouteObject } from "react-router";
import { settingsPages } from "./access/settings/pages";
import { unlockPages } from "./access/unlock/pages";
import { goldSilverPages } from "./assets/gold-silver/pages";
import { insurancePages } from "./assets/insurance/pages";
import { loanPages } from "./assets/loans/pages";
import { netWorthPages } from "./assets/net-worth/pages";
import { otherAssetPages } from "./assets/other/pages";
import { propertyPages } from "./assets/property/pages";
import { vehiclePages } from "./assets/vehicles/pages";
import { documentPages } from "./family/documents/pages";
import { memberPages } from "./family/members/pages";
import { notePages } from "./family/notes/pages";
import { passwordPages } from "./family/passwords/pages";
import { analyticsPages } from "./investments/analytics/pages";
import { fundPages } from "./investments/funds/pages";
import { stockPages } from "./investments/stocks/pages";
import { depositPages } from "./savings/deposits/pages";
import { retirementPages } from "./savings/retirement/pages";

export const routes: RouteObject[] = [
  ...netWorthPages,

  ...fundPages,
  ...analyticsPages,
  ...stockPages,

  ...depositPages,
  ...retirementPages,

  ...propertyPages,
  ...goldSilverPages,
  ...vehiclePages,
  ...otherAssetPages,
  ...loanPages,
  ...insurancePages,

  ...memberPages,
  ...notePages,
  ...documentPages,
  ...passwordPages,

  ...settingsPages,
  ...unlockPages,
];

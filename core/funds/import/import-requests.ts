/** Takes a fund statement into the vault, and keeps the prices of what it brought up to date. */
import { type Feature, notBuiltYet } from "../../app/requests";
import { provideDailyServices } from "../../notices/daily-updates";
import { updateAllNavs } from "../prices/nav-update";

export const statementImport: Feature = {
  requests: { file: notBuiltYet },
  start: () => provideDailyServices({ updateAllNavs }),
};

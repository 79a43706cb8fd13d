/** Takes a fund statement into the vault, and keeps the prices of what it brought up to date. */
import { type Feature, pickedPath } from "../../app/requests";
import { staySignedInDuring } from "../../keys/stay-signed-in";
import { provideDailyServices } from "../../notices/daily-updates";
import { updateAllNavs } from "../prices/nav-update";
import { processStatement } from "./statement-import";

export const statementImport: Feature = {
  requests: {
    file: {
      processStatement({ filePath, password }) {
        const path = pickedPath(filePath);
        if (!path) return { success: false, error: "Invalid file path received" };
        return staySignedInDuring(() => processStatement(path, password ?? ""));
      },
    },
  },
  start: () => provideDailyServices({ updateAllNavs }),
};

/** Brings the NAVs of all stored schemes up to date. */
import { isIsin } from "../../../common/records/funds";
import { logger } from "../../app/log";
import { sentenceOf } from "../../app/refusal";
import { AppModeService } from "../../notices/app-mode";
import { SchemeRepository } from "../store/schemes";
import { getSchemeDetailsBatch } from "./scheme-details";

export interface NavUpdateResult {
  success: boolean;
  message: string;
}

/** Never fails; the message tells the user how far it came. */
export async function updateAllNavs(): Promise<NavUpdateResult> {
  try {
    const schemes = new SchemeRepository();
    const isins = schemes.getAllIsins().filter(isIsin);
    if (isins.length === 0)
      return { success: true, message: "No schemes found in the database to update." };
    const results = await getSchemeDetailsBatch(isins);
    // Another computer may have taken over since; its data would be lost.
    if (!AppModeService.getInstance().canWrite()) throw new Error("The vault is read-only by now");

    const updated = schemes.updateSchemes(
      [...results].flatMap(([isin, result]) => (result.success ? [{ isin, ...result.Data }] : [])),
    );
    const failed = isins.length - updated;
    const success = updated > 0;
    logger.info("NAV update completed", { updated, failed, success });
    return { success, message: describe(updated, failed) };
  } catch (error) {
    logger.error("NAV update failed", error);
    const message = sentenceOf(error, "Could not complete NAV update. Please try again.");
    return { success: false, message };
  }
}

function describe(updated: number, failed: number): string {
  if (updated === 0) return `Could not update ${failed} scheme(s). Please try again.`;
  const sentence = `${updated} scheme(s) updated successfully.`;
  return failed === 0 ? sentence : `${sentence} ${failed} scheme(s) could not be updated.`;
}

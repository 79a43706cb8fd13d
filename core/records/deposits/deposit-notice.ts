/** What is to be decided about deposits: those that have matured, and those that soon will. */
import {
  FD_MATURING_SOON_DAYS,
  isFdMatured,
  isFdMaturingWithinDays,
} from "../../../common/deposit-interest/stored-deposits";
import { counted } from "../../../common/text";
import type { AttentionNotice } from "../../notices/daily-updates";
import { now } from "../../platform/now";
import { fixedDepositStore, recurringDepositStore } from "./deposit-kinds";

export function depositsNotice(): AttentionNotice | null {
  const moment = now();
  const deposits = [...fixedDepositStore.list(), ...recurringDepositStore.list()].map(
    ({ deposit }) => deposit,
  );
  const soon = deposits.filter((deposit) =>
    isFdMaturingWithinDays(deposit, FD_MATURING_SOON_DAYS, moment),
  ).length;
  const matured = deposits.filter((deposit) => isFdMatured(deposit, moment)).length;
  const parts = [
    soon > 0 && `${counted(soon, "deposit")} maturing within ${FD_MATURING_SOON_DAYS} days`,
    matured > 0 && `${counted(matured, "deposit")} matured`,
  ].filter(Boolean);
  return parts.length > 0 ? { title: "Deposits maturing", message: parts.join(" · ") } : null;
}

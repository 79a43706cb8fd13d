/** Small words, lines and sizes that the mutual-fund and stock screens share. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { monthLabelOf } from "../../common/financial-years";
import { type FundTransaction, isIsin, type TransactionType } from "../../common/records/funds";
import { counted } from "../../common/text";

export const UNKNOWN_SCHEME = "Unknown Scheme";
export const CONTEXT_LABELS = { category: "Category", amc: "AMC", scheme: "Scheme" };

/** Pixels, like the widths below. */
export const CHART_HEIGHT = 400;
export const FAMILY_DATA_MODAL_MAX_WIDTH_PX = 610;
export const INVESTMENT_HISTORY_MONTH_TRANSACTIONS_MODAL_MAX_WIDTH_PX = 800;

/** Folios that belong to nobody yet count as one account together. */
export function countFamilyAccountsInFolios(
  folios: readonly { profileId?: number | null }[],
): number {
  return new Set(folios.map(({ profileId }) => profileId ?? null)).size;
}

export function formatFolioCountLabel(count: number): string {
  return counted(count, "folio");
}

export function formatFamilyAccountCountLabel(count: number): string {
  return counted(count, "family account");
}

/** What the code is that tells a scheme apart: few have no ISIN, but then their registrar's. */
export function codeLabelOf(isin: string): string {
  return isIsin(isin) ? "ISIN" : "Scheme Code";
}

/** Whatever there is of these. */
export function joined(parts: readonly (string | null | undefined)[], separator: string): string {
  return parts.filter(Boolean).join(separator);
}

/** Units and NAVs count to the fourth decimal. */
export function formatUnits(units: number | null | undefined): string {
  return (units ?? 0).toFixed(4);
}

/** A tax moves no units. */
export function isCharge(type: TransactionType): boolean {
  return type === "STAMP_DUTY" || type === "STT";
}

/** Neither does a dividend paid out, nor the tax kept of it. Statements give no price and no balance for them. */
export function isMoneyOnly({ type, units, nav }: Movement): boolean {
  return isCharge(type) || type === "DIVIDEND_PAYOUT" || (units === 0 && nav === 0);
}

type Movement = Pick<FundTransaction, "type" | "units" | "nav">;

/** "2024-03" is "March 2024". */
export const getMonthName = monthLabelOf;

export function AnalyticsFolioCountLine({ folioCount }: { folioCount: number }) {
  return <ContextLine>Total folios: {folioCount.toLocaleString()}</ContextLine>;
}

export function ContextLine({ children }: { children: ReactNode }) {
  return <Typography variant="body2">{children}</Typography>;
}

/** A piece of that line that stands out. */
export function PrimaryValue({ children }: { children: ReactNode }) {
  return (
    <Box component="span" sx={{ color: "text.primary" }}>
      {children}
    </Box>
  );
}

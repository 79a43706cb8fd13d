/** Tells from the characters of its ISIN what kind of security something is. */
import { logger } from "../../app/log";

export type SecurityClassification = "EQUITY" | "BOND" | "MUTUAL_FUND" | "UNKNOWN";
export type AssetClass =
  | "EQUITY"
  | "REAL_ESTATE"
  | "INFRASTRUCTURE"
  | "SGB"
  | "CORPORATE_DEBT"
  | "GOVERNMENT_DEBT"
  | "UNKNOWN";

interface SecurityClass {
  securityClassification: SecurityClassification;
  assetClass: AssetClass;
}

interface Rule {
  /** The third character: who issued it. */
  issuers: string;
  /** Characters eight and nine. */
  types?: string[];
  description?: RegExp;
  is: [SecurityClassification, AssetClass];
  reason: string;
}

/** The first that fits decides. */
const RULES: Rule[] = [
  { issuers: "F", is: ["MUTUAL_FUND", "UNKNOWN"], reason: "fund or ETF units" },
  { issuers: "0", description: /GOLD|SGB/, is: ["BOND", "SGB"], reason: "sovereign gold bond" },
  { issuers: "E9", types: ["01", "20"], is: ["EQUITY", "EQUITY"], reason: "equity shares" },
  { issuers: "E9", types: ["25"], is: ["EQUITY", "REAL_ESTATE"], reason: "REIT units" },
  { issuers: "E9", types: ["23"], is: ["EQUITY", "INFRASTRUCTURE"], reason: "InvIT units" },
  { issuers: "E9", is: ["BOND", "CORPORATE_DEBT"], reason: "corporate debt" },
  { issuers: "0B", is: ["BOND", "GOVERNMENT_DEBT"], reason: "government debt" },
];

export function classifySecurity(isin: string, description = ""): SecurityClass {
  const code = isin.trim().toUpperCase();
  const isIndian = code.length === 12 && code.startsWith("IN");
  const issuer = code.charAt(2);
  const type = code.slice(7, 9);
  const words = description.toUpperCase();
  const rule = RULES.find(
    (each) =>
      isIndian &&
      each.issuers.includes(issuer) &&
      (each.types?.includes(type) ?? true) &&
      (each.description?.test(words) ?? true),
  );
  const [securityClassification, assetClass] = rule?.is ?? (["UNKNOWN", "UNKNOWN"] as const);
  const reason = rule?.reason ?? (isIndian ? "no rule fits" : "no Indian ISIN");
  logger.debug("classifySecurity", {
    isin: code,
    issuer,
    type,
    securityClassification,
    assetClass,
    reason,
  });
  return { securityClassification, assetClass };
}

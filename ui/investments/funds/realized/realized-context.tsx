/** Which selection the realized figures belong to, and the line that says so. */
import {
  InlineSensitiveIdentifier,
  InlineSensitiveName,
} from "../../../shell/privacy/sensitive-data";
import {
  AnalyticsFolioCountLine,
  CONTEXT_LABELS,
  ContextLine,
  formatFamilyAccountCountLabel,
  formatFolioCountLabel,
  PrimaryValue,
} from "../../fund-texts";

/**
 * The kind decides which other fields exist. The context line relies on this by asking whether
 * "accountCount" or "name" is present, so a new kind with either field gets that part of the line
 * without further code.
 */
export type RealizedPAndLContext =
  | { kind: "portfolio_selection"; accountCount: number }
  | { kind: "folio"; folioNumber: string; schemeName: string }
  | { kind: "family_account"; name: string }
  | { kind: "category" | "amc" | "scheme"; name: string; accountCount: number };

interface ContextLineProps {
  context?: RealizedPAndLContext;
  folioCount: number;
}

export function RealizedPAndLContextLine({ context, folioCount }: ContextLineProps) {
  if (!context) return <AnalyticsFolioCountLine folioCount={folioCount} />;
  // A folio or a family account carries no count and stands for one account.
  const accountCount = "accountCount" in context ? context.accountCount : 1;
  // After the two counts comes at most one addition: number and scheme for a folio, the bare name
  // for a family account, a labelled name for a category, AMC or scheme. A portfolio selection
  // ends after the counts.
  return (
    <ContextLine>
      {formatFamilyAccountCountLabel(accountCount)} · {formatFolioCountLabel(folioCount)}
      {context.kind === "folio" && (
        <>
          {" · Folio: "}
          <PrimaryValue>
            <InlineSensitiveIdentifier value={context.folioNumber} />
          </PrimaryValue>
          {` · ${context.schemeName}`}
        </>
      )}
      {"name" in context && (
        <>
          {context.kind === "family_account" ? " · " : ` · ${CONTEXT_LABELS[context.kind]}: `}
          <PrimaryValue>
            <InlineSensitiveName value={context.name} />
          </PrimaryValue>
        </>
      )}
    </ContextLine>
  );
}

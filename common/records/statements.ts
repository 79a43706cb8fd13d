/** The import of a mutual-fund statement: its progress, what the statement says, what it changed. */
import type { TransactionType } from "./funds";
import type { Failure, Success } from "./results";

export interface StatementProgressEvent {
  step: "VALIDATING" | "EXTRACTING" | "PARSING" | "SAVING";
  message: string;
}

export type StatementImportAnswer =
  | Success<{
      message: string;
      data: ParsedStatement;
      processingResult: StatementProcessingResult;
    }>
  | StatementImportFailure;

export interface StatementImportFailure extends Failure {
  /** The folio in the vault that the statement contradicts, if that is the reason. */
  folioNumber?: string;
}

// --- what the statement says ---------------------------------------------------------------------

/** Both "yyyy-MM-dd". */
export interface StatementPeriod {
  from: string;
  to: string;
}

interface StatementKind {
  type: string;
  type_display_name: string;
  category: string;
  category_display_name: string;
  period: StatementPeriod;
}

export interface StatementMeta extends StatementKind {
  contact: { email: string; mobile: string; name: string };
}

export interface ParsedStatement {
  statementMeta: StatementMeta;
  portfolioSummary: {
    rows: { mutualFund: string; costValue: number; marketValue: number }[];
    totalCostValue: number;
    totalMarketValue: number;
  };
  mutualFunds: { mutualFund: string; folios: ParsedFolio[] }[];
}

/** Empty when the statement gives none. */
export type DatedValue = { date: string; value: number } | { date?: undefined; value?: undefined };

export interface ParsedFolio {
  folioNumber: string;
  investorName: string;
  pan: string;
  panStatus: string;
  kycStatus: string;
  registrar: string;
  schemeName: string;
  isin: string;
  advisor: string;
  nominees: string[];
  openingUnitBalance: DatedValue;
  closingUnitBalance: DatedValue;
  nav: DatedValue;
  totalCostValue: DatedValue;
  totalMarketValue: DatedValue;
  transactions: ParsedTransaction[];
}

export interface ParsedTransaction {
  date: string;
  description: string;
  type: TransactionType;
  amount: number;
  units: number;
  nav: number;
  balance: number;
}

// --- what the import changed ---------------------------------------------------------------------

export type SaveStatus = "created" | "updated" | "upToDate" | "ignored";

export interface FieldChange {
  field: string;
  oldValue: unknown;
  newValue: unknown;
}

/** What a save did, and for an updated row which fields changed. */
export interface SaveOutcome {
  status: SaveStatus;
  changes?: FieldChange[];
}

/** The answer of every save that an import makes: the row, and what was done to it. */
export interface ImportSaveResult {
  id: number;
  /** `details` tells the user why a scheme, folio or transaction was left as it is. */
  result: SaveOutcome & { details?: string };
}

interface SchemeEntry {
  name: string;
  isin: string;
}
interface FolioEntry {
  folioNumber: string;
  isin: string;
  schemeName: string;
}
type Changed<Entry> = Entry & { changes: FieldChange[] };
type Explained<Entry> = Entry & { details: string };

export interface StatementProcessingResult {
  statementMeta: StatementKind & {
    contact: { email: SaveOutcome & { value: string }; name: string; mobile: string };
  };
  /** By upper-case PAN. */
  investorAccounts: Record<string, SaveOutcome & { name: string }>;
  /** This one and the next ones by the fund house's name. */
  amcs: Record<string, SaveOutcome>;
  schemes: Record<
    string,
    {
      created: SchemeEntry[];
      updated: Changed<SchemeEntry>[];
      upToDate: Explained<SchemeEntry>[];
    }
  >;
  folios: Record<
    string,
    {
      created: FolioEntry[];
      updated: Changed<FolioEntry>[];
      upToDate: Explained<FolioEntry>[];
      ignored: Explained<FolioEntry>[];
    }
  >;
  transactions: {
    summary: { created: number; ignored: number };
    /** By fund house, scheme name and folio number. */
    details: Record<string, Record<string, Record<string, TransactionOutcome>>>;
  };
  /** What still counts though the statement lacks it: "Alpha Bond Fund (folio 1234567/89)". */
  missingFolios: string[];
}

export interface TransactionOutcome {
  created: Explained<ParsedTransaction>[];
  ignored: Explained<ParsedTransaction>[];
}

export interface StatementRequests {
  processStatement(request: { filePath: string; password: string }): StatementImportAnswer;
}

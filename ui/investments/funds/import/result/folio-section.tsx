/** The folios of a statement, and which of their transactions are new. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import type {
  StatementProcessingResult,
  TransactionOutcome,
} from "../../../../../common/records/statements";
import { eachOutcome, ResultList, ResultRow } from "./result-parts";
import { type ShownFolio, TransactionModal } from "./transaction-modal";

/**
 * Lists a statement's folios with their outcome and transaction counts, and opens one folio's
 * transactions on request. Folios and transactions arrive as separate structures, which are joined
 * here by fund house, scheme name and folio number. The button in a row's footer stores that folio
 * with its transaction group in the state, and the single modal below the list shows whatever is
 * stored. Closing the modal sets the state back to null.
 */
const NONE: TransactionOutcome = { created: [], ignored: [] };

export function FolioSection({
  folios,
  transactions,
}: Pick<StatementProcessingResult, "folios" | "transactions">) {
  // Holds the group itself along with the names, so the modal needs no second lookup. Null means
  // that no dialog is open.
  const [shown, setShown] = useState<ShownFolio | null>(null);
  return (
    <>
      <ResultList>
        {eachOutcome(folios).map(({ fundHouse, folioNumber, isin, schemeName, ...outcome }) => {
          // Each level may be absent, as with a folio that has no transaction entry. NONE then
          // stands in, so the footer reads 0 and 0 and the modal still gets two arrays.
          const group = transactions.details[fundHouse]?.[schemeName]?.[folioNumber] ?? NONE;
          // The key joins three parts, so rows that share a folio number but differ in ISIN stay
          // distinct.
          return (
            <ResultRow
              key={`${fundHouse} ${folioNumber} ${isin}`}
              {...outcome}
              footer={
                <TransactionCounts
                  {...group}
                  folioNumber={folioNumber}
                  onView={() => setShown({ folioNumber, fundHouse, schemeName, group })}
                />
              }
            >
              {folioNumber}
              <Typography variant="caption" component="div">
                {fundHouse} • {schemeName}
              </Typography>
            </ResultRow>
          );
        })}
      </ResultList>
      <TransactionModal folio={shown} onClose={() => setShown(null)} />
    </>
  );
}

interface TransactionCountsProps extends TransactionOutcome {
  folioNumber: string;
  onView(): void;
}

/**
 * The folio number is here only for the button's aria-label. Otherwise every row's button would
 * sound the same to a screen reader.
 */
function TransactionCounts({ created, ignored, folioNumber, onView }: TransactionCountsProps) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", flexWrap: "wrap", gap: 1.5, mt: 0.5 }}>
      <Typography variant="caption">
        Transactions:{" "}
        <Box component="span" sx={{ color: "success.dark" }}>
          Added: {created.length}
        </Box>{" "}
        • Ignored: {ignored.length}
      </Typography>
      <Button
        variant="outlined"
        size="small"
        aria-label={`View Transactions of folio ${folioNumber}`}
        onClick={onView}
      >
        View Transactions
      </Button>
    </Box>
  );
}

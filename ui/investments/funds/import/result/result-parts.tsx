/** What the sections of an import's result are made of: who or what, how it ended, and what changed. */
import Box from "@mui/material/Box";
import { styled } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { isIsoDate } from "../../../../../common/dates";
import type {
  FieldChange,
  SaveOutcome,
  SaveStatus,
} from "../../../../../common/records/statements";
import { formatDateDisplay } from "../../../../shell/formats/dates";

/**
 * Holds the shared pieces of the result's sections, and the flattening that feeds some of them.
 * eachOutcome turns lists nested by fund house and status into flat entries that carry both. A
 * section spreads what it doesn't print itself into ResultRow, which stacks label, changes,
 * details and footer beside a status badge. The badge takes its text and colour from this table,
 * where each SaveStatus must have an entry or the code won't compile.
 */
const STATUSES = {
  created: { text: "Added", colour: "success.dark" },
  updated: { text: "Updated", colour: "primary.main" },
  ignored: { text: "Ignored", colour: "grey.600" },
  upToDate: { text: "Up to date", colour: "info.dark" },
} satisfies Record<SaveStatus, object>;

function StatusIndicator({ status }: { status: SaveStatus }) {
  const { text, colour } = STATUSES[status];
  return (
    <Typography
      component="span"
      variant="caption"
      sx={{
        flexShrink: 0,
        px: 1,
        py: 0.25,
        borderRadius: 1,
        fontWeight: 500,
        whiteSpace: "nowrap",
        color: "background.paper",
        bgcolor: colour,
      }}
    >
      {text}
    </Typography>
  );
}

/** A line for each field: "Folio name: old → new". */
function ChangeList({ changes }: { changes: readonly FieldChange[] }) {
  return changes.map(({ field, oldValue, newValue }) => {
    // One value that isn't an ISO date switches formatting off for the pair, so a line never mixes
    // a formatted date with a raw one.
    const areDates = [oldValue, newValue].every((v) => typeof v === "string" && isIsoDate(v));
    // The cast holds because areDates has already proved both values to be strings. Otherwise null
    // and undefined print as nothing, whereas 0 prints as "0".
    const shown = (value: unknown) =>
      areDates ? formatDateDisplay(value as string) : String(value ?? "");
    return (
      <Typography key={field} variant="caption" component="div" sx={{ overflowWrap: "anywhere" }}>
        {field}: {shown(oldValue)} → {shown(newValue)}
      </Typography>
    );
  });
}

/**
 * Extending SaveOutcome lets a caller spread an outcome straight into the row's props.
 */
interface ResultRowProps extends SaveOutcome {
  children: ReactNode;
  /** Why it was left as it is. */
  details?: string;
  /** Below all that. */
  footer?: ReactNode;
}

/** One thing that the statement named. */
export function ResultRow({ children, status, changes, details, footer }: ResultRowProps) {
  return (
    <ResultLine>
      <Box sx={{ minWidth: 0, overflowWrap: "anywhere" }}>
        <Typography component="div" sx={{ fontSize: "body2.fontSize", fontWeight: 500 }}>
          {children}
        </Typography>
        {changes && <ChangeList changes={changes} />}
        {details && (
          <Typography variant="caption" component="div">
            {details}
          </Typography>
        )}
        {footer}
      </Box>
      <StatusIndicator status={status} />
    </ResultLine>
  );
}

export const ResultList = styled("ul")({ margin: 0, padding: 0, listStyle: "none" });

/**
 * Only a row that follows another gets the top border, so the list neither starts nor ends with a
 * line.
 */
const ResultLine = styled("li")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  justifyContent: "space-between",
  gap: theme.spacing(2),
  padding: theme.spacing(1, 0),
  "& + &": { borderTop: `1px solid ${theme.palette.divider}` },
}));

/**
 * This order is the order of the rows within a fund house: new entries come first and ignored ones
 * last. A status missing here would drop its entries from the lists and from the counts made of
 * them.
 */
const OUTCOMES = ["created", "updated", "upToDate", "ignored"] as const;

/**
 * What eachOutcome promises besides the entry's own fields. Children and footer are left out
 * because the sections supply them.
 */
type Outcome = Omit<ResultRowProps, "children" | "footer">;

/** The entries of all fund houses, each with its own and with what became of it. */
export function eachOutcome<Entry extends object>(
  byFundHouse: Record<string, { readonly [Status in SaveStatus]?: Entry[] }>,
): (Entry & Outcome & { fundHouse: string })[] {
  // Given { A: { ignored: [x], created: [y, z] } }, this yields y, z, x, each with fundHouse "A"
  // and its status. A status without a list counts as empty. Both added fields come after the
  // spread, so they win over fields of the same name in the entry.
  return Object.entries(byFundHouse).flatMap(([fundHouse, lists]) =>
    OUTCOMES.flatMap((status) =>
      (lists[status] ?? []).map((entry) => ({ ...entry, fundHouse, status })),
    ),
  );
}

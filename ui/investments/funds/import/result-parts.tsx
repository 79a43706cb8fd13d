/** What the sections of an import's result are made of: who or what, how it ended, and what changed. */
import Box from "@mui/material/Box";
import { alpha, styled } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { isIsoDate } from "../../../../common/dates";
import type { FieldChange, SaveOutcome, SaveStatus } from "../../../../common/records/statements";
import { formatDateDisplay } from "../../../shell/formats/dates";

/**
 * Renders import outcomes as list rows without any state of its own. InvestorAccountSection turns
 * a record into one ResultRow for each entry, and the row sets its label and any ChangeList on the
 * left against a StatusIndicator on the right. The status alone picks the badge's text and colour,
 * through the table here. UploadArea stands apart from that path: it is a styled box with no
 * behaviour attached.
 */
const STATUSES = {
  created: { text: "Added", colour: "success.dark" },
  updated: { text: "Updated", colour: "primary.main" },
  ignored: { text: "Ignored", colour: "grey.600" },
  upToDate: { text: "Up to date", colour: "info.dark" },
} satisfies Record<SaveStatus, object>;

export function StatusIndicator({ status }: { status: SaveStatus }) {
  // There is no fallback for a status without an entry: destructuring undefined would throw. The
  // "satisfies" on the table guards against that, because a SaveStatus without a row there fails
  // to compile.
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
export function ChangeList({ changes }: { changes: readonly FieldChange[] }) {
  return changes.map(({ field, oldValue, newValue }) => {
    // Both values have to be ISO dates before either is formatted. With null → "2024-03-01" the
    // test fails, so the new value appears exactly as it was stored.
    const areDates = [oldValue, newValue].every((v) => typeof v === "string" && isIsoDate(v));
    // Null and undefined become empty text, while 0 and false are still printed, because ??
    // replaces only the first two.
    const shown = (value: unknown) =>
      areDates ? formatDateDisplay(value as string) : String(value ?? "");
    return (
      <Typography key={field} variant="caption" component="div" sx={{ overflowWrap: "anywhere" }}>
        {field}: {shown(oldValue)} → {shown(newValue)}
      </Typography>
    );
  });
}

interface ResultRowProps {
  children: ReactNode;
  outcome: SaveOutcome;
}

/** One thing that the statement named. */
export function ResultRow({ children, outcome }: ResultRowProps) {
  return (
    <ResultLine>
      <Box sx={{ minWidth: 0 }}>
        <Typography sx={{ fontSize: "body2.fontSize", fontWeight: 500 }}>{children}</Typography>
        {outcome.changes && <ChangeList changes={outcome.changes} />}
      </Box>
      <StatusIndicator status={outcome.status} />
    </ResultLine>
  );
}

/**
 * "& + &" matches a row that directly follows another, so three rows get two dividers and a single
 * row gets none.
 */
const ResultLine = styled("li")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  justifyContent: "space-between",
  gap: theme.spacing(2),
  padding: theme.spacing(1, 0),
  "& + &": { borderTop: `1px solid ${theme.palette.divider}` },
}));

interface InvestorAccountSectionProps {
  /** By PAN. */
  investorAccounts?: Record<string, SaveOutcome & { name: string }>;
}

/**
 * The default turns a missing record into an empty list; without it Object.entries would throw on
 * undefined.
 */
export function InvestorAccountSection({ investorAccounts = {} }: InvestorAccountSectionProps) {
  return (
    <Box component="ul" sx={{ m: 0, p: 0, listStyle: "none" }}>
      {Object.entries(investorAccounts).map(([pan, account]) => (
        <ResultRow key={pan} outcome={account}>
          {pan} - {account.name}
        </ResultRow>
      ))}
    </Box>
  );
}

/** Where a statement is dropped, or picked. */
export const UploadArea = styled("div")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  justifyContent: "center",
  minHeight: 140,
  padding: theme.spacing(2),
  border: `2px dashed ${theme.palette.primary.main}`,
  borderRadius: theme.custom.borderRadius.lg,
  backgroundColor: alpha(theme.palette.primary.main, 0.04),
  textAlign: "center",
  cursor: "pointer",
}));

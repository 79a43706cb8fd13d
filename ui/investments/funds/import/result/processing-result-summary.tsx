/** What an import brought: whose statement it was, and what became of everything in it. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Paper from "@mui/material/Paper";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { StatementProcessingResult } from "../../../../../common/records/statements";
import { formatDateDisplay } from "../../../../shell/formats/dates";
import { MinimalistIcon } from "../../../../shell/icons";
import { AccordionSection } from "./accordion-section";
import { FolioSection } from "./folio-section";
import { leftOutOf, NOTHING_IMPORTED } from "./left-out";
import { eachOutcome } from "./result-parts";
import { AMCSection, InvestorAccountSection, SchemeSection } from "./result-sections";
import { StillCounted } from "./still-counted";

/**
 * Lays out the whole result of an import: a heading that says how it went, warnings, a row of
 * totals, and one folding section for each kind of record. The result is only read, and everything
 * shown is derived from it on each render. What was left out is worked out once and steers the
 * heading, its icon, the alert and the title of the totals. The totals also serve as the sections'
 * counts, so a kind with a total of 0 shows its tile but no section.
 */
export function ProcessingResultSummary({ result }: { result: StatementProcessingResult }) {
  const { investorAccounts, amcs, schemes, folios, transactions } = result;
  const leftOut = leftOutOf(result);
  // The keys double as tile labels and set the order of the tiles. Investors and AMCs hold one
  // entry per key, while schemes and folios are nested by fund house and status and must be
  // flattened first: a house with 2 created and 1 ignored folios counts 3. Transactions come from
  // the summary's own figures, so 12 created and 3 ignored give 15.
  const counts = {
    Investors: Object.keys(investorAccounts).length,
    AMCs: Object.keys(amcs).length,
    Schemes: eachOutcome(schemes).length,
    Folios: eachOutcome(folios).length,
    Transactions: transactions.summary.created + transactions.summary.ignored,
  };
  return (
    <Paper elevation={1} sx={{ p: 2.5 }}>
      <StatementMetaSection meta={result.statementMeta} leftOut={leftOut} />
      <StillCounted result={result} />
      <SummaryMetrics title={leftOut.isAll ? "" : "What was imported:"} counts={counts} />
      <AccordionSection title="Investors" count={counts.Investors}>
        <InvestorAccountSection investorAccounts={investorAccounts} />
      </AccordionSection>
      <AccordionSection title="AMCs" count={counts.AMCs}>
        <AMCSection amcs={amcs} />
      </AccordionSection>
      <AccordionSection title="Schemes" count={counts.Schemes}>
        <SchemeSection schemes={schemes} />
      </AccordionSection>
      <AccordionSection title="Folios" count={counts.Folios}>
        <FolioSection folios={folios} transactions={transactions} />
      </AccordionSection>
    </Paper>
  );
}

interface StatementMetaSectionProps {
  meta: StatementProcessingResult["statementMeta"];
  /**
   * Taken from the function's return type, so the two can't drift apart.
   */
  leftOut: ReturnType<typeof leftOutOf>;
}

/**
 * The heading and the alert answer different questions. If 2 of 5 folios were ignored, the heading
 * still reports success and the alert names the 2. If all 5 were, the heading turns into the
 * warning as well. A result without folios has no words and isn't "all", so it shows success
 * without an alert.
 */
function StatementMetaSection({ meta, leftOut }: StatementMetaSectionProps) {
  const { period, contact } = meta;
  return (
    <Box component="section" sx={{ mb: 2 }}>
      <Typography component="h3" sx={{ display: "flex", alignItems: "center", gap: 1, mb: 1 }}>
        <Box
          component="span"
          sx={{ display: "flex", color: leftOut.isAll ? "warning.main" : "success.main" }}
        >
          <MinimalistIcon name={leftOut.isAll ? "alert-triangle" : "circle-check"} />
        </Box>
        <strong>{leftOut.isAll ? NOTHING_IMPORTED : "Statement Imported Successfully"}</strong>
      </Typography>
      {leftOut.words && (
        <Alert severity="warning" sx={{ mb: 1 }}>
          {leftOut.words}: this statement's period doesn't overlap what is already here. Import one
          that does. Nothing is counted twice.
        </Alert>
      )}
      <Typography variant="body2">
        {meta.category_display_name || meta.category} • {meta.type_display_name || meta.type}
      </Typography>
      <Typography variant="body2">
        {formatDateDisplay(period.from)} - {formatDateDisplay(period.to)}
      </Typography>
      <Typography variant="body2">
        {contact.email.value.toLowerCase()} • {contact.name}
      </Typography>
    </Box>
  );
}

interface SummaryMetricsProps {
  /**
   * Empty leaves the heading out, as happens when every folio was ignored.
   */
  title: string;
  counts: Record<string, number>;
}

/**
 * In the markup the label comes before its number, as a description list requires, and
 * column-reverse puts the number on top for the eye.
 */
function SummaryMetrics({ title, counts }: SummaryMetricsProps) {
  return (
    <Box component="section" sx={metrics}>
      {title && (
        <Typography component="h3" sx={{ mb: 1.5, fontSize: "body2.fontSize", fontWeight: 500 }}>
          {title}
        </Typography>
      )}
      <Box component="dl" sx={tiles}>
        {Object.entries(counts).map(([label, count]) => (
          <Box key={label} sx={{ display: "flex", flexDirection: "column-reverse" }}>
            <Typography component="dt" variant="body2">
              {label}
            </Typography>
            <Typography component="dd" variant="h3" sx={{ m: 0, fontWeight: 700 }}>
              {count.toLocaleString()}
            </Typography>
          </Box>
        ))}
      </Box>
    </Box>
  );
}

const metrics = ({ palette, custom }: Theme) => ({
  p: 2,
  mb: 1,
  borderRadius: custom.borderRadius.md,
  backgroundColor: palette.surface.hover,
});

/**
 * Fits as many tiles of at least 80px as the width allows, and stretches them to fill the row. The
 * margin of 0 clears the browser's default for dl.
 */
const tiles = {
  display: "grid",
  gridTemplateColumns: "repeat(auto-fit, minmax(80px, 1fr))",
  gap: 1,
  m: 0,
  textAlign: "center",
};

/** Tells what the tax report will hold. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { MinimalistIcon } from "../../shell/icons";
import { getContentCardSxNoHover } from "../../shell/page/content-card";

/**
 * Each text is also the React key of its list item, so no two may be alike.
 */
const CONTENTS = [
  "Financial year summary of your taxable gains",
  "Short-term and long-term breakdown",
  "Scheme and folio-level detail",
  "Easy to review or share with your CA",
];

/**
 * Fixed text only: it takes no folio ids, loads nothing and keeps no state. The component props
 * set the heading levels apart from the look, so the headings step down from h2 through h3 to h4
 * whatever variant each one uses.
 */
export function TaxReportPage() {
  return (
    <>
      <Box sx={{ display: "flex", alignItems: "center", gap: 1, mb: 3 }}>
        <Typography variant="h4" component="h2">
          Tax report
        </Typography>
        <Chip size="small" label="Coming soon" sx={comingSoon} />
      </Box>
      <Box sx={[getContentCardSxNoHover, { maxWidth: 560, p: 3 }]}>
        <Box sx={{ display: "flex", color: "primary.main", mb: 1.5 }}>
          <MinimalistIcon name="file-text" size="lg" />
        </Box>
        <Typography variant="h5" component="h3">
          Your capital gains, organized for tax filing
        </Typography>
        <Typography variant="body2" sx={{ mt: 0.5, mb: 3 }}>
          See how much you gained or lost in each financial year — split by short-term and long-term
          — so you’re ready when it’s time to file.
        </Typography>
        <Typography variant="caption" component="h4" sx={smallCapitals}>
          What you'll get
        </Typography>
        <Box component="ul" sx={{ m: 0, pl: 2.5, display: "grid", gap: 0.5 }}>
          {CONTENTS.map((content) => (
            <Typography key={content} component="li" sx={{ fontSize: "body2.fontSize" }}>
              {content}
            </Typography>
          ))}
        </Box>
      </Box>
    </>
  );
}

/**
 * A function of the theme, so that the colours follow the active palette. The background is the
 * warning colour at 12% opacity, under text in the darker shade.
 */
const comingSoon = ({ palette }: Theme) => ({
  color: palette.warning.dark,
  backgroundColor: alpha(palette.warning.main, 0.12),
});

/**
 * The capitals come from the style, so the text itself stays in normal spelling. The order
 * matters: m clears the heading's own margins first, then mb sets the lower one again. Spacing in
 * em grows with the font size.
 */
const smallCapitals = {
  m: 0,
  mb: 1,
  fontWeight: 600,
  letterSpacing: "0.06em",
  textTransform: "uppercase",
};

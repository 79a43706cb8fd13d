/**
 * Every shared control in every state, one file for each subject. Such a file is found by itself and
 * exports its `sample`.
 */
import "./bridge";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import ToggleButton from "@mui/material/ToggleButton";
import ToggleButtonGroup from "@mui/material/ToggleButtonGroup";
import Typography from "@mui/material/Typography";
import { type ComponentType, useState } from "react";
import { createRoot } from "react-dom/client";
import { HashRouter } from "react-router";
import "../../ui/shell/theme/fonts.css";
import { PrivacyProvider, usePrivacy } from "../../ui/shell/privacy/privacy-provider";
import { AppSnackbar, SnackbarProvider } from "../../ui/shell/snackbar";
import { ThemeProvider, useTheme } from "../../ui/shell/theme/theme-provider";
import { OUTCOMES, samples } from "./bridge";

/**
 * The title is the section's React key as well as its heading and label, so it must differ between
 * samples. Content gets no props but may use the router, theme, privacy and snackbar contexts.
 */
export interface Sample {
  title: string;
  Content: ComponentType;
}

/**
 * `eager` loads every matching module up front, so the answers they register exist before the
 * first render. With `import: "sample"` the values are the samples themselves, not their modules.
 * The type argument is not checked against the files.
 */
const subjects = import.meta.glob<Sample>("./*-sample.tsx", { eager: true, import: "sample" });

function Page() {
  const { toggleTheme } = useTheme();
  const { togglePrivacy } = usePrivacy();
  // React doesn't notice changes to the shared `samples` object, so this copy exists to redraw the
  // buttons. Both must be set together.
  const [outcome, setOutcome] = useState(samples.outcome);
  return (
    <Box sx={{ maxWidth: 1200, mx: "auto", p: 3 }}>
      <Box
        component="header"
        sx={{ display: "flex", flexWrap: "wrap", alignItems: "center", gap: 1 }}
      >
        <Typography variant="h2" component="h1" sx={{ mr: "auto" }}>
          Samples
        </Typography>
        <Typography id="outcome" variant="body2">
          Requests
        </Typography>
        <ToggleButtonGroup
          exclusive
          size="small"
          aria-labelledby="outcome"
          value={outcome}
          onChange={(_, chosen) => {
            // An exclusive group reports null when the pressed button is clicked again. Ignoring
            // that keeps one outcome chosen at all times.
            if (!chosen) return;
            samples.outcome = chosen;
            setOutcome(chosen);
            // Runs after the new outcome is stored, so answer() already finds it in `samples`.
            // Choosing "stay open" calls for no answer.
            if (chosen !== "stay open") samples.answer();
          }}
        >
          {OUTCOMES.map((name) => (
            <ToggleButton key={name} value={name} sx={{ py: 0.5, textTransform: "none" }}>
              {name}
            </ToggleButton>
          ))}
        </ToggleButtonGroup>
        <Button variant="outlined" size="small" onClick={togglePrivacy}>
          Privacy
        </Button>
        <Button variant="outlined" size="small" onClick={toggleTheme}>
          Light or dark
        </Button>
      </Box>
      {Object.values(subjects).map(({ title, Content }) => (
        <Box key={title} component="section" aria-label={title} sx={{ mt: 5 }}>
          <Typography variant="h3" component="h2" sx={{ mb: 2 }}>
            {title}
          </Typography>
          <Content />
        </Box>
      ))}
    </Box>
  );
}

// Page calls the theme and privacy hooks and its samples use the snackbar, so it has to stay
// inside all of these providers.
createRoot(document.getElementById("root")!).render(
  <HashRouter>
    <ThemeProvider>
      <PrivacyProvider>
        <SnackbarProvider>
          <Page />
          <AppSnackbar />
        </SnackbarProvider>
      </PrivacyProvider>
    </ThemeProvider>
  </HashRouter>,
);

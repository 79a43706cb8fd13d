/** The one top-level component of the window. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import Typography from "@mui/material/Typography";
import { ThemeProvider } from "./theme/theme-provider";

/**
 * Takes no props and keeps no state, so every render gives the same spinner and line of text,
 * centred by a grid as high as the window, inside the theme's provider.
 */
export function App() {
  return (
    <ThemeProvider>
      <Box
        sx={{ height: "100vh", display: "grid", placeContent: "center", justifyItems: "center" }}
      >
        <CircularProgress size={60} />
        <Typography variant="h6" sx={{ mt: 2 }}>
          Initializing Zelvanti...
        </Typography>
      </Box>
    </ThemeProvider>
  );
}

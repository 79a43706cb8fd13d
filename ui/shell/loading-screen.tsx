/** Shown while the window finds out what to show. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import Typography from "@mui/material/Typography";
import { APP_CONFIG } from "./app-config";
import { unlessQuick } from "./page/loading";

export function LoadingScreen() {
  return (
    <Box sx={[unlessQuick, screen]}>
      <CircularProgress size={60} aria-label="Loading" />
      <Typography variant="h6" component="p" sx={{ mt: 2, color: "text.secondary" }}>
        Initializing {APP_CONFIG.BRANDING.APP_NAME}...
      </Typography>
    </Box>
  );
}

const screen = {
  height: "100vh",
  display: "grid",
  placeContent: "center",
  justifyItems: "center",
};

/** One card in the middle of an otherwise empty window, for whoever isn't signed in. */
import Box from "@mui/material/Box";
import Paper from "@mui/material/Paper";
import { alpha, type Theme } from "@mui/material/styles";
import type { ReactNode } from "react";
import { LAYOUT_CONFIG } from "../../shell/frame/layout";
import { WindowStrip } from "../window-strip";

export function StandaloneScreenLayout({ children }: { children: ReactNode }) {
  return (
    <Box sx={page}>
      {/* The buttons stay where they are when the signed-in frame takes over. */}
      <WindowStrip barHeight={LAYOUT_CONFIG.appBar.height} />
      <Box component="main" sx={{ m: "auto", px: 3, py: 5, width: "100%", maxWidth: 500 + 48 }}>
        <Paper sx={card}>{children}</Paper>
      </Box>
    </Box>
  );
}

const page = {
  width: "100vw",
  height: "100vh",
  display: "flex",
  overflow: "hidden auto",
  backgroundColor: "background.default",
} as const;

const card = ({ palette, custom }: Theme) => ({
  p: 5,
  borderRadius: custom.borderRadius.xl,
  boxShadow: "0 12px 40px rgba(15, 23, 42, 0.1)",
  ...(palette.mode === "light" && {
    backgroundColor: alpha(custom.config.colors.background.elevated, 0.9),
    backdropFilter: "blur(10px)",
  }),
});

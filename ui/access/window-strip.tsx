/** The strip across the top of a window without a frame: moves the window and holds its buttons. */
import Box from "@mui/material/Box";
import { dragRegion } from "../shell/frame/drag-region";
import { LAYOUT_CONFIG } from "../shell/frame/layout";
import { useWindowControls, WindowControls } from "../shell/frame/window-controls";

export const STRIP_HEIGHT = 32;

interface WindowStripProps {
  /** The buttons sit in the middle of a bar as high as this; it may be higher than the strip. */
  barHeight?: number;
}

/** Nothing where the window has a frame of its own. */
export function WindowStrip({ barHeight = STRIP_HEIGHT }: WindowStripProps) {
  const controls = useWindowControls(50);
  if (!controls) return null;
  const isMac = controls.platform === "darwin";
  const { trafficLight, standard } = LAYOUT_CONFIG.windowControls;
  const { size } = isMac ? trafficLight : standard;
  return (
    <Box
      sx={{
        ...dragRegion,
        position: "fixed",
        inset: "0 0 auto 0",
        height: STRIP_HEIGHT,
        zIndex: "appBar",
        display: "flex",
        justifyContent: isMac ? "flex-start" : "flex-end",
        alignItems: "flex-start",
        px: 2,
        pt: `${Math.max(0, (barHeight - size) / 2)}px`,
        backgroundColor: "background.default",
      }}
    >
      <WindowControls {...controls} />
    </Box>
  );
}

/** The buttons of a window that has no frame of its own, drawn as people know them from their system. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import type { Theme } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { desktopBridge } from "../bridge/desktop-shell";
import { logger } from "../bridge/logger";
import { type IconName, MinimalistIcon } from "../icons";
import { noDragRegion } from "./drag-region";
import { LAYOUT_CONFIG } from "./layout";

interface WindowControlsProps {
  platform: string;
  isMaximized?: boolean;
  isFullScreen?: boolean;
  onMinimize(): void;
  onMaximize(): void;
  onClose(): void;
}

export function WindowControls(props: WindowControlsProps) {
  return props.platform === "darwin" ? <TrafficLights {...props} /> : <FlatButtons {...props} />;
}

/** The state of the window and what its buttons do, read again after every resize; null when it has a frame. */
export function useWindowControls(resizeDelay = 0): WindowControlsProps | null {
  const shell = desktopBridge();
  const bridge = shell?.isFrameless ? shell : null;
  const [state, setState] = useState({ isMaximized: false, isFullScreen: false });

  useEffect(() => {
    if (!bridge) return;
    const read = async () => {
      try {
        const [isMaximized, isFullScreen] = await Promise.all([
          bridge.window.isMaximized(),
          bridge.window.isFullScreen(),
        ]);
        setState({ isMaximized, isFullScreen });
      } catch (error) {
        logger.error("Error getting window state:", error);
      }
    };
    let pending: ReturnType<typeof setTimeout> | undefined;
    const onResize = () => {
      clearTimeout(pending);
      pending = setTimeout(read, resizeDelay);
    };
    read();
    window.addEventListener("resize", onResize);
    return () => {
      clearTimeout(pending);
      window.removeEventListener("resize", onResize);
    };
  }, [bridge, resizeDelay]);

  if (!bridge) return null;
  return {
    ...state,
    platform: bridge.platform ?? "unknown",
    onMinimize: () => bridge.window.minimize(),
    // The button switches full screen; the window is never maximised from here.
    onMaximize: () => bridge.window.toggleFullScreen(),
    onClose: () => bridge.window.close(),
  };
}

function TrafficLights({ isFullScreen, onMinimize, onMaximize, onClose }: WindowControlsProps) {
  const { size } = LAYOUT_CONFIG.windowControls.trafficLight;
  const light = (color: string, brightness: number) => ({
    ...noDragRegion,
    width: size,
    height: size,
    borderRadius: "50%",
    backgroundColor: color,
    color: "rgba(0, 0, 0, 0.6)",
    transition: "all 0.2s",
    "& svg": { opacity: 0 },
    "&:hover, &.Mui-focusVisible": {
      color: "#000",
      transform: "scale(1.1)",
      filter: `brightness(${brightness})`,
      "& svg": { opacity: 1 },
    },
  });
  const glyph = (name: IconName) => (
    <MinimalistIcon name={name} style={{ width: 8, height: 8 }} strokeWidth={3} />
  );
  return (
    <Box sx={{ ...noDragRegion, display: "flex", gap: "8px", zIndex: 1 }}>
      <ButtonBase aria-label="Close window" onClick={onClose} sx={light("#ff5f57", 1.2)}>
        {glyph("x")}
      </ButtonBase>
      <ButtonBase aria-label="Minimize window" onClick={onMinimize} sx={light("#ffbd2e", 1.1)}>
        {glyph("minus")}
      </ButtonBase>
      <ButtonBase
        aria-label={fullScreenLabel(isFullScreen)}
        onClick={onMaximize}
        sx={light("#28ca42", 1.1)}
      >
        {glyph("maximize")}
      </ButtonBase>
    </Box>
  );
}

function FlatButtons({ isFullScreen, onMinimize, onMaximize, onClose }: WindowControlsProps) {
  return (
    <Box sx={{ ...noDragRegion, display: "flex", gap: "1px" }}>
      <ButtonBase aria-label="Minimize window" onClick={onMinimize} sx={flatButton}>
        <MinimalistIcon name="minus" size="sm" />
      </ButtonBase>
      <ButtonBase aria-label={fullScreenLabel(isFullScreen)} onClick={onMaximize} sx={flatButton}>
        <MinimalistIcon name={isFullScreen ? "minimize" : "maximize"} size="sm-xs" />
      </ButtonBase>
      <ButtonBase aria-label="Close window" onClick={onClose} sx={[flatButton, closeButton]}>
        <MinimalistIcon name="x" size="sm" />
      </ButtonBase>
    </Box>
  );
}

const fullScreenLabel = (isFullScreen?: boolean) =>
  isFullScreen ? "Leave full screen" : "Full screen";

const flatButton = ({ palette }: Theme) => {
  const [glyph, hoverGlyph, hoverShade] =
    palette.mode === "dark"
      ? ["#999", "#fff", "rgba(255, 255, 255, 0.1)"]
      : ["#666", "#000", "rgba(0, 0, 0, 0.1)"];
  return {
    width: 32,
    height: 32,
    borderRadius: "4px",
    color: glyph,
    "&:hover": {
      backgroundColor: hoverShade,
      color: hoverGlyph,
      "& svg": { strokeWidth: 3 },
    },
  };
};

const closeButton = { "&:hover": { backgroundColor: "#e81123", color: "#fff" } };

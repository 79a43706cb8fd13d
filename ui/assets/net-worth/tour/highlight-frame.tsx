/** Dashes that march around what a step points at. */
import Box from "@mui/material/Box";
import { useTheme } from "@mui/material/styles";
import { getZelvantiTourVisual } from "./colours";
import type { Box as Place } from "./place";

const WIDTH = 3;
/** One dash and the gap after it. */
const LENGTH = 14;

export function TourHighlightFrame({ box, radius }: { box: Place; radius: number }) {
  const { accent, glow } = getZelvantiTourVisual(useTheme());
  // A whole number of dashes goes around, so that none is cut where they meet.
  const dashes = Math.round((2 * (box.width + box.height)) / LENGTH);
  return (
    <Box
      component="svg"
      aria-hidden
      data-tour="frame"
      style={{ ...box }}
      sx={{
        position: "fixed",
        overflow: "visible",
        pointerEvents: "none",
        filter: `drop-shadow(0 0 3px ${glow})`,
        transition: "all 0.28s ease",
        "@keyframes march": { to: { strokeDashoffset: -LENGTH } },
      }}
    >
      <Box
        component="rect"
        pathLength={dashes * LENGTH}
        sx={{
          x: WIDTH / 2,
          y: WIDTH / 2,
          width: `calc(100% - ${WIDTH}px)`,
          height: `calc(100% - ${WIDTH}px)`,
          rx: radius,
          fill: "none",
          stroke: accent,
          strokeWidth: WIDTH,
          strokeDasharray: LENGTH / 2,
          animation: "march 1.2s linear infinite",
        }}
      />
    </Box>
  );
}

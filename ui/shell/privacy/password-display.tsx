/** A stored password, concealed until asked for. Privacy mode has no say here. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import { type CSSProperties, useState } from "react";
import { MinimalistIcon } from "../icons";
import { MASKED_PASSWORD } from "./masking";

interface PasswordDisplayProps {
  value: string | null | undefined;
  /**
   * Shown for null, undefined and an empty string alike.
   */
  emptyLabel?: string;
  /** Sets it in a chip of its own. */
  chip?: boolean;
  /**
   * Applies to the password and to the empty label, so both fit the same place.
   */
  style?: CSSProperties;
}

/**
 * While concealed it draws a fixed run of 16 dots, so the length of the password doesn't show.
 */
export function PasswordDisplayWithToggle({
  value,
  emptyLabel = "—",
  chip = false,
  style,
}: PasswordDisplayProps) {
  // Each password on a page has its own state, and starts concealed whenever it is mounted.
  const [revealed, setRevealed] = useState(false);
  // The tooltip is steered from here rather than by itself, so that a click can close it.
  const [hovered, setHovered] = useState(false);
  // Has to come after both useState calls: React needs the same hooks in the same order on every
  // render, whether there is a value or not.
  if (!value) return <span style={style}>{emptyLabel}</span>;

  // Names what the next click does, not the present state; the tooltip and the screen reader share
  // it.
  const label = revealed ? "Hide password" : "Show password";
  return (
    <Box component="span" style={style} sx={chip ? { ...row, ...chipLook } : row}>
      <span style={revealed ? toTypeElsewhere : { letterSpacing: 1 }}>
        {revealed ? value : MASKED_PASSWORD}
      </span>
      <Tooltip
        title={label}
        open={hovered}
        onOpen={() => setHovered(true)}
        onClose={() => setHovered(false)}
      >
        <IconButton
          size="small"
          aria-label={label}
          onClick={() => {
            setRevealed(!revealed);
            // The click has just changed the label, and an open tooltip would switch its words
            // under the pointer.
            setHovered(false);
          }}
        >
          <MinimalistIcon name={revealed ? "eye-off" : "eye"} size="sm" />
        </IconButton>
      </Tooltip>
    </Box>
  );
}

/** No two letters look alike, and several blanks stay several. */
const toTypeElsewhere: CSSProperties = {
  fontFamily: "monospace",
  letterSpacing: 1,
  whiteSpace: "pre-wrap",
  overflowWrap: "anywhere",
};

/**
 * The base of both looks; the chip's settings are spread after it and add to it.
 */
const row = { display: "inline-flex", alignItems: "center", gap: 0.5 } as const;

const chipLook = {
  px: 1,
  py: 0.25,
  borderRadius: "16px",
  fontFamily: "monospace",
  fontSize: "0.95rem",
  // Depends on the mode, since one grey can't suit both: shade 800 when dark, 100 otherwise.
  bgcolor: ({ palette }: Theme) => palette.grey[palette.mode === "dark" ? 800 : 100],
} as const;

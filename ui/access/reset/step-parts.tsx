/** What the steps of a password reset are drawn with. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useRef } from "react";
import { type IconName, MinimalistIcon } from "../../shell/icons";

interface StepHeadProps {
  icon: IconName;
  hasFailed?: boolean;
  /**
   * Without a title no heading is drawn, and there is nothing for the effect below to focus.
   */
  title?: string;
  children?: ReactNode;
}

export function StepHead({ icon, hasFailed, title, children }: StepHeadProps) {
  // Filled by the time the effect runs, as React attaches refs before effects. The effect has no
  // dependencies and so runs on mount: a step that changes its title in place keeps the focus
  // where it is. The heading's tabIndex of -1 lets code focus it while the Tab key passes it by.
  const heading = useRef<HTMLHeadingElement>(null);
  // Whoever uses the keyboard or a screen reader begins each step at its top.
  useEffect(() => heading.current?.focus(), []);
  return (
    <Box sx={{ textAlign: "center", mb: 3 }}>
      <Box sx={mark(hasFailed ? "error" : "primary")}>
        <MinimalistIcon name={icon} size="xl" />
      </Box>
      {title && (
        <Typography
          ref={heading}
          tabIndex={-1}
          variant="h4"
          component="h2"
          sx={{ mb: 1, outline: "none" }}
        >
          {title}
        </Typography>
      )}
      {children && (
        <Typography component="div" sx={{ color: "text.secondary", textWrap: "balance" }}>
          {children}
        </Typography>
      )}
    </Box>
  );
}

/**
 * Takes the colour first and returns the function that MUI calls with the current theme, so the
 * circle follows a change of theme. The background is the same colour at a tenth of its opacity.
 */
const mark =
  (color: "error" | "primary") =>
  ({ palette }: Theme) => ({
    width: 64,
    height: 64,
    mx: "auto",
    mb: 2,
    display: "grid",
    placeItems: "center",
    borderRadius: "50%",
    color: palette[color].main,
    backgroundColor: alpha(palette[color].main, 0.1),
  });

export function StepError({ children }: { children: ReactNode }) {
  return (
    <Alert severity="error" sx={{ mb: 3 }}>
      {children}
    </Alert>
  );
}

interface StepButtonsProps {
  /**
   * Left out, there is no Cancel button, and the children share the whole width, because each
   * direct child of the row grows equally.
   */
  onCancel?(): void;
  isCancelDisabled?: boolean;
  children: ReactNode;
}

/** The way out on the left, the way on beside it. */
export function StepButtons({ onCancel, isCancelDisabled, children }: StepButtonsProps) {
  return (
    <Box sx={{ display: "flex", gap: 2, "& > *": { flex: 1 } }}>
      {onCancel && (
        <Button variant="outlined" size="large" disabled={isCancelDisabled} onClick={onCancel}>
          Cancel
        </Button>
      )}
      {children}
    </Box>
  );
}

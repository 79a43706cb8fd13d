/** What a page shows while it has nothing to list: what would be here, and how to begin. */
import Box from "@mui/material/Box";
import Button, { type ButtonProps } from "@mui/material/Button";
import Paper from "@mui/material/Paper";
import type { SxProps, Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { MinimalistIcon } from "../icons";
import { together } from "../theme/together";

/**
 * Draws a centred panel with an icon, a headline and, if given, a description and a way to begin.
 * That way is either the caller's own `action` or a button made from the props that start with
 * "button"; with an `action` those are not drawn. The panel keeps no state: whoever shows it says
 * through `isWorking` when the button's work is running.
 */
interface EmptyStateProps {
  icon?: ReactNode;
  headline: ReactNode;
  description?: ReactNode;
  buttonText?: string;
  onButtonClick?: () => void;
  buttonStartIcon?: ReactNode;
  buttonSize?: ButtonProps["size"];
  buttonSx?: ButtonProps["sx"];
  buttonTooltip?: string;
  /** What the button does is being done. */
  isWorking?: boolean;
  /** Takes the place of the button. */
  action?: ReactNode;
  sx?: SxProps<Theme>;
}

/**
 * Without an icon, a general "info" one stands in. The description keeps a space below it only
 * when an action or a button text is given. The caller's `sx` is joined with the panel's own look.
 */
export function EmptyState(props: EmptyStateProps) {
  const { icon, headline, description, buttonText, action, sx } = props;
  return (
    <Paper elevation={0} sx={together(panel, sx)}>
      {icon ? <Box sx={largeIcon}>{icon}</Box> : <MinimalistIcon name="info" size="xl" />}
      <Typography variant="h6" component="h2" sx={{ mt: 2, textAlign: "center" }}>
        {headline}
      </Typography>
      {description && (
        <Typography
          variant="body2"
          sx={{ mt: 0.5, maxWidth: 440, textAlign: "center", mb: action || buttonText ? 2 : 0 }}
        >
          {description}
        </Typography>
      )}
      {action ? <div style={{ marginTop: 8 }}>{action}</div> : <EmptyStateButton {...props} />}
    </Paper>
  );
}

/**
 * Needs both a text and a handler, and draws nothing if one is missing. A page that only has
 * something to say, such as FuturePage, can therefore leave out both.
 */
function EmptyStateButton(props: EmptyStateProps) {
  const { buttonText, onButtonClick, buttonStartIcon, buttonSize, buttonSx, buttonTooltip } = props;
  const { isWorking } = props;
  if (!buttonText || !onButtonClick) return null;
  const button = (
    <Button
      variant="contained"
      onClick={onButtonClick}
      loading={isWorking}
      loadingPosition="start"
      startIcon={buttonStartIcon}
      size={buttonSize}
      sx={buttonSx}
    >
      {buttonText}
    </Button>
  );
  // Wrapped only when there is a text to show.
  return buttonTooltip ? <Tooltip title={buttonTooltip}>{button}</Tooltip> : button;
}

/**
 * An svg gets its size from the inner rule, which also overrides the width and height that the
 * icon brings along. The font size serves icons that are measured in em.
 */
const largeIcon = {
  display: "flex",
  color: "primary.main",
  fontSize: 48,
  "& svg": { width: 48, height: 48 },
};

/**
 * A function, since the background depends on the mode: the lightest grey would glare in a dark
 * theme, so there it is the colour of paper. The minimum height keeps the panel from collapsing
 * around a lone headline.
 */
const panel = (theme: Theme) => ({
  p: 3,
  minHeight: 220,
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  justifyContent: "center",
  borderRadius: theme.custom.borderRadius.xl,
  boxShadow: "0 1px 6px rgba(0, 0, 0, 0.04)",
  backgroundColor:
    theme.palette.mode === "dark" ? theme.palette.background.paper : theme.palette.grey[50],
});

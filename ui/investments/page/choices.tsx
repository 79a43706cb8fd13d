/** A few ways to look at the same thing, of which one is chosen. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import ToggleButton from "@mui/material/ToggleButton";
import ToggleButtonGroup from "@mui/material/ToggleButtonGroup";
import Typography from "@mui/material/Typography";
import { type IconName, MinimalistIcon } from "../../shell/icons";

/**
 * `value` serves as the React key and tells which button is chosen, so it must be unique among the
 * choices. `label` names the button for screen readers, which matters most when `iconOnly` leaves
 * out `text`.
 */
export interface Choice<Value> {
  value: Value;
  text: string;
  icon: IconName;
  label: string;
}

interface ChoicesProps<Value> {
  /** In front of the buttons; none when it is empty. */
  label: string;
  /** Of the group, for screen readers. */
  name: string;
  /**
   * Colours the chosen button's content: "primary" takes the readable primary colour, "secondary"
   * the readable info one.
   */
  color: "primary" | "secondary";
  choices: readonly Choice<Value>[];
  chosen: Value;
  onChoose(value: Value): void;
  iconOnly?: boolean;
  /** Pixels of each button. */
  minWidth?: number;
}

export function Choices<Value extends string>(props: ChoicesProps<Value>) {
  const { label, name, color, choices, chosen, onChoose, iconOnly } = props;
  // Without a width of its own, a button gets 40 pixels for an icon alone and 68 with text. A
  // given `minWidth` wins over both.
  const { minWidth = iconOnly ? 40 : 68 } = props;
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
      {label && <Typography variant="body2">{label}</Typography>}
      <ToggleButtonGroup
        exclusive
        size="small"
        aria-label={name}
        value={chosen}
        // Without a value the chosen one was clicked again.
        onChange={(_, value: Value | null) => value && onChoose(value)}
        sx={track}
      >
        {choices.map(({ value, text, icon, label }) => (
          <ToggleButton
            key={value}
            value={value}
            aria-label={label}
            disableFocusRipple
            // The keyboard stays where it was.
            onMouseDown={(event) => event.preventDefault()}
            sx={(theme) => button(theme, color, minWidth)}
          >
            <MinimalistIcon name={icon} size="sm" />
            {!iconOnly && text}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
    </Box>
  );
}

/**
 * The groove behind the buttons. It takes away their borders and sets the quiet colour of those
 * not chosen.
 */
const track = ({ palette, custom }: Theme) => ({
  p: 0.25,
  borderRadius: custom.borderRadius.md,
  backgroundColor: custom.config.colors.background.tertiary,
  "& .MuiToggleButton-root": { border: "none", color: palette.text.secondary },
});

const button = (
  { palette, custom, shadows }: Theme,
  color: "primary" | "secondary",
  minWidth: number,
) => {
  const { border, background, readable } = custom.config.colors;
  // The chosen button must stand out from the track: in dark mode through the medium border
  // colour, in light mode through the elevated background.
  const raised = palette.mode === "dark" ? border.medium : background.elevated;
  // The doubled `&&` raises the specificity, so that these rules win over the group's own, which
  // square off the corners between neighbours. Hover repeats `raised`, so the chosen button keeps
  // its background under the pointer.
  return {
    minWidth,
    height: 28,
    gap: 0.5,
    px: 1,
    py: 0,
    textTransform: "none",
    "&&": { borderRadius: custom.borderRadius.sm },
    "&&.Mui-selected": {
      color: readable[color === "primary" ? "primary" : "info"],
      backgroundColor: raised,
      boxShadow: shadows[1],
      "&:hover": { backgroundColor: raised },
    },
  };
};

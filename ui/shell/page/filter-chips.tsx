/** A row of chips of which one is chosen: the tabs of a page that shows one kind of record at a time. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import { alpha, type SxProps, type Theme } from "@mui/material/styles";
import { goOnWithArrows } from "../arrow-keys";
import { together } from "../theme/together";

/**
 * Draws options as chips that act as tabs, and tells the caller which one was clicked. The choice
 * itself lives with the caller: a click only calls `onChange`, and the chip looks chosen once the
 * new `value` comes back. One chip is the stop for the Tab key, and key presses in the row go to
 * the shared handler for arrows. The look of a single chip is made by a function of its own, which
 * other code can use too; these are its measures and the opacities of the primary colour.
 */
const FILTER_CHIP_TOKENS = {
  heightPx: 28,
  selectedBgAlpha: 0.12,
  selectedBorderAlpha: 0.35,
  selectedHoverBgAlpha: 0.16,
  unselectedHoverBgAlpha: 0.06,
  labelPaddingX: 1.25,
};

/**
 * `Id` is usually a union of strings, and it ties the three together: `value` and what `onChange`
 * gets are ids of the same kind as those in `options`.
 */
interface FilterChipGroupProps<Id extends string> {
  /** The id of the chosen option. */
  value: Id;
  onChange(id: Id): void;
  options: readonly { id: Id; label: string; count?: number }[];
  ariaLabel: string;
  sx?: SxProps<Theme>;
}

export function FilterChipGroup<Id extends string>(props: FilterChipGroupProps<Id>) {
  const { value, onChange, options, ariaLabel, sx } = props;
  // If `value` matches no option, the first one takes the Tab stop, or the row couldn't be reached
  // by keyboard at all. It isn't shown as selected for that.
  const reached = options.find(({ id }) => id === value) ?? options[0];
  return (
    <Box
      role="tablist"
      aria-label={ariaLabel}
      onKeyDown={goOnWithArrows}
      sx={together({ display: "flex", flexWrap: "wrap", gap: 1 }, sx)}
    >
      {options.map((option) => (
        <Chip
          key={option.id}
          role="tab"
          aria-selected={option.id === value}
          tabIndex={option === reached ? 0 : -1}
          label={formatChipLabel(option)}
          onClick={() => onChange(option.id)}
          sx={(theme) => getFilterChipSx(theme, option.id === value)}
        />
      ))}
    </Box>
  );
}

/**
 * Compares with undefined so that a count of 0 is shown: "Open" with 0 becomes "Open (0)", and
 * without a count it stays "Open".
 */
function formatChipLabel({ label, count }: { label: string; count?: number }): string {
  return count === undefined ? label : `${label} (${count})`;
}

/**
 * Both cases set the same properties, down to a border of one pixel, so that choosing a chip
 * changes colours and weight but not its frame. Under the pointer a chosen chip goes from 0.12 to
 * 0.16 of the primary colour, and another from the paper colour to 0.06. Both need a hover rule of
 * their own, as a clickable Chip brings one that would otherwise show through.
 */
export function getFilterChipSx({ palette, custom, typography }: Theme, isSelected: boolean) {
  const { weights } = custom.config.typography;
  const tokens = FILTER_CHIP_TOKENS;
  const tint = (share: number) => alpha(palette.primary.main, share);
  const readable = custom.config.colors.readable.primary;
  return {
    height: tokens.heightPx,
    borderRadius: custom.borderRadius.chip,
    fontSize: typography.body2.fontSize,
    transition: "background-color 0.2s, border-color 0.2s, color 0.2s",
    "& .MuiChip-label": { px: tokens.labelPaddingX },
    ...(isSelected
      ? {
          fontWeight: weights.semibold,
          color: readable,
          backgroundColor: tint(tokens.selectedBgAlpha),
          border: `1px solid ${tint(tokens.selectedBorderAlpha)}`,
          "&:hover": { backgroundColor: tint(tokens.selectedHoverBgAlpha) },
        }
      : {
          fontWeight: weights.medium,
          color: palette.text.secondary,
          backgroundColor: palette.background.paper,
          border: `1px solid ${palette.divider}`,
          "&:hover": { backgroundColor: tint(tokens.unselectedHoverBgAlpha), color: readable },
        }),
  };
}

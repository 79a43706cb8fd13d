/** The three looks of a card that holds content: still, lifting under the pointer, and clickable. */
import { alpha, type Theme } from "@mui/material/styles";

/** Opacities of the theme's primary colour. */
export const CONTENT_CARD_TOKENS = {
  borderAlpha: 0.12,
  borderHoverAlpha: 0.22,
  hoverBackgroundAlpha: 0.04,
};

/** For summaries and panels that don't answer the pointer. */
export function getContentCardSxNoHover(theme: Theme) {
  const { borderRadius, config } = theme.custom;
  return {
    backgroundColor: theme.palette.background.paper,
    borderRadius: borderRadius.lg,
    border: `1px solid ${alpha(theme.palette.primary.main, CONTENT_CARD_TOKENS.borderAlpha)}`,
    boxShadow: config.shadows.md,
  };
}

export function getContentCardSx(theme: Theme) {
  return {
    ...getContentCardSxNoHover(theme),
    transition: "box-shadow 0.2s ease, border-color 0.2s ease",
    "&:hover": {
      boxShadow: theme.custom.config.shadows.lg,
      borderColor: alpha(theme.palette.primary.main, CONTENT_CARD_TOKENS.borderHoverAlpha),
    },
  };
}

/** For records that open when clicked. */
export function getContentCardClickableSx(theme: Theme) {
  const card = getContentCardSx(theme);
  return {
    ...card,
    cursor: "pointer",
    transition: `${card.transition}, background-color 0.2s ease`,
    "&:hover": {
      ...card["&:hover"],
      backgroundColor: alpha(theme.palette.primary.main, CONTENT_CARD_TOKENS.hoverBackgroundAlpha),
    },
  };
}

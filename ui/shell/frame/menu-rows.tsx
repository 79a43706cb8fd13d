/** The rows of the sidebar's menu, of the first and of the second level. */
import Box from "@mui/material/Box";
import ButtonBase, { type ButtonBaseProps } from "@mui/material/ButtonBase";
import type { SxProps, Theme } from "@mui/material/styles";
import type { ReactNode } from "react";
import { type IconName, MinimalistIcon } from "../icons";
import { selectedEntry } from "../theme/selected-entry";
import { LAYOUT_CONFIG } from "./layout";

const { items, subItems } = LAYOUT_CONFIG.sidebar.menu;

/**
 * `children` is left out because icon and text fill the button. Whatever else `ButtonBase` takes
 * is passed through to it.
 */
interface RowProps extends Omit<ButtonBaseProps, "children"> {
  icon: IconName;
  text: string;
  selected?: boolean;
  itemId?: string;
}

interface ListItemProps extends RowProps {
  collapsed?: boolean;
  /** Follows the text. */
  children?: ReactNode;
}

/**
 * Collapsed, the row shows its icon alone and drops `children` too, so `aria-label` has to carry
 * the name. The remaining props are spread after the aria attributes and therefore override them.
 */
export function MinimalistListItem(props: ListItemProps) {
  const {
    icon,
    text,
    selected = false,
    collapsed = false,
    children,
    itemId,
    sx,
    ...further
  } = props;
  return (
    <ButtonBase
      id={itemId}
      aria-label={text}
      aria-current={selected ? "page" : undefined}
      {...further}
      sx={styles(
        row,
        collapsed && centred,
        !further.onClick && inert,
        selected && selectedEntry,
        sx,
      )}
    >
      <Box component="span" sx={{ width: 20, display: "flex", justifyContent: "center" }}>
        <MinimalistIcon name={icon} size="base" />
      </Box>
      {!collapsed && (
        <>
          <span style={label}>{text}</span>
          {children}
        </>
      )}
    </ButtonBase>
  );
}

/**
 * Needs no `aria-label`, unlike the first level, since its text is always rendered.
 */
export function MinimalistSubListItem(props: RowProps) {
  const { icon, text, selected = false, itemId, sx, ...further } = props;
  return (
    <ButtonBase
      id={itemId}
      aria-current={selected ? "page" : undefined}
      {...further}
      sx={styles(subRow, selected && selectedEntry, sx)}
    >
      <MinimalistIcon name={icon} size="sm" />
      <span style={label}>{text}</span>
    </ButtonBase>
  );
}

/** Later styles win. */
function styles(...list: (SxProps<Theme> | false | undefined)[]): SxProps<Theme> {
  // `sx` takes no nested arrays, so a caller's own list is spliced in: `subRow`, false and [a, b]
  // become [subRow, a, b].
  return list.flat().filter(Boolean) as SxProps<Theme>;
}

/**
 * Taking all the free width pushes what follows the text to the row's right edge.
 */
const label = {
  flex: 1,
  textAlign: "left",
  overflow: "hidden",
  textOverflow: "ellipsis",
  whiteSpace: "nowrap",
} as const;

const base = {
  width: "100%",
  justifyContent: "flex-start",
  fontFamily: "inherit",
  fontSize: 14,
  fontWeight: 500,
  color: "text.secondary",
  "&:hover": { color: "primary.main", backgroundColor: "surface.hover" },
};

/**
 * The radius is written with its unit because `sx` multiplies a bare number by the theme's own
 * radius.
 */
const row = {
  ...base,
  minHeight: items.height,
  padding: items.padding,
  borderRadius: `${items.borderRadius}px`,
  gap: 1.25,
};

/**
 * The smaller font size must come after `base`, which sets 14.
 */
const subRow = {
  ...base,
  minHeight: subItems.height,
  padding: subItems.padding,
  borderRadius: `${subItems.borderRadius}px`,
  gap: 1.25,
  fontSize: 13,
};

/**
 * Beats the `flex-start` of `base` only because it is listed after `row`.
 */
const centred = { justifyContent: "center" };
/**
 * For a row without `onClick`, where the pointer hand of `ButtonBase` would promise an action.
 */
const inert = { cursor: "default" };

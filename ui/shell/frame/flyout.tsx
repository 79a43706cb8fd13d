/** The sub-entries of a menu group beside its row, while the sidebar is too narrow to hold them. */
import Fade from "@mui/material/Fade";
import MenuItem from "@mui/material/MenuItem";
import MenuList from "@mui/material/MenuList";
import Paper from "@mui/material/Paper";
import Popper from "@mui/material/Popper";
import type { Theme } from "@mui/material/styles";
import { useEffect, useMemo, useRef, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import { trackSidebarNavClicked } from "../analytics";
import { MinimalistIcon } from "../icons";
import { selectedEntry } from "../theme/selected-entry";
import { LAYOUT_CONFIG } from "./layout";
import { isAtOrBelow, type MenuItem as MenuEntry } from "./menu";

/** Long enough to move the pointer from the row to the flyout. */
const CLOSE_DELAY_MS = 150;

/**
 * While `open` is false, `anchorEl` and `subItems` still hold what was shown last, so only `open`
 * tells whether there is anything to see.
 */
interface Flyout {
  open: boolean;
  anchorEl: HTMLElement | null;
  subItems: MenuEntry[];
  /** Opened with the keyboard, which then goes on inside. */
  withFocus: boolean;
}

/** At most one flyout, and at most one pending close. */
export function useFlyout() {
  const [flyout, setFlyout] = useState<Flyout>({
    open: false,
    anchorEl: null,
    subItems: [],
    withFocus: false,
  });
  // In a ref, since a timer's id changes nothing on the screen. Clearing an id that has already
  // fired, or the undefined of the start, does nothing.
  const pendingClose = useRef<ReturnType<typeof setTimeout>>(undefined);

  // Built once, so that the functions stay the same across renders. If they changed, the effect
  // below would run its cleanup and cancel a close still pending.
  const operations = useMemo(() => {
    const keepOpen = () => clearTimeout(pendingClose.current);
    const close = () => {
      keepOpen();
      // Anchor and entries stay in the state, so the panel keeps its place and its content while
      // it fades out.
      setFlyout((last) => ({ ...last, open: false }));
    };
    return {
      keepOpen,
      close,
      openAt(anchorEl: HTMLElement, subItems: MenuEntry[], withFocus = false) {
        // A close still pending from the row just left would otherwise shut the new flyout within
        // 150 ms.
        keepOpen();
        setFlyout({ open: true, anchorEl, subItems, withFocus });
      },
      closeSoon() {
        // Restarts the delay. With a second timer beside the first, the first one's id would be
        // overwritten and nothing could cancel it any more.
        keepOpen();
        pendingClose.current = setTimeout(close, CLOSE_DELAY_MS);
      },
    };
  }, []);

  // The cleanup is `keepOpen` itself: on unmount it drops a timer that would otherwise still fire.
  useEffect(() => operations.keepOpen, [operations]);
  return { flyout, ...operations };
}

interface SubmenuPopoverProps extends Flyout {
  onClose(): void;
  onMouseEnter(): void;
  onMouseLeave(): void;
}

/**
 * With `transition`, the popper stays mounted after `open` turns false until the fade reports its
 * end, so `TransitionProps` must reach `Fade`.
 */
export function SubmenuPopover(props: SubmenuPopoverProps) {
  const { open, anchorEl, subItems, withFocus, onClose, onMouseEnter, onMouseLeave } = props;
  const { pathname } = useLocation();
  const navigate = useNavigate();
  return (
    <Popper
      open={open}
      anchorEl={anchorEl}
      placement="right-start"
      transition
      modifiers={[{ name: "offset", options: { offset: [0, 8] } }]}
      sx={{ zIndex: LAYOUT_CONFIG.zIndex.popover }}
    >
      {({ TransitionProps }) => (
        <Fade {...TransitionProps} timeout={200}>
          <Paper onMouseEnter={onMouseEnter} onMouseLeave={onMouseLeave} sx={panel}>
            <MenuList
              aria-label={anchorEl?.getAttribute("aria-label") ?? undefined}
              autoFocusItem={open && withFocus}
              onKeyDown={(event) => {
                // Other keys are left to `MenuList`, which moves between entries with the arrows.
                // Tab closes as well, because the popper sits in a portal at the end of the body,
                // and the browser's next stop from there would be far from the sidebar.
                if (event.key !== "Escape" && event.key !== "Tab") return;
                event.preventDefault();
                onClose();
                // The entry that had the focus is about to vanish, so the row takes it back.
                anchorEl?.focus();
              }}
            >
              {subItems.map(({ text, icon, path }) => {
                // Pages below an entry count too: at /assets/stocks/12 the entry for
                // /assets/stocks is marked.
                const isCurrent = isAtOrBelow(pathname, path);
                return (
                  <MenuItem
                    key={path}
                    aria-current={isCurrent ? "page" : undefined}
                    onClick={() => {
                      trackSidebarNavClicked(path, "popover");
                      navigate(path);
                      onClose();
                    }}
                    sx={[
                      line,
                      isCurrent && [selectedEntry, { "& svg": { color: "inherit" } }],
                    ].flat()}
                  >
                    <MinimalistIcon name={icon} size="sm" style={{ width: 20, flexShrink: 0 }} />
                    <span style={ellipsis}>{text}</span>
                  </MenuItem>
                );
              })}
            </MenuList>
          </Paper>
        </Fade>
      )}
    </Popper>
  );
}

const panel = (theme: Theme) => ({
  minWidth: 200,
  maxWidth: 250,
  backgroundColor: "background.default",
  boxShadow: theme.custom.config.shadows.xl,
});

/**
 * The current entry overrides this icon colour with `inherit`, which works because its styles come
 * later in the `sx` list.
 */
const line = (theme: Theme) => ({
  mx: 1,
  px: 1,
  gap: 1.25,
  borderRadius: theme.custom.borderRadius.md,
  fontWeight: 500,
  "& svg": { color: theme.palette.text.secondary },
  "&:hover": { backgroundColor: theme.palette.surface.hover },
});

/**
 * Without `as const` the values would widen to plain strings, which `style` doesn't accept for
 * `whiteSpace`.
 */
const ellipsis = { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" } as const;

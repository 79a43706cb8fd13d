/** The bell of the title bar and the menu of notifications behind it. */
import Badge from "@mui/material/Badge";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import ButtonBase from "@mui/material/ButtonBase";
import IconButton from "@mui/material/IconButton";
import Popover from "@mui/material/Popover";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { formatDistanceToNow } from "date-fns";
import { type MouseEvent, type ReactNode, useEffect, useState } from "react";
import { useNavigate } from "react-router";
import type { NotificationRecord } from "../../../common/records/notifications";
import { desktopBridge } from "../bridge/desktop-shell";
import { logger } from "../bridge/logger";
import { MinimalistIcon } from "../icons";
import { maskTooltipContent } from "../privacy/masking";
import { usePrivacy } from "../privacy/privacy-provider";
import { withPictographs } from "../theme/pictographs";
import { themeColors } from "../theme/tokens";
import { LAYOUT_CONFIG } from "./layout";
import {
  countUnread,
  getNotificationHref,
  type Notifications,
  withAdded,
  withRead,
  withUpdated,
} from "./notifications";

/**
 * The menu is a component of its own so that its hooks, and with them loading and subscribing, run
 * only in the desktop shell.
 */
export function NotificationDropdown({ inDesktopShell }: { inDesktopShell: boolean }) {
  return inDesktopShell ? <NotificationMenu /> : null;
}

function NotificationMenu() {
  const { list, markRead, markAllRead, clearAll } = useNotifications();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const navigate = useNavigate();
  const unread = countUnread(list);

  // `markRead` catches its own errors, so the page opens even if marking fails. For a record
  // already read it returns without a call.
  const view = async (record: NotificationRecord, href: string) => {
    await markRead(record);
    setAnchor(null);
    navigate(href);
  };

  return (
    <>
      <IconButton
        aria-label={unread ? `Notifications, ${unread} unread` : "Notifications"}
        aria-haspopup="dialog"
        aria-expanded={Boolean(anchor)}
        onClick={(event: MouseEvent<HTMLElement>) => {
          event.stopPropagation();
          // `currentTarget` is the button itself, while `target` could be the icon or the badge
          // inside it, which would shift the popover.
          setAnchor(event.currentTarget);
        }}
        sx={{ width: 32, height: 32, color: "text.primary" }}
      >
        <Badge badgeContent={unread} max={99} sx={badge}>
          <MinimalistIcon name="bell" size="sm" />
        </Badge>
      </IconButton>
      <Popover
        open={Boolean(anchor)}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: "bottom", horizontal: "right" }}
        transformOrigin={{ vertical: "top", horizontal: "right" }}
        sx={{ zIndex: LAYOUT_CONFIG.zIndex.menu }}
        slotProps={{ paper: { "aria-label": "Notifications", role: "dialog", sx: menu } }}
      >
        {list.length === 0 ? (
          <NothingToSee />
        ) : (
          <>
            <Header>
              {unread > 0 && <HeaderButton onClick={markAllRead}>Mark all read</HeaderButton>}
              <HeaderButton onClick={clearAll}>Clear all</HeaderButton>
            </Header>
            <Box ref={showFirstUnread} sx={{ maxHeight: 350, overflowY: "auto" }}>
              {list.map((record) => (
                <Row
                  key={record.id}
                  record={record}
                  onRead={() => markRead(record)}
                  onView={(href) => view(record, href)}
                />
              ))}
            </Box>
          </>
        )}
      </Popover>
    </>
  );
}

/** The newest stand last, and what nobody has read yet would be out of sight there. */
function showFirstUnread(rows: HTMLElement | null): void {
  // As a ref defined outside the component this keeps its identity, so React calls it when the box
  // mounts and with null when it goes, not on each render. Marking a row as read therefore doesn't
  // make the list jump.
  const unread = rows?.querySelector<HTMLElement>("[data-unread]");
  // Both offsets count from the same positioned ancestor, since the box has no position of its
  // own. With the box at 50 and the first unread row at 350, the list scrolls by 300. Without an
  // unread row it stays at the top.
  if (rows && unread) rows.scrollTop = unread.offsetTop - rows.offsetTop;
}

/** The list as the core keeps it: loaded once, then followed through its pushes. */
function useNotifications() {
  const [list, setList] = useState<Notifications>([]);
  const group = desktopBridge()?.api.background;

  // Runs once per mount. The pushes change the list through updater functions, which receive the
  // current list, so the effect needn't depend on `list` and subscribe anew after each change.
  useEffect(() => {
    const bridge = desktopBridge();
    const { background } = bridge?.api ?? {};
    const events = bridge?.events.background;
    if (!background || !events) return;
    logger.debug("Loading notifications...");
    background.getNotifications().then(
      (loaded) => setList(loaded ?? []),
      (error) => logger.error("NotificationDropdown: Failed to load notifications:", error),
    );
    // Each subscription hands back the function that ends it; the cleanup calls them all.
    const subscriptions = [
      events.onNotificationAdded((added) => setList((old) => withAdded(old, added))),
      events.onNotificationUpdated((updated) => setList((old) => withUpdated(old, updated))),
      events.onNotificationRead(({ id }) => setList((old) => withRead(old, id))),
      events.onNotificationsCleared(() => setList([])),
    ];
    return () => {
      for (const end of subscriptions) end();
    };
  }, []);

  // The local copy changes only after the core reports success. If the push for the same record
  // arrives as well, `withRead` merely sets `read` to true again, so their order doesn't matter.
  const markRead = async ({ id, read }: NotificationRecord) => {
    if (read) return;
    try {
      const answer = await group?.markNotificationRead(id);
      if (answer?.success) setList((old) => withRead(old, id));
    } catch (error) {
      logger.error("Failed to mark notification as read:", error);
    }
  };

  // Works through the list as it was when the button was rendered and skips what is already read.
  // A call that rejects ends the loop, and the local update after it is skipped.
  const markAllRead = async () => {
    if (!group) return;
    logger.debug("Marking all notifications as read...");
    try {
      // One after the other, so that the core hears of them in the order of the list.
      for (const { id, read } of list) if (!read) await group.markNotificationRead(id);
      setList((old) => old.map((record) => ({ ...record, read: true })));
    } catch (error) {
      logger.error("Failed to mark all notifications as read:", error);
    }
  };

  // Rows disappear only once the core has confirmed; after a refusal or an error the list stays as
  // it is.
  const clearAll = async () => {
    if (!group) return;
    logger.debug("Clearing all notifications...");
    try {
      const answer = await group.clearNotifications();
      if (answer.success) setList([]);
    } catch (error) {
      logger.error("Failed to clear all notifications:", error);
    }
  };

  return { list, markRead, markAllRead, clearAll };
}

/**
 * Types without a case of their own get the info icon. Only "progress" turns.
 */
export function getNotificationIcon(type: NotificationRecord["type"]): ReactNode {
  switch (type) {
    case "success":
      return <StatusIcon name="circle-check" color="success.main" />;
    case "warning":
      return <StatusIcon name="alert-triangle" color="warning.main" />;
    case "error":
      return <StatusIcon name="alert-circle" color="error.main" />;
    case "progress":
      return <StatusIcon name="refresh" color="info.main" turning />;
    default:
      return <StatusIcon name="info" color="info.main" />;
  }
}

interface StatusIconProps {
  name: "circle-check" | "alert-triangle" | "alert-circle" | "refresh" | "info";
  color: string;
  turning?: boolean;
}

function StatusIcon({ name, color, turning }: StatusIconProps) {
  // `Boolean` turns a missing `turning` into false, which an `sx` list accepts and ignores.
  return (
    <Box component="span" sx={[{ display: "flex", color }, Boolean(turning) && turn]}>
      <MinimalistIcon name={name} size="sm" />
    </Box>
  );
}

/**
 * Only the end is given, so the turn starts from the icon's normal position; a full circle ends
 * there too and repeats without a jump.
 */
const turn = {
  animation: "turn 1s linear infinite",
  "@keyframes turn": { to: { transform: "rotate(360deg)" } },
};

/**
 * `onView` receives the address from the row, which has already checked that there is one, so the
 * caller needn't handle null.
 */
interface RowProps {
  record: NotificationRecord;
  onRead(): void;
  onView(href: string): void;
}

function Row({ record, onRead, onView }: RowProps) {
  const { type, title, message, timestamp, read } = record;
  const { isDataHidden } = usePrivacy();
  const href = getNotificationHref(record);
  // The quieter shades can't be read on the tint of an unread row.
  const look = { color: read ? undefined : "text.primary" };
  // Shared by both forms of the row. The parts are spans because an unread row puts them inside a
  // button, where block elements aren't allowed.
  const text = (
    <>
      <Typography
        variant="body2"
        component="span"
        sx={{ fontWeight: read ? 500 : 600, color: read ? "text.primary" : "primary.main" }}
      >
        {maskTooltipContent(title, isDataHidden)}
      </Typography>
      <Typography variant="body2" component="span" sx={look}>
        {maskTooltipContent(message, isDataHidden)}
      </Typography>
      <Typography variant="caption" component="span" sx={look}>
        {formatDistanceToNow(timestamp, { addSuffix: true })}
      </Typography>
    </>
  );
  // `data-unread` exists only on unread rows, and `showFirstUnread` looks for it. The View button
  // stands beside the button with the text, as buttons can't be nested, and its `zIndex` lifts it
  // above the area that the other one spreads over the row.
  return (
    <Box
      data-unread={read ? undefined : ""}
      sx={[row, !read && { backgroundColor: "surface.hover" }]}
    >
      <Box sx={{ pt: "3px" }}>{getNotificationIcon(type)}</Box>
      {read ? (
        <Box sx={textColumn}>{text}</Box>
      ) : (
        <ButtonBase onClick={onRead} sx={[textColumn, coversRow]}>
          {text}
        </ButtonBase>
      )}
      {href && (
        <Button
          size="small"
          variant="text"
          aria-label={`View: ${title}`}
          onClick={() => onView(href)}
          sx={{ alignSelf: "center", color: "primary.main", minWidth: 0, zIndex: 1 }}
        >
          View
        </Button>
      )}
    </Box>
  );
}

function Header({ children }: { children: ReactNode }) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 0.5, px: 2, py: 1 }}>
      <Typography variant="h5" component="h2" sx={{ flex: 1 }}>
        Notifications
      </Typography>
      {children}
    </Box>
  );
}

/**
 * `onClick` is declared without parameters, so handlers such as `markAllRead` can be passed as
 * they are.
 */
function HeaderButton({ children, onClick }: { children: ReactNode; onClick(): void }) {
  return (
    <Button size="small" variant="text" onClick={onClick} sx={{ color: "text.secondary" }}>
      {children}
    </Button>
  );
}

/**
 * The pictographs are hidden from screen readers; the sentence below them says the same in words.
 */
function NothingToSee() {
  return (
    <Box sx={{ px: 3, py: 5, textAlign: "center" }}>
      <Typography variant="h3" component="p" aria-hidden sx={{ mb: 1, ...withPictographs }}>
        {"\u{1F573}\uFE0F \u{1F440} \u{1F50D}"}
      </Typography>
      <Typography variant="body2" sx={{ fontStyle: "italic" }}>
        Nothing to see here, check back later
      </Typography>
    </Box>
  );
}

/**
 * Styles the bubble with the count. `Badge` hides it at 0, and with the `max` of 99 a count of 100
 * reads "99+".
 */
const badge = {
  "& .MuiBadge-badge": {
    minWidth: 16,
    height: 16,
    px: "4px",
    fontSize: 10,
    fontWeight: 700,
    color: "#fff",
    // The dark mode's red is too light for white digits this small.
    backgroundColor: themeColors.light.accent.error,
  },
};

/**
 * In a window 400 high the limit is 368 rather than 450. Being a column, the panel then lets the
 * scrolling list shrink while the header stays in view.
 */
const menu = {
  display: "flex",
  flexDirection: "column",
  width: 380,
  maxHeight: "min(450px, 100% - 32px)",
  mt: 0.5,
};

/**
 * `relative` makes the row the frame for the `::after` of `coversRow`. Without it that area would
 * spread over the nearest positioned ancestor, beyond this row.
 */
const row = (theme: Theme) => ({
  position: "relative",
  display: "flex",
  gap: 1.5,
  px: 2,
  py: 1.5,
  borderTop: `1px solid ${theme.palette.divider}`,
});

/**
 * Also worn by a `ButtonBase`, which centres its content, hence the alignment to the left.
 * `minWidth: 0` lets the column become narrower than a long word, and `overflowWrap` then breaks
 * that word instead of pushing the View button out.
 */
const textColumn = {
  flex: 1,
  minWidth: 0,
  display: "flex",
  flexDirection: "column",
  alignItems: "flex-start",
  textAlign: "left",
  overflowWrap: "anywhere",
} as const;

/** The whole row answers the pointer, apart from its link. */
const coversRow = {
  position: "static",
  "&::after": { content: '""', position: "absolute", inset: 0 },
};

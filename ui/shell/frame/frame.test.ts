/*
 * Checks the frame's rules as plain functions: the sidebar's width, the menu state for a path, the
 * names in usage events and the changes to the list of notifications. Nothing is rendered and no
 * hook runs. The menu tests use the real `menuItems`, so the numbers in their tables are places in
 * that list, counted from 0, and shift when an entry is added or moved.
 */
import { expect, test } from "vitest";
import type { NotificationRecord } from "../../../common/records/notifications";
import { getSidebarWidth } from "./layout";
import { getSidebarNavDestination, menuIndexForPath } from "./menu";
import { isHighlighted, menuStateForPath } from "./menu-state";
import {
  countUnread,
  getNotificationHref,
  withAdded,
  withRead,
  withUpdated,
} from "./notifications";

// Growth runs from 1250 to 1600 and adds up to 80 pixels. At 1425 half of the way is done, so 220
// + 40 = 260; at 1268 it is 18/350 of 80, about 4.1, rounded to 224.
test.each([
  [1023, 220],
  [1024, 220],
  [1249, 220],
  [1250, 220],
  [1268, 224],
  [1425, 260],
  [1500, 277],
  [1599, 300],
  [1600, 300],
  [2560, 300],
])("in a window %d wide the sidebar takes %d", (viewport, width) => {
  expect(getSidebarWidth(false, viewport)).toBe(width);
  expect(getSidebarWidth(true, viewport)).toBe(70);
});

test.each([
  ["/", 0, []],
  ["/networth", 0, []],
  ["/elsewhere", 2, [5]],
  ["/family", 4, []],
  ["/family/12", 4, []],
  ["/assets", 1, []],
  ["/assets/mutual-funds/analytics/overview", 1, [1]],
  ["/assets/other/vehicles", 1, [1]],
  ["/vault/notes/new", 5, [5]],
  ["/profile", -1, []],
  ["/settings/security", -1, []],
])("at %s entry %d is selected and groups %j are open", (path, selectedIndex, openGroups) => {
  // Differs from the state at the start, so that /elsewhere proves the old state is kept and "/"
  // proves it is replaced.
  const before = { selectedIndex: 2, openGroups: [5] };
  expect(menuStateForPath(path, before)).toEqual({ selectedIndex, openGroups });
});

// Group 1 is open in `state`. Collapsed, the sidebar shows no sub-rows even for an open group, so
// the group is highlighted again, but only at the exact path of a sub-entry.
test("a group shows as current only while its own rows can't", () => {
  const state = menuStateForPath("/assets/stocks", { selectedIndex: 0, openGroups: [] });
  const closed = { ...state, openGroups: [] };
  expect(isHighlighted(1, "/assets/stocks", state, false)).toBe(false);
  expect(isHighlighted(1, "/assets/stocks", closed, false)).toBe(true);
  expect(isHighlighted(1, "/assets/stocks", state, true)).toBe(true);
  expect(isHighlighted(1, "/assets/stocks/more", state, true)).toBe(false);
});

// The third path has no name of its own and is spelled out with underscores; "/" leaves nothing to
// spell out.
test.each([
  ["/assets/other/overview", "other_assets"],
  ["/family?member=2", "family"],
  ["/assets/other/vehicles", "assets_other_vehicles"],
  ["/", "unknown"],
])("usage events know %s as %s", (path, destination) => {
  expect(getSidebarNavDestination(path)).toBe(destination);
});

test("only top-level entries have a place in the menu", () => {
  expect(["/assets", "/vault", "/assets/stocks"].map(menuIndexForPath)).toEqual([1, 5, -1]);
});

test("notifications follow the core's pushes", () => {
  const record = (id: string, minute: number, title = id): NotificationRecord => ({
    id,
    title,
    type: "info",
    priority: 0,
    message: "",
    timestamp: new Date(2026, 0, 1, 9, minute),
    read: false,
  });
  // Shows titles rather than ids, so that an update with a new title can be told from the old
  // record.
  const ids = (list: readonly NotificationRecord[]) => list.map(({ title }) => title).join(" ");

  const list = withAdded([record("a", 1), record("b", 2)], record("c", 3));
  expect(ids(list)).toBe("a b c");
  // `toBe` asks for the very same array: for a duplicate React then sees an unchanged state.
  expect(withAdded(list, record("a", 9))).toBe(list);
  expect(ids(withUpdated(list, record("a", 1, "a2")))).toBe("a2 b c");
  expect(ids(withUpdated(list, record("a", 9, "a2")))).toBe("b c a2");
  expect(ids(withUpdated(list, record("d", 9)))).toBe("a b c d");
  expect(countUnread(withRead(list, "b"))).toBe(2);
});

test("a notification leads only to a page with an address", () => {
  const leadingTo = (href: unknown) =>
    getNotificationHref({ metadata: { href } } as NotificationRecord);
  expect([leadingTo("/family"), leadingTo(7), leadingTo(undefined)]).toEqual([
    "/family",
    null,
    null,
  ]);
});

/** Which entry of the sidebar is selected and which groups are open, as the page changes. */
import { useEffect, useState } from "react";
import { isAccountPath, isSubItemCurrent, menuIndexForPath, menuItems } from "./menu";

interface MenuState {
  /** A place in the menu, or -1. */
  selectedIndex: number;
  openGroups: readonly number[];
}

const AT_START: MenuState = { selectedIndex: 0, openGroups: [] };

/** A page that no entry stands for changes nothing. */
export function menuStateForPath(path: string, state: MenuState): MenuState {
  // Where every sign-in begins, and where "back" leads again.
  if (path === "/") return AT_START;
  if (isAccountPath(path)) return { selectedIndex: -1, openGroups: [] };
  const own = menuIndexForPath(path);
  if (own >= 0) return { selectedIndex: own, openGroups: [] };
  const group = menuItems.findIndex((item) =>
    item.subItems?.some((subItem) => isSubItemCurrent(subItem, path)),
  );
  return group >= 0 ? { selectedIndex: group, openGroups: [group] } : state;
}

export function useMenuState(path: string) {
  const [state, setState] = useState(() => menuStateForPath(path, AT_START));
  useEffect(() => setState((old) => menuStateForPath(path, old)), [path]);
  return {
    ...state,
    openOnly: (openGroups: readonly number[]) => setState((old) => ({ ...old, openGroups })),
    toggleGroup: (index: number) =>
      setState((old) => ({
        ...old,
        openGroups: old.openGroups.includes(index)
          ? old.openGroups.filter((open) => open !== index)
          : [...old.openGroups, index],
      })),
  };
}

/** Whether a top-level entry shows as the current one. A group hands that on to its open rows. */
export function isHighlighted(
  index: number,
  path: string,
  { selectedIndex, openGroups }: MenuState,
  collapsed: boolean,
): boolean {
  const subItems = menuItems[index]?.subItems;
  if (isAccountPath(path)) return false;
  if (!subItems) return index === selectedIndex;
  const showsRows = !collapsed && openGroups.includes(index);
  return !showsRows && subItems.some((subItem) => subItem.path === path);
}

/** Whether the sidebar is collapsed: always in a narrow window, otherwise as the user left it. */
import { useEffect, useState } from "react";
import { TOUR_EXPAND_MENU_EVENT, TOUR_EXPAND_SIDEBAR_EVENT } from "../tour";
import { LAYOUT_CONFIG } from "./layout";

export function useViewportWidth(): number {
  const [width, setWidth] = useState(window.innerWidth);
  useEffect(() => {
    const onResize = () => setWidth(window.innerWidth);
    window.addEventListener("resize", onResize);
    return () => window.removeEventListener("resize", onResize);
  }, []);
  return width;
}

export const isCompact = (viewportWidth: number) =>
  viewportWidth < LAYOUT_CONFIG.breakpoints.compact;

export function useCollapse(viewportWidth: number) {
  const compact = isCompact(viewportWidth);
  const [state, setState] = useState({ collapsed: compact, byUser: false });

  // biome-ignore lint/correctness/useExhaustiveDependencies: every new width applies the rule afresh
  useEffect(() => {
    setState(({ byUser }) =>
      compact ? { collapsed: true, byUser: false } : { collapsed: byUser, byUser },
    );
  }, [viewportWidth, compact]);

  return {
    collapsed: state.collapsed,
    toggle() {
      if (!compact) setState(({ collapsed }) => ({ collapsed: !collapsed, byUser: !collapsed }));
    },
    expand: () => setState({ collapsed: false, byUser: false }),
  };
}

/** The welcome tour asks for the sidebar, and for certain groups of its menu, to be open. */
export function useTourRequests(expand: () => void, openOnly: (groups: number[]) => void): void {
  useEffect(() => {
    const onExpandMenu = (event: Event) => {
      expand();
      openOnly((event as CustomEvent<{ menuIndices: number[] }>).detail.menuIndices);
    };
    window.addEventListener(TOUR_EXPAND_SIDEBAR_EVENT, expand);
    window.addEventListener(TOUR_EXPAND_MENU_EVENT, onExpandMenu);
    return () => {
      window.removeEventListener(TOUR_EXPAND_SIDEBAR_EVENT, expand);
      window.removeEventListener(TOUR_EXPAND_MENU_EVENT, onExpandMenu);
    };
  });
}

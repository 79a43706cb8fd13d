/**
 * Whether the sidebar is collapsed: always in a narrow window, otherwise as the user left it. Only the
 * welcome tour opens it in any window, while it points at something there.
 */
import { useEffect, useState } from "react";
import {
  TOUR_EXPAND_MENU_EVENT,
  TOUR_EXPAND_SIDEBAR_EVENT,
  TOUR_LEAVE_SIDEBAR_EVENT,
} from "../tour";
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
  const [isHeldOpen, setHeldOpen] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every new width applies the rule afresh
  useEffect(() => {
    setState(({ byUser }) =>
      compact ? { collapsed: true, byUser: false } : { collapsed: byUser, byUser },
    );
  }, [viewportWidth, compact]);

  return {
    collapsed: state.collapsed && !isHeldOpen,
    toggle() {
      if (!compact) setState(({ collapsed }) => ({ collapsed: !collapsed, byUser: !collapsed }));
    },
    holdOpen() {
      setState({ collapsed: compact, byUser: false });
      setHeldOpen(true);
    },
    letGo: () => setHeldOpen(false),
  };
}

interface TourRequests {
  holdOpen(): void;
  letGo(): void;
  /** Of the menu's groups. */
  openOnly(groups: number[]): void;
}

/** What the welcome tour asks for, wherever it is. */
export function useTourRequests({ holdOpen, letGo, openOnly }: TourRequests): void {
  useEffect(() => {
    const onExpandMenu = (event: Event) => {
      holdOpen();
      openOnly((event as CustomEvent<{ menuIndices: number[] }>).detail.menuIndices);
    };
    window.addEventListener(TOUR_EXPAND_SIDEBAR_EVENT, holdOpen);
    window.addEventListener(TOUR_EXPAND_MENU_EVENT, onExpandMenu);
    window.addEventListener(TOUR_LEAVE_SIDEBAR_EVENT, letGo);
    return () => {
      window.removeEventListener(TOUR_EXPAND_SIDEBAR_EVENT, holdOpen);
      window.removeEventListener(TOUR_EXPAND_MENU_EVENT, onExpandMenu);
      window.removeEventListener(TOUR_LEAVE_SIDEBAR_EVENT, letGo);
    };
  });
}

/** The measures of the frame in pixels, and the rules by which it follows the window's width. */
export const LAYOUT_CONFIG = {
  breakpoints: { compact: 1024, desktop: 1440, large: 1920 },
  appBar: { height: 50 },
  sidebar: {
    width: 220,
    maxWidth: 300,
    collapsedWidth: 70,
    padding: 12,
    scaling: { startViewport: 1250, endViewport: 1600 },
    branding: { logo: { size: 48 } },
    menu: {
      items: { height: 32, borderRadius: 6, padding: "6px 8px" },
      subItems: { height: 28, borderRadius: 4, padding: "4px 8px 4px 24px" },
    },
  },
  windowControls: { trafficLight: { size: 12 }, standard: { size: 28 } },
  content: { maxWidth: 1100 },
  zIndex: {
    appBar: 1300,
    sidebar: 1200,
    divider: 1301,
    modal: 1400,
    popover: 1500,
    menu: 1600,
    snackbar: 1700,
    tooltip: 1500,
  },
} as const;

/** No window is this narrow; its pages are for whoever enlarges them to twice their size. */
export const WHEN_ENLARGED = "@media (max-width: 700px)";

/** The element in which the page scrolls. */
export const CONTENT_AREA_ID = "main-content-container";

/** Of every page's heading: by its words the area is called. */
export const PAGE_TITLE_ID = "page-title";

const { sidebar, appBar } = LAYOUT_CONFIG;

export function getSidebarWidth(collapsed: boolean, viewportWidth: number): number {
  return collapsed ? sidebar.collapsedWidth : getResponsiveSidebarWidth(viewportWidth);
}

/** Grows with the window between two widths and stays put outside them. */
export function getResponsiveSidebarWidth(viewportWidth: number): number {
  const { startViewport, endViewport } = sidebar.scaling;
  const grown = (viewportWidth - startViewport) / (endViewport - startViewport);
  const share = Math.min(Math.max(grown, 0), 1);
  return Math.round(sidebar.width + share * (sidebar.maxWidth - sidebar.width));
}

/** The title bar and two pixels of air below it are not the page's. */
export function getContentHeight(): string {
  return `calc(100vh - ${appBar.height + 2}px)`;
}

/** What the welcome tour says, and what it points at. */
import Box from "@mui/material/Box";
import Link from "@mui/material/Link";
import { useTheme } from "@mui/material/styles";
import type { ReactNode } from "react";
import { openZelvantiWeb, ZELVANTI_WEB_HOST } from "../../../shell/links";
import {
  TOUR_MENU_INDEX_ASSETS,
  TOUR_MENU_INDEX_VAULT,
  TOUR_TARGET_NAV_FAMILY_ROW,
  TOUR_TARGET_NAV_MUTUAL_FUNDS,
  TOUR_TARGET_NAV_VAULT_ROW,
  TOUR_TARGET_NET_WORTH_VALUE,
  TOUR_TARGET_SYNC_STATUS,
} from "../../../shell/tour";
import { getZelvantiTourVisual } from "./colours";

/**
 * A step without a `target` also changes the look of its card, see `isCentred` in the step card.
 */
export interface TourStep {
  /** Usage events know it by this name. */
  slug: string;
  title: string;
  /**
   * Stands in a `div`, so it may be a list as well as plain text. It is also the description of
   * the dialog.
   */
  content: ReactNode;
  /** Of the button that goes on. */
  next: string;
  /** Without one the card stands in the middle of the window. */
  target?: TourTarget;
}

export interface TourTarget {
  selector: string;
  /** Of the frame around it, which stands off by `inset` pixels. */
  inset: number;
  /**
   * Corner radius of the frame, handed on to TourHighlightFrame.
   */
  radius: number;
  /** It is in the sidebar, whose menu then has exactly these groups open. */
  menu?: number[];
}

/**
 * Has no `menu`, so useTourSidebarSync does nothing for these steps beyond leaving the sidebar
 * when the step before was in it.
 */
const onPage = (selector: string) => ({ selector, inset: 8, radius: 8 });
/**
 * An empty `menu` is not the same as none: `[]` still opens the sidebar, with no group expanded,
 * as for "family". The effect in useTourSidebarSync compares the array by identity. These are made
 * once, when the module loads; one made while rendering would have the sidebar left and opened
 * again each time.
 */
const inSidebar = (selector: string, menu: number[]) => ({ selector, inset: 5, radius: 6, menu });

/**
 * The order here is the order of the tour, and the dots and their label follow its length. The
 * first entry is the one whose card has a Skip button. Slugs must differ, as they are the keys of
 * the dots too. From "investments" to "vault" each step has its own `menu`, so the sidebar is left
 * and set up again between them; "closing" has no target and leaves it for good.
 */
export const NET_WORTH_WELCOME_TOUR_STEPS: readonly TourStep[] = [
  {
    slug: "welcome",
    title: "Welcome to Zelvanti",
    content: "A private place for your family's money and papers. Let's take a quick tour.",
    next: "Show me around",
  },
  {
    slug: "sync",
    title: "Your data is automatically backed up to your Google Drive",
    content: (
      <List>
        <li>Click here to see sync status and manage your personal drives.</li>
        <li>Add your family member drive to share Zelvanti with them.</li>
        <li>
          You can access Zelvanti from any browser at <WebLink /> by signing in with your Google
          account and master password.
        </li>
      </List>
    ),
    next: "Next",
    target: onPage(TOUR_TARGET_SYNC_STATUS),
  },
  {
    slug: "net_worth",
    title: "See your family's net worth",
    content:
      "As you import investments and add assets, insurance and loans, your family's net worth builds up here automatically.",
    next: "Next",
    target: onPage(TOUR_TARGET_NET_WORTH_VALUE),
  },
  {
    slug: "investments",
    title: "Start with your investments",
    content: (
      <List>
        <li>Import mutual funds from the CAMS CAS statement.</li>
        <li>Log into the CDSL portal to auto-import stock and ETF holdings.</li>
        <li>Log into the EPF portal to fetch EPF balance and history.</li>
      </List>
    ),
    next: "Next",
    target: inSidebar(TOUR_TARGET_NAV_MUTUAL_FUNDS, [TOUR_MENU_INDEX_ASSETS]),
  },
  {
    slug: "family",
    title: "Add your family members",
    content: (
      <List>
        <li>Create profiles with personal details and contact information.</li>
        <li>Store identity documents like Aadhaar, PAN, driving license and more.</li>
      </List>
    ),
    next: "Next",
    target: inSidebar(TOUR_TARGET_NAV_FAMILY_ROW, []),
  },
  {
    slug: "vault",
    title: "Everything that matters, in one place",
    content: "Save passwords, important documents and notes for your family.",
    next: "Next",
    target: inSidebar(TOUR_TARGET_NAV_VAULT_ROW, [TOUR_MENU_INDEX_VAULT]),
  },
  {
    slug: "closing",
    title: "You're all set",
    content:
      "A good place to start is importing your mutual funds. Everything else can follow at your own pace.",
    next: "Okay, got it",
  },
];

/**
 * Measures are in `em` and so follow the type of the card: at 13px the indent is 14.3px, and the
 * gap between two items about 4.6px.
 */
function List({ children }: { children: ReactNode }) {
  return (
    <Box component="ul" sx={{ m: 0, pl: "1.1em", lineHeight: 1.6, "& li + li": { mt: "0.35em" } }}>
      {children}
    </Box>
  );
}

/**
 * A button and not an anchor, because a click calls a function and there is no address to follow.
 */
function WebLink() {
  const { accent } = getZelvantiTourVisual(useTheme());
  // `font` has to come before `fontWeight`: the shorthand sets the weight as well and would undo
  // the bold if it came later.
  return (
    <Link
      component="button"
      onClick={openZelvantiWeb}
      sx={{ font: "inherit", fontWeight: 700, color: accent, verticalAlign: "baseline" }}
    >
      {ZELVANTI_WEB_HOST}
    </Link>
  );
}

/** The settings, by category. Other screens open one of them by its id. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Divider from "@mui/material/Divider";
import type { Theme } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { getAppVersion, getDbSchemaVersion } from "../../shell/bridge/readers";
import { WHEN_ENLARGED } from "../../shell/frame/layout";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { selectedEntry } from "../../shell/theme/selected-entry";
import { useAutoLock } from "./auto-lock";
import { CATEGORIES, type Versions } from "./categories";

const SETTINGS_LEFT_PANEL_WIDTH = 160;

/**
 * Shows the list of categories beside the section of the chosen one. Every section gets the same
 * props, the versions and autoLock, and takes what it needs.
 */
export function SettingsPage() {
  const [selected, select] = useCategory();
  const versions = useVersions();
  // Held by the page and not by the section, which is unmounted when another category is chosen;
  // its state would go with it.
  const autoLock = useAutoLock();
  const categories = CATEGORIES.filter(({ isDesktopOnly }) => !isDesktopOnly || isDesktopShell());
  // Undefined when the chosen id is not in the filtered list, for example a desktop-only category
  // asked for in a browser. The pane beside the list then stays empty.
  const shown = categories.find(({ id }) => id === selected);
  return (
    <PageContainer>
      <PageHeading title="Settings" />
      <Box sx={{ display: "flex", gap: 3, [WHEN_ENLARGED]: { display: "block" } }}>
        <Box component="nav" aria-label="Settings" sx={categoryList}>
          {categories.map(({ id, label }) => (
            <ButtonBase
              key={id}
              aria-current={id === selected ? "page" : undefined}
              onClick={() => select(id)}
              sx={[entry, id === selected && selectedEntry]}
            >
              {label}
            </ButtonBase>
          ))}
        </Box>
        <Divider orientation="vertical" flexItem sx={{ [WHEN_ENLARGED]: { display: "none" } }} />
        <Box sx={{ flex: 1, minWidth: 0 }}>
          {shown && <shown.Section {...versions} autoLock={autoLock} />}
        </Box>
      </Box>
    </PageContainer>
  );
}

/** Other screens can ask for one, also while the page is already there. */
function useCategory() {
  const { state, key } = useLocation();
  const asked: string | undefined = state?.category;
  const [selected, select] = useState(asked ?? (isDesktopShell() ? "data" : "security"));
  // The router gives each navigation a new key. If "data" is asked for, the user clicks "security"
  // and "data" is asked for again, the category in the state is the same but the key differs, so
  // the request still counts.
  const [visit, setVisit] = useState(key);
  // Set while rendering, so React starts over with the new category before it paints the old one.
  // Storing the key first is what ends the repetition. A visit that asks for nothing keeps the
  // current choice.
  if (visit !== key) {
    setVisit(key);
    if (asked) select(asked);
  }
  return [selected, select] as const;
}

function useVersions(): Versions {
  const [versions, setVersions] = useState<Versions>({ appVersion: "", dbSchemaVersion: null });
  useEffect(() => {
    // Merges into the latest state, so the two reads may finish in either order without wiping
    // each other out. One that fails is logged and leaves its starting value, "" or null.
    const keep = (part: Partial<Versions>) => setVersions((known) => ({ ...known, ...part }));
    const log = (error: unknown) => logger.error("Failed to read a version:", error);
    getAppVersion().then((appVersion) => keep({ appVersion }), log);
    getDbSchemaVersion().then((dbSchemaVersion) => keep({ dbSchemaVersion }), log);
  }, []);
  return versions;
}

const categoryList = {
  width: SETTINGS_LEFT_PANEL_WIDTH,
  [WHEN_ENLARGED]: { width: "auto", mb: 3, display: "flex", flexWrap: "wrap" },
};

/**
 * Fills the column in the normal layout. Enlarged, the list becomes a wrapping row, where full
 * width would put each entry on a line of its own.
 */
const entry = ({ palette, typography, custom }: Theme) => ({
  width: "100%",
  [WHEN_ENLARGED]: { width: "auto" },
  minHeight: 32,
  px: 1.5,
  mb: 0.5,
  justifyContent: "flex-start",
  borderRadius: custom.borderRadius.md,
  fontFamily: typography.fontFamily,
  fontSize: typography.body2.fontSize,
  color: palette.text.secondary,
  "&:hover": { backgroundColor: palette.surface.hover },
});

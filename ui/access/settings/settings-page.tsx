/** The settings, by category. Other screens open one of them by its id. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Divider from "@mui/material/Divider";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useState } from "react";
import { useLocation } from "react-router";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { WHEN_ENLARGED } from "../../shell/frame/layout";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { EmptyState } from "../../shell/page/empty-state";
import { PageContainer } from "../../shell/page/page-container";
import { selectedEntry } from "../../shell/theme/selected-entry";
import { DevicesSection } from "./devices-section";

const SETTINGS_LEFT_PANEL_WIDTH = 160;

interface Category {
  id: string;
  label: string;
  isDesktopOnly?: true;
  section: ReactNode;
}

const CATEGORIES: Category[] = [
  {
    id: "data",
    label: "Data storage",
    isDesktopOnly: true,
    section: <FutureSection title="Data storage" icon="folder" />,
  },
  { id: "devices", label: "Devices", isDesktopOnly: true, section: <DevicesSection /> },
  { id: "security", label: "Security", section: <FutureSection title="Security" icon="shield" /> },
  {
    id: "updates",
    label: "Updates",
    isDesktopOnly: true,
    section: <FutureSection title="Updates" icon="download" />,
  },
  { id: "about", label: "About", section: <FutureSection title="About Zelvanti" icon="info" /> },
];

export function SettingsPage() {
  const { state, key } = useLocation();
  // Each visit brings its own wish, also while the page is already there.
  return <Settings key={key} initialCategory={state?.category} />;
}

function Settings({ initialCategory }: { initialCategory?: string }) {
  const [selected, select] = useState(
    initialCategory ?? (isDesktopShell() ? "devices" : "security"),
  );
  const categories = CATEGORIES.filter(({ isDesktopOnly }) => !isDesktopOnly || isDesktopShell());
  return (
    <PageContainer>
      <Typography variant="h2" component="h1" sx={{ mb: 3 }}>
        Settings
      </Typography>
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
          {categories.find(({ id }) => id === selected)?.section}
        </Box>
      </Box>
    </PageContainer>
  );
}

function FutureSection({ title, icon }: { title: string; icon: IconName }) {
  return (
    <section>
      <Typography variant="h3" component="h2" sx={{ mb: 3 }}>
        {title}
      </Typography>
      <EmptyState
        icon={<MinimalistIcon name={icon} strokeWidth={1.5} />}
        headline="Nothing here yet"
        description="These settings come with a later version of Zelvanti."
      />
    </section>
  );
}

const categoryList = {
  width: SETTINGS_LEFT_PANEL_WIDTH,
  [WHEN_ENLARGED]: { width: "auto", mb: 3, display: "flex", flexWrap: "wrap" },
};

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

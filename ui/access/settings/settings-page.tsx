/** The settings, by category. Other screens open one of them by its id. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Divider from "@mui/material/Divider";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useState } from "react";
import { useLocation } from "react-router";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { EmptyState } from "../../shell/page/empty-state";
import { PageContainer } from "../../shell/page/page-container";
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
      <Box sx={{ display: "flex", gap: 3 }}>
        <Box component="nav" aria-label="Settings" sx={{ width: SETTINGS_LEFT_PANEL_WIDTH }}>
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
        <Divider orientation="vertical" flexItem />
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

const entry = ({ palette, typography, custom }: Theme) => ({
  width: "100%",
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

const selectedEntry = ({ palette, custom }: Theme) => ({
  color: palette.primary.main,
  fontWeight: custom.config.typography.weights.semibold,
  backgroundColor: palette.surface.hover,
});

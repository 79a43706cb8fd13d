/** The frame of the first run: how far it has come on the left, the step at hand on the right. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { APP_CONFIG } from "../../shell/app-config";
import { BRANDING_ASSETS } from "../../shell/branding";
import { LAYOUT_CONFIG, WHEN_ENLARGED } from "../../shell/frame/layout";
import { MinimalistIcon } from "../../shell/icons";
import { STRIP_HEIGHT, WindowStrip } from "../window-strip";
import type { SidebarStep } from "./wizard";

const MARGIN = 32;
const STEP_NODE_PX = 26;

interface OnboardingLayoutProps {
  steps: SidebarStep[];
  children: ReactNode;
}

export function OnboardingLayout({ steps, children }: OnboardingLayoutProps) {
  return (
    <Box sx={{ height: "100vh", overflow: "hidden", backgroundColor: "background.default" }}>
      <WindowStrip />
      <Box sx={body}>
        <OnboardingSidebar steps={steps} />
        <OnboardingContent>{children}</OnboardingContent>
      </Box>
    </Box>
  );
}

function OnboardingSidebar({ steps }: { steps: SidebarStep[] }) {
  return (
    <Box component="nav" aria-label="Setup progress" sx={{ overflow: "hidden auto", pt: 1, pr: 2 }}>
      <Box
        component="img"
        src={BRANDING_ASSETS.LOGO_PRIMARY}
        alt={APP_CONFIG.BRANDING.APP_NAME}
        sx={{
          display: "block",
          height: "clamp(41px, 4.25vw, 51px)",
          maxWidth: "100%",
          ml: "-4px",
          mb: 4,
          // Of the logo only the sign.
          [WHEN_ENLARGED]: { width: 41, objectFit: "cover", objectPosition: "left" },
        }}
      />
      <Box component="ol" sx={stepList}>
        {steps.map((step, index) => (
          <OnboardingStepCard key={step.id} step={step} stepNumber={index + 1} />
        ))}
      </Box>
    </Box>
  );
}

function OnboardingStepCard({ step, stepNumber }: { step: SidebarStep; stepNumber: number }) {
  const { status } = step;
  return (
    <Box
      component="li"
      aria-current={status === "active" ? "step" : undefined}
      sx={{ minHeight: LAYOUT_CONFIG.sidebar.menu.items.height, display: "flex", gap: 1.5 }}
    >
      <Box aria-hidden sx={[node, nodeLook[status]]}>
        {status === "completed" ? (
          <MinimalistIcon name="check" size="sm-xs" strokeWidth={3} />
        ) : (
          stepNumber
        )}
      </Box>
      <Typography variant="h5" component="span" noWrap sx={[nameLook[status], name]}>
        {step.name}
      </Typography>
    </Box>
  );
}

function OnboardingContent({ children }: { children: ReactNode }) {
  return (
    <Box component="main" sx={content}>
      <Box sx={{ width: "100%", maxWidth: 560, mx: "auto" }}>{children}</Box>
    </Box>
  );
}

const body = ({ palette }: Theme) => ({
  position: "relative",
  top: STRIP_HEIGHT,
  mx: "auto",
  width: `min(1500px, calc(100vw - ${2 * MARGIN}px))`,
  "--sidebar": "clamp(210px, 16%, 240px)",
  // The numbers of the steps are enough where there is little room.
  [WHEN_ENLARGED]: { width: "calc(100vw - 32px)", "--sidebar": "56px" },
  height: `calc(100vh - ${STRIP_HEIGHT}px)`,
  display: "grid",
  gridTemplateColumns: "var(--sidebar) minmax(0, 1fr)",
  // One line between the columns, from the top of the window to its bottom.
  "&::after": {
    content: '""',
    position: "absolute",
    top: -STRIP_HEIGHT,
    left: "var(--sidebar)",
    width: "1px",
    height: "100vh",
    backgroundColor: palette.divider,
    zIndex: LAYOUT_CONFIG.zIndex.divider,
    pointerEvents: "none",
  },
});

const stepList = {
  position: "relative",
  listStyle: "none",
  m: 0,
  p: 0,
  display: "grid",
  gap: 2,
  // Joins the first step to the last, behind their numbers.
  "&::before": {
    content: '""',
    position: "absolute",
    top: STEP_NODE_PX / 2,
    bottom: STEP_NODE_PX / 2,
    left: STEP_NODE_PX / 2 - 1,
    width: "2px",
    backgroundColor: "divider",
  },
} as const;

const node = {
  position: "relative",
  flexShrink: 0,
  width: STEP_NODE_PX,
  height: STEP_NODE_PX,
  display: "grid",
  placeItems: "center",
  borderRadius: "50%",
  backgroundColor: "background.default",
  fontSize: "caption.fontSize",
  fontVariantNumeric: "tabular-nums",
} as const;

const nodeLook = {
  completed: { color: "primary.contrastText", backgroundColor: "success.main" },
  active: ({ palette }: Theme) => ({
    color: palette.text.primary,
    fontWeight: 500,
    border: `2px solid ${palette.primary.main}`,
    backgroundColor: `color-mix(in srgb, ${palette.primary.main} ${
      palette.mode === "dark" ? 24 : 14
    }%, ${palette.background.default})`,
  }),
  pending: { color: "text.secondary", border: 1, borderColor: "divider" },
};

/** Still there for a screen reader. */
const onlyRead = { position: "absolute", width: "1px", clipPath: "inset(50%)" };
const name = { lineHeight: `${STEP_NODE_PX}px`, [WHEN_ENLARGED]: onlyRead };

const nameLook = {
  completed: { fontWeight: "fontWeightMedium" },
  active: { fontWeight: "fontWeightSemiBold", color: "primary.main" },
  pending: { fontWeight: "fontWeightRegular", color: "text.secondary" },
};

const content = ({ palette }: Theme) => ({
  display: "flex",
  overflow: "hidden auto",
  px: { xs: 5, sm: 8 },
  [WHEN_ENLARGED]: { px: 3 },
  // Every step begins at the same height, whatever its length.
  pt: "clamp(8px, 30vh - 170px, 160px)",
  pb: 6,
  backgroundColor: palette.background.paper,
  scrollbarWidth: "thin",
  scrollbarColor: `${palette.divider} transparent`,
});

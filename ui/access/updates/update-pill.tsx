/** Floats over every signed-in page when a new version is ready, and for a moment after it was installed. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import Link from "@mui/material/Link";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useState } from "react";
import { APP_CONFIG } from "../../shell/app-config";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { openReleaseNotes } from "./release-notes";
import { useRestart } from "./restart";
import { useUpdateStatus } from "./use-update-status";

const { APP_NAME } = APP_CONFIG.BRANDING;
const { POST_UPDATE_DISPLAY_MS } = APP_CONFIG.AUTO_UPDATE;

export function UpdatePill() {
  const { isReady, version } = useUpdateStatus();
  const [isJustUpdated, setJustUpdated] = useJustUpdated();
  const [isDismissed, setDismissed] = useState(false);
  const restart = useRestart("Failed to install update:");

  if (isJustUpdated) {
    return (
      <Notice
        icon="circle-check"
        color="success.main"
        title={`${APP_NAME} updated to latest version`}
        onDismiss={() => setJustUpdated(false)}
      />
    );
  }
  if (!isReady || isDismissed) return null;
  const showNews = () => {
    logger.info("UpdatePill: What's new? clicked", { version, mode: "update-ready" });
    openReleaseNotes(version);
  };
  return (
    <Notice
      icon="download"
      color="primary.main"
      title="New update available."
      onDismiss={() => setDismissed(true)}
    >
      <Typography variant="body2" sx={{ mt: 0.5, overflowWrap: "anywhere" }}>
        {APP_NAME} version {version ?? "…"} is ready to install.
      </Typography>
      <Box sx={{ mt: 1.5, display: "flex", alignItems: "center", gap: 2 }}>
        <Button variant="contained" size="small" onClick={restart}>
          Restart now
        </Button>
        <Link component="button" type="button" variant="caption" onClick={showNews}>
          What's new?
        </Link>
      </Box>
    </Notice>
  );
}

/** True for a while at the first start of a newer version. */
function useJustUpdated() {
  const [isJustUpdated, setJustUpdated] = useState(false);
  useEffect(() => {
    desktopBridge()
      ?.api.update?.getPostUpdateInfo()
      .then(
        ({ show, version }) => setJustUpdated(show && version !== ""),
        (error) => logger.error("UpdatePill: Failed to read the post-update info", error),
      );
  }, []);
  useEffect(() => {
    if (!isJustUpdated) return;
    const timer = setTimeout(() => setJustUpdated(false), POST_UPDATE_DISPLAY_MS);
    return () => clearTimeout(timer);
  }, [isJustUpdated]);
  return [isJustUpdated, setJustUpdated] as const;
}

interface NoticeProps {
  icon: IconName;
  color: string;
  title: string;
  onDismiss(): void;
  children?: ReactNode;
}

function Notice({ icon, color, title, onDismiss, children }: NoticeProps) {
  return (
    <Box role="status" sx={notice}>
      <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
        <Box sx={{ display: "flex", color }}>
          <MinimalistIcon name={icon} size="base" />
        </Box>
        <Typography variant="body2" sx={{ flex: 1, color: "text.primary", fontWeight: "bold" }}>
          {title}
        </Typography>
        <IconButton size="small" aria-label="Dismiss" onClick={onDismiss}>
          <MinimalistIcon name="x" size="sm" />
        </IconButton>
      </Box>
      {children}
    </Box>
  );
}

const notice = ({ palette, custom }: Theme) => ({
  position: "fixed",
  right: 24,
  bottom: 24,
  zIndex: 1300,
  minWidth: 280,
  maxWidth: 360,
  p: 2,
  backgroundColor: palette.background.paper,
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.lg,
  boxShadow: custom.config.shadows.xl,
});

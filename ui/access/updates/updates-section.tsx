/** Settings: whether this is the newest version, and how far a newer one is. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import LinearProgress from "@mui/material/LinearProgress";
import Typography from "@mui/material/Typography";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { APP_CONFIG } from "../../shell/app-config";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { updateService } from "../../shell/bridge/readers";
import { MinimalistIcon } from "../../shell/icons";
import { useLongPress } from "../long-press";
import { SettingsSection } from "../settings/settings-section";
import { useRestart } from "./restart";
import { useUpdateStatus } from "./use-update-status";

export function UpdatesSection({ appVersion }: { appVersion: string }) {
  return (
    <SettingsSection title="Updates">
      {desktopBridge()?.api.update ? (
        <Updates appVersion={appVersion} />
      ) : (
        <Alert severity="info">Updates are only available in the desktop app.</Alert>
      )}
    </SettingsSection>
  );
}

function Updates({ appVersion }: { appVersion: string }) {
  const status = useUpdateStatus();
  const beta = useBetaChannel(status.forgetCheck);
  const { isAsking, message, check } = useCheck(beta.isOn !== null && !status.checking);
  return (
    <Box sx={{ display: "grid", gap: 2, justifyItems: "start" }}>
      {beta.isOn && (
        <Alert severity="info" icon={<MinimalistIcon name="circle-check" size="base" />}>
          Beta updates enabled. You will receive pre-release updates.
        </Alert>
      )}
      <div>
        <Typography variant="body2">Current version</Typography>
        <VersionText version={appVersion} onLongPress={beta.toggle} />
      </div>
      <Progress {...{ status, message, isAsking, check }} />
    </Box>
  );
}

interface ProgressProps {
  status: ReturnType<typeof useUpdateStatus>;
  /** Why the last check was left out. */
  message: string;
  isAsking: boolean;
  check(): void;
}

function Progress({ status, message, isAsking, check }: ProgressProps) {
  const { error, version, downloadProgress } = status;
  const restart = useRestart("Install update failed:");
  const checkButton = (text: string, variant: "outlined" | "text") => (
    <Button variant={variant} disabled={isAsking} onClick={check}>
      {text}
    </Button>
  );

  if (error !== undefined) {
    return (
      <>
        <Alert severity="error">{error || "An error occurred while checking for updates."}</Alert>
        {checkButton("Check again", "outlined")}
      </>
    );
  }
  if (status.isReady) {
    return (
      <>
        <Typography>Update {version} is ready to install. Restart the app to apply.</Typography>
        <Button variant="contained" onClick={restart}>
          Restart now
        </Button>
      </>
    );
  }
  if (status.isDownloading) {
    const percent = downloadProgress > 0 && `${Math.round(downloadProgress)}%`;
    return (
      <Box sx={{ width: "100%", maxWidth: 400 }}>
        {version && <Typography>New version {version} available</Typography>}
        <Typography variant="body2">Downloading update… {percent}</Typography>
        {percent && (
          <LinearProgress
            variant="determinate"
            value={downloadProgress}
            aria-label="Downloading update"
            sx={{ mt: 1 }}
          />
        )}
      </Box>
    );
  }
  if (status.checking) return <Typography>Checking for updates…</Typography>;
  if (status.hasChecked) {
    return (
      <>
        <Typography>{APP_CONFIG.BRANDING.APP_NAME} is already up to date.</Typography>
        {checkButton("Check again", "text")}
      </>
    );
  }
  return (
    <>
      {message && <Alert severity="info">{message}</Alert>}
      {checkButton("Check for Updates", "outlined")}
    </>
  );
}

/** Each visit checks once by itself, as soon as it may. */
function useCheck(mayBegin: boolean) {
  const [isAsking, setAsking] = useState(false);
  const [message, setMessage] = useState("");
  const hasBegun = useRef(false);

  const check = async () => {
    setAsking(true);
    setMessage("");
    try {
      const answer = await updateService.checkForUpdates();
      // A failure comes as an event.
      if (answer.success && answer.skipped && answer.message) setMessage(answer.message);
    } catch (error) {
      logger.error("Check for updates failed:", error);
    } finally {
      setAsking(false);
    }
  };

  const begin = useEffectEvent(() => {
    hasBegun.current = true;
    logger.debug("UpdatesSection: Auto-checking for updates on mount");
    check();
  });
  useEffect(() => {
    if (mayBegin && !isAsking && !hasBegun.current) begin();
  }, [mayBegin, isAsking]);

  return { isAsking, message, check };
}

/** Null until it is known whether this computer also gets pre-releases. */
function useBetaChannel(onSwitchedOff: () => void) {
  const [isOn, setOn] = useState<boolean | null>(null);
  useEffect(() => {
    desktopBridge()
      ?.api.update.isBetaEnabled()
      .then(setOn, (error) => logger.error("Failed to load beta status:", error));
  }, []);

  const toggle = async () => {
    if (isOn === null) return;
    try {
      const answer = await desktopBridge()?.api.update.setBetaChannel(!isOn);
      if (answer?.success === false) throw new Error(answer.error);
      setOn(!isOn);
      if (isOn) onSwitchedOff();
    } catch (error) {
      logger.error("Failed to toggle beta mode:", error);
    }
  };
  return { isOn, toggle };
}

/** Who holds the version number long enough finds the beta channel. */
function VersionText({ version, onLongPress }: { version: string; onLongPress(): void }) {
  const { isPressed, handlers } = useLongPress(onLongPress);
  return (
    <Typography
      {...handlers}
      sx={{
        width: "fit-content",
        cursor: "default",
        userSelect: "none",
        opacity: isPressed ? 0.6 : 1,
      }}
    >
      {version || "…"}
    </Typography>
  );
}

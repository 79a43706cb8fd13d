/** The household's computers, the one that may change the vault, and the way to take that over. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Chip from "@mui/material/Chip";
import CircularProgress from "@mui/material/CircularProgress";
import { alpha, type Theme, useTheme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useCallback, useEffect, useRef, useState } from "react";
import type { DevicesStatus, RegisteredDevice } from "../../../common/records/devices";
import { track } from "../../shell/analytics";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { WHEN_ENLARGED } from "../../shell/frame/layout";
import { MinimalistIcon } from "../../shell/icons";
import { messageOf } from "../../shell/message-of";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import {
  formatFirstUsed,
  formatLastSynced,
  formatPlatformLabel,
  platformIconName,
} from "./device-texts";
import { SettingsSection } from "./settings-section";
import { TakeOverEditingDialog } from "./take-over-dialog";

/**
 * The button in a row only opens the dialog; confirming there runs takeOver, which then loads the
 * list again, so the rows show the new holder of the lock from a fresh answer and not from a
 * guess.
 */
export function DevicesSection() {
  const { status, isLoading, error, load } = useDevices();
  const [isAsking, setAsking] = useState(false);
  const [isTakingOver, setTakingOver] = useState(false);
  // Stays true once a takeover has gone through. The row of this device then takes the focus
  // whenever the list is mounted again, because the button that opened the dialog is no longer
  // there to get it back.
  const [hasTriedTakeOver, setTriedTakeOver] = useState(false);
  // Undefined until an answer is ok. The dialog then gets an empty name and speaks of "another
  // device".
  const lock = status?.ok ? status.lock : undefined;

  const takeOver = async () => {
    const appMode = desktopBridge()?.api.appMode;
    // Without the desktop bridge there is nothing to ask, and a second confirmation is ignored
    // while the first still runs.
    if (!appMode || isTakingOver) return;
    track("settings_devices_take_over");
    setTakingOver(true);
    try {
      // The dialog closes only after this has resolved. If it rejects, the dialog stays open, the
      // list is not reloaded, and the button can be pressed again once isTakingOver is false.
      await appMode.ensureReady({ resume: true, forceAcquireLock: true });
      setAsking(false);
      setTriedTakeOver(true);
      // Waited for, so that isTakingOver holds until the list is up to date. A failure in load
      // doesn't reach the catch below, since load turns it into its own error state.
      await load();
    } catch (failure) {
      logger.error("DevicesSection: edit on this device failed", failure);
    } finally {
      setTakingOver(false);
    }
  };

  const cancel = () => {
    track("settings_devices_take_over_cancel");
    setAsking(false);
  };

  // The order of the checks matters. Loading comes first because load leaves the old status in
  // place while it asks, and the error comes before the devices because an answer that is not ok
  // sets both status and error.
  const list = () => {
    if (isLoading) return <CircularProgress size={28} aria-label="Loading devices" />;
    if (error) {
      // An answer with the reason "absent" is shown as information. When the call itself failed,
      // status is null, so this is false and the alert is an error.
      const isAbsent = status?.ok === false && status.reason === "absent";
      return (
        <>
          <Alert severity={isAbsent ? "info" : "error"}>{error}</Alert>
          <Button variant="outlined" onClick={load} sx={{ mt: 2 }}>
            Try again
          </Button>
        </>
      );
    }
    if (!status?.ok) return null;
    if (status.devices.length === 0) {
      return (
        <Typography variant="body2">
          No devices listed yet. Sync once from this device to register it.
        </Typography>
      );
    }
    return (
      <Box component="ul" sx={{ listStyle: "none", m: 0, p: 0, display: "grid", gap: 2 }}>
        {status.devices.map((device) => {
          // The button needs both conditions: another device holds the lock and the row is this
          // device. With the lock free, no row is marked as editing, even if a holder's id is
          // still given.
          const isThisDevice = device.deviceId === status.thisDeviceId;
          const { state, holderDeviceId } = status.lock;
          return (
            <DeviceRow
              key={device.deviceId}
              device={device}
              isThisDevice={isThisDevice}
              takesFocus={isThisDevice && hasTriedTakeOver}
              isEditingNow={state !== "free" && device.deviceId === holderDeviceId}
              showEditOnThisDevice={state === "heldByOther" && isThisDevice}
              onEditOnThisDevice={() => setAsking(true)}
              editDisabled={isTakingOver}
            />
          );
        })}
      </Box>
    );
  };

  return (
    <SettingsSection title="Your devices" subtitle="Only one device can add or edit at a time.">
      {list()}
      <TakeOverEditingDialog
        open={isAsking}
        deviceName={lock?.holderDeviceName ?? ""}
        busy={isTakingOver}
        onCancel={cancel}
        onConfirm={takeOver}
      />
    </SettingsSection>
  );
}

function useDevices() {
  const [status, setStatus] = useState<DevicesStatus | null>(null);
  const [isLoading, setLoading] = useState(true);
  const [error, setError] = useState<string | null>(null);

  // Keeps one identity for the life of the component, so the effect below asks on mount and not
  // after each render. The section also calls it for "Try again" and after a takeover.
  const load = useCallback(async () => {
    setLoading(true);
    setError(null);
    try {
      // Each optional step gives undefined when the bridge, appMode or the method is not there.
      // That is thrown as an error, so it ends in the same alert as a failed call.
      const answer = await desktopBridge()?.api.appMode?.getDevicesStatus?.();
      if (!answer) throw new Error("Devices are only available in the desktop app.");
      // Kept even when it is not ok, because the list reads the reason from it.
      setStatus(answer);
      if (!answer.ok) setError(answer.message);
    } catch (failure) {
      logger.error("DevicesSection: getDevicesStatus failed", failure);
      setError(messageOf(failure) || "Couldn't load devices");
      setStatus(null);
    } finally {
      setLoading(false);
    }
  }, []);

  useEffect(() => {
    track("settings_devices_page_viewed");
    load();
  }, [load]);
  return { status, isLoading, error, load };
}

interface DeviceRowProps {
  device: RegisteredDevice;
  isThisDevice: boolean;
  /** The button that had it is gone. */
  takesFocus: boolean;
  isEditingNow: boolean;
  showEditOnThisDevice: boolean;
  onEditOnThisDevice(): void;
  editDisabled: boolean;
}

/**
 * Draws one device. Whether it may offer the takeover is decided by the list; the row only passes
 * the click on.
 */
function DeviceRow(props: DeviceRowProps) {
  const { device, isThisDevice, takesFocus, isEditingNow, showEditOnThisDevice } = props;
  const look = useRowLook(isThisDevice, isEditingNow);
  const element = useRef<HTMLLIElement>(null);
  // The list is replaced by the spinner during a load, so the row is mounted anew and this runs
  // with takesFocus already true. The tabIndex of -1 lets a script focus the row without making it
  // a stop for the Tab key.
  useEffect(() => {
    if (takesFocus) element.current?.focus();
  }, [takesFocus]);
  // A computer joins the household's list with its first backup.
  const hasSynced = device.lastSyncedAt !== "" || device.registeredAt !== "";
  return (
    <Box component="li" ref={element} tabIndex={-1} sx={[getContentCardSxNoHover, row, look.card]}>
      <Box sx={[badge, look.badge]}>
        <MinimalistIcon name={platformIconName(device.platform)} size="base" />
      </Box>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Box sx={{ display: "flex", flexWrap: "wrap", alignItems: "center", gap: 1 }}>
          <Typography sx={{ fontWeight: "fontWeightMedium", overflowWrap: "anywhere" }}>
            {device.deviceName}
          </Typography>
          {isThisDevice && <Chip size="small" label="This device" sx={primaryChip} />}
          {isEditingNow && <Chip size="small" label="Editing now" sx={warningChip} />}
        </Box>
        <Typography variant="caption" component="p" sx={{ mt: 0.5 }}>
          {formatPlatformLabel(device.platform)} ·{" "}
          {hasSynced ? formatLastSynced(device.lastSyncedAt) : "Nothing edited here yet"}
        </Typography>
        {hasSynced && (
          <Typography variant="caption" component="p">
            {formatFirstUsed(device.registeredAt)}
          </Typography>
        )}
      </Box>
      {showEditOnThisDevice && (
        <Button
          variant="outlined"
          disabled={props.editDisabled}
          onClick={props.onEditOnThisDevice}
          sx={{ flexShrink: 0 }}
        >
          Edit on this device…
        </Button>
      )}
    </Box>
  );
}

/** The device that is editing stands out most, then this one. */
function useRowLook(isThisDevice: boolean, isEditingNow: boolean) {
  const { palette } = useTheme();
  if (!isThisDevice && !isEditingNow) {
    const color = palette.text.secondary;
    return { card: {}, badge: { color, backgroundColor: alpha(color, 0.1) } };
  }
  // Editing is asked first, so this device while it edits gets the warning colour with a border of
  // 0.45 and a background of 0.06, not the primary one with 0.35 and 0.04.
  const [color, border, background] = isEditingNow
    ? [palette.warning.main, 0.45, 0.06]
    : [palette.primary.main, 0.35, 0.04];
  return {
    card: { borderColor: alpha(color, border), backgroundColor: alpha(color, background) },
    badge: { color, backgroundColor: alpha(color, 0.1) },
  };
}

/**
 * The outline is off because the row gets its focus from the effect in DeviceRow and has nothing
 * to press by itself.
 */
const row = {
  outline: "none",
  px: 2.5,
  py: 2,
  display: "flex",
  alignItems: "center",
  gap: 2,
  [WHEN_ENLARGED]: { flexWrap: "wrap" },
};

const badge = ({ custom }: Theme) => ({
  flexShrink: 0,
  width: 36,
  height: 36,
  display: "grid",
  placeItems: "center",
  borderRadius: custom.borderRadius.lg,
});

/**
 * Takes the palette name first and the theme later, since sx calls the inner function with the
 * theme when it is drawn.
 */
const tintedChip = (name: "primary" | "warning") => (theme: Theme) => ({
  // The primary colour has no shade dark enough for words on its own tint.
  color: name === "primary" ? theme.palette.text.primary : theme.palette.warning.dark,
  backgroundColor: alpha(theme.palette[name].main, 0.12),
});
const primaryChip = tintedChip("primary");
const warningChip = tintedChip("warning");

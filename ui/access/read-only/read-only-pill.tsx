/** Says in the title bar that the vault can't be changed just now, and leads to what ends that. */
import ButtonBase from "@mui/material/ButtonBase";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useCallback, useEffect, useRef, useState } from "react";
import type { AppModeSnapshot } from "../../../common/records/app-mode";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { CONTENT_AREA_ID } from "../../shell/frame/layout";
import { MinimalistIcon } from "../../shell/icons";
import { unlessQuick } from "../../shell/page/loading";
import { isDurableReadOnly } from "../../shell/status/read-only";
import { ConnectingLabel } from "../animated-ellipsis";
import type { Logout } from "../session";
import { titleBarButton } from "../title-bar-button";
import {
  connectingPresentationFor,
  feedbackPresentationFor,
  pillPresentationFor,
  type ReadOnlyFeedback,
  type ReadOnlyKind,
} from "./feedback";
import { ReadOnlyDialog } from "./read-only-dialog";

interface ReadOnlyPillProps {
  isCompact: boolean;
  /** Another dialog has to be dealt with first. */
  waits: boolean;
  onLogout: Logout;
}

export function ReadOnlyPill(props: ReadOnlyPillProps) {
  return desktopBridge()?.api.appMode ? <AppModeNotice {...props} /> : null;
}

function AppModeNotice({ isCompact, waits, onLogout }: ReadOnlyPillProps) {
  const { snapshot, isOpen, setOpen, refresh, allowReopening } = useAppMode();
  const pill = snapshot && pillPresentationFor(snapshot);

  // What it had to say may be mended before its turn comes.
  const isObsolete = waits && isOpen && !pill;
  useEffect(() => {
    if (!isObsolete) return;
    setOpen(false);
    allowReopening();
  }, [isObsolete, setOpen, allowReopening]);

  if (!snapshot) return null;
  const connecting = connectingPresentationFor(snapshot);
  const feedback = feedbackPresentationFor(snapshot);
  const open = () => setOpen(true);
  return (
    <>
      {connecting && (
        <Tooltip describeChild title={connecting.tooltip} placement="bottom" arrow>
          <ButtonBase
            onClick={open}
            sx={[titleBarButton, unlessQuick, { color: "text.secondary" }]}
          >
            <ConnectingLabel label={connecting.label} />
          </ButtonBase>
        </Tooltip>
      )}
      {pill && <Pill pill={pill} isCompact={isCompact} onClick={open} />}
      {feedback && (
        <ReadOnlyDialog
          {...{ feedback, refresh, onLogout, allowReopening }}
          open={isOpen && !waits}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

interface PillProps {
  pill: ReadOnlyFeedback;
  isCompact: boolean;
  onClick(): void;
}

function Pill({ pill, isCompact, onClick }: PillProps) {
  const editor = pill.kind === "locked" && `${pill.emphasisName} is editing`;
  const words = editor ? `${pill.pillLabel}, ${editor}` : pill.pillLabel;
  return (
    <Tooltip title={pill.tooltip} placement="bottom" arrow>
      <ButtonBase
        aria-label={`${words}. ${pill.tooltip}`}
        aria-haspopup="dialog"
        onClick={onClick}
        sx={[titleBarButton, pillLook]}
      >
        <MinimalistIcon name={pill.icon} size="sm-xs" />
        {!isCompact && pill.pillLabel}
        {!isCompact && editor && (
          <Typography
            variant="body2"
            component="span"
            noWrap
            sx={{ maxWidth: 240, color: "inherit" }}
          >
            {editor}
          </Typography>
        )}
      </ButtonBase>
    </Tooltip>
  );
}

const pillLook = {
  ml: 1,
  color: "text.primary",
  backgroundColor: "surface.hover",
};

/**
 * The mode as the core reports it, and whether its explanation is open. That opens by itself for each
 * new reason that lasts, and after every change that was refused.
 */
function useAppMode() {
  const [snapshot, setSnapshot] = useState<AppModeSnapshot | null>(null);
  const [isOpen, setOpen] = useState(false);
  const lastOpenedFor = useRef<ReadOnlyKind | null>(null);
  const allowReopening = useCallback(() => {
    lastOpenedFor.current = null;
  }, []);

  const show = (next: AppModeSnapshot) => {
    setSnapshot(next);
    if (next.mode === "read_write") {
      setOpen(false);
      allowReopening();
      return;
    }
    const pill = pillPresentationFor(next);
    if (!pill || !isDurableReadOnly(pill) || pill.kind === lastOpenedFor.current) return;
    lastOpenedFor.current = pill.kind;
    setOpen(true);
  };

  /** Fails as the request does. */
  const refresh = async (): Promise<AppModeSnapshot | undefined> => {
    const next = await desktopBridge()?.api.appMode.getSnapshot();
    if (next) show(next);
    return next;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: for as long as the user is signed in
  useEffect(() => {
    const events = desktopBridge()?.events.appMode;
    refresh().catch((error) => {
      logger.error("ReadOnlyPill: failed to fetch AppMode snapshot", error);
    });
    const endChanges = events?.onChanged(show);
    const endRefusals = events?.onWriteBlocked(async () => {
      const now = await refresh().catch((error) => {
        logger.error("ReadOnlyPill: write-blocked handler failed", error);
      });
      // By now the vault may be open to changes again.
      if (now?.mode !== "read_write") setOpen(true);
    });
    return () => {
      endChanges?.();
      endRefusals?.();
    };
  }, []);

  // The pill that opened the dialog is gone once the vault can be changed.
  const wasOpen = useRef(false);
  useEffect(() => {
    const hasLostFocus = wasOpen.current && document.activeElement === document.body;
    if (!isOpen && hasLostFocus) document.getElementById(CONTENT_AREA_ID)?.focus();
    wasOpen.current = isOpen;
  }, [isOpen]);

  return { snapshot, isOpen, setOpen, refresh, allowReopening };
}

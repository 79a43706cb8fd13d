/** How far a new version of the application is, as the core tells it. */
import { useCallback, useEffect, useState } from "react";
import type { UpdateStatus } from "../../../common/records/updates";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { updateService } from "../../shell/bridge/readers";

interface UpdateState {
  checking: boolean;
  available: boolean;
  downloaded: boolean;
  version?: string;
  /** In percent, with its fraction. */
  downloadProgress: number;
  error?: string;
  /** A check has ended, whatever it found. */
  hasChecked: boolean;
}

const AT_FIRST: UpdateState = {
  checking: false,
  available: false,
  downloaded: false,
  downloadProgress: 0,
  hasChecked: false,
};

export function useUpdateStatus() {
  const [state, setState] = useState(AT_FIRST);
  const change = useCallback(
    (part: Partial<UpdateState>) => setState((old) => ({ ...old, ...part })),
    [],
  );

  useEffect(() => {
    const events = desktopBridge()?.events.update;
    if (!events) return;
    const readStatus = (take: (status: UpdateStatus) => void) =>
      updateService.getStatus().then(
        (status) => status && take(status),
        (error) => logger.error("Failed to read the update status:", error),
      );
    const subscriptions = [
      events.onUpdateChecking(() => change({ checking: true, error: undefined })),
      events.onUpdateAvailable(({ version }) => {
        const found = { version, available: true, downloadProgress: 0 };
        change({ ...found, checking: false, hasChecked: true });
      }),
      events.onUpdateNotAvailable(() => {
        change({ checking: false, available: false, error: undefined, hasChecked: true });
        // What the beta channel had brought goes with it.
        readStatus(({ downloaded }) => change({ downloaded }));
      }),
      events.onUpdateDownloading(() => change({ available: true, downloaded: false })),
      events.onUpdateProgress(({ percent }) => change({ downloadProgress: percent })),
      events.onUpdateDownloaded(({ version }) =>
        change({ version, downloaded: true, downloadProgress: 100, checking: false }),
      ),
      events.onUpdateError(({ error }) => change({ error, checking: false })),
    ];
    readStatus(({ checking, available, downloaded, version, error }) =>
      change({ checking, available, downloaded, version, error }),
    );
    return () => {
      for (const end of subscriptions) end();
    };
  }, [change]);

  const { available, downloaded } = state;
  return {
    ...state,
    isReady: downloaded,
    isDownloading: available && !downloaded,
    /** What was found out by another channel says nothing about this one. */
    forgetCheck: () => change({ hasChecked: false }),
  };
}

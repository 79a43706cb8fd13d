/** The guided walk for somebody's first minute: whether it is due on this computer, and where it stands. */
import { createContext, type ReactNode, Suspense, useContext, useEffect, useState } from "react";
import { NET_WORTH_WELCOME_TOUR_ID } from "../../../common/tours";
import { buildFacade } from "../../shell/bridge/facade";
import { logger } from "../../shell/bridge/logger";
import { screen } from "../../shell/page/routing";

const TOUR_START_DELAY_MS = 450;
const TARGET_POLL_INTERVAL_MS = 100;

/** Outside the application every tour counts as seen. */
const toursService = buildFacade("ToursService", (api) => api.tours, {
  isCompleted: { outside: true },
  markCompleted: { fails: () => false, outside: true },
});

const loadTour = async () => (await import("./tour/tour")).NetWorthWelcomeTour;
const NetWorthWelcomeTour = screen(loadTour);

const RunContext = createContext<(isRunning: boolean) => void>(() => {});

/** Stands around everything that a signed-in user sees, and goes with it: the tour then begins anew. */
export function ZelvantiSpotlightProvider({ children }: { children: ReactNode }) {
  const [isRunning, setRunning] = useState(false);
  /** Also where that can't be recorded. */
  const [isOver, setOver] = useState(false);

  const end = () => {
    setOver(true);
    toursService.markCompleted(NET_WORTH_WELCOME_TOUR_ID);
  };

  return (
    <RunContext value={setRunning}>
      {children}
      <Suspense>{isRunning && !isOver && <NetWorthWelcomeTour onEnd={end} />}</Suspense>
    </RunContext>
  );
}

/**
 * Runs the tour on the page that calls this, unless this computer has seen it. A dialog that opened
 * meanwhile can lead to another page: the tour goes, and begins anew when somebody comes back.
 */
export function useNetWorthWelcomeTour(): void {
  const setRunning = useContext(RunContext);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isGone = false;
    const startWhenFree = () => {
      if (isNetWorthRoute() && !isDialogOpen()) setRunning(true);
      else timer = setTimeout(startWhenFree, TARGET_POLL_INTERVAL_MS);
    };
    isTourDue().then(
      (isDue) => {
        if (isDue && !isGone) timer = setTimeout(startWhenFree, TOUR_START_DELAY_MS);
      },
      (error) => logger.error("WelcomeTour: could not be started", error),
    );
    return () => {
      isGone = true;
      clearTimeout(timer);
      setRunning(false);
    };
  }, [setRunning]);
}

async function isTourDue(): Promise<boolean> {
  if (await toursService.isCompleted(NET_WORTH_WELCOME_TOUR_ID)) return false;
  await loadTour();
  return true;
}

/** The page stays a moment after somebody has left for one that is still loading. */
const isNetWorthRoute = () => ["", "#/", "#/networth"].includes(location.hash);

/** Menus count as well, also the sidebar's. */
const isDialogOpen = () => document.querySelector(".MuiModal-root, [role=menu]") !== null;

/** The guided walk for somebody's first minute: whether it is due on this computer, and where it stands. */
import {
  createContext,
  type ReactNode,
  Suspense,
  useCallback,
  useContext,
  useEffect,
  useState,
} from "react";
import { NET_WORTH_WELCOME_TOUR_ID } from "../../../common/tours";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { screen } from "../../shell/page/routing";

const TOUR_START_DELAY_MS = 450;
const POLL_INTERVAL_MS = 100;

const loadTour = async () => (await import("./tour/tour")).Tour;
const Tour = screen(loadTour);

const StartContext = createContext(() => {});

/** Stands around everything that a signed-in user sees, and goes with it: the tour then begins anew. */
export function WelcomeTour({ children }: { children: ReactNode }) {
  const [stage, setStage] = useState<"not begun" | "running" | "over">("not begun");
  const start = useCallback(() => setStage((old) => (old === "not begun" ? "running" : old)), []);

  const end = () => {
    setStage("over");
    desktopBridge()
      ?.api.tours.markCompleted(NET_WORTH_WELCOME_TOUR_ID)
      .catch((error) => logger.error("WelcomeTour: its end could not be recorded", error));
  };

  return (
    <StartContext value={start}>
      {children}
      <Suspense>{stage === "running" && <Tour onEnd={end} />}</Suspense>
    </StartContext>
  );
}

/** Starts the tour on the page that calls this, unless this computer has seen it. */
export function useNetWorthWelcomeTour(): void {
  const start = useContext(StartContext);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isGone = false;
    const startWhenFree = () => {
      if (isNetWorthRoute() && !isDialogOpen()) start();
      else timer = setTimeout(startWhenFree, POLL_INTERVAL_MS);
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
    };
  }, [start]);
}

async function isTourDue(): Promise<boolean> {
  const isCompleted = await desktopBridge()?.api.tours.isCompleted(NET_WORTH_WELCOME_TOUR_ID);
  if (isCompleted !== false) return false;
  await loadTour();
  return true;
}

/** The page stays a moment after somebody has left for one that is still loading. */
const isNetWorthRoute = () => ["", "#/", "#/networth"].includes(location.hash);

/** Menus count as well. */
const isDialogOpen = () => document.querySelector(".MuiModal-root") !== null;

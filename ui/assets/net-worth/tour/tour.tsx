/**
 * The welcome tour while it runs. It is a dialog like any other: the rest of the window takes no input
 * and doesn't scroll, and what opens by itself meanwhile lies above it and comes first.
 */
import Box from "@mui/material/Box";
import Modal from "@mui/material/Modal";
import { useTheme } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { track } from "../../../shell/analytics";
import { ConfirmDialog } from "../../../shell/confirm-dialog";
import {
  ensureMenuExpandedForTour,
  ensureSidebarExpandedForTour,
  leaveSidebarAfterTour,
} from "../../../shell/tour";
import { getZelvantiTourVisual } from "./colours";
import { StepCard } from "./step-card";
import { NET_WORTH_WELCOME_TOUR_STEPS as STEPS } from "./steps";

/** Finished or skipped, it ends with `onEnd`. */
export function NetWorthWelcomeTour({ onEnd }: { onEnd(): void }) {
  const { overlay } = getZelvantiTourVisual(useTheme());
  const [index, setIndex] = useState(0);
  const [isAsking, setAsking] = useState(false);
  const step = STEPS[index]!;
  useTourSidebarSync(step.target?.menu);

  const next = () => {
    if (index + 1 < STEPS.length) return setIndex(index + 1);
    track("networth_tour_finished");
    onEnd();
  };
  const requestTourSkip = () => {
    track("networth_tour_dismiss_clicked", { step: step.slug });
    setAsking(true);
  };
  const skip = () => {
    track("networth_tour_skip_confirmed", { step: step.slug });
    onEnd();
  };

  return (
    <>
      <Modal
        open
        slotProps={{
          backdrop: {
            sx: { backgroundColor: overlay },
            // A click on the page would take the focus out of the card.
            onMouseDown: (event) => event.preventDefault(),
          },
        }}
      >
        <Box tabIndex={-1} sx={{ outline: "none" }}>
          <StepCard index={index} onNext={next} onSkip={requestTourSkip} />
        </Box>
      </Modal>
      {isAsking && (
        <ConfirmDialog
          title="Skip tour?"
          confirm="Yes, skip"
          color="primary"
          onClose={() => setAsking(false)}
          onDone={skip}
        >
          Are you sure you want to skip the tour?
        </ConfirmDialog>
      )}
    </>
  );
}

/** Open as long as the steps are about it, with these groups of its menu. */
function useTourSidebarSync(menu: number[] | undefined): void {
  useEffect(() => {
    if (!menu) return;
    ensureSidebarExpandedForTour();
    ensureMenuExpandedForTour(menu);
    return leaveSidebarAfterTour;
  }, [menu]);
}

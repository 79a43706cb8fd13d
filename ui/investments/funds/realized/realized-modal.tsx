/** The realized figures of any selection, in a dialog. */
import { getLabelText } from "../../performance-texts";
import { WideDialog } from "../../wide-dialog";
import type { RealizedPAndLContext } from "./realized-context";
import { RealizedPAndLPanel } from "./realized-panel";

interface RealizedPAndLModalProps {
  open: boolean;
  onClose(): void;
  folioIds: readonly number[];
  context?: RealizedPAndLContext;
}

/**
 * Adds only the dialog frame and its title. Loading, errors and the opened month live in the panel
 * inside, and the "modal" variant makes that panel show its context line even when no context was
 * given.
 */
export function RealizedPAndLModal(props: RealizedPAndLModalProps) {
  const { open, onClose, folioIds, context } = props;
  return (
    <WideDialog
      open={open}
      onClose={onClose}
      width={900}
      title={getLabelText("pageHeader", "redemptionsHistoryModal")}
    >
      <RealizedPAndLPanel folioIds={folioIds} context={context} variant="modal" />
    </WideDialog>
  );
}

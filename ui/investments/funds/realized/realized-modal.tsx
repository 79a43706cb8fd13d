import Dialog from "@mui/material/Dialog";
import DialogTitle from "@mui/material/DialogTitle";
import { getLabelText } from "../../performance-texts";
import type { RealizedPAndLContext } from "./realized-context";
import { RealizedPAndLPanel } from "./realized-panel";

interface RealizedPAndLModalProps {
  open: boolean;
  onClose(): void;
  folioIds: readonly number[];
  context?: RealizedPAndLContext;
}

export function RealizedPAndLModal(props: RealizedPAndLModalProps) {
  const { open, onClose, folioIds, context } = props;
  return (
    <Dialog open={open} onClose={onClose}>
      <DialogTitle>{getLabelText("pageHeader", "redemptionsHistoryModal")}</DialogTitle>
      <RealizedPAndLPanel folioIds={folioIds} active={open} context={context} variant="modal" />
    </Dialog>
  );
}

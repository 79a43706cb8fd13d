/** Asked before something typed would be lost. */
import { ConfirmDialog } from "./confirm-dialog";

interface LeaveQuestionProps {
  /** What isn't saved: "policy". */
  called: string;
  /** Why it isn't: "has no title". */
  reason?: string;
  /** The question is done with; it comes before `onLeave`. */
  onClose(): void;
  onLeave(): void;
}

export function LeaveQuestion({ called, reason, onClose, onLeave }: LeaveQuestionProps) {
  return (
    <ConfirmDialog confirm="Leave" cancel="Stay" onClose={onClose} onDone={onLeave}>
      This {called} {reason && `${reason}, so it `}isn't saved. Leave anyway?
    </ConfirmDialog>
  );
}

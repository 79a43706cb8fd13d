/**
 * Asks before something is given up, does it, and tells when that failed. A change that was refused
 * because the application is read-only leaves the question as it was: the read-only notice explains.
 */
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import { isWriteBlocked } from "../../common/bridge/write-blocked";
import { logger } from "./bridge/logger";
import { useFocusAfter } from "./focus-return";
import { type IconName, MinimalistIcon } from "./icons";
import { messageOf } from "./message-of";
import { useSnackbar } from "./snackbar";

/** What operations answer that change something; their sentence has one of two names. */
interface ChangeAnswer {
  success?: boolean;
  status?: string;
  error?: string;
  message?: string;
}

type ConfirmDialogProps<Answer extends ChangeAnswer> = Question<Answer> &
  (Change<Answer> | { run?: undefined; failure?: undefined });

interface Question<Answer extends ChangeAnswer> {
  /** Without it the question names the dialog. */
  title?: string;
  /** The question, and what there is to know before answering it. */
  children: ReactNode;
  /** The button that does it, and its words meanwhile if they are others. */
  confirm: string;
  confirming?: string;
  /** The button that leaves everything as it is. */
  cancel?: string;
  icon?: IconName;
  color?: "error" | "primary";
  cancelColor?: "error" | "primary";
  /** The failure stays below the question; otherwise it passes by at the foot of the window. */
  keepsFailure?: boolean;
  /** It was tried and didn't succeed; a refused change was never tried. */
  onFailed?(): void;
  onClose(): void;
  /** Comes after `onClose`. */
  onDone?(answer: Answer): void;
}

/** What the dialog waits for. Without it `onDone` does what there is to do. */
interface Change<Answer extends ChangeAnswer> {
  run(): Promise<Answer>;
  /** Said when the answer has no words of its own. */
  failure: string;
}

/** Stands there from the question to its answer: whoever asks takes it away in `onClose`. */
export function ConfirmDialog<Answer extends ChangeAnswer>(props: ConfirmDialogProps<Answer>) {
  const { title, children, confirm, confirming = confirm, cancel = "Cancel" } = props;
  const { icon, color = "error", cancelColor, onClose } = props;
  const { isRunning, problem, start } = useChange(props);
  const confirmButton = useFocusAfter<HTMLButtonElement>(isRunning);
  const id = useId();

  return (
    <Dialog
      open
      onClose={isRunning ? undefined : onClose}
      maxWidth="xs"
      aria-labelledby={title ? `${id}-title` : `${id}-question`}
      aria-describedby={title && `${id}-question`}
    >
      {title && <DialogTitle id={`${id}-title`}>{title}</DialogTitle>}
      <DialogContent>
        <Typography
          id={`${id}-question`}
          variant="body2"
          component="div"
          sx={{ overflowWrap: "anywhere" }}
        >
          {children}
        </Typography>
        {problem && (
          <Typography role="alert" sx={{ mt: 2, fontSize: "body2.fontSize", color: "error.dark" }}>
            {problem}
          </Typography>
        )}
      </DialogContent>
      <DialogActions>
        <Button variant="text" color={cancelColor} disabled={isRunning} onClick={onClose}>
          {cancel}
        </Button>
        <Button
          ref={confirmButton}
          variant="contained"
          color={color}
          disabled={isRunning}
          onClick={start}
          sx={color === "error" ? destructive : undefined}
          startIcon={
            isRunning ? (
              <CircularProgress size={16} color="inherit" />
            ) : (
              icon && <MinimalistIcon name={icon} size="sm" />
            )
          }
        >
          {isRunning ? confirming : confirm}
        </Button>
      </DialogActions>
    </Dialog>
  );
}

/** Still red while it runs, with words that can be read on it. */
const destructive = ({ palette }: Theme) => ({
  "&.Mui-disabled": {
    color: palette.text.primary,
    backgroundColor: alpha(palette.error.main, 0.3),
  },
});

function useChange<Answer extends ChangeAnswer>(props: ConfirmDialogProps<Answer>) {
  const { keepsFailure, onFailed, onClose, onDone } = props;
  const { showSnackbar } = useSnackbar();
  const [isRunning, setRunning] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  const isThere = useRef(false);
  useEffect(() => {
    isThere.current = true;
    return () => {
      isThere.current = false;
    };
  }, []);

  const finish = (answer: ChangeAnswer) => {
    onClose();
    onDone?.(answer as Answer);
  };

  const start = async () => {
    if (!props.run) return finish({ success: true });
    setRunning(true);
    setProblem(null);
    const answer = await props.run().catch((error): ChangeAnswer => {
      logger.error("ConfirmDialog: the change failed", error);
      return { error: messageOf(error) };
    });
    // Whoever has left the page meanwhile must not be taken anywhere by what it would do next.
    if (!isThere.current) return;
    setRunning(false);
    if (isWriteBlocked(answer)) return;
    if (answer.success || answer.status === "success") return finish(answer);
    onFailed?.();
    const reason = answer.error || answer.message || props.failure;
    if (keepsFailure) setProblem(reason);
    else showSnackbar(reason, "error");
  };
  return { isRunning, problem, start };
}

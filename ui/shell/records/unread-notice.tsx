/** Says above the records why some of them couldn't be read, and offers another try. */
import Alert from "@mui/material/Alert";
import Button from "@mui/material/Button";

interface UnreadNoticeProps {
  /** Nothing is shown without any. */
  problems: readonly string[];
  isLoading: boolean;
  onRetry(): void;
}

export function UnreadNotice({ problems, isLoading, onRetry }: UnreadNoticeProps) {
  if (problems.length === 0) return null;
  return (
    <Alert
      severity="error"
      action={
        <Button color="inherit" size="small" disabled={isLoading} onClick={onRetry}>
          Retry
        </Button>
      }
    >
      {/* Many folders can have failed for one reason. */}
      {[...new Set(problems)].map((problem) => (
        <div key={problem}>{problem} </div>
      ))}
    </Alert>
  );
}

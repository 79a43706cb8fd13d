/** Says above the records why some of them couldn't be read, and offers another try. */
import Alert from "@mui/material/Alert";
import Button from "@mui/material/Button";

interface UnreadNoticeProps {
  /** Nothing is shown without any. */
  problems: readonly string[];
  severity?: "error" | "warning";
  isLoading: boolean;
  onRetry(): void;
}

export function UnreadNotice(props: UnreadNoticeProps) {
  const { problems, severity = "error", isLoading, onRetry } = props;
  if (problems.length === 0) return null;
  return (
    <Alert
      severity={severity}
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

/** Takes the place of holdings that couldn't be read. */
import { MinimalistIcon } from "../../shell/icons";
import { EmptyState } from "../../shell/page/empty-state";

interface LoadFailureProps {
  /** "mutual funds" */
  of: string;
  onRetry(): void;
}

export function LoadFailure({ of, onRetry }: LoadFailureProps) {
  return (
    <EmptyState
      icon={<MinimalistIcon name="alert-circle" strokeWidth={1.5} />}
      headline={`We couldn't load your ${of}.`}
      buttonText="Retry"
      buttonSx={{ mt: 2 }}
      onButtonClick={onRetry}
    />
  );
}

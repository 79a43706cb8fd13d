/** Takes the place of mutual funds that couldn't be read. */
import { MinimalistIcon } from "../../shell/icons";
import { EmptyState } from "../../shell/page/empty-state";

export function LoadFailure({ onRetry }: { onRetry(): void }) {
  return (
    <EmptyState
      icon={<MinimalistIcon name="alert-circle" strokeWidth={1.5} />}
      headline="We couldn't load your mutual funds."
      buttonText="Retry"
      buttonSx={{ mt: 2 }}
      onButtonClick={onRetry}
    />
  );
}

/** Draws what was read of some folios, or says why it couldn't be read and offers another try. */
import Box from "@mui/material/Box";
import { type ReactNode, useReducer } from "react";
import { messageOf } from "../../shell/message-of";
import { EmptyState } from "../../shell/page/empty-state";
import { Loading, outdated } from "../../shell/page/loading";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { useReading } from "../page/use-reading";

/** Like `useReading`. There is no question while there are no folios; `retry` repeats it. */
export function useFigures<Data>(
  failure: string,
  question: string | null,
  read: () => Promise<Data>,
) {
  const [occasion, retry] = useReducer((last: number) => last + 1, 0);
  const reading = useReading(failure, question, occasion, read);
  return { ...reading, hasQuestion: question !== null, retry };
}

interface FiguresProps<Data> {
  of: ReturnType<typeof useFigures<Data>>;
  /** For a failure without words of its own. */
  failure: string;
  noFolios?: { headline: string; description: string };
  children(data: Data): ReactNode;
}

const NO_FOLIOS = {
  headline: "No folios to show",
  description: "There are no folios in the current view.",
};

export function Figures<Data>(props: FiguresProps<Data>) {
  const { of, failure, noFolios = NO_FOLIOS, children } = props;
  const { data, isOutdated, error, hasQuestion, retry } = of;
  if (!hasQuestion) return <EmptyState {...noFolios} />;
  if (error) {
    const problem = messageOf(error) || failure;
    return <UnreadNotice problems={[problem]} isLoading={false} onRetry={retry} />;
  }
  if (data === null) {
    return <Loading />;
  }
  return (
    <Box aria-busy={isOutdated} sx={isOutdated ? outdated : undefined}>
      {children(data)}
    </Box>
  );
}

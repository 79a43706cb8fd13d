/** Draws what was read of some folios, or says why it couldn't be read and offers another try. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import { type ReactNode, useReducer } from "react";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { outdated, useReading } from "../page/use-reading";

/** Like `useReading`; `retry` asks the same question once more. */
export function useFigures<Data>(
  failure: string,
  question: string | null,
  read: () => Promise<Data>,
) {
  const [occasion, retry] = useReducer((last: number) => last + 1, 0);
  return { ...useReading(failure, question, occasion, read), retry };
}

interface FiguresProps<Data> {
  of: ReturnType<typeof useFigures<Data>>;
  /** For a failure without words of its own. */
  failure: string;
  children(data: Data): ReactNode;
}

export function Figures<Data>({ of, failure, children }: FiguresProps<Data>) {
  const { data, isOutdated, error, retry } = of;
  if (error) {
    const problem = (error instanceof Error && error.message) || failure;
    return <UnreadNotice problems={[problem]} isLoading={false} onRetry={retry} />;
  }
  if (data === null) {
    return (
      <Box sx={{ display: "grid", placeItems: "center", py: 8 }}>
        <CircularProgress aria-label="Loading" />
      </Box>
    );
  }
  return (
    <Box aria-busy={isOutdated} sx={isOutdated ? outdated : undefined}>
      {children(data)}
    </Box>
  );
}

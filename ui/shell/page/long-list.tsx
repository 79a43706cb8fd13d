/**
 * Draws of a long list first what is in sight. The rest follows by itself, in steps between which the
 * page can be used; each child needs a key, by which it stays where it is when others come or go.
 */
import Typography from "@mui/material/Typography";
import { type Key, type ReactElement, useDeferredValue, useEffect, useState } from "react";

/** As many children come as a whole. */
const SHORT = 36;
/** About as many as a large window shows. */
const FIRST = 16;
const STEP = 24;

export function LongList({ children }: { children: readonly ReactElement[] }) {
  const atOnce = children.length > SHORT ? FIRST : SHORT;
  const [drawn, setDrawn] = useState<ReadonlySet<Key | null>>(new Set());
  // Not a transition, which would go before what a page itself defers, such as another filter.
  const deferred = useDeferredValue(drawn);
  const isDrawn = ({ key }: ReactElement, at: number) => at < atOnce || deferred.has(key);
  const shown: ReactElement[] = [];
  // A title comes with the first card below it, or that card would stand below another title.
  let titles: ReactElement[] = [];
  for (const [at, child] of children.entries())
    if (child.type === Typography) titles = [child];
    else if (isDrawn(child, at)) {
      shown.push(...titles, child);
      titles = [];
    }
  useEffect(() => {
    const next = children.filter((child, at) => !isDrawn(child, at)).slice(0, STEP);
    const keys = new Set([...shown, ...next].map(({ key }) => key));
    const isAsked = keys.size === drawn.size && [...keys].every((key) => drawn.has(key));
    if (!isAsked) setDrawn(keys);
  });
  return shown;
}

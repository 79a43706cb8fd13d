/**
 * Draws of a long list first what is in sight. The rest follows by itself, in steps between which the
 * page can be used; each child needs a key, by which it stays where it is when others come or go.
 */
import { type Key, type ReactElement, startTransition, useEffect, useState } from "react";

/** More than a large window shows. Shorter lists come as a whole. */
const AT_ONCE = 36;
const STEP = 24;

interface LongListProps {
  children: readonly ReactElement[];
  atOnce?: number;
}

export function LongList({ children, atOnce = AT_ONCE }: LongListProps) {
  const [drawn, setDrawn] = useState<ReadonlySet<Key | null>>(new Set());
  const isDrawn = ({ key }: ReactElement, at: number) => at < atOnce || drawn.has(key);
  const shown = children.filter(isDrawn);
  useEffect(() => {
    const next = children.filter((child, at) => !isDrawn(child, at)).slice(0, STEP);
    if (next.length === 0 && drawn.size === shown.length) return;
    startTransition(() => setDrawn(new Set([...shown, ...next].map(({ key }) => key))));
  });
  return shown;
}

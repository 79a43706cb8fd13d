/** Where the keyboard goes on after some work: disabled meanwhile, a control loses the focus. */
import { type RefObject, useEffect, useRef } from "react";

/** The element with this ref gets the focus each time the work has ended. */
export function useFocusAfter<Place extends HTMLElement>(
  isRunning: boolean,
): RefObject<Place | null> {
  const place = useRef<Place>(null);
  const wasRunning = useRef(false);
  useEffect(() => {
    if (wasRunning.current && !isRunning) place.current?.focus();
    wasRunning.current = isRunning;
  }, [isRunning]);
  return place;
}

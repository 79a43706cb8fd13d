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

/** The field gets the focus, and so comes into view, each time something is wrong with it. */
export function useFocusWhenWrong(field: RefObject<HTMLElement | null>, problem: string): void {
  useEffect(() => {
    if (problem) field.current?.focus();
  }, [field, problem]);
}

/**
 * For a place whose content is drawn anew: when the control with the focus goes, the first one that
 * has come gets it. Spread the answer over the element of the place; what its dialogs do counts as well.
 */
export function useFocusKept<Place extends HTMLElement>() {
  const ref = useRef<Place>(null);
  const hasFocus = useRef(false);
  useEffect(() => {
    if (hasFocus.current && document.activeElement === document.body)
      ref.current?.querySelector("button")?.focus({ preventScroll: true });
  });
  return {
    ref,
    onFocus: () => {
      hasFocus.current = true;
    },
    // A control that is taken away doesn't tell, and one that is disabled only that it has lost it.
    onBlur: ({ relatedTarget }: { relatedTarget: Element | null }) => {
      if (relatedTarget) hasFocus.current = false;
    },
  };
}

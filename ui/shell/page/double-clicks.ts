/**
 * Many people double-click everything. When the first click has led to another page, has opened or
 * closed a dialog or a menu, or has taken its own button away, the second one was meant for what stood
 * there before, and must not press what stands there now: the question before a delete could be
 * answered without having been seen.
 */
import { useEffect } from "react";

export function useHarmlessDoubleClicks(): void {
  useEffect(() => {
    let first: ReturnType<typeof placeOf> | undefined;
    const hear = (event: MouseEvent) => {
      const place = placeOf(event.target as Element);
      if (event.detail < 2) first = place;
      else if (
        first &&
        first.target !== place.target &&
        (first.address !== place.address ||
          first.layer !== place.layer ||
          first.button?.isConnected === false)
      ) {
        event.preventDefault();
        event.stopPropagation();
      }
    };
    document.addEventListener("click", hear, true);
    return () => document.removeEventListener("click", hear, true);
  }, []);
}

function placeOf(target: Element) {
  return {
    target,
    button: target.closest("a, button"),
    address: location.hash,
    layer: target.closest("[role=dialog], .MuiModal-root"),
  };
}

/**
 * Many people double-click everything. When the first click has led to another page, the second one
 * was meant for what stood there before, and must not press what stands there now.
 */
import { useEffect } from "react";

export function useHarmlessDoubleClicks(): void {
  useEffect(() => {
    let first: { place: EventTarget | null; address: string } | undefined;
    const hear = (event: MouseEvent) => {
      if (event.detail < 2) first = { place: event.target, address: location.hash };
      else if (first && first.place !== event.target && first.address !== location.hash) {
        event.preventDefault();
        event.stopPropagation();
      }
    };
    document.addEventListener("click", hear, true);
    return () => document.removeEventListener("click", hear, true);
  }, []);
}

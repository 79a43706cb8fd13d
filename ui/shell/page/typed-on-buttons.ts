/**
 * Somebody who goes on by Tab once too often types a text on a button. The spaces in it must press nothing:
 * "Cancel" would take the whole form along, and the next words would press what stands on the page behind it.
 */
import { useEffect } from "react";

/** A menu that opens loses nothing. */
const HARMFUL = ":is(button, a, [role=button]):not([aria-haspopup])";

export function useHarmlessTyping(): void {
  useEffect(() => {
    /** Where the last key was a letter. */
    let typedOn: EventTarget | null = null;
    let isText = false;
    const hear = (event: KeyboardEvent) => {
      const { type, key, target } = event;
      if (key === " " || key === "Enter") {
        if (type === "keydown" && !event.repeat) {
          isText = target === typedOn;
          // Who means the button presses it again.
          typedOn = null;
        }
        if (!isText) return;
        event.preventDefault();
        event.stopPropagation();
      } else if (type === "keydown" && key.length === 1 && !event.ctrlKey && !event.metaKey)
        typedOn = (target as Element).matches(HARMFUL) ? target : null;
    };
    const forget = () => {
      typedOn = null;
    };
    document.addEventListener("keydown", hear, true);
    document.addEventListener("keyup", hear, true);
    document.addEventListener("focusin", forget);
    return () => {
      document.removeEventListener("keydown", hear, true);
      document.removeEventListener("keyup", hear, true);
      document.removeEventListener("focusin", forget);
    };
  }, []);
}

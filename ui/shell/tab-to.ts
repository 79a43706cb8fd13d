import type { KeyboardEvent } from "react";

/** For `onKeyDown`: Tab leads on to this field, past the buttons in between. Shift+Tab still reaches them. */
export function tabTo(find: () => HTMLElement | null | undefined) {
  return (event: KeyboardEvent) => {
    const next = event.key === "Tab" && !event.shiftKey && find();
    if (!next) return;
    event.preventDefault();
    next.focus();
    // As Tab does by itself: what is typed takes the place of what stood there.
    if (next instanceof HTMLInputElement) next.select();
  };
}

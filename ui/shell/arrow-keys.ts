/** One stop for the Tab key in a row of buttons: from there the arrow keys go on, round and round. */
import type { KeyboardEvent } from "react";

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };

export function goOnWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key];
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>("[tabindex]")];
  const at = buttons.indexOf(document.activeElement as HTMLElement);
  if (!step || at < 0) return;
  buttons.at((at + step) % buttons.length)?.focus();
  event.preventDefault();
}

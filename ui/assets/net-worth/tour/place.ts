/** Where a step's card stands: in the middle of the window, or beside what the step points at. */
import { type RefObject, useEffectEvent, useLayoutEffect, useState } from "react";
import type { TourTarget } from "./steps";

const POLL_MS = 100;
const MAX_TARGET_WAIT_MS = 5000;
/** In pixels, from the target to the card. */
const BELOW = 28;
const BESIDE = 24;
/** Kept free at the edges of the window. */
const MARGIN = 8;
/** From the tail to the card's nearest corner. */
const CORNER = 20;

interface Size {
  width: number;
  height: number;
}

export interface Box extends Size {
  left: number;
  top: number;
}

export interface Place {
  left: number;
  top: number;
  tail?: { side: "left" | "top" | "bottom"; offset: number };
  /** Around the target. */
  frame?: Box;
}

export function placeCard(card: Size, room: Size, target?: Box, isInSidebar = false): Place {
  const left = (wanted: number) => within(wanted, MARGIN, room.width - card.width - MARGIN);
  const top = (wanted: number) => within(wanted, MARGIN, room.height - card.height - MARGIN);
  if (!target)
    return { left: left((room.width - card.width) / 2), top: top((room.height - card.height) / 2) };

  const x = target.left + target.width / 2;
  const y = target.top + target.height / 2;
  if (isInSidebar) {
    const place = {
      left: left(target.left + target.width + BESIDE),
      top: top(y - card.height / 2),
    };
    const offset = within(y - place.top, CORNER, card.height - CORNER);
    return { ...place, tail: { side: "left", offset } };
  }
  const below = target.top + target.height + BELOW;
  const above = target.top - card.height - BELOW;
  const isAbove = below !== top(below) && above === top(above);
  const place = { left: left(x - card.width / 2), top: top(isAbove ? above : below) };
  const offset = within(x - place.left, CORNER, card.width - CORNER);
  return { ...place, tail: { side: isAbove ? "bottom" : "top", offset } };
}

/** The lower limit counts where there is no room for both. */
const within = (value: number, lowest: number, highest: number) =>
  Math.max(Math.min(value, highest), lowest);

/**
 * Follows the target wherever it goes: the sidebar is still opening, figures arrive, the window gets
 * another size. Null until it is there.
 */
export function usePlace(
  card: RefObject<HTMLElement | null>,
  target: TourTarget | undefined,
  onMissing: () => void,
): Place | null {
  const [place, setPlace] = useState<Place | null>(null);
  const giveUp = useEffectEvent(onMissing);

  useLayoutEffect(() => {
    let lastSeen = performance.now();
    const moveTo = (place: Place) =>
      setPlace((old) => (JSON.stringify(old) === JSON.stringify(place) ? old : place));
    const look = () => {
      const { offsetWidth: width, offsetHeight: height } = card.current!;
      const room = { width: window.innerWidth, height: window.innerHeight };
      if (!target) return moveTo(placeCard({ width, height }, room));
      const box = boxOf(target.selector);
      if (box) {
        lastSeen = performance.now();
        const frame = grown(box, target.inset);
        moveTo({ ...placeCard({ width, height }, room, box, Boolean(target.menu)), frame });
      } else if (performance.now() - lastSeen > MAX_TARGET_WAIT_MS) giveUp();
    };
    setPlace(null);
    look();
    const timer = setInterval(look, POLL_MS);
    window.addEventListener("resize", look);
    return () => {
      clearInterval(timer);
      window.removeEventListener("resize", look);
    };
  }, [card, target]);

  return place;
}

/** Of an element that can be seen, where need be after scrolling. */
function boxOf(selector: string): Box | null {
  const element = document.querySelector(selector);
  element?.scrollIntoView({ block: "center" });
  const box = element?.getBoundingClientRect();
  return box && box.width >= 1 && box.height >= 1 ? box : null;
}

const grown = ({ left, top, width, height }: Box, by: number): Box => ({
  left: left - by,
  top: top - by,
  width: width + 2 * by,
  height: height + 2 * by,
});

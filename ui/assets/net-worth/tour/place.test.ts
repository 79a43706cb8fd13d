/*
 * Runs `placeCard` through a table of windows and targets, with one card of 300 by 200. Each case
 * gives the expected corner and, where there is a target, the tail's side and offset in the same
 * flat object.
 */
import { expect, test } from "vitest";
import { placeCard } from "./place";

const CARD = { width: 300, height: 200 };
const ROOM = { width: 1280, height: 800 };
const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  width,
  height,
});

// In "below", the target's middle is at 700, so left is 700 - 150 = 550, top is 100 + 50 + 28 =
// 178, and the tail sits at 700 - 550 = 150.
test.each([
  ["in the middle", ROOM, undefined, false, { left: 490, top: 300 }],
  ["below", ROOM, box(600, 100, 200, 50), false, { left: 550, top: 178, side: "top", offset: 150 }],
  ["at the edge", ROOM, box(80, 5, 40, 40), false, { left: 8, top: 73, side: "top", offset: 92 }],
  [
    "above, where there is no room below",
    ROOM,
    box(600, 700, 200, 50),
    false,
    { left: 550, top: 472, side: "bottom", offset: 150 },
  ],
  [
    "over what it is about, where there is no room at all",
    { width: 400, height: 260 },
    box(100, 100, 200, 50),
    false,
    { left: 50, top: 52, side: "top", offset: 150 },
  ],
  ["beside", ROOM, box(12, 300, 200, 32), true, { left: 236, top: 216, side: "left", offset: 100 }],
  [
    "beside what is at the foot of the window",
    ROOM,
    box(12, 740, 200, 32),
    true,
    { left: 236, top: 592, side: "left", offset: 164 },
  ],
])("the card stands %s", (_, room, target, isInSidebar, { left, top, ...tail }) => {
  const place = placeCard(CARD, room, target, isInSidebar);
  // Spreading a missing tail adds nothing, so the case without a target compares left and top
  // alone.
  expect({ left: place.left, top: place.top, ...place.tail }).toEqual({ left, top, ...tail });
});

/*
 * Crowds thirty narrow slices onto the right side of a ring and checks that `placeLabels` keeps
 * their names apart, outside the ring and within the drawing.
 */
import { expect, test } from "vitest";
import { placeLabels } from "./pie-labels";

const ring = { x: 300, y: 180, inner: 50, outer: 140 };
const drawing = { height: 400, lineHeight: 18 };

test("the names of many small slices cover neither each other nor the ring", () => {
  // One large slice, and thirty that share a tenth of the ring beside three o'clock.
  const small = Math.PI / 5 / 30;
  const arcs = Array.from({ length: 30 }, (_, at) => ({
    startAngle: Math.PI / 2 + at * small,
    endAngle: Math.PI / 2 + (at + 1) * small,
  }));
  const whole = { startAngle: -1.3 * Math.PI, endAngle: Math.PI / 2 };
  const [, ...names] = placeLabels([whole, ...arcs], ring, drawing).map(({ outside }) => outside);
  // Thirty lines of 18 would need 540 of the 400 available, so the step shrinks to about 13.3,
  // just above the 12 demanded. The fallback of -12 makes the first name stand below 0.
  for (const [at, { x, y }] of names.entries()) {
    expect(y - (names[at - 1]?.y ?? -12)).toBeGreaterThan(12);
    expect(Math.hypot(x - ring.x, y - ring.y)).toBeGreaterThan(ring.outer);
  }
  expect(names.at(-1)?.y).toBeLessThan(drawing.height);
});

/** Where the two texts of each slice stand, so that no name covers another one or the ring. */
export interface Ring {
  x: number;
  y: number;
  inner: number;
  outer: number;
}

interface Arc {
  /** Radians, clockwise from twelve o'clock. */
  startAngle: number;
  endAngle: number;
}

export interface Label {
  inside: {
    x: number;
    y: number;
    /** Whether a text of this size stays within the slice. */
    fits(width: number, height: number): boolean;
  };
  outside: {
    x: number;
    y: number;
    anchor: "start" | "end";
    /** From here to the edge of a drawing that is so wide. */
    room(width: number): number;
  };
}

const DISTANCE = 20;
const PADDING = 5;

export function placeLabels(
  arcs: readonly Arc[],
  ring: Ring,
  { height, lineHeight }: { height: number; lineHeight: number },
): Label[] {
  const radius = ring.outer + DISTANCE;
  const names = arcs.map(({ startAngle, endAngle }) => {
    const angle = (startAngle + endAngle) / 2;
    return { angle, isRight: Math.sin(angle) > 1e-9, y: ring.y - radius * Math.cos(angle) };
  });
  for (const isRight of [true, false])
    spread(
      names.filter((name) => name.isRight === isRight),
      height,
      lineHeight,
    );
  return names.map(({ angle, isRight, y }, at) => {
    const { startAngle, endAngle } = arcs[at] as Arc;
    // A name that had to give way stays outside the ring.
    const beside = Math.sqrt(Math.max(radius ** 2 - (y - ring.y) ** 2, 0));
    const away = Math.max(beside, Math.abs(radius * Math.sin(angle)));
    const x = ring.x + (isRight ? away : -away);
    const middle = (ring.inner + ring.outer) / 2;
    const length = middle * Math.abs(endAngle - startAngle) - 2 * PADDING;
    return {
      inside: {
        x: ring.x + middle * Math.sin(angle),
        y: ring.y - middle * Math.cos(angle),
        fits: (width, textHeight) =>
          length >= Math.abs(Math.cos(angle)) * width + Math.abs(Math.sin(angle)) * textHeight &&
          ring.outer - ring.inner >= width,
      },
      outside: {
        x,
        y,
        anchor: isRight ? "start" : "end",
        room: (width) => (isRight ? width - x : x),
      },
    };
  });
}

/** Moves the names of one side apart, down as far as there is room and then up. */
function spread(names: { y: number }[], height: number, lineHeight: number): void {
  const inOrder = names.sort((a, b) => a.y - b.y);
  const step = Math.min(lineHeight, height / Math.max(inOrder.length, 1));
  let free = step / 2;
  for (const name of inOrder) {
    name.y = Math.max(name.y, free);
    free = name.y + step;
  }
  let last = height - step / 2;
  for (const name of inOrder.reverse()) {
    name.y = Math.min(name.y, last);
    last = name.y - step;
  }
}

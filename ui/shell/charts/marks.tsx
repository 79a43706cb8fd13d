/**
 * The parts of a chart as people meet them: each is a button with a name, tells more under the pointer
 * or when the keyboard reaches it, and can be chosen. `markOf` goes on the element of each part.
 */
import Box from "@mui/material/Box";
import Popper, { type PopperProps } from "@mui/material/Popper";
import type { Theme } from "@mui/material/styles";
import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from "react";
import { goOnWithArrows } from "../arrow-keys";

interface MarksProps {
  /** What the chart shows, for screen readers. */
  label: string;
  /** What is told about the part with this number. */
  panel(mark: number): ReactNode;
  onChoose?(mark: number): void;
  /** The panel stands at the right of the pointer in place of above it. */
  isAside?: boolean;
  /** The drawing. It isn't drawn again while the pointer moves over it. */
  children: ReactNode;
}

/** Tab reaches the first one, from where the arrow keys go on. */
export function markOf(mark: number, name: string) {
  return {
    "data-mark": mark,
    role: "button",
    "aria-label": name,
    tabIndex: mark === 0 ? 0 : -1,
  } as const;
}

export function Marks({ label, panel, onChoose, isAside, children }: MarksProps) {
  const [shown, setShown] = useState<number | null>(null);
  const place = useRef(new DOMRect());
  const popper: PopperProps["popperRef"] = useRef(null);
  const anchor = useMemo(() => ({ getBoundingClientRect: () => place.current }), []);

  const show = (mark: number | null, at: DOMRect) => {
    place.current = at;
    setShown(mark);
    popper.current?.update();
  };
  const choose = (target: EventTarget) => {
    const mark = numberOf(target);
    if (mark === null || !onChoose) return;
    setShown(null);
    onChoose(mark);
  };
  return (
    <Box
      role="group"
      aria-label={label}
      onPointerMove={({ target, clientX, clientY }) =>
        show(numberOf(target), new DOMRect(clientX, clientY))
      }
      onPointerLeave={() => setShown(null)}
      onFocus={({ target }) => {
        if (target.matches(":focus-visible"))
          show(numberOf(target), target.getBoundingClientRect());
      }}
      onBlur={() => setShown(null)}
      onClick={({ target }) => choose(target)}
      onKeyDown={(event) => {
        goOnWithArrows(event);
        if (event.key === "Escape") setShown(null);
        if (event.key !== "Enter" && event.key !== " ") return;
        event.preventDefault();
        choose(event.target);
      }}
      sx={[marks, Boolean(onChoose) && { "& [data-mark]": { cursor: "pointer" } }]}
    >
      {children}
      {shown !== null && (
        <Popper
          open
          anchorEl={anchor}
          popperRef={popper}
          placement={isAside ? "top-start" : "top"}
          modifiers={[{ name: "offset", options: { offset: isAside ? [15, 10] : [0, 8] } }]}
          sx={{ zIndex: "tooltip", pointerEvents: "none" }}
        >
          {panel(shown)}
        </Popper>
      )}
    </Box>
  );
}

function numberOf(target: EventTarget): number | null {
  const mark = (target as Element).closest<HTMLElement | SVGElement>("[data-mark]");
  return mark ? Number(mark.dataset.mark) : null;
}

/** The element's width in pixels, now and whenever it changes; 0 before it is known. */
export function useWidth<Place extends HTMLElement>() {
  const place = useRef<Place>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const element = place.current;
    if (!element) return;
    const measure = () => setWidth(element.clientWidth);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [place, width] as const;
}

const marks = ({ palette, typography }: Theme) => ({
  "& svg": { display: "block", overflow: "visible", fontFamily: typography.fontFamily },
  "& [data-mark]": { cursor: "default", outline: "none" },
  "& text": { pointerEvents: "none" },
  "& [data-mark]:focus-visible > :is(rect, path)": {
    stroke: palette.text.primary,
    strokeWidth: 4,
  },
});

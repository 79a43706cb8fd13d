/** Shares of a whole as the slices of a ring, each with its amount inside and its name outside. */
import Box from "@mui/material/Box";
import { useTheme } from "@mui/material/styles";
import { type PieArcDatum, pie, arc as ringOf } from "d3-shape";
import type { ReactNode } from "react";
import { Marks, markOf, useWidth } from "./marks";
import { type Label, placeLabels, type Ring } from "./pie-labels";
import { formatShare } from "./shares";
import { fitted, readableOn, readableShade, widthOf } from "./texts";

interface Slice {
  name: string;
  /** For screen readers, when the name is a short one. */
  fullName?: string;
  /** Above 0; what the slice is sized by. */
  value: number;
  /** The value as it is written on the slice. */
  amount: string;
  /** Share of the whole, in percent. */
  percentage: number;
  color: string;
}

interface PieProps<Row extends Slice> {
  label: string;
  slices: readonly Row[];
  height: number;
  /** Outer radius as a share of what would fit. */
  outerShare: number;
  panel(slice: Row): ReactNode;
  onChoose?(slice: Row): void;
}

const INNER_SHARE = 0.3;
const GAP = (3 * Math.PI) / 180;
const LOOK = { fontSize: 14, fontWeight: 500 };
const LINE_HEIGHT = 18;
/** On both sides together, as long as half of the width is left for the ring. */
const ROOM_FOR_NAMES = 320;

export function Pie<Row extends Slice>(props: PieProps<Row>) {
  const { label, slices, height, outerShare, panel, onChoose } = props;
  const theme = useTheme();
  const [place, width] = useWidth<HTMLDivElement>();
  const largest = Math.min(Math.max(width - ROOM_FOR_NAMES, width / 2), height - 10) / 2;
  const ring: Ring = {
    x: width / 2,
    y: height * 0.45,
    inner: largest * INNER_SHARE,
    outer: largest * outerShare,
  };
  const arcs = width > 0 ? arcsOf(slices) : [];
  const labels = placeLabels(arcs, ring, { height, lineHeight: LINE_HEIGHT });
  const draw = ringOf<PieArcDatum<Row>>().innerRadius(ring.inner).outerRadius(ring.outer);
  return (
    <Box ref={place} sx={{ height }}>
      <Marks
        label={label}
        panel={(mark) => slices[mark] && panel(slices[mark])}
        onChoose={onChoose && ((mark) => slices[mark] && onChoose(slices[mark]))}
      >
        <svg width="100%" height={height} role="presentation">
          {arcs.map((arc, at) => {
            const { name, fullName = name, amount, percentage, color } = arc.data;
            const { inside, outside } = labels[at] as Label;
            const share = formatShare(percentage);
            const isAmountInside = inside.fits(widthOf(amount, LOOK, theme), LINE_HEIGHT);
            const room = outside.room(width);
            // An amount without room inside goes behind the name, as long as it doesn't shorten it.
            const inFull = `${name} (${share}) ${amount}`;
            const isAmountOutside = !isAmountInside && widthOf(inFull, LOOK, theme) <= room;
            const nameRoom = room - widthOf(` (${share})`, LOOK, theme);
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: a slice is its place
              <g key={at} {...markOf(at, `${fullName}, ${share}, ${amount}`)}>
                <path
                  d={draw(arc) ?? undefined}
                  fill={color}
                  transform={`translate(${ring.x},${ring.y})`}
                />
                {isAmountInside && (
                  <text
                    {...LOOK}
                    x={inside.x}
                    y={inside.y}
                    textAnchor="middle"
                    dominantBaseline="central"
                    fill={readableOn(color)}
                  >
                    {amount}
                  </text>
                )}
                <text
                  {...LOOK}
                  x={outside.x}
                  y={outside.y}
                  textAnchor={outside.anchor}
                  dominantBaseline="central"
                  fill={readableShade(color, theme)}
                >
                  {isAmountOutside ? inFull : `${fitted(name, nameRoom, LOOK, theme)} (${share})`}
                </text>
              </g>
            );
          })}
        </svg>
      </Marks>
    </Box>
  );
}

/** Against the clock from three o'clock on, in the order of the rows. */
function arcsOf<Row extends Slice>(slices: readonly Row[]): PieArcDatum<Row>[] {
  const ring = pie<Row>()
    .value(({ value }) => value)
    .sort(null)
    .startAngle(Math.PI / 2)
    .endAngle((-3 * Math.PI) / 2)
    .padAngle(GAP);
  return ring([...slices]);
}

/**
 * Columns of money on both sides of a zero in the middle: what was put in stands above, what was taken
 * out hangs below. More columns than there is room for scroll, beside an axis that stands still.
 */
import Box from "@mui/material/Box";
import { type Theme, useTheme } from "@mui/material/styles";
import { scaleLinear } from "d3-scale";
import { curveMonotoneX, line } from "d3-shape";
import { type ReactNode, useLayoutEffect } from "react";
import { Marks, markOf, useWidth } from "../../../shell/charts/marks";
import { formatCurrencyShort } from "../../../shell/formats/money";
import { outlined } from "../look";

export interface Bar {
  /** Rupees. */
  amount: number;
  color: string;
}

export interface FlowColumn {
  /** Below the column. */
  label: string;
  /** For screen readers. */
  name: string;
  /** From zero on, one upon the other. */
  above: readonly Bar[];
  below: readonly Bar[];
  /** There is something to choose it for. */
  hasActivity: boolean;
  /** Where the line passes. */
  total?: number;
}

interface FlowChartProps {
  label: string;
  height: number;
  columns: readonly FlowColumn[];
  /** The axis runs from minus to plus this amount. */
  limit: number;
  /** How wide a column is where there is this much room. */
  columnWidth(room: number): number;
  lineColor?: string;
  /** `canChoose` where a click does something. */
  panel(column: number, canChoose: boolean): ReactNode;
  onChoose(column: number): void;
}

const Y_AXIS_WIDTH_PX = 72;
const TOP = 16;
const ROOM_FOR_LABELS = 28;
const BAR_SHARE = 0.8;
/** However small an amount is beside the others, it can be seen and met. */
const MIN_BAR_PX = 4;
const MIN_TARGET_PX = 12;

export function FlowChart(props: FlowChartProps) {
  const { label, height, columns, limit, columnWidth, lineColor, panel, onChoose } = props;
  const { palette } = useTheme();
  const [place, room] = useWidth<HTMLDivElement>();
  const step = columnWidth(room);
  const width = columns.length * step;
  // The latest columns are in view.
  useLayoutEffect(() => {
    place.current?.scrollTo({ left: width });
  }, [place, width]);

  const scale = scaleLinear([-limit, limit], [height - ROOM_FOR_LABELS, TOP]);
  const ticks = scale.ticks(5);
  const centreOf = (column: number) => (column + 0.5) * step;
  const canChoose = (mark: number) => columns[mark]?.hasActivity === true;
  const cursorOf = (mark: number) => ({ cursor: canChoose(mark) ? "pointer" : "default" });
  const lastWithBars = columns.findLastIndex(hasBars);
  const pathOf = line<FlowColumn>()
    .x((_, at) => centreOf(at))
    .y(({ total = 0 }) => scale(total))
    .curve(curveMonotoneX);

  return (
    <Box sx={frame}>
      <svg width={Y_AXIS_WIDTH_PX} height={height} aria-hidden style={{ flexShrink: 0 }}>
        {ticks.map((tick) => (
          <text key={tick} x={Y_AXIS_WIDTH_PX - 8} y={scale(tick)} textAnchor="end" dy="0.35em">
            {formatCurrencyShort(Math.abs(tick))}
          </text>
        ))}
      </svg>
      <Box ref={place} sx={{ flex: 1, minWidth: 0, overflowX: "auto", overflowY: "hidden" }}>
        <Marks
          label={label}
          panel={(mark) => panel(mark % columns.length, canChoose(mark))}
          onChoose={(mark) => canChoose(mark) && onChoose(mark)}
        >
          <svg width={width} height={height} role="presentation">
            {ticks.map((tick) => (
              <line
                key={tick}
                x2={width}
                y1={scale(tick)}
                y2={scale(tick)}
                stroke={tick === 0 ? palette.text.secondary : palette.divider}
                strokeDasharray={tick === 0 ? undefined : "3 3"}
              />
            ))}
            {columns.map(({ label, total }, at) => (
              <g key={label}>
                {total === undefined ? (
                  <rect
                    data-mark={at}
                    x={at * step}
                    width={step}
                    height={height}
                    fill="transparent"
                    style={cursorOf(at)}
                  />
                ) : (
                  // A point tells of its column, but only the bars can be chosen.
                  <circle
                    data-mark={columns.length + at}
                    cx={centreOf(at)}
                    cy={scale(total)}
                    r={8}
                    fill="transparent"
                    style={{ cursor: "default" }}
                  />
                )}
                <text x={centreOf(at)} y={height - 8} textAnchor="middle">
                  {label}
                </text>
              </g>
            ))}
            {columns.map(
              (column, at) =>
                hasBars(column) && (
                  <g
                    key={column.label}
                    {...markOf(at, column.name)}
                    role={column.hasActivity ? "button" : "img"}
                    tabIndex={at === lastWithBars ? 0 : -1}
                    style={cursorOf(at)}
                  >
                    <Bars column={column} x={centreOf(at)} width={step * BAR_SHARE} scale={scale} />
                  </g>
                ),
            )}
            {lineColor && (
              <g pointerEvents="none" fill="none" stroke={lineColor} strokeWidth={2}>
                <path d={pathOf(columns) ?? undefined} />
                {columns.map(({ label, total = 0 }, at) => (
                  <circle
                    key={label}
                    cx={centreOf(at)}
                    cy={scale(total)}
                    r={3.5}
                    fill={lineColor}
                    // Also seen on a bar of its colour.
                    stroke={palette.background.paper}
                    strokeWidth={1}
                  />
                ))}
              </g>
            )}
          </svg>
        </Marks>
      </Box>
    </Box>
  );
}

const hasBars = ({ above, below }: FlowColumn) =>
  [...above, ...below].some(({ amount }) => amount > 0);

interface BarsProps {
  column: FlowColumn;
  /** The middle. */
  x: number;
  width: number;
  scale(amount: number): number;
}

function Bars({ column, x, width, scale }: BarsProps) {
  const zero = scale(0);
  const heightOf = ({ amount }: Bar) =>
    amount > 0 ? Math.max(MIN_BAR_PX, zero - scale(amount)) : 0;
  const sum = (bars: readonly Bar[]) => bars.reduce((height, bar) => height + heightOf(bar), 0);
  const place = { x: x - width / 2, width };
  const up = Math.max(MIN_TARGET_PX, sum(column.above));
  const down = Math.max(MIN_TARGET_PX, sum(column.below));
  const draw = (bars: readonly Bar[], topOf: (before: number, height: number) => number) =>
    bars.map((bar, at) => {
      const height = heightOf(bar);
      const y = topOf(sum(bars.slice(0, at)), height);
      return <rect key={bar.color} {...place} y={y} height={height} fill={bar.color} />;
    });
  return (
    <>
      <g>
        {draw(column.above, (before, height) => zero - before - height)}
        {draw(column.below, (before) => zero + before)}
      </g>
      <rect {...place} y={zero - up} height={up + down} fill="transparent" />
    </>
  );
}

const frame = (theme: Theme) => ({
  ...outlined(theme),
  display: "flex",
  p: 1,
  userSelect: "none",
  "& text": {
    fontSize: 11,
    fontFamily: theme.typography.fontFamily,
    fill: theme.palette.text.secondary,
  },
});

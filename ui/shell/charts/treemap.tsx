/** Shares of a whole as tiles: the larger the amount, the larger the tile. */
import Box from "@mui/material/Box";
import { useTheme } from "@mui/material/styles";
import { hierarchy, treemap, treemapSquarify } from "d3-hierarchy";
import type { ReactNode } from "react";
import { Marks, markOf, useWidth } from "./marks";
import { fitted, readableOn, type TextLook, widthOf } from "./texts";

interface Tile {
  /** On the tile, when there is room. */
  name: string;
  /** For screen readers. */
  fullName: string;
  /** Above 0; what the tile is sized by. */
  value: number;
  /** The value as it is written on the tile. */
  amount: string;
  color: string;
  /** Stands for all that have no tile of their own, and so comes after them. */
  isRest?: boolean;
}

interface TileText extends TextLook {
  /** From the middle of the tile to the line. */
  y: number;
}

interface TreemapProps<Row extends Tile> {
  label: string;
  tiles: readonly Row[];
  height: number;
  nameLook: TileText;
  amountLook: TileText;
  panel(tile: Row): ReactNode;
  onChoose?(tile: Row): void;
}

/** Smaller tiles carry no text. */
const MIN_LABELLED = { width: 40, height: 36 };
const PADDING = 4;

export function Treemap<Row extends Tile>(props: TreemapProps<Row>) {
  const { label, tiles, height, nameLook, amountLook, panel, onChoose } = props;
  const theme = useTheme();
  const [place, width] = useWidth<HTMLDivElement>();
  const leaves = placed(tiles, width, height);
  const rows = leaves.map(({ data }) => data);
  return (
    <Box ref={place} sx={{ height }}>
      <Marks
        label={label}
        panel={(mark) => rows[mark] && panel(rows[mark])}
        onChoose={onChoose && ((mark) => rows[mark] && onChoose(rows[mark]))}
      >
        <svg width="100%" height={height} role="presentation">
          {leaves.map(({ data, x0, y0, x1, y1 }, at) => {
            const size = { width: x1 - x0, height: y1 - y0 };
            const room = size.width - 2 * PADDING;
            const hasText = size.width > MIN_LABELLED.width && size.height > MIN_LABELLED.height;
            const text = {
              x: x0 + size.width / 2,
              textAnchor: "middle",
              fill: readableOn(data.color),
            } as const;
            const middle = y0 + size.height / 2;
            const amountSize = Math.min(
              amountLook.fontSize,
              (amountLook.fontSize * room) / widthOf(data.amount, amountLook, theme),
            );
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: a tile is its place
              <g key={at} {...markOf(at, `${data.fullName}, ${data.amount}`)}>
                <rect
                  x={x0}
                  y={y0}
                  {...size}
                  fill={data.color}
                  stroke={theme.palette.background.paper}
                  strokeWidth={2}
                />
                {hasText && (
                  <>
                    <text {...text} {...fontOf(nameLook)} y={middle + nameLook.y}>
                      {fitted(data.name, room, nameLook, theme)}
                    </text>
                    <text
                      {...text}
                      {...fontOf(amountLook)}
                      fontSize={amountSize}
                      y={middle + amountLook.y}
                    >
                      {data.amount}
                    </text>
                  </>
                )}
              </g>
            );
          })}
        </svg>
      </Marks>
    </Box>
  );
}

const fontOf = ({ fontSize, fontWeight }: TextLook) => ({ fontSize, fontWeight });

const restOf = (tile: object) => Number("isRest" in tile && tile.isRest === true);

/** The largest comes first, or the tiles would lose their shape. */
function placed<Row extends Tile>(tiles: readonly Row[], width: number, height: number) {
  const whole = hierarchy<Row | { children: readonly Row[] }>({ children: tiles })
    .sum((tile) => ("value" in tile ? tile.value : 0))
    .sort((a, b) => restOf(a.data) - restOf(b.data) || (b.value ?? 0) - (a.value ?? 0));
  const layout = treemap<Row | { children: readonly Row[] }>()
    .tile(treemapSquarify.ratio(4 / 3))
    .size([width, height]);
  return tiles.length > 0 && width > 0
    ? (layout(whole).leaves() as unknown as (ReturnType<typeof layout> & { data: Row })[])
    : [];
}

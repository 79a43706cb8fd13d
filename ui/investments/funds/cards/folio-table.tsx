/** The folios of a group, sorted as the user likes. A click on one opens all that is known about it. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import type { GroupFolio } from "../../../../common/records/funds";
import { formatCurrencyShort, getReturnColor } from "../../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../../shell/privacy/masking";
import { usePrivacy } from "../../../shell/privacy/privacy-provider";
import { InlineSensitiveName } from "../../../shell/privacy/sensitive-data";
import { SortHeader } from "../../../shell/tables/sort-header";
import { formatPercent } from "../../performance-texts";
import { type FolioOrder, type FolioSortKey, sortedFolios } from "./folio-order";

/**
 * Typed by the sort keys, so a key without a label doesn't compile.
 */
const LABELS: Record<FolioSortKey, string> = {
  schemeName: "Scheme",
  investorName: "Investor",
  marketValue: "Current Value",
  gainLoss: "Profit / Loss",
  absoluteReturn: "Absolute Return",
};

interface FolioTableProps {
  folios: readonly GroupFolio[];
  /** Each column with its share of the width. The first one names the folio. */
  columns: readonly (readonly [key: FolioSortKey, width: string])[];
  /** Stands for a name that the statement didn't tell. */
  noInvestor: string;
  /**
   * Held by the owner, not here: GroupCard unmounts the table when it closes, and the chosen order
   * would be lost with it.
   */
  order: FolioOrder;
  onOrderChange(order: FolioOrder): void;
  /**
   * Gets the whole folio, from a click anywhere in its row.
   */
  onViewFolioDetail(folio: GroupFolio): void;
}

export function FolioTable(props: FolioTableProps) {
  const { folios, columns, noInvestor, order, onOrderChange, onViewFolioDetail } = props;
  const { isDataHidden } = usePrivacy();
  // A column that isn't active starts ascending, and the active one flips. From the card's first
  // order, market value descending, a click on that column gives ascending and the next one
  // descending; a click on another column gives that one ascending.
  const sortBy = (key: FolioSortKey) =>
    onOrderChange({ key, dir: key === order.key && order.dir === "asc" ? "desc" : "asc" });

  // What a column shows for a folio. Amounts are masked in privacy mode and the investor goes
  // through its own sensitive component, while scheme names and percentages are shown as they are.
  // Missing figures read as 0, the value they are also sorted by, so what is shown matches its
  // place in the list.
  const cellOf = (key: FolioSortKey, folio: GroupFolio) => {
    const { currentMarketValue, totalGainLoss, totalGainLossPercentage } = folio.unrealized;
    const short = (amount: number) =>
      maskCurrencyForDisplay(formatCurrencyShort(amount), isDataHidden);
    // Needs no default: each key that FolioSortKey allows returns from its own case.
    switch (key) {
      case "schemeName":
        return <Box sx={twoLines}>{folio.schemeName}</Box>;
      case "investorName":
        return folio.investorName ? <InlineSensitiveName value={folio.investorName} /> : noInvestor;
      case "marketValue":
        return short(currentMarketValue ?? 0);
      case "gainLoss":
        return short(totalGainLoss ?? 0);
      case "absoluteReturn":
        return formatPercent(totalGainLossPercentage ?? 0);
    }
  };

  return (
    <Box sx={{ overflowX: "auto" }}>
      <Table size="small" sx={table}>
        <TableHead>
          <TableRow>
            {columns.map(([key, width]) => (
              <SortHeader
                key={key}
                label={LABELS[key]}
                field={key}
                activeField={order.key}
                sortDir={order.dir}
                onSort={sortBy}
                align={isText(key) ? "left" : "right"}
                width={width}
              />
            ))}
          </TableRow>
        </TableHead>
        <TableBody>
          {sortedFolios(folios, order).map((folio) => (
            // The name is a button for the keyboard; its click arrives here like any other.
            <TableRow
              key={folio.id}
              hover
              onClick={() => onViewFolioDetail(folio)}
              sx={{ cursor: "pointer" }}
            >
              {columns.map(([key], at) => (
                <TableCell
                  key={key}
                  align={isText(key) ? "left" : "right"}
                  sx={{ color: colourOf(key, folio) }}
                >
                  {at === 0 ? (
                    <ButtonBase disableRipple sx={{ font: "inherit", textAlign: "start" }}>
                      {cellOf(key, folio)}
                    </ButtonBase>
                  ) : (
                    cellOf(key, folio)
                  )}
                </TableCell>
              ))}
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </Box>
  );
}

/**
 * Asked for the header and for the cells alike, so that a column's title lines up with its
 * content: words to the left, numbers to the right.
 */
const isText = (key: FolioSortKey) => key === "schemeName" || key === "investorName";

/** The gain has the colour of the return, so that both say the same. */
function colourOf(key: FolioSortKey, { unrealized }: GroupFolio): string | undefined {
  // A folio without a percentage gets the colour of 0. In the other columns undefined sets no
  // colour, and the cell keeps its usual one.
  const isGain = key === "gainLoss" || key === "absoluteReturn";
  return isGain ? getReturnColor(unrealized.totalGainLossPercentage ?? 0) : undefined;
}

/**
 * With the fixed layout the widths given for the columns hold, however long a scheme name is, and
 * long words break instead of spilling over. Below 520 pixels the table stops shrinking and the
 * box around it scrolls sideways. Tabular digits are equally wide, so figures stand in line from
 * row to row.
 */
const table = {
  tableLayout: "fixed",
  minWidth: 520,
  fontVariantNumeric: "tabular-nums",
  "& th, & td": { px: 1 },
  "& td": { overflowWrap: "anywhere" },
  // In line with the card's text.
  "& tr > :first-of-type": { pl: 2.5 },
  "& tr > :last-child": { pr: 2.5 },
  "& tr:last-child td": { borderBottom: "none" },
};

/**
 * Cuts a long scheme name after its second line. The clamp works only together with this display,
 * the orientation and the hidden overflow; without one of them the name would show in full or
 * spill out.
 */
const twoLines = {
  display: "-webkit-box",
  WebkitBoxOrient: "vertical",
  WebkitLineClamp: 2,
  overflow: "hidden",
};

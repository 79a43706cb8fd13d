/** Shows a long list page by page. */
import TablePagination from "@mui/material/TablePagination";
import { type ReactNode, useState } from "react";

export interface PagesOptions {
  /** How many rows a page can have. The choice stays, whatever list is shown. */
  sizes?: readonly [number, ...number[]];
  /** When one of these changes, the first page shows: what was searched for, which list it is. */
  anewWith?: readonly unknown[];
  /** The chosen number of rows, where it begins with another or outlasts what shows the list. */
  keptSize?: readonly [size: number, setSize: (size: number) => void];
}

export interface Pages<Row> {
  shown: readonly Row[];
  /** Counted from 0. */
  page: number;
  size: number;
  turnTo(page: number): void;
  /** Stands below the rows. */
  pager: ReactNode;
}

export function usePages<Row>(rows: readonly Row[], options: PagesOptions = {}): Pages<Row> {
  const { sizes = [10, 25, 50], anewWith = [] } = options;
  const ownSize = useState(sizes[0]);
  const [size, setSize] = options.keptSize ?? ownSize;
  const [chosen, setChosen] = useState({ page: 0, anewWith });
  if (anewWith.some((value, at) => !Object.is(value, chosen.anewWith[at])))
    setChosen({ page: 0, anewWith });
  // When rows have gone, their page has too.
  const lastPage = Math.max(0, Math.ceil(rows.length / size) - 1);
  const page = Math.min(chosen.page, lastPage);
  return {
    page,
    size,
    turnTo: (page) => setChosen((last) => ({ ...last, page })),
    shown: rows.slice(page * size, (page + 1) * size),
    pager: (
      <Pager
        count={rows.length}
        page={page}
        size={size}
        sizes={sizes}
        onTurn={(page) => setChosen({ page, anewWith })}
        onResize={(size) => {
          setSize(size);
          setChosen({ page: 0, anewWith });
        }}
      />
    ),
  };
}

interface PagerProps {
  /** Of all rows. */
  count: number;
  page: number;
  size: number;
  sizes: readonly number[];
  onTurn(page: number): void;
  onResize(size: number): void;
}

/** By itself for a list of which the window only ever has one page. */
export function Pager({ count, page, size, sizes, onTurn, onResize }: PagerProps) {
  return (
    <TablePagination
      component="div"
      count={count}
      page={page}
      onPageChange={(_, page) => onTurn(page)}
      rowsPerPage={size}
      rowsPerPageOptions={[...sizes]}
      onRowsPerPageChange={(event) => onResize(Number(event.target.value))}
      sx={{ "& .MuiTablePagination-toolbar": { px: 0 } }}
    />
  );
}

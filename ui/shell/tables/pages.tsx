/** Shows a long list page by page. */
import TablePagination from "@mui/material/TablePagination";
import { type ReactNode, useState } from "react";

interface Pages<Row> {
  shown: readonly Row[];
  /** Stands below the rows. */
  pager: ReactNode;
  goToStart(): void;
}

/** Whoever uses it decides when the list begins anew; the number of rows on a page stays. */
export function usePages<Row>(
  rows: readonly Row[],
  sizes: readonly [number, ...number[]] = [10, 25, 50],
): Pages<Row> {
  const [size, setSize] = useState(sizes[0]);
  const [wanted, setWanted] = useState(0);
  // When rows have gone, their page has too.
  const page = Math.min(wanted, Math.max(0, Math.ceil(rows.length / size) - 1));
  return {
    shown: rows.slice(page * size, (page + 1) * size),
    goToStart: () => setWanted(0),
    pager: (
      <TablePagination
        component="div"
        count={rows.length}
        page={page}
        onPageChange={(_, chosen) => setWanted(chosen)}
        rowsPerPage={size}
        rowsPerPageOptions={[...sizes]}
        onRowsPerPageChange={(event) => {
          setSize(Number(event.target.value));
          setWanted(0);
        }}
        sx={{ "& .MuiTablePagination-toolbar": { px: 0 } }}
      />
    ),
  };
}

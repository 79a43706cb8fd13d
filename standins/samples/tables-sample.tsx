import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import { useState } from "react";
import { flushTable } from "../../ui/shell/tables/look";
import { usePages } from "../../ui/shell/tables/pages";
import { type SortDirection, SortHeader } from "../../ui/shell/tables/sort-header";
import type { Sample } from "./page";
import { State, States } from "./state";

const NUMBERS = Array.from({ length: 23 }, (_, index) => index + 1);

function Content() {
  const [sortDir, setSortDir] = useState<SortDirection>("asc");
  const rows = sortDir === "asc" ? NUMBERS : [...NUMBERS].reverse();
  const { shown, pager } = usePages(rows, { sizes: [5, 10], anewWith: [sortDir] });
  return (
    <States>
      <State name="Sorted and paged">
        <div>
          <Table size="small" sx={flushTable}>
            <TableHead>
              <TableRow>
                <SortHeader
                  label="Number"
                  field="number"
                  activeField="number"
                  sortDir={sortDir}
                  onSort={() => setSortDir(sortDir === "asc" ? "desc" : "asc")}
                />
                <TableCell align="right">Square</TableCell>
              </TableRow>
            </TableHead>
            <TableBody>
              {shown.map((number) => (
                <TableRow key={number}>
                  <TableCell>{number}</TableCell>
                  <TableCell align="right">{number ** 2}</TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
          {pager}
        </div>
      </State>
    </States>
  );
}

export const sample: Sample = { title: "Tables", Content };

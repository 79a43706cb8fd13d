/** The head of a column by which a table can be sorted. */
import ButtonBase from "@mui/material/ButtonBase";
import TableCell from "@mui/material/TableCell";
import { MinimalistIcon } from "../icons";

export type SortDirection = "asc" | "desc";

interface SortHeaderProps<Field extends string> {
  label: string;
  field: Field;
  activeField: Field;
  sortDir: SortDirection;
  onSort(field: Field): void;
  align?: "left" | "right";
  width?: string | number;
}

export function SortHeader<Field extends string>(props: SortHeaderProps<Field>) {
  const { label, field, activeField, sortDir, onSort, align = "left", width } = props;
  const isActive = field === activeField;
  return (
    <TableCell
      align={align}
      // The button is there for the keyboard; for the pointer the whole cell is one.
      onClick={() => onSort(field)}
      aria-sort={isActive ? (sortDir === "asc" ? "ascending" : "descending") : undefined}
      sx={{ width, cursor: "pointer" }}
    >
      <ButtonBase disableRipple sx={{ gap: 0.25, font: "inherit", textAlign: "inherit" }}>
        {label}
        {isActive && (
          <MinimalistIcon name={sortDir === "asc" ? "chevron-up" : "chevron-down"} size="sm-xs" />
        )}
      </ButtonBase>
    </TableCell>
  );
}

/** The transactions that a statement had of one folio: the new ones, and those that were left out. */
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import Tab from "@mui/material/Tab";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableContainer from "@mui/material/TableContainer";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Tabs from "@mui/material/Tabs";
import Typography from "@mui/material/Typography";
import { useState } from "react";
import type { TransactionOutcome } from "../../../../../common/records/statements";
import { formatDateDisplay } from "../../../../shell/formats/dates";
import { usePages } from "../../../../shell/tables/pages";

/**
 * Shows one folio's transactions in a dialog, with a tab for the added and one for the ignored.
 * The caller decides whether it is open by passing a folio or null, while the chosen tab and page
 * size are kept in this component's state. Folio and tab together select the list, usePages cuts
 * it down to the rows to show, and the table draws those. Since the state must outlast a closed
 * dialog, the component has to stay mounted while the folio is null.
 */
export interface ShownFolio {
  folioNumber: string;
  fundHouse: string;
  schemeName: string;
  group: TransactionOutcome;
}

interface TransactionModalProps {
  /** The dialog is open while there is one. It keeps its tab and its size from one to the next. */
  folio: ShownFolio | null;
  /**
   * Has to make the caller pass null as the folio, since nothing in here can hide the dialog.
   */
  onClose(): void;
}

/**
 * The cells of a row are written out by hand below, so this order must match theirs. The length
 * also sets how far the "No transactions." cell spans.
 */
const COLUMNS = ["Date", "Type", "Description", "Amount", "Units", "NAV", "Balance", "Details"];
/**
 * Used twice: it right-aligns these headings, and it supplies keys to the number cells by
 * position. Its order therefore has to follow amount, units, nav, balance in the row.
 */
const FIGURES = ["Amount", "Units", "NAV", "Balance"];

export function TransactionModal({ folio, onClose }: TransactionModalProps) {
  // The state is a key of TransactionOutcome, so it can index the group directly. The values of
  // the two Tab elements must be those same keys.
  const [tab, setTab] = useState<keyof TransactionOutcome>("created");
  // With no folio the hook gets an empty list, as it has to run on every render. The size's state
  // is created here, starts at 10 and is handed in. Folio and tab go along as anewWith, being the
  // two things that decide which list is paged.
  const { shown, pager } = usePages(folio?.group[tab] ?? [], {
    sizes: [5, 10, 25, 50],
    keptSize: useState(10),
    anewWith: [folio, tab],
  });
  // Returning before the hooks above would change their number as soon as a folio is chosen, and
  // React would throw.
  if (!folio) return null;
  const { folioNumber, fundHouse, schemeName, group } = folio;
  return (
    <Dialog
      open
      aria-labelledby="folio-transactions"
      slotProps={{ paper: { sx: { width: "100%", maxWidth: 900 } } }}
    >
      <DialogTitle id="folio-transactions">
        Transactions for Folio <strong>{folioNumber}</strong>
        <Typography variant="body2" component="div">
          AMC: {fundHouse} | Scheme: {schemeName}
        </Typography>
      </DialogTitle>
      <DialogContent>
        <Tabs value={tab} onChange={(_, chosen) => setTab(chosen)} sx={{ mb: 1 }}>
          <Tab value="created" label={`Added (${group.created.length})`} />
          <Tab value="ignored" label={`Ignored (${group.ignored.length})`} />
        </Tabs>
        <TableContainer>
          <Table size="small">
            <TableHead>
              <TableRow>
                {COLUMNS.map((name) => (
                  <TableCell key={name} align={FIGURES.includes(name) ? "right" : "left"}>
                    {name}
                  </TableCell>
                ))}
              </TableRow>
            </TableHead>
            <TableBody>
              {shown.map((row, index) => (
                // Two of a day can be alike in everything.
                // biome-ignore lint/suspicious/noArrayIndexKey: rows never change their places
                <TableRow key={index}>
                  <TableCell sx={{ whiteSpace: "nowrap" }}>{formatDateDisplay(row.date)}</TableCell>
                  <TableCell>{row.type}</TableCell>
                  <TableCell>{row.description}</TableCell>
                  {[row.amount, row.units, row.nav, row.balance].map((figure, column) => (
                    <TableCell key={FIGURES[column]} align="right" sx={figures}>
                      {figure}
                    </TableCell>
                  ))}
                  <TableCell sx={{ minWidth: 130 }}>{row.details}</TableCell>
                </TableRow>
              ))}
              {shown.length === 0 && (
                <TableRow>
                  <TableCell colSpan={COLUMNS.length} align="center">
                    No transactions.
                  </TableCell>
                </TableRow>
              )}
            </TableBody>
          </Table>
        </TableContainer>
        {pager}
      </DialogContent>
      <DialogActions>
        <Button variant="outlined" onClick={onClose}>
          Close
        </Button>
      </DialogActions>
    </Dialog>
  );
}

/**
 * Gives all digits the same width, so that right-aligned figures line up from row to row.
 */
const figures = { fontVariantNumeric: "tabular-nums" };

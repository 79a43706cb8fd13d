/** The vault's files in a drive, page by page. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import Table from "@mui/material/Table";
import TableBody from "@mui/material/TableBody";
import TableCell from "@mui/material/TableCell";
import TableContainer from "@mui/material/TableContainer";
import TableHead from "@mui/material/TableHead";
import TableRow from "@mui/material/TableRow";
import Typography from "@mui/material/Typography";
import { format, formatDistanceToNow, isValid } from "date-fns";
import type { DriveFile } from "../../../common/records/backup";
import { parseUtcTimestamp } from "../../shell/formats/dates";
import { MinimalistIcon } from "../../shell/icons";
import { formatFileSize } from "../../shell/status/backup-status";
import { flushTable } from "../../shell/tables/look";
import { type PagesOptions, usePages } from "../../shell/tables/pages";

interface DriveFilesTableProps {
  files: DriveFile[];
  /**
   * The value and setter of a useState in BackupStatusModal, which starts at 10 rows. The table
   * itself is unmounted with the dialog and couldn't keep the choice.
   */
  rowsPerPage: PagesOptions["keptSize"];
}

/**
 * The heading counts the whole list, while the table body gets just the rows of the current page.
 * With no files at all, a sentence takes the place of both table and pager.
 */
export function DriveFilesTable({ files, rowsPerPage }: DriveFilesTableProps) {
  // The length stands in for the list here, because the dialog spreads two arrays into a new one
  // at each render, and the array itself would therefore look changed each time. A list with other
  // files but the same length counts as unchanged.
  const { shown, pager } = usePages(files, { anewWith: [files.length], keptSize: rowsPerPage });
  return (
    <div>
      <Typography variant="h6" component="h3" sx={{ mb: 1 }}>
        Files ({files.length})
      </Typography>
      {files.length === 0 ? (
        <Box sx={{ p: 3, border: 1, borderColor: "divider", borderRadius: 2 }}>
          <Typography variant="body2">No files found in appDataFolder</Typography>
        </Box>
      ) : (
        <>
          <TableContainer sx={{ maxHeight: 400 }}>
            <Table size="small" stickyHeader sx={flushTable}>
              <TableHead>
                <TableRow>
                  <TableCell>File Name</TableCell>
                  <TableCell align="right">Size</TableCell>
                  <TableCell>Type</TableCell>
                  <TableCell>Modified</TableCell>
                  <TableCell>Created</TableCell>
                </TableRow>
              </TableHead>
              <TableBody>
                {shown.map((file) => (
                  <FileRow key={file.id} file={file} />
                ))}
              </TableBody>
            </Table>
          </TableContainer>
          {pager}
        </>
      )}
    </div>
  );
}

function FileRow({ file }: { file: DriveFile }) {
  const { name, size, mimeType, modifiedTime, createdTime, trashed } = file;
  // The two time cells share one layout, the distance from now above the full date. Their keys
  // come from the position and not from the time, as a file that was never modified can carry the
  // same time twice, and equal keys would clash.
  return (
    <TableRow hover>
      <TableCell sx={{ fontWeight: "fontWeightBold", overflowWrap: "anywhere" }}>
        {trashed && (
          <MinimalistIcon
            name="trash"
            size="sm-xs"
            aria-label="In the trash"
            style={{ marginRight: 6, verticalAlign: "-2px" }}
          />
        )}
        {name}
      </TableCell>
      <TableCell align="right" sx={{ whiteSpace: "nowrap" }}>
        {formatFileSize(size)}
      </TableCell>
      <TableCell>
        <Chip size="small" label={mimeType} title={mimeType} sx={type} />
      </TableCell>
      {[modifiedTime, createdTime].map((time, column) => (
        <TableCell key={column === 0 ? "modified" : "created"} sx={{ whiteSpace: "nowrap" }}>
          {inWords(time, (date) => formatDistanceToNow(date, { addSuffix: true }))}
          <Typography variant="caption" component="div">
            {inWords(time, (date) => format(date, "PPp"))}
          </Typography>
        </TableCell>
      ))}
    </TableRow>
  );
}

/**
 * On the narrowest screens a long MIME type is cut off at 120 pixels; the chip's title still gives
 * it in full.
 */
const type = { fontFamily: "monospace", maxWidth: { xs: 120, sm: "none" } };

/**
 * Takes the wording as a function so that the check comes before it: format and
 * formatDistanceToNow from date-fns throw a RangeError on an invalid date, which would break the
 * rendering of the whole table. As it is, a bad time costs its own cell two lines of "Invalid
 * date".
 */
function inWords(time: string, write: (date: Date) => string): string {
  const date = parseUtcTimestamp(time);
  // Two cases end in the fallback: no date from the parser, and a Date object that holds no valid
  // time.
  return date && isValid(date) ? write(date) : "Invalid date";
}

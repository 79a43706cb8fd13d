/** Names what a statement should have listed and didn't, and says how to find out what became of it. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import type { StatementProcessingResult } from "../../../../../common/records/statements";
import { stillCounted } from "./left-out";

export function StillCounted({ result }: { result: StatementProcessingResult }) {
  const words = stillCounted(result);
  if (!words) return null;
  return (
    <Alert severity="warning" sx={{ mb: 1 }}>
      {words}. If you have sold or moved units, import one “With zero balance folios”. What isn't in
      that one either and is no longer yours, you can delete (“More actions”, “Delete folios”).
      <Box component="ul" sx={list}>
        {result.missingFolios.map((folio) => (
          <li key={folio}>{folio}</li>
        ))}
      </Box>
    </Alert>
  );
}

/** There may be dozens, above all that the statement did bring. */
const list = {
  maxHeight: 160,
  mt: 0.5,
  mb: 0,
  pl: 2.5,
  overflowY: "auto",
  overflowWrap: "anywhere",
};

/** A file that can be ticked. One that the record has already stays ticked. */
import Box from "@mui/material/Box";
import Checkbox from "@mui/material/Checkbox";
import Chip from "@mui/material/Chip";
import type { VaultDocument } from "../../../../common/records/documents";
import { VaultFileText, vaultRowLook } from "../vault-rows";

interface PickerRowProps {
  doc: VaultDocument;
  isInFolder: boolean;
  /**
   * Outranks `isSelected`: the box is then ticked and locked whatever the selection says.
   */
  isAttached: boolean;
  isSelected: boolean;
  onToggle(): void;
}

/**
 * The row is a `label` around its checkbox, so a click anywhere on it ticks the file. For an
 * attached file the checkbox is disabled, which keeps `onToggle` from being called and the file
 * out of the selection.
 */
export function PickerRow({ doc, isInFolder, isAttached, isSelected, onToggle }: PickerRowProps) {
  const { originalFilename: name } = doc;
  return (
    <Box
      component="label"
      sx={[
        vaultRowLook,
        { pl: isInFolder ? 4 : 1, py: 0.75 },
        isAttached && { opacity: 0.6, cursor: "default" },
      ]}
    >
      <Checkbox
        size="small"
        checked={isAttached || isSelected}
        disabled={isAttached}
        onChange={onToggle}
        slotProps={{
          input: { "aria-label": isAttached ? `${name}, already attached` : `Select ${name}` },
        }}
      />
      <VaultFileText doc={doc} />
      {isAttached && <Chip size="small" label="Already attached" />}
    </Box>
  );
}

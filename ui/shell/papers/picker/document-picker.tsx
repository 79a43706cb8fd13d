/** Chooses documents of the vault. */

import Checkbox from "@mui/material/Checkbox";
import FormControlLabel from "@mui/material/FormControlLabel";
import FormGroup from "@mui/material/FormGroup";
import { useEffect, useState } from "react";
import type { VaultDocument } from "../../../../common/records/documents";
import { documentsService } from "../documents-service";

interface VaultDocumentPickerProps {
  alreadyLinkedDocumentIds: readonly string[];
  selectedIds: readonly string[];
  onSelectedIdsChange(ids: readonly string[]): void;
}

export function VaultDocumentPicker(props: VaultDocumentPickerProps) {
  const { alreadyLinkedDocumentIds, selectedIds, onSelectedIdsChange } = props;
  const [documents, setDocuments] = useState<VaultDocument[]>([]);
  useEffect(() => {
    documentsService.listRootFiles().then((answer) => {
      if (answer.success) setDocuments(answer.documents);
    });
  }, []);
  return (
    <FormGroup>
      {documents.map(({ id, originalFilename }) => {
        const isAttached = alreadyLinkedDocumentIds.includes(id);
        const isSelected = selectedIds.includes(id);
        return (
          <FormControlLabel
            key={id}
            label={originalFilename}
            disabled={isAttached}
            control={<Checkbox size="small" checked={isAttached || isSelected} />}
            onChange={() =>
              onSelectedIdsChange(
                isSelected ? selectedIds.filter((other) => other !== id) : [...selectedIds, id],
              )
            }
          />
        );
      })}
    </FormGroup>
  );
}

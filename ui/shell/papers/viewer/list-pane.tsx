/** The documents of the viewer, for choosing one. */
import Box from "@mui/material/Box";
import ListItemButton from "@mui/material/ListItemButton";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { VaultDocument } from "../../../../common/records/documents";
import { formatTimeAgo } from "../../formats/dates";
import { WHEN_ENLARGED } from "../../frame/layout";
import { MinimalistIcon } from "../../icons";
import { insuranceFormSectionTitleSx } from "../../records/look";
import { formatFileSize, truncateFilenameMiddle } from "../file-texts";
import { reveal } from "../vault-list-view";
import { Notice } from "./preview";

const LONGEST_NAME = 25;

interface DocumentListPaneProps {
  documents: readonly VaultDocument[];
  selectedId: string | undefined;
  onSelect(documentId: string): void;
}

export function DocumentListPane({ documents, selectedId, onSelect }: DocumentListPaneProps) {
  return (
    <Box sx={pane}>
      <Typography component="h3" sx={[insuranceFormSectionTitleSx, { px: 2, py: 1.5 }]}>
        DOCUMENTS ({documents.length})
      </Typography>
      {documents.length === 0 && <Notice icon="file" headline="No documents" />}
      {documents.map((document) => {
        const { id, originalFilename } = document;
        const isSelected = id === selectedId;
        return (
          <ListItemButton
            key={id}
            ref={isSelected ? reveal : undefined}
            selected={isSelected}
            aria-current={isSelected}
            onClick={() => onSelect(id)}
            sx={row}
          >
            <MinimalistIcon name="file-text" size="base" style={{ flexShrink: 0 }} />
            <Box sx={{ minWidth: 0 }}>
              <Tooltip title={originalFilename}>
                <Typography
                  noWrap
                  sx={{ fontSize: "0.875rem", fontWeight: isSelected ? "fontWeightMedium" : 400 }}
                >
                  {truncateFilenameMiddle(originalFilename, LONGEST_NAME)}
                </Typography>
              </Tooltip>
              <Typography variant="caption" component="p" sx={captionLook}>
                {caption(document)}
              </Typography>
            </Box>
          </ListItemButton>
        );
      })}
    </Box>
  );
}

/** "1.4 MB · PDF · 3 days ago" */
function caption({ fileSize, mimeType, createdAt }: VaultDocument): string {
  const kind = mimeType.split("/")[1]?.toUpperCase() || "FILE";
  const parts = [formatFileSize(fileSize), kind, createdAt && formatTimeAgo(createdAt)];
  return parts.filter(Boolean).join(" · ");
}

/** In a row above its document, where two columns would leave too little for reading. */
const pane = {
  borderRight: 1,
  borderColor: "divider",
  overflow: "auto",
  [WHEN_ENLARGED]: {
    display: "flex",
    borderRight: 0,
    borderBottom: 1,
    borderColor: "divider",
    "& > *": { flexShrink: 0 },
  },
};

const row = {
  gap: 1.5,
  px: 2,
  py: 1.25,
  borderTop: 1,
  borderColor: "divider",
  [WHEN_ENLARGED]: {
    width: "auto",
    flexGrow: 0,
    borderTop: 0,
    borderLeft: 1,
    borderColor: "divider",
  },
};

const captionLook = { overflowWrap: "anywhere", [WHEN_ENLARGED]: { display: "none" } };

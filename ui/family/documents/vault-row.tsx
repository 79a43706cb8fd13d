/** A file or folder of the vault, which opens with a click, and what else can be done with it. */
import Box from "@mui/material/Box";
import IconButton from "@mui/material/IconButton";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import { type ReactNode, useState } from "react";
import type { VaultDocument, VaultFolder } from "../../../common/records/documents";
import { counted } from "../../../common/text";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { formatTimeAgo } from "../../shell/formats/dates";
import { MinimalistIcon } from "../../shell/icons";
import { type Action, MoreActions } from "../../shell/more-actions";
import { VaultFileText, VaultRowText, vaultRowLook } from "../../shell/papers/vault-rows";

export interface FileActions {
  onOpen(documentId: string): void;
  onDownload(documentId: string): void;
  onDelete(documentId: string): void;
  /** Absent where there is nowhere to move it. */
  onMove?(doc: VaultDocument): void;
}

interface VaultFileListItemProps extends FileActions {
  doc: VaultDocument;
  nestedInFolder?: boolean;
}

export function VaultFileListItem({ doc, nestedInFolder, ...on }: VaultFileListItemProps) {
  const { id, originalFilename: name } = doc;
  const [isLeaving, setLeaving] = useState(false);
  const open = () => on.onOpen(id);
  const download = () => on.onDownload(id);
  const actions: Action[] = [
    { text: "View", icon: "eye", run: open },
    { text: "Download", icon: "download", run: download },
    ...(on.onMove ? [{ text: "Move", icon: "folder", run: () => on.onMove?.(doc) } as const] : []),
    { text: "Delete", icon: "trash", run: () => setLeaving(true), isDanger: true },
  ];
  return (
    <>
      <Row onOpen={open} isNested={nestedInFolder}>
        <VaultFileText doc={doc} name={<Name>{name}</Name>} />
        <Tooltip title="Download" describeChild>
          <IconButton
            size="small"
            aria-label={`Download ${name}`}
            onClick={(event) => {
              event.stopPropagation();
              download();
            }}
          >
            <MinimalistIcon name="download" size="sm" />
          </IconButton>
        </Tooltip>
        <MoreActions label={`More actions for ${name}`} actions={actions} />
      </Row>
      {isLeaving && (
        <ConfirmDialog
          title="Delete Document?"
          confirm="Delete"
          onClose={() => setLeaving(false)}
          onDone={() => on.onDelete(id)}
        >
          Are you sure you want to delete {name}?
        </ConfirmDialog>
      )}
    </>
  );
}

interface FolderRowProps {
  folder: VaultFolder;
  onOpen(): void;
  onRename(): void;
  onDelete(): void;
}

export function FolderRow({ folder, onOpen, onRename, onDelete }: FolderRowProps) {
  const { name, file_count, last_updated } = folder;
  return (
    <Row onOpen={onOpen}>
      <VaultRowText
        kind="folder"
        name={<Name>{name}</Name>}
        caption={`${counted(file_count, "document")} · ${formatTimeAgo(last_updated)}`}
        since={last_updated}
      />
      <MoreActions
        label={`Actions for ${name}`}
        actions={[
          { text: "Rename folder", icon: "edit", run: onRename },
          { text: "Delete folder", icon: "trash", run: onDelete, isDanger: true },
        ]}
      />
    </Row>
  );
}

interface RowProps {
  onOpen(): void;
  isNested?: boolean;
  children: ReactNode;
}

function Row({ onOpen, isNested, children }: RowProps) {
  return (
    // The name is a button for the keyboard; its click arrives here like any other. The second one of
    // a double click would already fall on what the first one has opened.
    <Box
      onClick={({ detail }) => detail < 2 && onOpen()}
      sx={[vaultRowLook, isNested === true && { pl: 5.5 }]}
    >
      {children}
    </Box>
  );
}

const Name = ({ children }: { children: string }) => (
  <Box component="button" type="button" sx={nameButton}>
    {children}
  </Box>
);

const nameButton = {
  all: "unset",
  display: "block",
  maxWidth: "100%",
  overflow: "hidden",
  textOverflow: "ellipsis",
  cursor: "pointer",
  borderRadius: 0.5,
  "&:focus-visible": {
    outline: ({ custom }: Theme) => `2px solid ${custom.config.colors.border.focus}`,
    outlineOffset: -2,
  },
};

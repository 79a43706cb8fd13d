/** A file or folder of the vault, which opens with a click, and what else can be done with it. */
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import { useState } from "react";
import type { VaultDocument, VaultFolder } from "../../../common/records/documents";
import { counted } from "../../../common/text";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { formatTimeAgo } from "../../shell/formats/dates";
import { MinimalistIcon } from "../../shell/icons";
import { type Action, MoreActions } from "../../shell/more-actions";
import { VaultFileText, VaultRowText } from "../../shell/papers/vault-rows";
import { OpeningRow, RowName } from "../opening-row";

/**
 * Draws the rows of the vault's list, one kind for a document and one for a folder, both on the
 * same row that opens with a click. The rows change nothing in the vault themselves: they take a
 * record from their props and report what was picked through callbacks, a document row by the
 * document's id or, for a move, the whole document. A document row keeps one piece of state,
 * whether its delete question is open, and calls `onDelete` only once that is confirmed.
 */
export interface FileActions {
  onOpen(documentId: string): void;
  onDownload(documentId: string): void;
  onDelete(documentId: string): void;
  /** Absent where there is nowhere to move it. */
  onMove?(doc: VaultDocument): void;
}

interface VaultFileListItemProps extends FileActions {
  doc: VaultDocument;
  /**
   * Changes only the left padding, so that the row lines up under its folder; the actions stay the
   * same.
   */
  nestedInFolder?: boolean;
}

export function VaultFileListItem({ doc, nestedInFolder, ...on }: VaultFileListItemProps) {
  const { id, originalFilename: name } = doc;
  const [isLeaving, setLeaving] = useState(false);
  const open = () => on.onOpen(id);
  const download = () => on.onDownload(id);
  // Move is there only if the caller passes `onMove`: without it the menu has View, Download and
  // Delete, with it Move comes between Download and Delete. Delete only opens the question and
  // does not call the caller yet.
  const actions: Action[] = [
    { text: "View", icon: "eye", run: open },
    { text: "Download", icon: "download", run: download },
    ...(on.onMove ? [{ text: "Move", icon: "folder", run: () => on.onMove?.(doc) } as const] : []),
    { text: "Delete", icon: "trash", run: () => setLeaving(true), isDanger: true },
  ];
  return (
    <>
      <OpeningRow onOpen={open} sx={nestedInFolder ? { pl: 5.5 } : undefined}>
        <VaultFileText doc={doc} name={<RowName>{name}</RowName>} />
        <Tooltip title="Download" describeChild>
          <IconButton
            size="small"
            aria-label={`Download ${name}`}
            onClick={(event) => {
              // The button lies inside the row that opens with a click. Without this the click
              // would bubble up, and a download would open the document too.
              event.stopPropagation();
              download();
            }}
          >
            <MinimalistIcon name="download" size="sm" />
          </IconButton>
        </Tooltip>
        <MoreActions label={`More actions for ${name}`} actions={actions} />
      </OpeningRow>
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

/**
 * Delete calls `onDelete` at once, without the question that a document row asks, so a caller that
 * wants one has to ask it itself. `last_updated` is used twice, as relative text in the caption
 * and unchanged in `since`.
 */
export function FolderRow({ folder, onOpen, onRename, onDelete }: FolderRowProps) {
  const { name, file_count, last_updated } = folder;
  return (
    <OpeningRow onOpen={onOpen}>
      <VaultRowText
        kind="folder"
        name={<RowName>{name}</RowName>}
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
    </OpeningRow>
  );
}

/** What can be added to the vault. */
import { AddMenu } from "../records/add-menu";

/**
 * `list` is what comes back to `onAdd` when an offer is chosen.
 */
const OFFERS = [
  { label: "Add document", icon: "file-plus-corner", list: "document" },
  { label: "Create new folder", icon: "folder", list: "folder" },
] as const;

interface VaultAddMenuProps {
  isAdding?: boolean;
  onAddDocument(): void;
  onAddFolder(): void;
}

/**
 * Whatever isn't "document" counts as a folder, so a third offer would need a branch of its own in
 * `onAdd`.
 */
export function VaultAddMenu({ isAdding, onAddDocument, onAddFolder }: VaultAddMenuProps) {
  return (
    <AddMenu<Record<"document" | "folder", unknown>>
      offers={OFFERS}
      working={isAdding ? "Adding…" : undefined}
      onAdd={({ list }) => (list === "document" ? onAddDocument() : onAddFolder())}
    />
  );
}

/** What can be added to the vault. */
import { AddMenu } from "../records/add-menu";

const OFFERS = [
  { label: "Add document", icon: "file-plus-corner", list: "document" },
  { label: "Create new folder", icon: "folder", list: "folder" },
] as const;

interface VaultAddMenuProps {
  onAddDocument(): void;
  onAddFolder(): void;
}

export function VaultAddMenu({ onAddDocument, onAddFolder }: VaultAddMenuProps) {
  return (
    <AddMenu<Record<"document" | "folder", unknown>>
      offers={OFFERS}
      onAdd={({ list }) => (list === "document" ? onAddDocument() : onAddFolder())}
    />
  );
}

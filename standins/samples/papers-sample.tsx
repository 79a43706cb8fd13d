/** The documents of a record, and the way to more of them. */
import Box from "@mui/material/Box";
import type { VaultDocument, VaultFolder } from "../../common/records/documents";
import { getContentCardSxNoHover } from "../../ui/shell/page/content-card";
import { CardDocuments, CardWithDocuments } from "../../ui/shell/papers/card-with-documents";
import { answering } from "./bridge";
import type { Sample } from "./page";
import { State, States } from "./state";

/**
 * The size is the same for every document and isn't measured from `contents`.
 */
const paper = (id: string, originalFilename: string, mimeType: string): VaultDocument => ({
  id,
  originalFilename,
  mimeType,
  fileSize: 18_450,
  createdAt: "2025-06-15 10:00:00",
});
const letter = paper("letter", "letter-from-the-bank-of-14-june.txt", "text/plain");
const drawing = paper("drawing", "plan.svg", "image/svg+xml");
const table = paper("table", "expenses.xlsx", "application/vnd.ms-excel");
/**
 * Keyed by document id. "table" has no entry, and TextEncoder encodes undefined as zero bytes, so
 * the spreadsheet arrives with empty content while its request still succeeds.
 */
const contents: Record<string, string> = {
  letter: "Dear Mrs Rao,\n\nthe locker is yours.",
  drawing: `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><path d="M20 180V80l130-60 130 60v100z" fill="#0891b2"/></svg>`,
};
/**
 * The count of 1 agrees with listFolderFiles, which returns just the letter.
 */
const folder: VaultFolder = {
  id: 1,
  name: "Bank",
  sort_order: 0,
  file_count: 1,
  created_at: "2025-06-15 10:00:00",
  updated_at: "2025-06-15 10:00:00",
  last_updated: "2025-06-15 10:00:00",
};

// The answers hold no state: attaching or removing reports success, yet the next list is the same
// as before. What a record has depends on its id alone, with none for id 1 and all three documents
// for any other.
answering({
  "document.list": (_table: string, id: number) => ({
    success: true,
    documents: id === 1 ? [] : [letter, drawing, table],
  }),
  "document.getContent": (id: string) => ({
    success: true,
    data: new TextEncoder().encode(contents[id]),
  }),
  "document.attachToEntity": (ids: string[]) => ({ success: true, attachedCount: ids.length }),
  "document.remove": () => ({ success: true }),
  "document.saveToFile": () => ({ success: true }),
  "documentFolder.listFolders": () => ({ success: true, folders: [folder] }),
  "documentFolder.listRootFiles": () => ({ success: true, documents: [drawing, table] }),
  "documentFolder.listFolderFiles": () => ({ success: true, documents: [letter] }),
  "documentFolder.create": () => ({ success: true, folder }),
});

/**
 * The position picks the record: "Without documents" is at 0 and asks for id 1, "With documents"
 * is at 1 and asks for id 2. Swapping the names would therefore mislabel both. CardDocuments gets
 * no props, so it must stay inside CardWithDocuments, the one place where the table and id are
 * given.
 */
function Content() {
  return (
    <States>
      {["Without documents", "With documents"].map((name, at) => (
        <State key={name} name={name}>
          <CardWithDocuments table="savings_accounts" id={at + 1} title="Canara Bank locker">
            <Box sx={[getContentCardSxNoHover, { p: 2, display: "grid", gap: 1.5 }]}>
              Canara Bank locker
              <CardDocuments />
            </Box>
          </CardWithDocuments>
        </State>
      ))}
    </States>
  );
}

export const sample: Sample = { title: "Documents", Content };

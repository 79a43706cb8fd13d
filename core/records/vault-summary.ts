/** How much of notes, documents and saved logins there is, for the net worth page. */
import type { RecordResult } from "../../common/records/results";
import { answering } from "../app/refusal";
import { CredentialRepository } from "./credentials/credential-repository";
import { DocumentRepository } from "./documents/document-repository";
import { NoteRepository } from "./notes/note-repository";

export interface VaultSummary {
  notesCount: number;
  documentsCount: number;
  passwordsCount: number;
}

export function getPageSummary(): RecordResult<{ summary: VaultSummary }> {
  return answering("Unable to load vault summary.", () => ({
    summary: {
      notesCount: new NoteRepository().count(),
      documentsCount: new DocumentRepository().countActive(),
      passwordsCount: new CredentialRepository().count(),
    },
  }));
}

/** What a new vault begins with: a few empty containers that the household is expected to fill. */
import { EMPTY_NOTE_DOC_JSON } from "../../common/note-bodies";
import { logger } from "../app/log";
import { ensureDefaultCredential } from "./credentials/credential-service";
import { ensureFolderExists } from "./documents/ensure-folder";
import { ensureDefaultNote } from "./notes/note-service";

const DEFAULT_DOCUMENT_FOLDERS = [
  "Health Insurance",
  "Life Insurance",
  "Property Documents",
  "Vehicles Documents",
];
const DEFAULT_NOTES = [
  { title: "Important contact details & instructions", pinIfNoPinned: true },
  { title: "Bank locker details" },
];
const DEFAULT_CREDENTIAL_TITLES = ["Laptop password", "ATM card PIN", "Mobile PIN"];

/** What there is already stays as it is, so it can be repeated. */
export function ensureFirstRunDefaults(): void {
  DEFAULT_DOCUMENT_FOLDERS.forEach(ensureFolderExists);
  for (const note of DEFAULT_NOTES) ensureDefaultNote({ ...note, body: EMPTY_NOTE_DOC_JSON });
  DEFAULT_CREDENTIAL_TITLES.forEach(ensureDefaultCredential);
  logger.info("First-run vault defaults applied");
}

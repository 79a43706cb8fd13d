/** What the window asks about notes. */
import type { Feature } from "../../app/requests";
import { NoteService } from "./note-service";

export const notes: Feature = { requests: { notes: NoteService } };

/*
 * Builds the notes service over api.notes, with a table that gives each method its outcome on
 * failure and outside the desktop app: reads rethrow, while writes answer with a message.
 */
import { buildFacade, failure, rethrow, unavailable } from "../../shell/bridge/facade";

const notSaved = { fails: failure("Unable to save. Please try again."), outside: unavailable };

export const notesService = buildFacade("NotesApiService", (api) => api.notes, {
  getById: { fails: rethrow, outside: undefined },
  list: { fails: rethrow, outside: [] },
  create: notSaved,
  update: notSaved,
  delete: { fails: failure("Unable to delete. Please try again."), outside: unavailable },
  reorder: notSaved,
  pin: notSaved,
  unpin: notSaved,
});

export const ONLY_IN_APPLICATION = "Notes are available only in the desktop app.";

/** A handful of notes, of which the net worth page shows the pinned one. */
import { NOTES_MAX_COUNT } from "../../../common/note-bodies";
import type { Note } from "../../../common/records/notes";
import { asId } from "../../../common/text";
import { logger } from "../../app/log";
import { answering, failureOf, Refusal } from "../../app/refusal";
import type { RequestHandlers } from "../../app/requests";
import { NOT_SAVED, NoteRepository } from "./note-repository";

const notes = new NoteRepository();

/** The notes made since the start, by the drafts they were made of. */
const madeOf = new Map<string, number>();

export const NoteService: RequestHandlers<"notes"> = {
  getById: (id) => notes.getById(asId(id)),
  list: () => notes.listAll(),

  create: ({ title, body, draft = "" }) =>
    saved(() => {
      const made = notes.getById(madeOf.get(draft) ?? 0);
      if (made) {
        // Apart, so that a title which is refused doesn't take the text with it.
        notes.update(made.id, { body });
        return notes.update(made.id, { title });
      }
      if (notes.count() >= NOTES_MAX_COUNT)
        throw new Refusal(
          `You can have at most ${NOTES_MAX_COUNT} notes. Delete one to add another.`,
        );
      const note = notes.create(title, body);
      if (draft) madeOf.set(draft, note.id);
      return note;
    }),
  update: (id, changes) => saved(() => notes.update(id, changes)),
  pin: (id) => saved(() => notes.setPinned(id, true)),
  unpin: (id) => saved(() => notes.setPinned(id, false)),

  delete(id) {
    try {
      return { success: notes.deleteById(id) };
    } catch (error) {
      return failureOf(error, "Unable to delete. Please try again.");
    }
  },

  reorder: (ids) =>
    answering(NOT_SAVED, () => {
      notes.reorder(ids);
      return {};
    }),
};

const saved = (save: () => Note) => answering(NOT_SAVED, () => ({ note: save() }));

export const getPinned = (): Note | undefined => notes.getPinned();

interface DefaultNote {
  title: string;
  body: string;
  pinIfNoPinned?: boolean;
}

/** Never fails: a new vault is complete without it. */
export function ensureDefaultNote({ title, body, pinIfNoPinned }: DefaultNote): void {
  try {
    if (notes.getByTitle(title)) return;
    if (notes.count() >= NOTES_MAX_COUNT)
      return logger.warn("Skipping default note — note limit reached", title);
    const { id } = notes.create(title, body);
    if (pinIfNoPinned && !notes.getPinned()) notes.setPinned(id, true);
  } catch (error) {
    logger.error("Failed to ensure default note", title, error);
  }
}

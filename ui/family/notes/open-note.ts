/**
 * A note while it is written: it follows what is typed and brings it to the vault by itself, with one
 * request at a time. It works on when its page has gone, until the last letter is stored.
 */
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { EMPTY_NOTE_DOC_JSON } from "../../../common/note-bodies";
import type { Note } from "../../../common/records/notes";
import { track } from "../../shell/analytics";
import { notesService } from "./notes-service";

const AUTOSAVE_DEBOUNCE_MS = 600;
/** Anything shorter would only flicker. */
const MIN_SAVING_UI_MS = 500;

interface Text {
  title: string;
  body: string;
}

export interface NoteLook extends Text {
  status: "saved" | "saving" | "unsaved";
  /** Why it isn't saved, if there is more to say. */
  problem: string;
  /** As it is stored; absent for a new one. */
  note?: Note;
}

export type OpenNote = ReturnType<typeof openNote>;

/** Without a note it is a new one. */
export function openNote(note?: Note) {
  const draft = crypto.randomUUID();
  const listeners = new Set<() => void>();
  let text = textOf(note);
  let stored = text;
  let problem = "";
  /** The vault takes the text without it. */
  let refusedTitle: string | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let saving: Promise<void> | null = null;
  /** Keeps "Saving…" on show for a while. */
  let showing: ReturnType<typeof setTimeout> | undefined;
  let isDeleted = false;
  let look = see();

  function see(): NoteLook {
    // Nothing is missing in a note that nobody has begun.
    const missing = isSame(text, stored) ? "" : "Add a title to save this note";
    return { ...text, status: statusOf(), problem: canBeSaved() ? problem : missing, note };
  }

  function statusOf(): NoteLook["status"] {
    if (!canBeSaved() || titleOf(text) === refusedTitle) return "unsaved";
    if (timer || saving) return "saving";
    if (!isSame(text, stored)) return "unsaved";
    return showing ? "saving" : "saved";
  }

  function tell() {
    look = see();
    for (const listener of listeners) listener();
  }

  function canBeSaved() {
    return note !== undefined || titleOf(text) !== "";
  }

  /** What is on its way may still change what is stored. */
  const isSaved = () => isDeleted || (!saving && isSame(text, stored));

  function change(changes: Partial<Text>) {
    text = { ...text, ...changes };
    stopWaiting();
    if (canBeSaved() && !isSaved()) timer = setTimeout(save, AUTOSAVE_DEBOUNCE_MS);
    tell();
  }

  function stopWaiting() {
    clearTimeout(timer);
    timer = undefined;
  }

  async function save(): Promise<boolean> {
    stopWaiting();
    if (!isSaved() && canBeSaved()) {
      saving ??= sendAll().finally(() => {
        saving = null;
      });
      tell();
      await saving;
    }
    tell();
    return isSaved();
  }

  /** What was typed during a request follows it at once. */
  async function sendAll() {
    let sent: Text;
    do {
      sent = text;
      clearTimeout(showing);
      showing = setTimeout(() => {
        showing = undefined;
        tell();
      }, MIN_SAVING_UI_MS);
      await send(titleOf(sent), sent.body);
      stopWaiting();
      tell();
    } while (!isSame(text, sent) && canBeSaved() && !isDeleted);
  }

  async function send(title: string, body: string) {
    const id = note?.id;
    const answer = await (id === undefined
      ? notesService.create({ title, body, draft })
      : notesService.update(id, { title, body }));
    refusedTitle = null;
    problem = "";
    if (isWriteBlocked(answer)) return;
    if (answer.success) {
      if (id === undefined) track("vault_note_created");
      return keep(answer.note);
    }
    problem = answer.error?.trim() ?? "";
    if (id === undefined) track("vault_note_create_failed");
    else if (title !== stored.title) {
      refusedTitle = title;
      if (body !== stored.body) await sendBody(id, body);
    }
  }

  async function sendBody(id: number, body: string) {
    const answer = await notesService.update(id, { body });
    if (!isWriteBlocked(answer) && answer.success) keep(answer.note);
  }

  function keep(answered: Note) {
    note = answered;
    stored = textOf(note);
  }

  return {
    look: () => look,
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    change,
    isSaved,
    save,

    /** Each in two steps, as a title that is missing or taken is refused with all that comes with it. */
    async sendRest() {
      if (isSaved()) return;
      const { title, body } = text;
      const { create, update } = notesService;
      const now = new Date().toLocaleString("en-IN", { dateStyle: "medium", timeStyle: "medium" });
      const untitled = `Untitled note (${now})`;
      await Promise.all(
        note
          ? [update(note.id, { body }), update(note.id, { title })]
          : [create({ title: untitled, body, draft }), create({ title, body, draft })],
      );
    },

    /** Waits for what is on its way, and deletes what that has made. */
    async remove() {
      isDeleted = true;
      stopWaiting();
      await saving;
      if (!note) return { success: true };
      const answer = await notesService.delete(note.id);
      if (isWriteBlocked(answer) || !answer.success) {
        isDeleted = false;
        void save();
      }
      return answer;
    },
  };
}

const textOf = (note?: Note): Text => ({
  title: note?.title ?? "",
  body: note?.body.trim() ? note.body : EMPTY_NOTE_DOC_JSON,
});

const titleOf = ({ title }: Text) => title.trim();

const isSame = (one: Text, other: Text) =>
  titleOf(one) === titleOf(other) && one.body === other.body;

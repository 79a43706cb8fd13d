/** Puts the notes that aren't pinned into the order in which somebody drags them. */
import { type DragEvent, type KeyboardEvent, useRef, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { Note } from "../../../common/records/notes";
import { useSnackbar } from "../../shell/snackbar";
import { notesService } from "./notes-service";

interface NoteOrderOptions {
  notes: readonly Note[];
  show(notes: readonly Note[]): void;
  /** The stored order shows again. */
  onRefused(): void;
}

export function useNoteOrder({ notes, show, onRefused }: NoteOrderOptions) {
  const [dragged, setDragged] = useState<number | null>(null);
  // The last move may not be drawn yet when the note is let go.
  const order = useRef(notes);
  const { showSnackbar } = useSnackbar();

  const move = (id: number, place: number) => {
    order.current = moved(order.current, id, place);
    show(order.current);
  };

  const send = async () => {
    const ids = order.current.filter(({ is_pinned }) => !is_pinned).map(({ id }) => id);
    const answer = await notesService.reorder(ids);
    if (!isWriteBlocked(answer) && answer.success) return;
    if (!isWriteBlocked(answer))
      showSnackbar(answer.error || "Unable to save order. Please try again.", "error");
    onRefused();
  };

  return {
    dragged,
    /** For the handle of a note and for its row, which shows under the pointer. */
    handle: (id: number) => ({
      draggable: true,
      onDragStart(event: DragEvent<HTMLElement>) {
        order.current = notes;
        event.dataTransfer.setData("text/plain", String(id));
        event.dataTransfer.effectAllowed = "move";
        const row = event.currentTarget.closest("li");
        if (row) event.dataTransfer.setDragImage(row, 16, row.clientHeight / 2);
        setDragged(id);
      },
      onDragEnd() {
        setDragged(null);
        void send();
      },
      onKeyDown(event: KeyboardEvent) {
        const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
        if (!step) return;
        event.preventDefault();
        order.current = notes;
        const unpinned = notes.filter(({ is_pinned }) => !is_pinned);
        const place = unpinned.findIndex((note) => note.id === id) + step;
        if (!unpinned[place]) return;
        move(id, place);
        void send();
      },
    }),
    row: (place: number) => ({
      onDragOver(event: DragEvent) {
        if (dragged === null) return;
        event.preventDefault();
        move(dragged, place);
      },
      onDrop: (event: DragEvent) => event.preventDefault(),
    }),
  };
}

export type NoteHandle = ReturnType<ReturnType<typeof useNoteOrder>["handle"]>;

/** To this place among the unpinned notes, which follow the pinned one. */
function moved(notes: readonly Note[], id: number, place: number): readonly Note[] {
  const note = notes.find((one) => one.id === id);
  if (!note) return notes;
  const pinned = notes.filter(({ is_pinned }) => is_pinned);
  const others = notes.filter((one) => !one.is_pinned && one !== note);
  return [
    ...pinned,
    ...[...others.slice(0, place), note, ...others.slice(place)].map((one, sort_order) => ({
      ...one,
      sort_order,
    })),
  ];
}

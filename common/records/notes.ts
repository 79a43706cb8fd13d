/** The household's short notes. */
import type { CommandResult, DeleteResult, RecordResult } from "./results";

export interface Note {
  id: number;
  title: string;
  /** A rich-text document as JSON text; empty for a note without text. */
  body: string;
  sort_order: number;
  /** One note at most is pinned. */
  is_pinned: 0 | 1;
  created_at: string;
  updated_at: string;
}

export interface NoteRequests {
  getById(id: number): Note | null | undefined;
  list(): Note[];
  /**
   * A page that leaves before it has heard of its new note sends it once more. By the same `draft` it
   * is known, and changes in place of being made twice.
   */
  create(note: { title: string; body?: string; draft?: string }): RecordResult<{ note: Note }>;
  update(id: number, changes: { title?: string; body?: string }): RecordResult<{ note: Note }>;
  delete(id: number): DeleteResult;
  /** The ids of all notes that aren't pinned, in their new order. */
  reorder(ids: number[]): CommandResult;
  pin(id: number): RecordResult<{ note: Note }>;
  unpin(id: number): RecordResult<{ note: Note }>;
}

/** The household's short notes. */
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

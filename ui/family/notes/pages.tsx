/** Notes, the first page of the family's vault. */
import type { RouteObject } from "react-router";
import { goTo, screen } from "../../shell/page/routing";

/**
 * The import stands inside the function, so the page's code is fetched only when that runs.
 */
const NotesPage = screen(async () => (await import("./notes-page")).NotesPage);
const NoteDetailPage = screen(async () => (await import("./note-page")).NoteDetailPage);

/**
 * The bare vault address has no page of its own and leads on to the notes.
 */
export const notePages: RouteObject[] = [
  { path: "/vault", element: goTo("/vault/notes") },
  { path: "/vault/notes", element: <NotesPage /> },
  { path: "/vault/notes/:noteId", element: <NoteDetailPage /> },
];

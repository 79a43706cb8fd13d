/** Notes, the first page of the family's vault. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { goTo } from "../../shell/page/routing";

export const notePages: RouteObject[] = [
  { path: "/vault", element: goTo("/vault/notes") },
  { path: "/vault/notes", element: <FuturePage title="Notes" icon="file-text" /> },
  { path: "/vault/notes/:noteId", element: <FuturePage title="Note" icon="file-text" /> },
];

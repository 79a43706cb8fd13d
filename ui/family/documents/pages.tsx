import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";

export const documentPages: RouteObject[] = [
  { path: "/vault/documents", element: <FuturePage title="Documents" icon="folder-open" /> },
  {
    path: "/vault/documents/:folderId",
    element: <FuturePage title="Documents" icon="folder-open" />,
  },
];

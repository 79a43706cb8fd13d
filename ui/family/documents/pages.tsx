/*
 * Ties the vault's two addresses to their pages, which are imported dynamically; the name
 * `folderId` is what the folder page looks up.
 */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

const DocumentsPage = screen(async () => (await import("./documents-page")).DocumentsPage);
const DocumentFolderPage = screen(async () => (await import("./folder-page")).DocumentFolderPage);

export const documentPages: RouteObject[] = [
  { path: "/vault/documents", element: <DocumentsPage /> },
  { path: "/vault/documents/:folderId", element: <DocumentFolderPage /> },
];

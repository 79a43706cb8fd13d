/** Settings, and the profile of whoever the vault belongs to. */
import type { RouteObject } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { screen } from "../../shell/page/routing";

const SettingsPage = screen(async () => (await import("./settings-page")).SettingsPage);

export const settingsPages: RouteObject[] = [
  { path: "/settings", element: <SettingsPage /> },
  { path: "/profile", element: <FuturePage title="Profile" icon="user" /> },
];

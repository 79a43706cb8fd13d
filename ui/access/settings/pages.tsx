/** Settings, and the profile of whoever the vault belongs to. */
import type { RouteObject } from "react-router";
import { screen } from "../../shell/page/routing";

const SettingsPage = screen(async () => (await import("./settings-page")).SettingsPage);
const ProfilePage = screen(async () => (await import("./profile-page")).ProfilePage);

export const settingsPages: RouteObject[] = [
  { path: "/settings", element: <SettingsPage /> },
  { path: "/profile", element: <ProfilePage /> },
];

/*
 * Ties the family addresses to their screens, whose modules are imported only when the screen's
 * loader runs.
 */
import type { RouteObject } from "react-router";
import { goTo, screen } from "../../shell/page/routing";

const MembersPage = screen(async () => (await import("./members-page")).MembersPage);
const MemberProfilePage = screen(
  async () => (await import("./member-profile-page")).MemberProfilePage,
);

/**
 * React Router ranks a fixed segment above a parameter, so "members" is never taken for a
 * profileId, whatever the order here.
 */
export const memberPages: RouteObject[] = [
  { path: "/family", element: <MembersPage /> },
  { path: "/family/members", element: goTo("/family") },
  { path: "/family/:profileId", element: <MemberProfilePage /> },
];

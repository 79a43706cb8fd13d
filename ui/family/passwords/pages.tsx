import { type RouteObject, useParams } from "react-router";
import { FuturePage } from "../../shell/page/future-page";
import { goTo } from "../../shell/page/routing";

export const passwordPages: RouteObject[] = [
  { path: "/vault/passwords", element: <FuturePage title="Passwords" icon="key" /> },
  { path: "/vault/passwords/:credentialId", element: <FuturePage title="Password" icon="key" /> },
  { path: "/passwords", element: goTo("/vault/passwords") },
  { path: "/passwords/:credentialId", element: <LegacyPasswordDetailRedirect /> },
];

/** Passwords had an address of their own once, and people keep links. */
function LegacyPasswordDetailRedirect() {
  const { credentialId = "" } = useParams();
  return goTo(`/vault/passwords/${encodeURIComponent(credentialId)}`.replace(/\/$/, ""));
}

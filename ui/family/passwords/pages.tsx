import { type RouteObject, useParams } from "react-router";
import { goTo, screen } from "../../shell/page/routing";

const AccountsPage = screen(async () => (await import("./passwords-page")).AccountsPage);
const CredentialDetailPage = screen(
  async () => (await import("./credential-page")).CredentialDetailPage,
);

export const passwordPages: RouteObject[] = [
  { path: "/vault/passwords", element: <AccountsPage /> },
  { path: "/vault/passwords/:credentialId", element: <CredentialDetailPage /> },
  { path: "/passwords", element: goTo("/vault/passwords") },
  { path: "/passwords/:credentialId", element: <LegacyPasswordDetailRedirect /> },
];

/** Passwords had an address of their own once, and people keep links. */
function LegacyPasswordDetailRedirect() {
  const { credentialId = "" } = useParams();
  return goTo(`/vault/passwords/${encodeURIComponent(credentialId)}`.replace(/\/$/, ""));
}

/** Everything that the household keeps secret in daily life: logins, passcodes and PINs. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import ButtonBase from "@mui/material/ButtonBase";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useCallback, useEffect, useState } from "react";
import { useNavigate } from "react-router";
import type { Credential } from "../../../common/records/credentials";
import { track } from "../../shell/analytics";
import { credentialService } from "../../shell/bridge/credential-service";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { SearchField } from "../../shell/fields/search-field";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { messageOf } from "../../shell/message-of";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { EmptyState } from "../../shell/page/empty-state";
import { Loading } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { useSnackbar } from "../../shell/snackbar";
import { usePages } from "../../shell/tables/pages";
import { AddCredentialModal } from "./credential-dialog";
import { CredentialAvatar } from "./site-icon";

export function AccountsPage() {
  return isDesktopShell() ? <Passwords /> : <OnlyInApplication />;
}

export function OnlyInApplication() {
  return (
    <PageContainer>
      <PageHeading title="Passwords" subtitle="Passwords are available only in the desktop app." />
    </PageContainer>
  );
}

function Passwords() {
  const [credentials, setCredentials] = useState<readonly Credential[] | null>(null);
  const [problem, setProblem] = useState("");
  const [search, setSearch] = useState("");
  const [isAdding, setAdding] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  const load = useCallback(() => {
    latest.ask(credentialService.list(), setCredentials, (error) => {
      const reason = messageOf(error) || "Failed to load credentials";
      setProblem(reason);
      showSnackbar(reason, "error");
    });
  }, [latest, showSnackbar]);
  useEffect(() => {
    track("vault_passwords_page_viewed");
    load();
  }, [load]);

  const query = search.trim().toLowerCase();
  const matching = (credentials ?? []).filter(({ title }) => title.toLowerCase().includes(query));
  const { shown, pager } = usePages(matching, { sizes: [10, 25, 50, 100], anewWith: [search] });
  const add = () => setAdding(true);

  const content = () => {
    if (!credentials) {
      if (problem) return <Alert severity="error">{problem}</Alert>;
      return <Loading />;
    }
    if (credentials.length === 0)
      return (
        <EmptyState
          icon={<MinimalistIcon name="key" strokeWidth={1.5} />}
          headline="No credentials yet"
          description="Add your first credential to get started."
          buttonText="Add credential"
          onButtonClick={add}
        />
      );
    if (matching.length === 0)
      return <EmptyState headline="No credentials match your search. Try different keywords." />;
    return (
      <div>
        <Box component="ul" sx={list}>
          {shown.map((credential) => (
            <li key={credential.id}>
              <CredentialRow credential={credential} />
            </li>
          ))}
        </Box>
        {pager}
      </div>
    );
  };

  return (
    <PageContainer>
      <PageHeading
        title="Passwords"
        subtitle="Securely store Device Passcodes, ATM PINs, Login IDs, and more in one place."
      >
        <Button
          variant="contained"
          size="small"
          onClick={add}
          startIcon={<MinimalistIcon name="plus" size="sm" />}
        >
          Add credential
        </Button>
      </PageHeading>
      <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
        <SearchField
          label="Search credentials"
          value={search}
          onChange={setSearch}
          sx={{ maxWidth: 400 }}
        />
        {content()}
      </Box>
      {isAdding && <AddCredentialModal onSaved={load} onClose={() => setAdding(false)} />}
    </PageContainer>
  );
}

function CredentialRow({ credential: { id, title, url } }: { credential: Credential }) {
  const navigate = useNavigate();
  return (
    <ButtonBase onClick={() => navigate(`/vault/passwords/${id}`)} sx={row}>
      <CredentialAvatar url={url} />
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography noWrap title={title} sx={{ fontWeight: 600 }}>
          {title}
        </Typography>
        <Typography variant="body2" noWrap>
          {url?.trim() || "No URL"}
        </Typography>
      </Box>
      <MinimalistIcon name="chevron-right" className="arrow" />
    </ButtonBase>
  );
}

const list = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  m: 0,
  p: 0,
  listStyle: "none",
  overflow: "hidden",
  "& li + li": { borderTop: `1px solid ${theme.palette.divider}` },
});

const row = ({ palette }: Theme) => ({
  width: "100%",
  gap: 2,
  px: 2,
  py: 1.25,
  textAlign: "left",
  "& .arrow": { opacity: 0, transition: "opacity 0.15s" },
  "&:hover, &:focus-visible": {
    backgroundColor: palette.surface.hover,
    "& .arrow": { opacity: 1 },
  },
});

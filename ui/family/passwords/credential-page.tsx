/** One credential: its password stays hidden until it is asked for. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Link from "@mui/material/Link";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import { isNoteBodyEmpty, normalizeNoteBodyForEditor } from "../../../common/note-bodies";
import type { Credential } from "../../../common/records/credentials";
import { track } from "../../shell/analytics";
import { credentialService } from "../../shell/bridge/credential-service";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { formatTimeAgo, formatTimestampLong } from "../../shell/formats/dates";
import { PAGE_TITLE_ID } from "../../shell/frame/layout";
import { useLatestAnswer } from "../../shell/latest-answer";
import { openExternal } from "../../shell/links";
import { messageOf } from "../../shell/message-of";
import { MoreActions } from "../../shell/more-actions";
import { NoteRichTextEditor } from "../../shell/notes/note-rich-text-editor";
import { Breadcrumb } from "../../shell/page/breadcrumb";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { Loading, Meanwhile } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { goTo, useIdInAddress } from "../../shell/page/routing";
import { PasswordDisplayWithToggle } from "../../shell/privacy/password-display";
import { InlineSensitiveLoginId } from "../../shell/privacy/sensitive-data";
import { DetailRow, InsuranceDetailValue } from "../../shell/records/details";
import { useSnackbar } from "../../shell/snackbar";
import { CopyButton, useCopying } from "../copy-button";
import { AddCredentialModal } from "./credential-dialog";
import { OnlyInApplication } from "./passwords-page";
import { CredentialAvatar, fullAddress } from "./site-icon";

/**
 * Used by the breadcrumb and by every way back: a bad address, a credential that is gone and one
 * just deleted.
 */
const LIST = { name: "Passwords", path: "/vault/passwords" };

/**
 * The id is read before the check for the desktop app, because hooks have to be called in the same
 * order on every render.
 */
export function CredentialDetailPage() {
  const id = useIdInAddress("credentialId");
  if (!isDesktopShell()) return <OnlyInApplication />;
  // Another credential begins with nothing of the last one.
  return id ? <CredentialPage key={id} id={id} /> : goTo(LIST.path);
}

/**
 * Reads the credential once and holds it for the card. Until an answer comes it shows the loading
 * state, and from then on the card, an error or the way back to the list.
 */
function CredentialPage({ id }: { id: number }) {
  const [credential, setCredential] = useState<Credential | null>(null);
  const [problem, setProblem] = useState("");
  // Kept apart from a problem: a credential that doesn't exist leads back to the list, while a
  // failed request stays on the page and says why.
  const [isGone, setGone] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  // The id doesn't change during the life of this component, as its key is the id. So nothing has
  // to be reset before the request.
  useEffect(() => {
    latest.ask(
      credentialService.getById(id),
      (found) => (found ? setCredential(found) : setGone(true)),
      (error) => {
        // The same words go to the snackbar, which passes, and to the alert, which stays in place
        // of the card.
        const reason = messageOf(error) || "Failed to load credential";
        setProblem(reason);
        showSnackbar(reason, "error");
      },
    );
  }, [id, latest, showSnackbar]);

  // Comes after all the hooks, since none of them may be skipped by an early return.
  if (isGone) return goTo(LIST.path);
  return (
    <PageContainer>
      <Box sx={{ mb: 2 }}>
        <Breadcrumb list={LIST}>{credential?.title ?? <Meanwhile>…</Meanwhile>}</Breadcrumb>
      </Box>
      {credential ? (
        <CredentialCard credential={credential} onChanged={setCredential} />
      ) : problem ? (
        <Alert severity="error">{problem}</Alert>
      ) : (
        <Loading />
      )}
    </PageContainer>
  );
}

interface CredentialCardProps {
  credential: Credential;
  onChanged(credential: Credential): void;
}

/**
 * Keeps no copy of the credential. What the dialog saves goes up through onChanged into the page's
 * state and comes back as the new record, so the card is right without another request.
 */
function CredentialCard({ credential, onChanged }: CredentialCardProps) {
  const { id, title, username, password, url, notes, created_at, updated_at } = credential;
  // One state for both dialogs, so they can't be open together. The edit dialog is mounted anew at
  // each opening, which it relies on: it takes its starting values only then.
  const [open, setOpen] = useState<"edit" | "delete" | null>(null);
  const { showSnackbar } = useSnackbar();
  // The function given here runs when copying fails; success shows in the button's own hint.
  const { copied, copy } = useCopying(() => showSnackbar("Failed to copy", "error"));
  const navigate = useNavigate();
  const close = () => setOpen(null);

  // The name is both a part of the label and the key by which the copied value is known, so after
  // copying the password only its button says "Copied!". A value that is null or empty gets no
  // button.
  const copyButton = (name: string, value: string | null) =>
    value && (
      <CopyButton
        label={`Copy ${name}`}
        hint={copied === name ? "Copied!" : "Copy"}
        onClick={() => copy(value, name)}
      />
    );

  // The URL is shown as it was stored, and only fullAddress makes of it what is opened. The key of
  // the notes joins the time of the update with their text, so a saved change gives the editor a
  // new one.
  return (
    <Box sx={card}>
      <Box sx={{ display: "flex", alignItems: "center", gap: 2 }}>
        <CredentialAvatar url={url} isLarge />
        <Typography
          variant="h4"
          component="h1"
          id={PAGE_TITLE_ID}
          noWrap
          title={title}
          sx={{ flex: 1 }}
        >
          {title}
        </Typography>
        <MoreActions
          actions={[
            { text: "Edit", icon: "edit", run: () => setOpen("edit") },
            { text: "Delete", icon: "trash", run: () => setOpen("delete"), isDanger: true },
          ]}
        />
      </Box>
      <DetailRow label="Username" sx={line}>
        {username && <InlineSensitiveLoginId value={username} />}
        {copyButton("username", username)}
      </DetailRow>
      <DetailRow label="Password" sx={line}>
        <PasswordDisplayWithToggle value={password} />
        {copyButton("password", password)}
      </DetailRow>
      <DetailRow label="URL" sx={line}>
        {url?.trim() ? (
          <Link
            component="button"
            type="button"
            noWrap
            onClick={() => openExternal(fullAddress(url))}
            sx={{ font: "inherit" }}
          >
            {url}
          </Link>
        ) : (
          "—"
        )}
      </DetailRow>
      {isNoteBodyEmpty(notes) ? (
        <DetailRow label="Notes" sx={line}>
          —
        </DetailRow>
      ) : (
        <InsuranceDetailValue
          label="Notes"
          value={
            <NoteRichTextEditor
              variant="compact"
              editable={false}
              instanceKey={`${updated_at} ${notes}`}
              value={normalizeNoteBodyForEditor(notes)}
            />
          }
        />
      )}
      <Box sx={{ display: "flex", gap: 3 }}>
        <Moment label="Created" at={created_at} />
        <Moment label="Updated" at={updated_at} />
      </Box>
      {open === "edit" && (
        <AddCredentialModal credential={credential} onSaved={onChanged} onClose={close} />
      )}
      {open === "delete" && (
        <ConfirmDialog
          title="Delete credential?"
          confirm="Delete"
          icon="trash"
          failure="Failed to delete credential"
          run={() => credentialService.delete(id)}
          onFailed={() => {
            // Closes the dialog after a failure too; the credential is still there, and the page
            // stays on it.
            track("vault_credential_delete_failed");
            close();
          }}
          onClose={close}
          onDone={() => {
            // Leaves the page in the end, since the card would otherwise go on showing a
            // credential that no longer exists.
            track("vault_credential_deleted");
            showSnackbar("Credential deleted", "success");
            navigate(LIST.path);
          }}
        >
          Are you sure you want to delete this credential?
        </ConfirmDialog>
      )}
    </Box>
  );
}

/** As high without a button in it. */
const line = { display: "flex", alignItems: "center", gap: 0.5, minHeight: 30, minWidth: 0 };

/**
 * The short form tells how long ago it was, and the tooltip gives the full time. It is worked out
 * on rendering, so it doesn't move on by itself while the page stands still.
 */
function Moment({ label, at }: { label: string; at: string }) {
  return (
    <Tooltip title={formatTimestampLong(at)}>
      <Typography variant="caption">
        {label} {formatTimeAgo(at)}
      </Typography>
    </Tooltip>
  );
}

/**
 * The spread comes first, so the grid, gap and padding here win over those of the content card.
 * The column may shrink to 0, which lets a long title or URL be cut off instead of widening the
 * card.
 */
const card = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  display: "grid",
  gridTemplateColumns: "minmax(0, 1fr)",
  gap: 2,
  p: 3,
});

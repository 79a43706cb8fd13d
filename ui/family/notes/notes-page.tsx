/** The household's notes: searched, put in order, and one of them pinned to the net worth page. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { useCallback, useEffect, useState } from "react";
import { useNavigate } from "react-router";
import { NOTES_MAX_COUNT, noteMatchesSearch } from "../../../common/note-bodies";
import type { Note } from "../../../common/records/notes";
import { track } from "../../shell/analytics";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { SearchField } from "../../shell/fields/search-field";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { messageOf } from "../../shell/message-of";
import { EmptyState } from "../../shell/page/empty-state";
import { Loading } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { vaultListLook } from "../../shell/papers/vault-rows";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { useSnackbar } from "../../shell/snackbar";
import { usePages } from "../../shell/tables/pages";
import { useNoteOrder } from "./note-order";
import { NoteRow } from "./note-row";
import { notesService, ONLY_IN_APPLICATION } from "./notes-service";

/**
 * The check stands outside Notes, so elsewhere than in the desktop app none of its hooks run:
 * nothing is requested and no view is counted.
 */
export function NotesPage() {
  return (
    <PageContainer>
      {isDesktopShell() ? <Notes /> : <PageHeading title="Notes" subtitle={ONLY_IN_APPLICATION} />}
    </PageContainer>
  );
}

function Notes() {
  // Null until a first answer has come, which is not the same as an empty list. A later load that
  // fails leaves the last list on show beside the notice.
  const [notes, setNotes] = useState<readonly Note[] | null>(null);
  const [isLoading, setLoading] = useState(true);
  const [problem, setProblem] = useState("");
  const [search, setSearch] = useState("");
  // The note itself, not its id: whether it is pinned decides which of the two questions PinDialog
  // asks.
  const [pinning, setPinning] = useState<Note | null>(null);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  const navigate = useNavigate();

  // Serves the first look, the retry, a finished pin and a refused order. The old notes aren't
  // cleared meanwhile, so the list doesn't vanish while it is read again.
  const load = useCallback(() => {
    setLoading(true);
    latest.ask(
      notesService.list(),
      (found) => {
        setNotes(found);
        setProblem("");
        setLoading(false);
      },
      (error) => {
        const reason = messageOf(error) || "Failed to load notes";
        setProblem(reason);
        showSnackbar(reason, "error");
        setLoading(false);
      },
    );
  }, [latest, showSnackbar]);
  // Runs again whenever load is a new function, so latest and showSnackbar must keep their
  // identity between renders. If they didn't, each new one would count another view and send
  // another request.
  useEffect(() => {
    track("vault_notes_page_viewed");
    load();
  }, [load]);

  // "  Bank " becomes "bank", and blanks alone become no query at all, so they don't stop the
  // notes from being put in order.
  const query = search.trim().toLowerCase();
  const matching = (notes ?? []).filter((note) => noteMatchesSearch(note, query));
  // Counts on one pinned note at most: a second would be left out of the unpinned ones too and
  // appear nowhere.
  const pinned = matching.find(({ is_pinned }) => is_pinned);
  const unpinned = matching.filter(({ is_pinned }) => !is_pinned);
  const { shown, pager } = usePages(unpinned, { anewWith: [search] });
  // Gets all the notes, not just those that match or are on the page. When an order is refused,
  // load fetches the list afresh.
  const order = useNoteOrder({ notes: notes ?? [], show: setNotes, onRefused: load });
  // A row is known to the order by its place among those shown, which is its place among the
  // unpinned only if none is left out. With 30 unpinned notes and 20 on the page no row gets a
  // handle.
  const canBeOrdered = !isLoading && !query && shown.length === unpinned.length;

  const add = () => navigate("/vault/notes/new");
  // Counts the pinned note too, and takes no heed of the search. Until the notes are known the
  // button stays enabled.
  const isFull = notes !== null && notes.length >= NOTES_MAX_COUNT;

  // The order of the checks matters: not loaded, then none at all, then none that match.
  const list = () => {
    // After a failed first load this draws nothing, as UnreadNotice above already tells the
    // reason.
    if (!notes) return isLoading && <Loading />;
    // Has to come before the check of the matches, which are empty here as well and would put the
    // blame on the search.
    if (notes.length === 0)
      return (
        <EmptyState
          icon={<MinimalistIcon name="file-text" strokeWidth={1.5} />}
          headline="No notes yet"
          description={`Add a note with instructions for your family. You can have up to ${NOTES_MAX_COUNT} notes.`}
          buttonText="Add note"
          onButtonClick={add}
        />
      );
    if (matching.length === 0)
      return <EmptyState headline="No notes match your search. Try different keywords." />;
    // A fragment, so that the pinned note and the list are each an item of the grid around them
    // and get its gap.
    return (
      <>
        {pinned && (
          <div>
            <Typography variant="caption" component="h2" sx={{ mb: 0.75 }}>
              Pinned to Net Worth
            </Typography>
            <NoteRow note={pinned} onPin={() => setPinning(pinned)} />
          </div>
        )}
        {unpinned.length > 0 && (
          <div>
            <Box component="ul" sx={listLook}>
              {shown.map((note, place) => (
                <li
                  key={note.id}
                  data-dragged={note.id === order.dragged || undefined}
                  {...order.row(place)}
                >
                  <NoteRow
                    note={note}
                    onPin={() => setPinning(note)}
                    handle={canBeOrdered ? order.handle(note.id) : undefined}
                  />
                </li>
              ))}
            </Box>
            {pager}
          </div>
        )}
      </>
    );
  };

  return (
    <>
      <PageHeading
        title="Notes"
        subtitle="Keep important notes and instructions clearly organized in one place."
      >
        <Tooltip title={isFull ? `You can have at most ${NOTES_MAX_COUNT} notes.` : ""}>
          {/* A disabled button tells nobody that the pointer is there. */}
          <span>
            <Button
              variant="contained"
              size="small"
              disabled={isFull}
              onClick={add}
              startIcon={<MinimalistIcon name="plus" size="sm" />}
            >
              Add note
            </Button>
          </span>
        </Tooltip>
      </PageHeading>
      <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}>
        <SearchField
          label="Search notes"
          value={search}
          onChange={setSearch}
          sx={{ maxWidth: 400 }}
        />
        <UnreadNotice problems={problem ? [problem] : []} isLoading={isLoading} onRetry={load} />
        {list()}
      </Box>
      {pinning && <PinDialog note={pinning} onClose={() => setPinning(null)} onDone={load} />}
    </>
  );
}

/**
 * The name does three jobs: it is the method called on notesService and a part of both event
 * names. Changing it changes all three.
 */
const PIN = {
  name: "pin",
  title: "Pin note to Net Worth?",
  consequence: "This will replace the currently pinned note (if any).",
  confirm: "Pin",
  done: "Pinned to Net Worth",
} as const;
const UNPIN = {
  name: "unpin",
  title: "Unpin note from Net Worth?",
  consequence: "This note will no longer show in the Net Worth page.",
  confirm: "Unpin",
  done: "Unpinned from Net Worth",
} as const;

interface PinDialogProps {
  note: Note;
  onClose(): void;
  onDone(): void;
}

/**
 * Asks before it pins or unpins. A failure is only counted here, while its message is handed to
 * ConfirmDialog.
 */
function PinDialog({ note, onClose, onDone }: PinDialogProps) {
  const { name, title, consequence, confirm, done } = note.is_pinned ? UNPIN : PIN;
  const { showSnackbar } = useSnackbar();
  return (
    <ConfirmDialog
      title={title}
      confirm={confirm}
      color="primary"
      failure="Unable to save. Please try again."
      run={() => notesService[name](note.id)}
      onFailed={() => track(`vault_note_${name}_failed`)}
      onClose={onClose}
      onDone={() => {
        // "pin" gives vault_note_pinned and "unpin" gives vault_note_unpinned.
        track(`vault_note_${name}ned`);
        // The whole list is read again, since pinning one note can also unpin another.
        onDone();
        showSnackbar(done, "success");
      }}
    >
      <Box component="strong" sx={{ display: "block", mb: 1, color: "text.primary" }}>
        {note.title}
      </Box>
      {consequence}
    </ConfirmDialog>
  );
}

/**
 * The selector matches the mere presence of the attribute, even with the value "false". That is
 * why the rows pass undefined when they aren't dragged, which leaves it out.
 */
const listLook = (theme: Theme) => ({
  ...vaultListLook(theme),
  m: 0,
  p: 0,
  listStyle: "none",
  "& [data-dragged]": {
    position: "relative",
    outline: `2px solid ${theme.palette.primary.main}`,
    outlineOffset: -2,
    boxShadow: theme.custom.config.shadows.lg,
  },
});

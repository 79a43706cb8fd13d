/** One note, which saves itself while it is written. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import InputBase from "@mui/material/InputBase";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useRef, useState, useSyncExternalStore } from "react";
import { useNavigate, useParams } from "react-router";
import type { Note } from "../../../common/records/notes";
import { track } from "../../shell/analytics";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { formatTimeAgo, formatTimestampLong } from "../../shell/formats/dates";
import { PAGE_TITLE_ID } from "../../shell/frame/layout";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { messageOf } from "../../shell/message-of";
import { MoreActions } from "../../shell/more-actions";
import { NoteRichTextEditor } from "../../shell/notes/note-rich-text-editor";
import { Breadcrumb } from "../../shell/page/breadcrumb";
import { Loading } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { useUnsavedWork } from "../../shell/page/unsaved-work";
import { useSnackbar } from "../../shell/snackbar";
import { tabTo } from "../../shell/tab-to";
import { notesService, ONLY_IN_APPLICATION } from "./notes-service";
import { type NoteLook, type OpenNote, openNote } from "./open-note";

/**
 * One place for the list's address: the breadcrumb, the return after a deletion and the address of
 * a new note are all built from it.
 */
const LIST = { name: "Notes", path: "/vault/notes" };
/**
 * Stands in the address where a stored note has its id.
 */
const NEW = "new";

export function NoteDetailPage() {
  const { noteId = "" } = useParams();
  return (
    <PageContainer>
      {isDesktopShell() ? (
        // Another note begins with nothing of the last one.
        <NoteAt key={noteId} address={noteId} />
      ) : (
        <Typography variant="body2">{ONLY_IN_APPLICATION}</Typography>
      )}
    </PageContainer>
  );
}

/**
 * Only digits count as an id. "12" opens note 12, while "12a", "-3", "0" and an empty address all
 * end at 0 and show that there is no such note.
 */
function NoteAt({ address }: { address: string }) {
  if (address === NEW) return <WrittenNote />;
  const id = /^\d+$/.test(address) ? Number(address) : 0;
  return id > 0 ? <StoredNote id={id} /> : <NotFound />;
}

function StoredNote({ id }: { id: number }) {
  // Undefined until an answer comes, null when there is no such note. The two must stay apart, or
  // a slow load would look like a missing note.
  const [note, setNote] = useState<Note | null>();
  const [problem, setProblem] = useState("");
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();

  useEffect(() => {
    latest.ask(
      notesService.getById(id),
      (found) => setNote(found ?? null),
      (error) => {
        // Kept for the page as well as shown in passing, so the reason still stands there when the
        // snackbar has gone.
        const reason = messageOf(error) || "Unable to load note";
        setProblem(reason);
        showSnackbar(reason, "error");
      },
    );
  }, [id, latest, showSnackbar]);

  // WrittenNote is mounted only once the note is here, because it reads stored for its state on
  // the first render alone.
  if (note) return <WrittenNote stored={note} />;
  if (note === null) return <NotFound />;
  if (problem)
    return (
      <>
        <Header title="…" />
        <Alert severity="error">{problem}</Alert>
      </>
    );
  return <Loading />;
}

const NotFound = () => (
  <>
    <Header title="Not found" />
    <Typography variant="body2" id={PAGE_TITLE_ID}>
      This note could not be found.
    </Typography>
  </>
);

/**
 * The breadcrumb's box may shrink below its content (minWidth 0), so a long title doesn't push the
 * save status out of the row.
 */
function Header({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 2, minHeight: 24, mb: 2 }}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Breadcrumb list={LIST}>{title}</Breadcrumb>
      </Box>
      {children}
    </Box>
  );
}

/**
 * Edits a new note, without stored, or a loaded one. The text lives in the object from openNote
 * and not in React state: the fields send their changes to it, and the page draws what look
 * returns.
 */
function WrittenNote({ stored }: { stored?: Note }) {
  // The initializer keeps one open note for the life of this component. Calling openNote on every
  // render would lose what was typed.
  const [open] = useState(() => openNote(stored));
  // Both functions are passed without their object, so they can't depend on this. look has to
  // return the same object until something changes, or React would keep rendering.
  const look = useSyncExternalStore(open.subscribe, open.look);
  // title is what the field holds now, and note is the stored note, missing until there is one.
  // The header shows the title from note, so it can lag behind the field.
  const { title, note } = look;
  const [isDeleting, setDeleting] = useState(false);
  const text = useRef<HTMLDivElement>(null);
  const question = useUnsavedWork("note", open, title.trim() ? undefined : "has no title");

  // The subscription ends before the last save. Otherwise a save that finishes after leaving could
  // put this note's id into the address of another new note.
  useEffect(() => {
    const end = open.subscribe(() => showAddress(open.look().note));
    return () => {
      end();
      // Somebody may still write while the next page is loading.
      void open.save();
    };
  }, [open]);

  // A new note starts with the cursor in the title, a stored one at the end of its text. The
  // editor's element is looked up when the key is pressed, since it needn't exist yet when the
  // title is drawn.
  return (
    <>
      <Header title={note?.title.trim() || "Untitled note"}>
        <SaveStatus {...look} />
      </Header>
      <Box sx={{ display: "flex", alignItems: "flex-start", gap: 1 }}>
        <InputBase
          multiline
          autoFocus={!stored}
          placeholder="Title"
          value={title}
          onChange={(event) => open.change({ title: event.target.value })}
          onKeyDown={tabTo(() => text.current?.querySelector("[contenteditable=true]"))}
          slotProps={{ input: { "aria-label": "Title" } }}
          sx={[titleLook, titleFieldLook]}
        />
        <MoreActions
          label="Note actions"
          actions={[
            { text: "Delete", icon: "trash", run: () => setDeleting(true), isDanger: true },
          ]}
        />
      </Box>
      {/* It has its place before it has words, so that the text doesn't move under the cursor. */}
      <Box sx={{ minHeight: 20, mb: 1.5 }}>
        {note?.updated_at && (
          <Tooltip title={formatTimestampLong(note.updated_at)} describeChild>
            <Typography variant="caption" component="p" sx={{ width: "fit-content" }}>
              Updated {formatTimeAgo(note.updated_at)}
            </Typography>
          </Tooltip>
        )}
      </Box>
      <div ref={text}>
        <NoteRichTextEditor
          label="Note"
          editable
          instanceKey="note"
          value={look.body}
          onChange={(body) => open.change({ body })}
          autoFocus={stored && "end"}
        />
      </div>
      {question}
      {isDeleting && <DeleteNoteDialog open={open} onClose={() => setDeleting(false)} />}
    </>
  );
}

/** A new note gets its own address with its id. Nothing is loaded for it: only the address changes. */
function showAddress(note: Note | undefined) {
  // These are the browser's own objects, so the router isn't told. Its noteId stays "new", the key
  // in NoteDetailPage doesn't change, and the editor keeps its cursor and text.
  const { history, location } = window;
  // Runs on each change of the open note but acts only while the address still ends in "new":
  // "#/vault/notes/new" becomes "#/vault/notes/12" once, and later calls find nothing to do.
  // Replacing the entry also keeps "new" from staying behind it in the history.
  if (note && location.hash === `#${LIST.path}/${NEW}`)
    history.replaceState(history.state, "", `#${LIST.path}/${note.id}`);
}

function SaveStatus({ status, problem }: NoteLook) {
  // Picks icon, words and color by status. Only the unsaved state can show a reason of its own,
  // with "Not saved" when there is none. The cast restores the tuple that the lookup widens to an
  // array.
  const [icon, words, color] = {
    saving: [<CircularProgress key="" size={14} color="inherit" />, "Saving…", "text.secondary"],
    saved: [<MinimalistIcon key="" name="check" size="sm" />, "Saved", "success.dark"],
    unsaved: [
      <MinimalistIcon key="" name="alert-circle" size="sm" />,
      problem || "Not saved",
      "error.dark",
    ],
  }[status] as [ReactNode, string, string];
  return (
    <Typography
      variant="body2"
      // Spoken only when something is wrong: the others change with every pause.
      aria-live={status === "unsaved" ? "polite" : "off"}
      sx={{ display: "flex", alignItems: "center", gap: 0.75, color }}
    >
      {icon}
      {words}
    </Typography>
  );
}

function DeleteNoteDialog({ open, onClose }: { open: OpenNote; onClose(): void }) {
  const { showSnackbar } = useSnackbar();
  const navigate = useNavigate();
  return (
    <ConfirmDialog
      title="Are you sure you want to delete this note?"
      confirm="Delete"
      cancelColor="error"
      failure="Unable to delete"
      run={open.remove}
      onFailed={() => track("vault_note_delete_failed")}
      onClose={onClose}
      onDone={() => {
        // A note that was never stored is dropped without a message or an event. This is read
        // after open.remove has finished, so the message depends on remove leaving note in look.
        if (open.look().note) {
          track("vault_note_deleted");
          showSnackbar("Note deleted", "success");
        }
        // Leaving unmounts WrittenNote, and its cleanup calls open.save() after a deletion too.
        // Keep that in mind when changing save or remove.
        navigate(LIST.path);
      }}
    >
      <Box component="span" sx={titleLook}>
        {open.look().title.trim() || "Untitled"}
      </Box>
    </ConfirmDialog>
  );
}

/**
 * Shared by the title field and the delete dialog, so the title looks the same in both. The const
 * assertion keeps the literal types that sx asks for.
 */
const titleLook = {
  fontSize: "h3.fontSize",
  fontWeight: "fontWeightBold",
  lineHeight: 1.3,
  color: "text.primary",
  overflowWrap: "anywhere",
} as const;

/**
 * Laid over titleLook in the field only. The line under the focused title takes the place of the
 * outline removed here; without it, focus would not show.
 */
const titleFieldLook = ({ palette }: Theme) => ({
  flex: 1,
  p: 0,
  "&.Mui-focused": { outline: "none", boxShadow: `0 1px ${palette.primary.main}` },
});

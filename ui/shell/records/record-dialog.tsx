/**
 * The one dialog in which household records are added, edited and looked at. It stands there until
 * `onClose`; whoever opened it takes it away then.
 */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogTitle from "@mui/material/DialogTitle";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useEffect, useId, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { FamilyProfile } from "../../../common/records/family";
import { capitalized } from "../../../common/text";
import { logger } from "../bridge/logger";
import { useFocusAfter } from "../focus-return";
import { useLatestAnswer } from "../latest-answer";
import { AddMemberModal } from "../people/add-member-modal";
import { useSnackbar } from "../snackbar";
import { RecordDetails, RecordFields } from "./record-fields";
import {
  type AnyForm,
  type AnyValues,
  draftOf,
  emptyDraft,
  type MemberField,
  problemOf,
  type RecordForm,
  recordOf,
  type StoredRecord,
} from "./record-form";

export type RecordDialogMode = "add" | "edit" | "view";

interface RecordDialogProps<
  Row extends StoredRecord,
  Picked extends string,
  Entry extends object,
  Values,
> {
  form: RecordForm<Row, Picked, Entry, Values>;
  mode: RecordDialogMode;
  /** Absent for a new record. */
  recordId?: number;
  /** What already stands in the fields of a new record: its type, for instance. */
  start?: Partial<Values>;
  profiles: readonly FamilyProfile[];
  /** Comes before `onClose`. */
  onSaved(): void;
  /** It couldn't be loaded or saved: it may be gone. */
  onFailed?(): void;
  /** Somebody was added to the family here. */
  onProfilesRefresh(): unknown;
  onClose(): void;
}

export function RecordDialog<
  Row extends StoredRecord,
  Picked extends string,
  Entry extends object,
  Values,
>(props: RecordDialogProps<Row, Picked, Entry, Values>) {
  // Another record, or another reason to open it, begins with nothing of the last one.
  return <OpenDialog key={`${props.mode} ${props.recordId}`} {...(props as AnyDialogProps)} />;
}

interface AnyDialogProps
  extends Omit<RecordDialogProps<StoredRecord, string, object, AnyValues>, "form"> {
  form: AnyForm;
}

function OpenDialog(props: AnyDialogProps) {
  const { form, recordId, profiles, onSaved, onFailed, onClose, onProfilesRefresh } = props;
  const [mode, setMode] = useState(props.mode);
  const [draft, setDraft] = useState(() => ({ ...emptyDraft(form), ...props.start }) as AnyValues);
  const [state, setState] = useState<"loading" | "unloaded" | "ready" | "saving">(
    props.mode === "add" ? "ready" : "loading",
  );
  const [problem, setProblem] = useState("");
  const [newMembers, setNewMembers] = useState<FamilyProfile[]>([]);
  const [lacksMember, setLacksMember] = useState<MemberField | null>(null);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  const isSaving = state === "saving";
  const saveButton = useFocusAfter<HTMLButtonElement>(isSaving);
  const titleId = useId();
  const texts = form.texts(draft);
  const { called, calledShort = called } = form;
  const cantBe = (done: string) => `Unable to ${done} ${called}.`;

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, since each record has its own dialog
  useEffect(() => {
    if (mode === "add") return;
    const fail = (reason: string | undefined) => {
      setState("unloaded");
      setProblem(reason || cantBe("load"));
      onFailed?.();
    };
    if (recordId === undefined) return fail(undefined);
    latest.ask(
      form.load(recordId),
      (answer) => {
        if (!answer.success) return fail(answer.error);
        setDraft(draftOf(form, answer));
        setState("ready");
      },
      (error) => fail(reasonOf(error)),
    );
  }, []);

  const changeBy = (changesOf: (last: AnyValues) => Partial<AnyValues>) =>
    setDraft((last) => {
      const next = { ...last, ...changesOf(last) } as AnyValues;
      return form.follow?.(next, last) ?? next;
    });

  const save = () => {
    const complete = form.complete?.(draft) ?? draft;
    setDraft(complete);
    const broken = problemOf(form, complete);
    setProblem(broken ?? "");
    if (broken) return;
    setState("saving");
    const fail = (reason: string | undefined) => {
      setProblem(reason || cantBe(mode === "add" ? "create" : "update"));
      onFailed?.();
    };
    const record = recordOf(form, complete);
    latest.ask(
      mode === "add"
        ? form.create(record, complete)
        : form.update(recordId as number, record, complete),
      (answer) => {
        setState("ready");
        if (isWriteBlocked(answer)) return;
        if (!answer.success) return fail(answer.error);
        showSnackbar(mode === "add" ? texts.added : `${capitalized(called)} updated.`, "success");
        onSaved();
        onClose();
      },
      (error) => {
        setState("ready");
        fail(reasonOf(error));
      },
    );
  };

  const addMember = (member: FamilyProfile) => {
    if (lacksMember) {
      const { picked, kind } = lacksMember;
      changeBy(({ [picked]: ids }) => ({
        [picked]: kind === "member" ? [member.id] : [...new Set([...(ids as number[]), member.id])],
      }));
    }
    // So that the new one has a name here before the family has been read again.
    setNewMembers((last) => [...last, member]);
    Promise.resolve(onProfilesRefresh()).catch((error) =>
      logger.error("RecordDialog: the family could not be read again", error),
    );
  };

  const fields = {
    form,
    draft,
    profiles: [
      ...profiles,
      ...newMembers.filter(({ id }) => !profiles.some((profile) => profile.id === id)),
    ],
    notesKey: `${called} ${recordId ?? "new"} ${mode}`,
  };
  const isView = mode === "view";
  const name = String(form.name?.(draft) ?? draft.display_name).trim();

  return (
    <Dialog
      open
      // The second click of a double one was meant for the record's card, which lies behind.
      onClose={(event: { detail?: number }) => !isSaving && (event.detail ?? 0) < 2 && onClose()}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: "100%", maxWidth: 610 } } }}
    >
      <DialogTitle id={titleId} sx={{ overflowWrap: "anywhere" }}>
        {isView ? name || `${capitalized(called)} details` : texts[mode]}
      </DialogTitle>
      {problem && (
        <Typography
          role="alert"
          sx={{ px: 3, pb: 1.5, fontSize: "body2.fontSize", color: "error.dark" }}
        >
          {problem}
        </Typography>
      )}
      {state === "loading" && (
        <Box sx={{ display: "grid", placeItems: "center", minHeight: 160 }}>
          <CircularProgress size={32} aria-label="Loading" />
        </Box>
      )}
      {(state === "ready" || isSaving) && (
        // What is typed now would not be saved any more.
        <Box
          inert={isSaving}
          // There is nothing else in it by which the keyboard could scroll.
          {...(isView && { tabIndex: 0, role: "group", "aria-labelledby": titleId })}
          sx={content}
        >
          {isView ? (
            <RecordDetails {...fields} />
          ) : (
            <RecordFields
              {...fields}
              change={(changes) => changeBy(() => changes)}
              onCreateMember={setLacksMember}
            />
          )}
        </Box>
      )}
      <DialogActions>
        <Button variant="text" disabled={isSaving} onClick={onClose}>
          {isView ? "Close" : "Cancel"}
        </Button>
        {isView ? (
          <Button
            key="edit"
            variant="contained"
            disabled={state !== "ready"}
            onClick={() => setMode("edit")}
          >
            Edit
          </Button>
        ) : (
          <Button
            key="save"
            ref={saveButton}
            variant="contained"
            disabled={state !== "ready"}
            // The second click of a double one was meant for "Edit", which stood here.
            onClick={({ detail }) => (detail < 2 || props.mode !== "view") && save()}
            startIcon={isSaving && <CircularProgress size={16} color="inherit" />}
          >
            {mode === "add" ? "Save" : "Update"} {calledShort}
          </Button>
        )}
      </DialogActions>
      {lacksMember && (
        <AddMemberModal
          successMessage="Family member added successfully."
          onMemberCreated={addMember}
          onClose={() => setLacksMember(null)}
        />
      )}
    </Dialog>
  );
}

function reasonOf(error: unknown): string | undefined {
  logger.error("RecordDialog: request failed", error);
  return error instanceof Error ? error.message : undefined;
}

const content = ({ palette, custom }: Theme) => ({
  flex: "1 1 auto",
  display: "grid",
  // However long a member's name is, its chip doesn't widen the form.
  gridTemplateColumns: "minmax(0, 1fr)",
  alignContent: "start",
  gap: 2.75,
  px: 3,
  pt: 1,
  pb: 2.5,
  overflowY: "auto",
  borderBottom: `1px solid ${palette.divider}`,
  "& + .MuiDialogActions-root": { pt: 2 },
  "&:focus-visible": {
    outline: `2px solid ${custom.config.colors.border.focus}`,
    outlineOffset: -2,
  },
  scrollbarWidth: "thin",
  scrollbarColor: `${palette.divider} transparent`,
});

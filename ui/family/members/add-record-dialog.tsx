/** Adds a number or address to a member: one that the vault knows already, or a new one. */
import Box from "@mui/material/Box";
import ButtonBase from "@mui/material/ButtonBase";
import CircularProgress from "@mui/material/CircularProgress";
import type { Theme } from "@mui/material/styles";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import { logger } from "../../shell/bridge/logger";
import { FormTextField } from "../../shell/fields/form-field";
import { useFocusWhenWrong } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { messageOf } from "../../shell/message-of";
import { getDisplayValue } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { useSnackbar } from "../../shell/snackbar";
import { WorkDialog } from "../../shell/work-dialog";
import type { Entry, RecordConfig } from "./record-configs";

/**
 * Shows a dialog with one text field that serves both to search the records known to the vault and
 * to type a new one. The candidates are read once on opening and narrowed down by what is typed;
 * picking one fills the field and remembers the record, and any later edit forgets it again.
 * Submitting sends either the id of the picked record or the normalized text, never both. On
 * success the dialog reports itself closed first and the change second; on failure it stays open
 * with the sentence under the field. What differs between kinds of record, such as texts, calls
 * and tracking, comes from `config`.
 */
interface UnifiedRecordDialogProps {
  config: RecordConfig;
  profileId: number;
  onSubmitting?(isSubmitting: boolean): void;
  /** Comes after `onClose`. */
  onAdded(): void;
  onClose(): void;
}

/** Shown only while it is open. */
export function UnifiedRecordDialog(props: UnifiedRecordDialogProps) {
  const { config, profileId, onSubmitting, onAdded, onClose } = props;
  const { label } = config;
  const { showSnackbar } = useSnackbar();
  // Null means still loading and shows a spinner; an empty list means that there is nothing to
  // offer, which is also the state after a failed load.
  const [candidates, setCandidates] = useState<readonly Entry[] | null>(null);
  // While this is set, its id is what gets submitted and the list of candidates is hidden. Each
  // edit of the field sets it back to null, as the text may no longer be that record's.
  const [chosen, setChosen] = useState<Entry | null>(null);
  // Text and caret change together in a new object each time, so the layout effect runs even when
  // normalizing leaves the text as it was. `caret` is left out when the text comes from a
  // candidate.
  const [typed, setTyped] = useState<{ text: string; caret?: number }>({ text: "" });
  const [problem, setProblem] = useState("");
  const [isSubmitting, setSubmitting] = useState(false);
  // Loading the candidates and adding a record are tracked apart, so that a submit while the list
  // is still loading does not take the place of that load.
  const latestCandidates = useLatestAnswer();
  const latestChange = useLatestAnswer();
  const input = useRef<HTMLInputElement>(null);
  useFocusWhenWrong(input, problem);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when it opens
  useEffect(() => {
    latestCandidates.ask(config.listCandidates(profileId), setCandidates, (error) => {
      logger.error(`Failed to load available ${config.candidates}`, error);
      // The empty list ends the spinner. A new record can still be typed and added, only without
      // suggestions.
      setCandidates([]);
      setProblem(config.candidatesFailed(error));
    });
  }, []);

  // What is typed changes its form at once, and the browser would put the caret behind all of it.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the caret is not seen jumping to the end
    // and back.
    const { caret } = typed;
    if (caret !== undefined) input.current?.setSelectionRange(caret, caret);
  }, [typed]);

  // The caller hears of it too, as it may show the progress itself: the identity tile is disabled
  // and shows a spinner meanwhile.
  const mark = (is: boolean) => {
    setSubmitting(is);
    onSubmitting?.(is);
  };

  // Only for an add that was tried and failed. An empty field and a failed load of candidates set
  // the problem directly, so they are not counted as failed adds.
  const fail = (sentence: string) => {
    config.trackAddFailed();
    setProblem(sentence);
  };

  const submit = () => {
    // Enter in the field calls this directly and goes round the dialog's button, so a running
    // submit and an empty field are both checked here.
    if (isSubmitting) return;
    if (!chosen && !typed.text.trim()) return setProblem(config.nothingGiven);
    // Cleared before each try, so that the same sentence coming back a second time is again a
    // change of `problem`.
    setProblem("");
    mark(true);
    latestChange.ask(
      config.add(profileId, chosen?.id, chosen ? undefined : config.normalize(typed.text)),
      (answer) => {
        mark(false);
        // A blocked write is neither success nor failure here: the dialog stays open with its
        // text, and nothing is tracked or shown.
        if (isWriteBlocked(answer)) return;
        // An empty message falls through to the sentence built here, which matters because `||` is
        // used and not `??`.
        if (answer.status !== "success")
          return fail(answer.message || `Failed to add ${label}. Try again.`);
        config.trackAdded(chosen ? "link_existing" : "create_new");
        showSnackbar(answer.message || config.added, "success");
        onClose();
        onAdded();
      },
      (error) => {
        logger.error(`Failed to add ${label} to profile`, error);
        mark(false);
        fail(messageOf(error) || config.addingFailed);
      },
    );
  };

  return (
    <WorkDialog
      title={config.dialogTitle}
      width={410}
      action={config.submitLabel}
      canBegin={Boolean(chosen || typed.text.trim())}
      isWorking={isSubmitting}
      onBegin={submit}
      onClose={onClose}
    >
      <FormTextField
        inputRef={input}
        label={config.fieldLabel}
        placeholder={config.placeholder}
        autoFocus
        value={typed.text}
        onChange={({ target }) => {
          // Counts the characters before the caret without leading blanks, for the text that
          // normalizing leaves. With "  ab12" and the caret after "b", `before` is "  ab" and the
          // caret goes to 2. If the browser gives no selection, the whole text counts and the
          // caret goes to its end.
          const before = target.value.slice(0, target.selectionStart ?? undefined);
          setTyped({ text: config.normalize(target.value), caret: before.trimStart().length });
          setChosen(null);
          setProblem("");
        }}
        onKeyDown={(event) => event.key === "Enter" && submit()}
        error={Boolean(problem)}
        helperText={problem || " "}
        slotProps={{ formHelperText: { role: "alert" } }}
        sx={{ mt: 1, mb: -1.5 }}
      />
      {!chosen && (
        <Candidates
          config={config}
          candidates={candidates}
          query={typed.text.trim().toLowerCase()}
          onChoose={(candidate) => {
            setChosen(candidate);
            // No caret is given, so the layout effect leaves the selection alone.
            setTyped({ text: candidate.value });
            setProblem("");
            // The row that had it is gone.
            input.current?.focus();
          }}
        />
      )}
    </WorkDialog>
  );
}

interface CandidatesProps {
  config: RecordConfig;
  /** Absent while they are loading. */
  candidates: readonly Entry[] | null;
  /**
   * Already trimmed and in lower case; the filter below lowers only the candidate's side, so a
   * query with capitals would match nothing.
   */
  query: string;
  onChoose(candidate: Entry): void;
}

/** Whoever knows how a number begins may see the rest of it; nobody gets to see all of them. */
function Candidates({ config, candidates, query, onChoose }: CandidatesProps) {
  // Every text starts with an empty one, so without this line an untouched field would list all
  // candidates.
  if (!query) return null;
  if (!candidates) return <CircularProgress size={20} aria-label="Loading" />;
  // Only the beginning counts: "98" finds "9812" but not "1298". The match runs on the stored
  // value, not on its masked form.
  const matching = candidates.filter(({ value }) => value.toLowerCase().startsWith(query));
  // Keeps an empty list from leaving a bare border under the field.
  if (matching.length === 0) return null;
  return (
    <Box component="ul" aria-label={`Available ${config.candidates}`} sx={list}>
      {matching.map((candidate) => (
        <li key={candidate.id}>
          <RecordListItem
            config={config}
            candidate={candidate}
            onChoose={() => onChoose(candidate)}
          />
        </li>
      ))}
    </Box>
  );
}

interface RecordListItemProps {
  config: RecordConfig;
  candidate: Entry;
  onChoose(): void;
}

function RecordListItem({ config, candidate, onChoose }: RecordListItemProps) {
  const { isDataHidden } = usePrivacy();
  // Only this mask goes through `getDisplayValue` and gets the wider letter spacing; for other
  // kinds the row shows the value as it is stored.
  const isPan = config.mask === "pan";
  return (
    <ButtonBase onClick={onChoose} sx={row}>
      {config.icon !== "id-card" && <MinimalistIcon name={config.icon} size="sm" />}
      <Box component="span" sx={{ ...oneLine, letterSpacing: isPan ? "0.1em" : undefined }}>
        {isPan ? getDisplayValue(candidate.value, config.mask, isDataHidden) : candidate.value}
      </Box>
    </ButtonBase>
  );
}

const oneLine = { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" };

/**
 * Beyond 240 pixels the list scrolls within itself, so many matches do not stretch the dialog.
 */
const list = ({ palette, custom }: Theme) => ({
  m: 0,
  p: 0,
  listStyle: "none",
  maxHeight: 240,
  overflowY: "auto",
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.md,
  "& li + li": { borderTop: `1px solid ${palette.divider}` },
});

const row = ({ palette }: Theme) => ({
  width: "100%",
  justifyContent: "flex-start",
  gap: 1,
  px: 1.5,
  py: 1,
  font: "inherit",
  fontSize: "body2.fontSize",
  textAlign: "left",
  "&:hover, &:focus-visible": { backgroundColor: palette.surface.hover },
});

/** The form in which people write to support. Whatever fails, what was typed stays. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Dialog from "@mui/material/Dialog";
import FormControl from "@mui/material/FormControl";
import FormControlLabel from "@mui/material/FormControlLabel";
import FormLabel from "@mui/material/FormLabel";
import IconButton from "@mui/material/IconButton";
import Link from "@mui/material/Link";
import Radio from "@mui/material/Radio";
import RadioGroup from "@mui/material/RadioGroup";
import Typography from "@mui/material/Typography";
import { useEffect, useId, useState } from "react";
import {
  isNoteBodyEmpty,
  normalizeNoteBodyForEditor,
  noteDocToPlainText,
} from "../../../common/note-bodies";
import {
  SUPPORT_CATEGORIES,
  SUPPORT_SUBJECT_MAX_LENGTH,
  SUPPORT_UNREACHABLE,
} from "../../../common/records/support";
import { track } from "../analytics";
import { APP_CONFIG } from "../app-config";
import { desktopBridge } from "../bridge/desktop-shell";
import { logger } from "../bridge/logger";
import { getAccountProfile } from "../bridge/readers";
import { FormTextField } from "../fields/form-field";
import { useFocusAfter } from "../focus-return";
import { MinimalistIcon } from "../icons";
import { useLatestAnswer } from "../latest-answer";
import { buildMailtoFallback, type ContactSupportOptions, openExternal } from "../links";
import { NoteRichTextEditor } from "../notes/note-rich-text-editor";

interface ContactSupportModalProps {
  /**
   * The category, subject and body are just starting values, read at the first render. New options
   * for a mounted form wouldn't replace them, which is why the provider gives each request a new
   * `key`.
   */
  options: ContactSupportOptions;
  onClose(): void;
}

/**
 * Holds the draft itself and leaves the address and the sending to two hooks. Once `sent` is set,
 * the thanks take the place of the form within the same dialog. A failed attempt sets only
 * `problem` and doesn't touch the draft.
 */
export function ContactSupportModal({ options, onClose }: ContactSupportModalProps) {
  const { address, problem: addressProblem } = useReplyAddress(options.replyEmail);
  const [category, setCategory] = useState(options.category ?? SUPPORT_CATEGORIES[0]);
  const [subject, setSubject] = useState(options.initialSubject ?? "");
  // Passed as a function, so the body is normalised once and not at every render.
  const [message, setMessage] = useState(() => normalizeNoteBodyForEditor(options.initialBody));
  const { isSending, problem, sent, send } = useSending(options.source);
  // The button is disabled while a message is on its way and can't hold the keyboard focus then,
  // so the hook is told when sending begins and ends.
  const sendButton = useFocusAfter<HTMLButtonElement>(isSending);
  // A subject of spaces doesn't count, nor does an empty document in the editor. Until the reply
  // address is known it is an empty string, which blocks sending as well.
  const canSend = !isSending && address && subject.trim() && !isNoteBodyEmpty(message);

  // Takes the draft as it stands, with its formatting dropped. It doesn't depend on `canSend`, so
  // this way stays open when the address can't be loaded or sending fails.
  const writeMail = () =>
    openExternal(buildMailtoFallback(subject.trim(), noteDocToPlainText(message), address));

  // Of the dialog's own reasons to close, only Escape counts, and not while sending; a stray click
  // on the backdrop would otherwise throw the draft away. The minimum height belongs to the form,
  // so the short thanks don't stand in a tall, empty window.
  return (
    <Dialog
      open
      onClose={(_, reason) => reason === "escapeKeyDown" && !isSending && onClose()}
      slotProps={{ paper: { "aria-label": "Contact support", sx: [paper, !sent && form] } }}
    >
      <IconButton aria-label="Close" disabled={isSending} onClick={onClose} sx={closeButton}>
        <MinimalistIcon name="x" size="base" />
      </IconButton>
      {sent ? (
        <Thanks address={address} submissionId={sent.submissionId} onDone={onClose} />
      ) : (
        <>
          <Box sx={fields}>
            {addressProblem && <Alert severity="error">{addressProblem}</Alert>}
            <CategoryChoice value={category} onChange={setCategory} disabled={isSending} />
            <FormTextField
              label="Subject"
              required
              disabled={isSending}
              value={subject}
              onChange={(event) => setSubject(event.target.value)}
              slotProps={{ htmlInput: { maxLength: SUPPORT_SUBJECT_MAX_LENGTH } }}
            />
            <NoteRichTextEditor
              instanceKey="support-body"
              value={message}
              onChange={setMessage}
              editable={!isSending}
              variant="compact"
              label="Message"
              placeholder="Tell us what happened or what you’d like to see."
              showPlaceholderOnlyWhenEmpty
              autoFocus={options.bodyAutoFocus}
            />
          </Box>
          <Box sx={{ display: "grid", gap: 2, px: 3, pt: 1, pb: 3 }}>
            {problem && <Alert severity="error">{problem}</Alert>}
            <Box sx={{ display: "flex", justifyContent: "flex-end", gap: 1 }}>
              <Button variant="text" disabled={isSending} onClick={onClose}>
                Cancel
              </Button>
              <Button
                ref={sendButton}
                variant="contained"
                disabled={!canSend}
                onClick={() => send(category, subject, message)}
                startIcon={isSending && <CircularProgress size={16} color="inherit" />}
              >
                {isSending ? "Sending…" : "Send message"}
              </Button>
            </Box>
            <Typography variant="caption" component="p" sx={{ textAlign: "center" }}>
              Alternatively, you can write to{" "}
              <Link component="button" type="button" onClick={writeMail} sx={mailLink}>
                {APP_CONFIG.URLS.SUPPORT_EMAIL}
              </Link>
              .
            </Typography>
          </Box>
        </>
      )}
    </Dialog>
  );
}

interface CategoryChoiceProps {
  /**
   * Must be one of `SUPPORT_CATEGORIES`; with another value no button is marked.
   */
  value: string;
  onChange(category: string): void;
  disabled: boolean;
}

function CategoryChoice({ value, onChange, disabled }: CategoryChoiceProps) {
  // Ties the question to the group, so that a screen reader announces it with the choices.
  const labelId = useId();
  return (
    <FormControl disabled={disabled}>
      <FormLabel id={labelId} sx={{ mb: 0.5 }}>
        What can we help with?
      </FormLabel>
      <RadioGroup
        aria-labelledby={labelId}
        value={value}
        onChange={(_, chosen) => onChange(chosen)}
      >
        {SUPPORT_CATEGORIES.map((name) => (
          <FormControlLabel
            key={name}
            value={name}
            label={name}
            control={<Radio size="small" />}
            slotProps={{ typography: { sx: { fontSize: "body2.fontSize" } } }}
          />
        ))}
      </RadioGroup>
    </FormControl>
  );
}

/** The address that the answer will go to; empty until it is known. */
function useReplyAddress(given = ""): { address: string; problem?: string } {
  // An address from the caller is there from the first render, without its outer spaces, so no
  // request is needed before sending.
  const [found, setFound] = useState<{ address: string; problem?: string }>({
    address: given.trim(),
  });
  const latest = useLatestAnswer();
  useEffect(() => {
    // The account is only asked when the caller gave no address or a blank one.
    if (given.trim()) return;
    // Serves both a profile without an email and a request that fails. The empty address keeps the
    // send button disabled while the problem is shown.
    const missing = {
      address: "",
      problem: "Could not load your account email. Please try again later.",
    };
    latest.ask(
      getAccountProfile(),
      (profile) => setFound(profile?.email ? { address: profile.email } : missing),
      (error) => {
        logger.error("ContactSupportModal: failed to load profile", error);
        setFound(missing);
      },
    );
  }, [given, latest]);
  return found;
}

/**
 * Without a source, "other" is counted, the same word the provider uses when the form opens, so
 * both events of one form agree.
 */
function useSending(source = "other") {
  const [isSending, setSending] = useState(false);
  const [problem, setProblem] = useState<string>();
  // Its presence marks success, whether or not the answer has a reference. Nothing sets it back,
  // so the thanks stay until the form is closed.
  const [sent, setSent] = useState<{ submissionId?: string }>();

  const send = async (category: string, subject: string, message: string) => {
    // Undefined when any part of the bridge is missing, as in a browser. It is called without its
    // object later on, so it must not rely on `this`.
    const submit = desktopBridge()?.api.support?.submitContact;
    // Leaves before `setSending(true)`, or the form would stay locked.
    if (!submit) return setProblem("Contact support is only available in the desktop app.");
    // Locks the fields and the buttons for sending and closing until the answer is in, so one
    // message isn't sent twice.
    setSending(true);
    setProblem(undefined);
    try {
      // Stands inside the `try`, so a body that can't be converted ends in a message too and
      // doesn't leave the form locked.
      const body = noteDocToPlainText(message);
      const answer = await submit({ category, subject: subject.trim(), body });
      // Counts tries that got an answer, refused ones included. When the call itself throws, this
      // line is skipped.
      track("support_contact_submitted", { category, source, success: answer.success });
      // A refusal shows the reason that came with it; `||` also replaces an empty reason with the
      // general text.
      if (answer.success) setSent(answer);
      else setProblem(answer.error || SUPPORT_UNREACHABLE);
    } catch (error) {
      logger.error("ContactSupportModal: submit failed", error);
      setProblem(SUPPORT_UNREACHABLE);
    }
    // Reached after success, refusal and error alike, since the `catch` doesn't throw again.
    setSending(false);
  };
  return { isSending, problem, sent, send };
}

interface ThanksProps {
  address: string;
  submissionId?: string;
  onDone(): void;
}

/**
 * The button that was pressed is gone with the form, so Done takes the focus, and Enter closes the
 * dialog.
 */
function Thanks({ address, submissionId, onDone }: ThanksProps) {
  return (
    <Box sx={{ display: "flex", flexDirection: "column", gap: 2, p: 3, pt: 1 }}>
      <Alert severity="success">
        Thanks — we’ve received your message. We’ll get back to you as soon as possible at{" "}
        <strong>{address}</strong>.
      </Alert>
      {submissionId && <Typography variant="caption">Reference: {submissionId}</Typography>}
      <Button variant="contained" autoFocus onClick={onDone} sx={{ alignSelf: "flex-end" }}>
        Done
      </Button>
    </Box>
  );
}

/**
 * At most 520 wide, and 32 pixels less than a narrow window: 368 in one of 400. The column lets
 * the fields take the height that is left.
 */
const paper = {
  width: 520,
  maxWidth: "calc(100vw - 32px)",
  display: "flex",
  flexDirection: "column",
};

/** In a low window its fields scroll. */
const form = { minHeight: "min(560px, 100% - 64px)" };

/**
 * Only this part scrolls; the problem, the buttons and the mail link below it stay in view.
 */
const fields = {
  flex: 1,
  display: "flex",
  flexDirection: "column",
  gap: 2,
  minHeight: 0,
  px: 3,
  pb: 1,
  overflowY: "auto",
};

const closeButton = { alignSelf: "flex-end", mt: 1.5, mr: 1.5, color: "text.secondary" };

/**
 * The link is a button inside a sentence, so it takes over the font and baseline of the words
 * around it.
 */
const mailLink = { font: "inherit", verticalAlign: "baseline" };

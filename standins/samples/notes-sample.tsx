/*
 * Shows the rich text editor with a full, an empty and a converted plain-text note, then the ways
 * to open contact support. Small builders assemble the full note as a tree of nodes, which is
 * turned into JSON text because the editor takes its value as a string. The answers for the
 * support requests are registered when the module loads, before anything is rendered.
 */
import Button from "@mui/material/Button";
import { plainTextToNoteDocJson } from "../../common/note-bodies";
import { openContactSupport } from "../../ui/shell/links";
import { NoteRichTextEditor } from "../../ui/shell/notes/note-rich-text-editor";
import { ContactSupportProvider } from "../../ui/shell/support/contact-support-provider";
import { supportBodyAbout } from "../../ui/shell/support/support-body";
import { answering } from "./bridge";
import type { Sample } from "./page";
import { State, States } from "./state";

answering({
  "account.getProfile": () => ({ name: "Arun Iyer", email: "arun@example.in" }),
  "support.submitContact": () => ({ success: true, submissionId: "ZV-1042" }),
});

/**
 * Spreading an undefined mark adds nothing, so plain words carry no `marks` key. text("locker
 * 218", "bold") gets marks: [{ type: "bold" }].
 */
const text = (words: string, mark?: string) => ({
  type: "text",
  text: words,
  ...(mark && { marks: [{ type: mark }] }),
});
const block = (type: string, ...content: object[]) => ({ type, content });
/**
 * The words are wrapped in a paragraph, and `below` follows it inside the same item. That is how
 * "Car" becomes a subtask of "Renew the policies".
 */
const task = (checked: boolean, words: string, ...below: object[]) => ({
  ...block("taskItem", block("paragraph", text(words)), ...below),
  attrs: { checked },
});

/**
 * `block` takes no attributes, so headings add their level by spreading the block and setting
 * `attrs` beside it.
 */
const full = JSON.stringify(
  block(
    "doc",
    { ...block("heading", text("Locker")), attrs: { level: 1 } },
    block("paragraph", text("State Bank, "), text("locker 218", "bold"), text(". Never lend it.")),
    { ...block("heading", text("To do")), attrs: { level: 2 } },
    block(
      "taskList",
      task(true, "Pay the rent for this year"),
      task(false, "Renew the policies", block("taskList", task(false, "Car"))),
    ),
    block(
      "bulletList",
      block("listItem", block("paragraph", text("The key is with Meera", "strike"))),
    ),
    { type: "horizontalRule" },
    block("paragraph", text("Last looked at in June", "italic")),
  ),
);

function Content() {
  // The name is also the editor's instanceKey, so two notes must not share one. `settings` is
  // spread last, which lets editable: false override the `editable` before it.
  const note = (name: string, value: string, settings: object = {}) => (
    <State name={name}>
      <NoteRichTextEditor instanceKey={name} label={name} value={value} editable {...settings} />
    </State>
  );
  // openContactSupport is a plain function, not a hook, so the provider can stand beside the
  // buttons instead of around them.
  return (
    <States>
      {note("A note", full)}
      {note("A new note", "")}
      {note("Notes of a record", plainTextToNoteDocJson("one\n\nthree"), { variant: "compact" })}
      {note("Notes of a record, to read", full, { variant: "compact", editable: false })}
      <State name="Support">
        <Button variant="outlined" onClick={() => openContactSupport()}>
          Contact support
        </Button>
        <Button
          variant="outlined"
          onClick={() =>
            openContactSupport({
              category: "Something isn't working",
              initialSubject: "Mutual fund import failed",
              initialBody: supportBodyAbout("The statement has no folios."),
              bodyAutoFocus: "start",
              replyEmail: "meera@example.in",
            })
          }
        >
          Contact support after a failure
        </Button>
        <ContactSupportProvider />
      </State>
    </States>
  );
}

export const sample: Sample = { title: "Notes and support", Content };

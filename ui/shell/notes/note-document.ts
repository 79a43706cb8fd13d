/** Which kinds of text a note can hold, and how a stored document is opened. */
import { TaskItem, TaskList } from "@tiptap/extension-list";
import { Plugin } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { Extension, getSchema, isNodeEmpty, type JSONContent } from "@tiptap/react";
import { StarterKit } from "@tiptap/starter-kit";
import {
  normalizeNoteBodyForEditor,
  noteDocToPlainText,
  plainTextToNoteDocJson,
} from "../../../common/note-bodies";

export const NOTE_KINDS = [
  StarterKit.configure({
    heading: { levels: [1, 2] },
    link: { openOnClick: false, defaultProtocol: "https" },
    // It would add a paragraph to a document that is only looked at.
    trailingNode: false,
  }),
  TaskList,
  TaskItem.configure({
    nested: true,
    a11y: { checkboxLabel: ({ textContent }) => textContent || "Empty entry" },
  }),
];

const schema = getSchema(NOTE_KINDS);

/**
 * What the editor can't read it would show as empty, and the next keystroke would replace it. Such a
 * document opens with its words alone.
 */
export function openNoteDocument(value: string): JSONContent {
  const document = normalizeNoteBodyForEditor(value);
  try {
    const opened: JSONContent = JSON.parse(document);
    if (schema.nodeFromJSON(opened).childCount > 0) return opened;
  } catch {}
  return JSON.parse(plainTextToNoteDocJson(noteDocToPlainText(document)));
}

/** Words in every empty paragraph, or in the first while there is no text at all. */
export function placeholder(text: string, isOnlyForEmptyDocument: boolean) {
  return Extension.create({
    name: "placeholder",
    addProseMirrorPlugins() {
      const { editor } = this;
      const decorations = ({ doc }: { doc: typeof editor.state.doc }) => {
        if (!editor.isEditable || (isOnlyForEmptyDocument && !isNodeEmpty(doc))) return null;
        const found: Decoration[] = [];
        doc.descendants((node, at) => {
          if (node.type.name !== "paragraph" || node.childCount > 0) return;
          if (isOnlyForEmptyDocument && found.length > 0) return;
          found.push(Decoration.node(at, at + node.nodeSize, { "data-placeholder": text }));
        });
        return DecorationSet.create(doc, found);
      };
      return [new Plugin({ props: { decorations } })];
    },
  });
}

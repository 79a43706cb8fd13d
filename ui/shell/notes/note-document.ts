/** Which kinds of text a note can hold, and how a stored document is opened. */
import { OrderedList, TaskItem, TaskList } from "@tiptap/extension-list";
import type { NodeType } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import {
  Extension,
  getSchema,
  isNodeEmpty,
  type JSONContent,
  nodeInputRule,
  textblockTypeInputRule,
  wrappingInputRule,
} from "@tiptap/react";
import { StarterKit } from "@tiptap/starter-kit";
import {
  normalizeNoteBodyForEditor,
  noteDocToPlainText,
  plainTextToNoteDocJson,
} from "../../../common/note-bodies";

/**
 * What begins a line may become a list or the like. Everything else stays as it is typed: "*Hdfc*2026" is a
 * password, not a word in italics. Enter ends only the signs of a code block and of a rule: a line may hold a
 * "-" alone.
 */
const Shortcuts = Extension.create({
  name: "shortcuts",
  addInputRules() {
    const kind = (name: string) => this.editor.schema.nodes[name] as NodeType;
    return [
      textblockTypeInputRule({
        find: /^(#{1,2}) $/,
        type: kind("heading"),
        getAttributes: ([, signs]) => ({ level: signs?.length }),
      }),
      wrappingInputRule({ find: /^\s*[-+*] $/, type: kind("bulletList") }),
      wrappingInputRule({
        // "2026. " is a year.
        find: /^(\d{1,2})\. $/,
        type: kind("orderedList"),
        getAttributes: ([, number]) => ({ start: Number(number) }),
        joinPredicate: ([, number], { childCount, attrs }) =>
          attrs.start + childCount === Number(number),
      }),
      wrappingInputRule({
        find: /^\s*\[([ x]?)\] $/,
        type: kind("taskItem"),
        getAttributes: ([, tick]) => ({ checked: tick === "x" }),
      }),
      wrappingInputRule({ find: /^\s*> $/, type: kind("blockquote") }),
      textblockTypeInputRule({ find: /^(?:```|~~~)\s$/, type: kind("codeBlock") }),
      nodeInputRule({ find: /^(?:---|—-|___|\*\*\*)\s$/, type: kind("horizontalRule") }),
    ];
  },
});

export const NOTE_KINDS = [
  StarterKit.configure({
    heading: { levels: [1, 2] },
    // An address that is pasted over an older one takes its place.
    link: { openOnClick: false, defaultProtocol: "https", linkOnPaste: false },
    orderedList: false,
    // It would add a paragraph to a document that is only looked at.
    trailingNode: false,
  }),
  // Pasted, "R. Lakshmi" is a name and not the eighteenth line of a list.
  OrderedList.extend({ addProseMirrorPlugins: () => [] }),
  Shortcuts,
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

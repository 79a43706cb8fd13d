/** What the user is told when an import fails, by what the core said about it. */
import { openContactSupport } from "../../../shell/links";
import { supportBodyAbout } from "../../../shell/support/support-body";

/**
 * Title, body and suggestions are for the user. The two flags are set per entry and are
 * independent of each other.
 */
interface StatementErrorExplanation {
  title: string;
  body: string;
  /** What support is told in place of the body. */
  supportMessage?: string;
  /**
   * Optional: entries whose body already says what to do have none.
   */
  suggestions?: string[];
  showHelp: boolean;
  showSupport: boolean;
}

/** The first one that knows a word of the error explains it. */
const EXPLANATIONS: [words: RegExp, StatementErrorExplanation][] = [
  [
    /password/,
    {
      title: "Password incorrect",
      body: "This statement is protected with a password. Make sure you're using the same password you entered when you requested the statement from CAMS or KFintech.",
      showHelp: false,
      showSupport: false,
    },
  ],
  [
    /invalid statement type|not supported|invalid pdf|only pdf/,
    {
      title: "This doesn't look like a valid statement",
      body: "Zelvanti currently supports detailed Consolidated Account Statements (CAS) from CAMS and KFintech — not summary files. Make sure you've uploaded the detailed statement, not a summary.",
      showHelp: true,
      showSupport: false,
    },
  ],
  [
    /folio|parsing|parse|portfolio|scheme|transaction|period|could not extract/,
    {
      title: "Parsing error — couldn't read the statement correctly",
      body: "Your statement was recognised as a valid CAMS+KFintech CAS, but something in the content didn't match what's expected — this can happen with certain account types or with unusual formatting.",
      supportMessage:
        "Mutual fund statement was recognised as a valid CAMS+KFintech CAS, but something in the content didn't match what's expected. This can happen with certain account types or with unusual formatting.",
      suggestions: [
        "Request a fresh statement from CAMS or KFintech and try uploading it again.",
        "If the problem persists, contact support.",
      ],
      showHelp: false,
      showSupport: true,
    },
  ],
  [
    /disk is full/,
    {
      title: "Your disk is full",
      body: "No data was changed. Free up some space and try again.",
      showHelp: false,
      showSupport: false,
    },
  ],
  [
    /(?:)/,
    {
      title: "Something went wrong",
      body: "Zelvanti ran into an unexpected problem processing your file. No data was changed. Try again. If the issue keeps happening, contact support.",
      supportMessage:
        "Zelvanti ran into an unexpected problem while processing a mutual fund statement. No data was changed.",
      showHelp: false,
      showSupport: true,
    },
  ],
];

/** `folioNumber` is that of a folio in the vault which the statement contradicts. */
export function classifyStatementError(
  error: string | null | undefined,
  folioNumber?: string,
): StatementErrorExplanation {
  // The patterns are in lower case and have no `i` flag, so the text has to be lowered first. Null
  // and undefined become an empty text.
  const text = error?.toLowerCase() ?? "";
  // `find` can't come back empty, as the last pattern matches any text, even an empty one; a new
  // entry must therefore stand before it. Order also settles overlaps: "Could not parse: password
  // needed" fits two entries and is explained as a wrong password.
  const explanation = EXPLANATIONS.find(([words]) => words.test(text))![1];
  // This is the table's own object, shared by all calls, so callers mustn't change it.
  if (!folioNumber) return explanation;
  const wayOut = `If the statement is right, request one that goes back to your first purchase. Then delete folio ${folioNumber} (“More actions”, “Delete folios”) and import that one.`;
  // A copy, so that one folio's number doesn't stay in the table for later failures. The new
  // advice goes first: two suggestions become three, and an entry with none gets this one. It is
  // added whichever entry was chosen.
  return { ...explanation, suggestions: [wayOut, ...(explanation.suggestions ?? [])] };
}

/** The error's own words stay here: they can hold anything of the statement. */
export function buildMfImportSupportBody({
  supportMessage,
  body,
}: Pick<StatementErrorExplanation, "supportMessage" | "body">): string {
  // `||` and not `??`, because a message of blanks is an empty string after trimming and has to
  // give way to the body. Entries without a support message, such as the one about passwords, use
  // their body as well.
  return supportBodyAbout(supportMessage?.trim() || body.trim());
}

/**
 * Takes the explanation and not the error, so the error's text can't slip into the message.
 * Subject and category are the same for every failure; only the body tells them apart.
 */
export function askSupportAbout(explanation: StatementErrorExplanation): void {
  openContactSupport({
    source: "mf_import",
    category: "Something isn't working",
    initialSubject: "Mutual fund import failed",
    initialBody: buildMfImportSupportBody(explanation),
    bodyAutoFocus: "start",
  });
}

/*
 * Checks how raw error texts become explanations for the user, and what of them reaches support.
 * The table feeds errors to `classifyStatementError` and compares titles, which shows the entry
 * chosen. The other tests follow an explanation on into `buildMfImportSupportBody` and make sure
 * that folio numbers and other words of the statement stay out of it.
 */
import { expect, test } from "vitest";
import { noteDocToPlainText } from "../../../../common/note-bodies";
import { buildMfImportSupportBody, classifyStatementError } from "./failure-explanation";

const UNREADABLE = "Parsing error — couldn't read the statement correctly";

// The second row holds both "parse" and "password" and so pins the order of the entries: password
// must be tried first. The database error matches no specific entry, and undefined becomes an
// empty text; both end at the last one.
test.each([
  ["Invalid password provided.", "Password incorrect"],
  ["Could not parse: password needed", "Password incorrect"],
  ["Invalid PDF file", "This doesn't look like a valid statement"],
  [
    "Statement type not supported. Please try again with CAMS+KFintech Consolidated statement",
    "This doesn't look like a valid statement",
  ],
  ["Error in validating folio transactions. Please try again with a valid file.", UNREADABLE],
  ["Could not extract the statement's period", UNREADABLE],
  [
    "Database connection is not available. Please re-authenticate to continue.",
    "Something went wrong",
  ],
  ["Your disk is full. Free up some space and try again.", "Your disk is full"],
  [undefined, "Something went wrong"],
])("%s is explained as: %s", (error, title) => {
  expect(classifyStatementError(error).title).toBe(title);
});

test("a folio in the vault that may be wrong itself has a way out of its own", () => {
  const explain = (folioNumber?: string) =>
    classifyStatementError("Error in validating folio transactions.", folioNumber);
  // The advice about the folio goes in front, and the usual suggestions follow unchanged.
  expect(explain("1234567/89").suggestions).toEqual([
    "If the statement is right, request one that goes back to your first purchase. Then delete folio 1234567/89 (“More actions”, “Delete folios”) and import that one.",
    ...explain().suggestions!,
  ]);
  // The number is for the user's eyes only: it is added to the suggestions, which the support body
  // never reads.
  expect(buildMfImportSupportBody(explain("1234567/89"))).not.toContain("1234567/89");
});

test("support hears what kind of failure it was, and nothing of the statement", () => {
  // "Folio" leads to the parsing entry, which has a support message of its own.
  const explanation = classifyStatementError("Folio 1234567/89 of ABCDE1234F has no period");
  const body = noteDocToPlainText(buildMfImportSupportBody(explanation));
  expect(body).toContain(`Error details\n${explanation.supportMessage}`);
  expect(body).not.toContain("ABCDE1234F");
  // A message of blanks counts as none, so the trimmed body takes its place.
  const blank = { supportMessage: " ", body: " Try once more. " };
  expect(noteDocToPlainText(buildMfImportSupportBody(blank))).toMatch(
    /Error details\nTry once more\.$/,
  );
});

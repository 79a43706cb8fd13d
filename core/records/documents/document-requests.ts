/** What the window asks about documents and their folders. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const documents: Feature = {
  requests: { document: notBuiltYet, documentFolder: notBuiltYet },
};

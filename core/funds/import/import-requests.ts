/** Takes a fund statement into the vault. */
import { type Feature, notBuiltYet } from "../../app/requests";

export const statementImport: Feature = {
  requests: { file: notBuiltYet },
};

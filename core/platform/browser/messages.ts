/** What the two ends of the way between page and core agree on. */
import { PAGES_ORIGIN } from "../../../common/pages";

/** The function by which the page calls the core; the browser puts it on the page's global scope. */
export const CALL_NAME = "__zelvantiCall";
/** The function by which the core reaches the page. */
export const DELIVER_NAME = "__zelvantiDeliver";
/** Where the start values wait for the page's end. */
export const START_NAME = "__zelvantiStart";
/** Answers too large for a message are fetched here, by their ticket and the place to go on from. */
export const LARGE_ANSWERS = `${PAGES_ORIGIN}/~answers/`;

export interface StartValues {
  platform: string;
  startArguments: string[];
  /** In milliseconds; 0 but for tests. */
  clockAhead: number;
}

/** Page to core: what it is, the request's number, the channel (or the link, or a ticket), the arguments as text. */
export type Call = [
  kind: "request" | "path-of-file" | "send" | "open-link" | "fetched" | "focused" | "resized",
  request: number,
  channel: string,
  args: string,
];

/** Core to page. */
export type Delivery =
  | ["answer", request: number, worked: boolean, value: string]
  | ["large-answer", request: number, ticket: string, length: number]
  | ["push", channel: string, args: string]
  | ["file", place: number];

/** How an operation says whether it worked: a record with the payload, or one sentence for the user. */

export type RecordResult<Payload extends object = object> = Success<Payload> | Failure;
export type CommandResult = RecordResult;

/** The same for operations whose sentence travels as `message`. */
export type MessageResult<Payload extends object = object> = Success<Payload> | MessageFailure;

export type Success<Payload extends object = object> = { success: true } & Payload;
export interface Failure {
  success: false;
  error: string;
}
export interface MessageFailure {
  success: false;
  message: string;
}

/** Without an error text there was nothing to delete. */
export type DeleteResult = Success | { success: false; error?: string };

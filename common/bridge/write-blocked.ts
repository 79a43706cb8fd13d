/** What the window gets for a change that the core refused because the application is read-only. */
export interface WriteBlockedReply {
  blocked: true;
  success: false;
  error: "";
  message: "";
  status: "blocked";
}

export const WRITE_BLOCKED: Readonly<WriteBlockedReply> = {
  blocked: true,
  success: false,
  error: "",
  message: "",
  status: "blocked",
};

/** Screens ask this before anything else and then end silently: the read-only notice explains. */
export function isWriteBlocked(answer: unknown): answer is WriteBlockedReply {
  return (
    typeof answer === "object" && answer !== null && "blocked" in answer && answer.blocked === true
  );
}

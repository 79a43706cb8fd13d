/**
 * The vault, the application's mode and the results of a backup keep a failure as its sentence. Here,
 * and nowhere else, such a sentence gets its code back.
 */
import { isSignInFailure } from "../../common/sign-in";
import type { FailureCode } from "./refusal";

/**
 * As they are worded today. Vaults also hold what earlier versions wrote, which `isSignInFailure` knows;
 * the window offers a new sign-in by the same words.
 */
export const SIGN_IN_HAS_ENDED =
  "Your Google sign-in is no longer valid (unauthorized). Please sign in again.";
export const noTokensFor = (email: string) => `OAuth tokens not found in OS keystore for ${email}`;

export const NO_ROOM_FOR_BACKUP =
  "Not enough disk space to create backup. Please free up some space and try again.";

export function codeOfKept(sentence: string | null | undefined): FailureCode | undefined {
  if (!sentence) return undefined;
  if (sentence === NO_ROOM_FOR_BACKUP) return "diskFull";
  const isLapsed = sentence === SIGN_IN_HAS_ENDED || lacksTokens(sentence);
  return isLapsed || isSignInFailure(sentence) ? "signInLapsed" : undefined;
}

/** Whoever's they are. */
function lacksTokens(sentence: string): boolean {
  const [before = "", after = ""] = noTokensFor("\n").split("\n");
  return sentence.startsWith(before) && sentence.endsWith(after);
}

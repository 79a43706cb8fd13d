/** What is told of a new family member, wherever one is added. */
import { track } from "../analytics";

export function trackProfileCreated(): void {
  track("profile_created");
}

export function trackProfileCreateFailed(): void {
  track("profile_create_failed");
}

/** Whose vault it is, as the account button and its menu show it. */
import { useEffect, useState } from "react";
import type { AccountProfile } from "../../../common/records/account";
import { initialOf } from "../../../common/text";
import { logger } from "../bridge/logger";
import { getAccountProfile } from "../bridge/readers";

/** Asked once; `undefined` until the core has answered, `null` when there is no profile to show. */
export function useAccountProfile(): AccountProfile | null | undefined {
  const [profile, setProfile] = useState<AccountProfile | null>();
  useEffect(() => {
    let gone = false;
    readProfile().then((answer) => {
      if (!gone) setProfile(answer);
    });
    return () => {
      gone = true;
    };
  }, []);
  return profile;
}

async function readProfile(): Promise<AccountProfile | null> {
  try {
    return await getAccountProfile();
  } catch (error) {
    logger.error("Failed to load profile:", error);
    return null;
  }
}

/** Stands for the person where there is no picture. */
export function markOf(profile: AccountProfile | null | undefined): string {
  return initialOf(profile?.name) || "U";
}

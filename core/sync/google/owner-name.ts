/** The vault's owner goes by the name that Google gives, whoever else is named in the papers. */
import { logger } from "../../app/log";
import { AppModeService } from "../../notices/app-mode";
import { EmailRepository } from "../../store/email-accounts";
import { type GoogleAccount, isAccountOf } from "./same-account";

/**
 * After every sign-in with Google. The vault may be read-only then, or not be there yet, as in a
 * restore: the name waits until it can be changed.
 */
export function takeOwnersName({ name, ...account }: GoogleAccount & { name?: string }): void {
  if (!name) return;
  const mode = AppModeService.getInstance();
  mode.whenWritable(async () => {
    try {
      const emails = new EmailRepository();
      const owner = emails.getMasterAccountEmail();
      if (!owner || !(await isAccountOf(owner.email, account)) || !mode.canWrite()) return;
      emails.nameMasterAccount(name);
    } catch (error) {
      logger.error("The owner's name could not be kept:", error);
    }
  });
}

/** The vault's owner goes by the name that Google gives, whoever else is named in the papers. */
import { normalizeEmail } from "../../../common/text";
import { logger } from "../../app/log";
import { AppModeService } from "../../notices/app-mode";
import { EmailRepository } from "../../store/email-accounts";

/**
 * After every sign-in with Google. The vault may be read-only then, or not be there yet, as in a
 * restore: the name waits until it can be changed.
 */
export function takeOwnersName({ email, name }: { email: string; name?: string }): void {
  if (!name) return;
  AppModeService.getInstance().whenWritable(() => {
    try {
      const emails = new EmailRepository();
      if (emails.getMasterAccountEmail()?.email !== normalizeEmail(email)) return;
      emails.nameMasterAccount(name);
    } catch (error) {
      logger.error("The owner's name could not be kept:", error);
    }
  });
}

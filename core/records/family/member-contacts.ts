/** A member's e-mail addresses and phone numbers, which several members can share. */
import type { ContactsChanged, ProfileContacts } from "../../../common/records/family";
import { capitalized, isFiniteNumber } from "../../../common/text";
import { EmailRepository } from "../../store/email-accounts";
import { familyAnswer, refused } from "./family-answer";
import { PhoneRepository } from "./phones";
import { ProfileLinkRepository } from "./profile-links";
import { ProfileRepository } from "./profiles";

const emails = new EmailRepository();
const phones = new PhoneRepository();
const links = new ProfileLinkRepository();

/**
 * What differs between the two tables. With `exists` and `save` here, adding takes one path for
 * both, and the words fill its sentences: "choose an available phone number or enter a new one".
 */
const KINDS = {
  emails: {
    called: "email",
    newOne: "email",
    logged: "email",
    addingFailed: "We couldn’t add the email. Please try again.",
    exists: (id: number) => emails.getEmailById(id) !== undefined,
    save: (email: string) => emails.createOrUpdateEmail(email).id,
  },
  phones: {
    called: "phone number",
    newOne: "one",
    logged: "phone",
    addingFailed: "Failed to add phone number. Please try again.",
    exists: (id: number) => phones.getPhoneById(id) !== undefined,
    save: (phone: string) => phones.createOrUpdatePhone(phone).id,
  },
};

type ContactTable = keyof typeof KINDS;

/**
 * Keeps the order of the links, so a primary contact comes first. A link whose address or number
 * can't be found is left out instead of failing the whole answer.
 */
export function getProfileContacts(profileId: number): ProfileContacts {
  return {
    emails: links.getLinksByProfileAndType(profileId, "emails").flatMap((link) => {
      const found = emails.getEmailById(link.entity_id);
      if (!found) return [];
      // Takes the name out of what is answered; the rest of the record goes on.
      const { name: _, ...email } = found;
      return {
        ...email,
        profile_id: profileId,
        provider_connected: flag(email.provider_connected),
        is_master_account: flag(email.is_master_account),
        backup_enabled: flag(email.backup_enabled),
        is_primary: link.is_primary,
      };
    }),
    phones: links.getLinksByProfileAndType(profileId, "phones").flatMap((link) => {
      const phone = phones.getPhoneById(link.entity_id);
      return phone ? { ...phone, profile_id: profileId, is_primary: link.is_primary } : [];
    }),
  };
}

/** By its id when it is known already, else by its value. */
export function addContact(
  table: ContactTable,
  profileId: number,
  knownId: number | undefined,
  value: string | undefined,
): ContactsChanged {
  const { called, newOne, logged, addingFailed, exists, save } = KINDS[table];
  // Refused before any query, since without a usable member id there is nothing to look up.
  if (!isFiniteNumber(profileId)) return refused(addingFailed);
  return familyAnswer(`Failed to add ${logged} to profile`, addingFailed, () => {
    const isKnown = isFiniteNumber(knownId);
    // The value matters only when no id is given, so an id with an empty value passes.
    if (!isKnown && !value?.trim())
      return refused(`Please choose an available ${called} or enter a new ${newOne} to continue.`);
    // Both must be there before anything is saved; otherwise a new address could be stored for a
    // member who doesn't exist.
    if (!new ProfileRepository().getProfileById(profileId) || (isKnown && !exists(knownId)))
      return refused(addingFailed);
    // `save` answers the id of the existing row when a phone number is known, so two members who
    // type the same one share a row. The link is never primary here.
    links.createLink(profileId, table, isKnown ? knownId : save(value ?? ""), false);
    return changed(profileId, `${capitalized(called)} added successfully.`);
  });
}

/** Others may have it too, or want it later: the address or number itself stays. */
export function removeContact(table: ContactTable, profileId: number, id: number): ContactsChanged {
  const { called, logged } = KINDS[table];
  const failed = `Failed to remove ${called}. Please try again.`;
  if (!isFiniteNumber(profileId) || !isFiniteNumber(id)) return refused(failed);
  return familyAnswer(`Failed to remove ${logged} from profile`, failed, () => {
    // Fails when there is no such link, so a second removal isn't reported as a success.
    links.removeLink(profileId, table, id);
    return changed(profileId, `${capitalized(called)} removed successfully.`);
  });
}

/**
 * Reads the contacts anew, so it has to be called after the link was written or removed.
 */
function changed(profileId: number, message: string): ContactsChanged {
  return { status: "success", message, contacts: getProfileContacts(profileId) };
}

/**
 * The answer carries these as 0 or 1, like `is_primary` beside them.
 */
function flag(is: boolean): 0 | 1 {
  return is ? 1 : 0;
}

/** Usage events of the family's screens, each with what it tells. */
import { track } from "../../shell/analytics";

/** Picked among what the vault knows, or typed in. */
export type AddingMethod = "link_existing" | "create_new";
export type DetailType = "pan" | "aadhaar" | "driving_license" | "voter_id" | "passport";
export type ContactType = "email" | "phone";
/**
 * Marks an event that carries no properties; `trackFamily` tests for it.
 */
type Nothing = Record<string, never>;

/**
 * The names stand here without the prefix that is sent. An event has to be listed here before
 * `trackFamily` accepts it.
 */
interface FamilyEvents {
  members_page_viewed: Nothing;
  member_profile_viewed: Nothing;
  member_deleted: Nothing;
  member_delete_failed: Nothing;
  identity_added: { detail_type: DetailType; method: AddingMethod };
  identity_add_failed: { detail_type: DetailType };
  contact_added: { contact_type: ContactType; method: AddingMethod };
  contact_add_failed: { contact_type: ContactType };
  document_attached: { detail_type: DetailType; count: number };
  document_attach_failed: { detail_type: DetailType };
}

/**
 * The second argument depends on the event: "member_deleted" takes none, while "contact_added"
 * does not compile without its `contact_type` and `method`.
 */
export function trackFamily<Name extends keyof FamilyEvents>(
  event: Name,
  ...[properties]: FamilyEvents[Name] extends Nothing ? [] : [FamilyEvents[Name]]
): void {
  // "contact_added" is sent as "family_contact_added"; for an event without properties,
  // `properties` is undefined.
  track(`family_${event}`, properties);
}

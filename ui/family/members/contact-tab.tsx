/** How a member can be reached. */
import Box from "@mui/material/Box";
import { useCopying } from "../copy-button";
import { ContactSection } from "./contact-section";
import type { MemberTabProps } from "./member-tabs";
import { contactRecordConfigMap } from "./record-configs";

/**
 * Turns a member's e-mail addresses and phone numbers into the one shape that a contact section
 * takes, and shows a section for each side by side. Both share one copying state and the same
 * `onChanged`. The records mark the main contact with the number 1, under a different name for
 * each kind.
 */
export function ContactTab({ profileId, contacts, onChanged }: MemberTabProps) {
  const copying = useCopying();
  // Without contacts, or without one of the lists, the section gets an empty list and offers to
  // add the first entry.
  const { emails = [], phones = [] } = contacts ?? {};
  const common = { profileId, copying, onChanged };
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", alignItems: "flex-start", gap: 2 }}>
      <ContactSection
        {...common}
        config={contactRecordConfigMap.email}
        contacts={emails.map(({ id, email, is_master_account }) => ({
          id,
          value: email,
          isPrimary: is_master_account === 1,
        }))}
      />
      <ContactSection
        {...common}
        config={contactRecordConfigMap.phone}
        contacts={phones.map(({ id, phone, is_primary }) => ({
          id,
          value: phone,
          isPrimary: is_primary === 1,
        }))}
      />
    </Box>
  );
}

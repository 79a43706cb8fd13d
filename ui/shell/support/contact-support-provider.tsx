/** Stands at the root and opens the support form for every screen that asks for it. */
import { Suspense, useEffect, useState } from "react";
import { SUPPORT_CATEGORIES } from "../../../common/records/support";
import { track } from "../analytics";
import { type ContactSupportOptions, OPEN_CONTACT_SUPPORT_EVENT } from "../links";
import { screen } from "../page/routing";

const ContactSupportModal = screen(
  async () => (await import("./contact-support-modal")).ContactSupportModal,
);

export function ContactSupportProvider() {
  const [opened, setOpened] = useState<{ options: ContactSupportOptions; number: number }>();

  useEffect(() => {
    const open = (event: Event) => {
      const options: ContactSupportOptions = (event as CustomEvent).detail ?? {};
      const { source = "other", category = SUPPORT_CATEGORIES[0] } = options;
      setOpened((last) => ({ options, number: (last?.number ?? 0) + 1 }));
      track("support_contact_opened", { source, category });
    };
    window.addEventListener(OPEN_CONTACT_SUPPORT_EVENT, open);
    return () => window.removeEventListener(OPEN_CONTACT_SUPPORT_EVENT, open);
  }, []);

  return (
    <Suspense>
      {opened && (
        <ContactSupportModal
          // Asked for once more, the form starts over with the new wishes.
          key={opened.number}
          options={opened.options}
          onClose={() => setOpened(undefined)}
        />
      )}
    </Suspense>
  );
}

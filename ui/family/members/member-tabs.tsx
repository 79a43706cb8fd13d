/** What belongs to a member, in tabs. Each is read when it is first shown. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { useEffect, useState } from "react";
import type { ProfileContacts, ProfileIdentity } from "../../../common/records/family";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";
import { pageTab } from "../../shell/page/tabbed-page-layout";
import { profileService } from "../../shell/people/profile-service";
import { useSnackbar } from "../../shell/snackbar";
import { ContactTab } from "./contact-tab";
import { PersonalTab } from "./personal-tab";

/**
 * Shows a member's personal details and contacts in two tabs and reads the data each one needs.
 * Both sets of data live above the tabs, so switching back and forth does not read again what is
 * already there. Showing a tab starts its load if it has no data yet, and a change made inside a
 * tab refreshes both sets. Old data stays on screen during a refresh; the spinner and the error
 * appear only for a tab without any.
 */
export interface MemberTabProps {
  profileId: number;
  identity?: ProfileIdentity;
  contacts?: ProfileContacts;
  /** Something of it was added or removed. */
  onChanged(): void;
}

/**
 * `needs` names the data that a tab waits for and has to be a key of the object that `shown` is
 * picked from. `as const` keeps the names as literal types, so a wrong one does not compile.
 */
const tabConfigs = [
  { value: "personal", label: "Personal", needs: "identity", Content: PersonalTab },
  { value: "contact", label: "Contact", needs: "contacts", Content: ContactTab },
] as const;

export function MemberTabs({ profileId }: { profileId: number }) {
  const [active, setActive] = useState<(typeof tabConfigs)[number]>(tabConfigs[0]);
  const identity = useTabData(() => profileService.getIdentity(profileId), {
    called: "identity",
    failure: "Failed to load personal details. Try again.",
  });
  const contacts = useTabData(() => profileService.getContacts(profileId), {
    called: "contacts",
    failure: "Failed to load contact details. Try again.",
  });
  const { needs, label, Content } = active;
  const shown = { identity, contacts }[needs];

  // biome-ignore lint/correctness/useExhaustiveDependencies: when the tab is shown, not after each answer
  useEffect(() => {
    // Data that is there is not read again. After a failed load it is still absent, so leaving the
    // tab and coming back tries once more.
    if (!shown.data) shown.load();
  }, [needs]);

  // Refreshes both sets, whichever tab the change came from. The other tab may therefore have its
  // data before it is first shown.
  const refresh = async () => {
    await identity.refresh();
    await contacts.refresh();
  };

  return (
    <>
      <Tabs
        value={active.value}
        onChange={(_, value) =>
          setActive((last) => tabConfigs.find((tab) => tab.value === value) ?? last)
        }
        sx={{ minHeight: 40, mb: 2.5, borderBottom: 1, borderColor: "divider" }}
      >
        {tabConfigs.map(({ value, label }) => (
          <Tab key={value} value={value} label={label} sx={pageTab} />
        ))}
      </Tabs>
      <Box role="tabpanel" aria-label={label}>
        {shown.data ? (
          <Content
            profileId={profileId}
            identity={identity.data}
            contacts={contacts.data}
            onChanged={refresh}
          />
        ) : shown.hasFailed ? (
          <Alert severity="error">{shown.failure}</Alert>
        ) : (
          <CircularProgress size={24} aria-label="Loading" />
        )}
      </Box>
    </>
  );
}

/**
 * Holds one set of data and the two ways to read it, but starts neither by itself. `load` is for a
 * tab with nothing to show: it clears the last failure, so that the spinner returns, and reports a
 * new one in a snackbar as well. `refresh` only logs and marks a failure.
 */
function useTabData<Answer>(
  read: () => Promise<Answer>,
  { called, failure }: { called: string; failure: string },
) {
  // Undefined means not read yet. The tabs test it for truth, so an answer that is itself empty,
  // such as null, would look like one still loading.
  const [data, setData] = useState<Answer>();
  const [hasFailed, setFailed] = useState(false);
  const { showSnackbar } = useSnackbar();
  const latest = useLatestAnswer();
  return {
    data,
    failure,
    hasFailed,
    load() {
      setFailed(false);
      latest.ask(read(), setData, (error) => {
        logger.error(`Failed to load profile ${called}`, error);
        setFailed(true);
        showSnackbar(failure, "error");
      });
    },
    /** What was known stays until the new answer is here, and without one. */
    refresh: () =>
      latest.ask(read(), setData, (error) => {
        // Marking the failure is not seen while older data is there, because the data is checked
        // first. Without any data it turns the spinner into the error, which would otherwise go on
        // for good.
        logger.error(`Failed to refresh ${called}`, error);
        // It may have taken the place of the first load.
        setFailed(true);
      }),
  };
}

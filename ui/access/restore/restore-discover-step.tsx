/** Looks in the account's Google Drive for the vault, and says what is there. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import type { DiscoveredVault, DiscoverVaultsResult } from "../../../common/records/onboarding";
import { APP_CONFIG } from "../../shell/app-config";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { logger } from "../../shell/bridge/logger";
import { useLatestAnswer } from "../../shell/latest-answer";
import { openZelvantiWeb, ZELVANTI_WEB_HOST } from "../../shell/links";
import { StepPage } from "../first-run/step-page";
import type { OnboardingStepProps } from "../first-run/step-props";
import { SignedInAsControl } from "../google-sign-in/signed-in-as";
import { CARD_WIDTH, StripVaultLines, VaultCard } from "./vault-lines";

/**
 * Exactly one of these is drawn at a time. The two that come from a successful search carry the
 * email that the search reported, which may be more exact than the one in the props.
 */
type View =
  | { is: "searching" }
  | { is: "error"; message: string; canRetry: boolean }
  | { is: "empty"; email: string }
  | { is: "vaults"; email: string; vaults: DiscoveredVault[] };

/**
 * Shared by three cases: the core's own drive_error, a code that isn't in the table below, and a
 * search that throws.
 */
const CANT_REACH_DRIVE: View = {
  is: "error",
  message: "Couldn't reach Google Drive. Please try again.",
  canRetry: true,
};

/**
 * The key type is taken from the failing half of the result, so a code added there doesn't compile
 * until it has a view here. Where canRetry is false, the Retry button is left out and "Sign out"
 * remains the sole button.
 */
const FAILURES: Record<Extract<DiscoverVaultsResult, { success: false }>["code"], View> = {
  drive_error: CANT_REACH_DRIVE,
  timeout: { is: "error", message: "Search timed out. Please try again.", canRetry: true },
  no_session: {
    is: "error",
    message: "Couldn't continue. Sign out and try again.",
    canRetry: false,
  },
  app_outdated: {
    is: "error",
    message:
      "Your Zelvanti was saved by a newer version of the app. Update Zelvanti on this device, then try again.",
    canRetry: false,
  },
};

export function viewOf(answer: DiscoverVaultsResult): View {
  // By its type the table is complete, but the answer comes from outside this code at run time. An
  // unlisted code would give undefined, and reading view.is would then break the page.
  if (!answer.success) return FAILURES[answer.code] ?? CANT_REACH_DRIVE;
  const { signedInEmail: email, vaults } = answer;
  // One selectable vault is enough to show the list, and the list stays whole, with those that
  // can't be selected. Two vaults of which neither is selectable count as "empty", just like none
  // at all.
  return vaults.some(({ isSelectable }) => isSelectable)
    ? { is: "vaults", email, vaults }
    : { is: "empty", email };
}

/**
 * Continue submits the whole list of found vaults, not the one drawn as the main one, so the
 * choice is left to whoever receives it.
 */
interface RestoreDiscoverStepProps extends OnboardingStepProps<DiscoveredVault[]> {
  /**
   * May be missing; the signed-in line then waits until a search has reported an address.
   */
  email?: string;
  onSignOut(): Promise<void>;
}

export function RestoreDiscoverStep(props: RestoreDiscoverStepProps) {
  const { email: signedInEmail, onSubmit, onSignOut, loading, error } = props;
  const [view, setView] = useState<View>({ is: "searching" });
  // Counts the searches, from 1. Raising it does two things: it runs the effect again and, as the
  // key of StepPage, it mounts the page afresh. State kept inside the page, such as the opened
  // list of other vaults, is lost with that.
  const [searches, setSearches] = useState(1);
  const latest = useLatestAnswer();

  // biome-ignore lint/correctness/useExhaustiveDependencies: each search, and another account's first
  useEffect(() => {
    // Matters from the second run on: it removes the old error, or the vaults of the previous
    // account, before the new answer is there. It also disables "Sign out" while the search runs.
    setView({ is: "searching" });
    latest.ask(
      discover(),
      (answer) => setView(viewOf(answer)),
      (failure) => {
        // The person gets a general sentence with Retry; the cause is found in the log alone.
        logger.error("Restore discover failed:", failure);
        setView(CANT_REACH_DRIVE);
      },
    );
  }, [searches, signedInEmail]);

  // The address from the search goes before the one in the props. While searching, or after an
  // error, the view has none and the prop is used. With vaults found the line is hidden, since the
  // card shows the address itself.
  const email = "email" in view ? view.email : signedInEmail;
  return (
    <StepPage
      // The keyboard begins at the top again when "Retry" has gone.
      key={searches}
      title="Finding your Zelvanti on Google Drive"
      subhead="Changes will automatically sync across all your devices."
      error={error}
    >
      {view.is !== "vaults" && email && <SignedInAsControl email={email} />}
      <Box sx={{ my: 4 }}>
        {view.is === "searching" && <Searching />}
        {view.is === "error" && <Alert severity="error">{view.message}</Alert>}
        {view.is === "empty" && <NothingFound />}
        {view.is === "vaults" && <FoundVaults {...view} />}
      </Box>
      <Box sx={[buttons, view.is === "vaults" && { maxWidth: CARD_WIDTH }]}>
        <Button
          variant="outlined"
          size="large"
          disabled={loading || view.is === "searching"}
          onClick={onSignOut}
        >
          Sign out
        </Button>
        {view.is === "vaults" && (
          <Button
            variant="contained"
            size="large"
            disabled={loading}
            onClick={() => onSubmit(view.vaults)}
          >
            Continue
          </Button>
        )}
        {view.is === "error" && view.canRetry && (
          <Button
            variant="contained"
            size="large"
            disabled={loading}
            onClick={() => setSearches(searches + 1)}
          >
            {loading ? "Retrying…" : "Retry"}
          </Button>
        )}
      </Box>
    </StepPage>
  );
}

/**
 * The buttons stand at opposite ends and wrap when there is no room. A single one, as in the empty
 * view, stays at the start.
 */
const buttons = {
  display: "flex",
  flexWrap: "wrap",
  justifyContent: "space-between",
  gap: 2,
} as const;

/**
 * Being async, it turns the throw below into a rejected promise. The effect handles that like a
 * failed search, so outside the desktop app the page shows the Drive error instead of crashing.
 */
async function discover(): Promise<DiscoverVaultsResult> {
  // The empty object lets the destructuring work when there is no bridge; onboarding is then
  // undefined and the next line reports it.
  const { onboarding } = desktopBridge()?.api ?? {};
  if (!onboarding) throw new Error("Not available outside desktop app.");
  return onboarding.restoreDiscoverVaults();
}

/**
 * The status role has screen readers announce the sentence, so the spinner is hidden from them as
 * mere decoration.
 */
function Searching() {
  return (
    <Box role="status" sx={{ display: "flex", alignItems: "center", gap: 2 }}>
      <CircularProgress size={36} aria-hidden sx={{ flexShrink: 0 }} />
      <Typography>Searching for your Zelvanti in Google Drive</Typography>
    </Box>
  );
}

function FoundVaults({ email, vaults }: { email: string; vaults: DiscoveredVault[] }) {
  const [isExpanded, setExpanded] = useState(false);
  // The preferred vault leads, or else the first in the list. The ! holds because viewOf gives
  // this view only when at least one vault is selectable, so the list isn't empty; another caller
  // would have to keep to that.
  const main = vaults.find(({ isPreferred }) => isPreferred) ?? vaults[0]!;
  // Compared by id, so the main vault isn't listed twice. Of three vaults two remain, drawn as not
  // eligible once the list is opened; with a single vault the toggle isn't drawn at all.
  const others = vaults.filter(({ id }) => id !== main.id);
  return (
    <>
      <VaultCard email={email}>
        <StripVaultLines vault={main} />
        {isExpanded &&
          others.map((vault) => <StripVaultLines key={vault.id} vault={vault} notEligible />)}
        {others.length > 0 && (
          <Button
            variant="text"
            fullWidth
            aria-expanded={isExpanded}
            onClick={() => setExpanded(!isExpanded)}
          >
            {isExpanded ? "Hide other Zelvantis" : "Show other Zelvantis"}
          </Button>
        )}
      </VaultCard>
      <Typography sx={{ mt: 3 }}>Continue to unlock your Zelvanti.</Typography>
    </>
  );
}

/**
 * Also reached when vaults were found but none can be selected. There is no Retry in this view, so
 * the text has to name the ways on, and "Sign out" is the one button beneath it.
 */
function NothingFound() {
  // One value feeds both the mailto link and its visible text, so the two can't differ.
  const { SUPPORT_EMAIL } = APP_CONFIG.URLS;
  return (
    <Box sx={{ display: "grid", gap: 2 }}>
      <Alert severity="info">
        Zelvanti not found on this Google Drive. It looks like you haven't set it up with this
        account yet.
      </Alert>
      <Typography>
        If you already use Zelvanti on another device, open Zelvanti there and check that backup to
        Google Drive is on and up to date, then try again here.
      </Typography>
      <Typography>
        If you're new to Zelvanti, sign out, go back, and choose "I'm new to Zelvanti" to set up
        your first Zelvanti on this device.
      </Typography>
      <Typography>
        If you need further help, contact support at{" "}
        <Link href={`mailto:${SUPPORT_EMAIL}`}>{SUPPORT_EMAIL}</Link>.
      </Typography>
      <Typography variant="body2" sx={{ pt: 2, borderTop: 1, borderColor: "divider" }}>
        If a family member has shared their Zelvanti with you, it won't appear here. Shared
        Zelvantis can only be viewed in Zelvanti Web at{" "}
        <Link
          component="button"
          onClick={openZelvantiWeb}
          sx={{ font: "inherit", verticalAlign: "baseline" }}
        >
          {ZELVANTI_WEB_HOST}
        </Link>
        .
      </Typography>
    </Box>
  );
}

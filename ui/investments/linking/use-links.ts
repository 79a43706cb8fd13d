/** What a dialog of links lists, and how one of them is saved. */
import { useCallback, useEffect, useRef, useState } from "react";
import { isWriteBlocked } from "../../../common/bridge/write-blocked";
import type { FamilyProfile } from "../../../common/records/family";
import type { AccountSummaryBucket } from "../../../common/records/household";
import { logger } from "../../shell/bridge/logger";
import { latestAnswer, useLatestAnswer } from "../../shell/latest-answer";
import { messageOf } from "../../shell/message-of";
import { profileService } from "../../shell/people/profile-service";
import { useSnackbar } from "../../shell/snackbar";
import { type Linkable, type LinkKind, NON_LINKED, resolveSelectedBuckets } from "./link-kind";

/** Milliseconds. */
const SAVED_FLASH_MS = 400;
/**
 * How long a row that stays in the list keeps its "saved" look. One that leaves shows it for 400
 * and then collapses for 350.
 */
const STAY_SAVED_MS = 800;
/**
 * Shared with the `Collapse` in `LinkRow`. A shorter wait here than there would cut the movement
 * off.
 */
export const EXIT_COLLAPSE_MS = 350;

/**
 * A save goes from "saving" to "saved" and back to "idle", with "exiting" in between when the row
 * leaves the list. A failed one goes from "saving" straight to "idle".
 */
export type LinkStatus = "idle" | "saving" | "saved" | "exiting";

export interface LinksProps<Row extends Linkable, Bucket extends AccountSummaryBucket> {
  kind: LinkKind<Row, Bucket>;
  /** The family accounts to begin with; without them, all. */
  initialSelectedBuckets?: readonly string[];
  accounts: readonly Bucket[];
  onAccountsChange(accounts: readonly Bucket[]): void;
  onDataChanged(): unknown;
}

export function useLinks<Row extends Linkable, Bucket extends AccountSummaryBucket>(
  props: LinksProps<Row, Bucket>,
) {
  const { kind, onAccountsChange, onDataChanged } = props;
  const { showSnackbar } = useSnackbar();
  // Held from the first render. The effect that opens the dialog depends on it, and a new array
  // with each render would start the opening over.
  const [initial] = useState(props.initialSelectedBuckets ?? []);
  // When accounts were asked for by name and none of them exists, nothing is selected; showing all
  // would answer another question.
  const fallback = initial.length > 0 ? "none" : "all";
  const [profiles, setProfiles] = useState<readonly FamilyProfile[]>([]);
  const [selected, setSelected] = useState(initial);
  const [rows, setRows] = useState<readonly Row[]>([]);
  const [statuses, setStatuses] = useState<Readonly<Record<number, LinkStatus>>>({});
  const [isOpening, setOpening] = useState(true);
  const [isListing, setListing] = useState(false);
  const [problem, setProblem] = useState("");
  const opening = useLatestAnswer();
  const listing = useLatestAnswer();
  /** Goes on when the dialog has closed. */
  const [refreshing] = useState(latestAnswer);
  /** For what goes on after a wait. */
  const selectedNow = useRef(selected);

  // Ref and state are set together. Code that resumes after a wait still holds the `selected` of
  // its own render, so it reads the ref.
  const select = useCallback((identifiers: readonly string[]) => {
    selectedNow.current = identifiers;
    setSelected(identifiers);
  }, []);

  const list = useCallback(
    (identifiers: readonly string[]) => {
      // The selection shows at once, before its rows have come.
      select(identifiers);
      setProblem("");
      // Nothing to ask for. The request under way is dropped, so that its late answer doesn't fill
      // a list that should be empty.
      if (identifiers.length === 0) {
        listing.drop();
        setListing(false);
        return setRows([]);
      }
      const fail = (message: string) => {
        setListing(false);
        setRows([]);
        setProblem(message || `Failed to load ${kind.called}.`);
      };
      setListing(true);
      listing.ask(
        kind.list([...identifiers]),
        (answer) => {
          // A refusal arrives as an answer and a broken call as a rejection; both end in `fail`,
          // which also clears the rows of the earlier selection.
          if (!answer.success) return fail(answer.message);
          setListing(false);
          setRows(answer.data);
        },
        (error) => fail(messageOf(error)),
      );
    },
    [kind, listing, select],
  );

  // Runs again when a dependency changes identity, so `onAccountsChange` has to be stable, as a
  // state setter is. An inline function would reopen with each render.
  useEffect(() => {
    opening.ask(
      Promise.all([kind.getAccounts(), profileService.listProfiles()]),
      ([accounts, profiles]) => {
        onAccountsChange(accounts);
        setProfiles(profiles);
        setOpening(false);
        list(resolveSelectedBuckets(initial, accounts, fallback));
      },
      (error) => {
        setOpening(false);
        setProblem(messageOf(error) || "Failed to load data.");
      },
    );
  }, [kind, opening, initial, fallback, list, onAccountsChange]);

  const setStatus = (id: number, status: LinkStatus) =>
    setStatuses((last) => ({ ...last, [id]: status }));

  /** Accounts come and go with the links. */
  const refreshAccounts = () =>
    refreshing.ask(kind.getAccounts(), showAccounts, (error) =>
      logger.error("The accounts could not be read again:", error),
    );

  // Say only `NON_LINKED` was selected and its last row went to member 3, leaving the account "3".
  // With the fallback "all", "3" is new and gets listed; with "none", the selection becomes empty.
  const showAccounts = (accounts: Bucket[]) => {
    onAccountsChange(accounts);
    const before = selectedNow.current;
    if (before.length === 0) return;
    const after = resolveSelectedBuckets(before, accounts, fallback);
    // An array turns into its items joined by commas, so this holds only when `NON_LINKED` is the
    // sole selection.
    const isLastLinked =
      String(before) === NON_LINKED &&
      !accounts.some(({ identifier }) => identifier === NON_LINKED);
    if (isLastLinked) showSnackbar(`All ${kind.called} are linked to family members`, "info");
    // Others than before have nothing listed yet.
    if (after.some((identifier) => !before.includes(identifier))) list(after);
    else select(after);
  };

  /** Answers whether it was saved. The page hears of it even when the dialog has closed meanwhile. */
  const save = async (row: Row, profileId: number | null): Promise<boolean> => {
    setStatus(row.id, "saving");
    const request = profileId === null ? kind.unlink(row.id) : kind.setProfile(row.id, profileId);
    // A rejection becomes a failed answer, so that both take the one path below.
    const answer = await request.catch((error) => ({
      success: false as const,
      message: messageOf(error),
    }));
    if (!answer.success) {
      setStatus(row.id, "idle");
      // Ends without a message or tracking here. False leaves the pick in the dialog, as with
      // other failures.
      if (isWriteBlocked(answer)) return false;
      kind.track("link_failed");
      showSnackbar(answer.message || "Failed to save family link", "error");
      return false;
    }
    kind.track(profileId === null ? "unlinked" : "linked");
    setStatus(row.id, "saved");
    // Not awaited: the caller gets true at once and forgets the pick while the row is still
    // flashing. The accounts are read again only after a leaving row has gone, so a new listing
    // doesn't interrupt its exit.
    showSaved(row, profileId).then(refreshAccounts).then(onDataChanged);
    return true;
  };

  /** Stays where its new account is selected; else it leaves the list, and this waits for it. */
  const showSaved = async ({ id }: Row, profileId: number | null) => {
    // A function, because the selection can change during the waits and is checked again after
    // them.
    const belongsHere = () =>
      selectedNow.current.includes(profileId === null ? NON_LINKED : String(profileId));
    const profileName = profiles.find((profile) => profile.id === profileId)?.name ?? null;
    setRows((last) =>
      last.map((row) => (row.id === id ? { ...row, profileId, profileName } : row)),
    );
    if (belongsHere()) {
      wait(STAY_SAVED_MS).then(() => setStatus(id, "idle"));
      return;
    }
    await wait(SAVED_FLASH_MS);
    setStatus(id, "exiting");
    await wait(EXIT_COLLAPSE_MS);
    // Kept if its new account was selected meanwhile; "idle" then unfolds it again. The status is
    // reset in either case, or the row would come back collapsed when listed later.
    if (!belongsHere()) setRows((last) => last.filter((row) => row.id !== id));
    setStatus(id, "idle");
  };

  return {
    isOpening,
    isLoading: isOpening || isListing,
    problem,
    selected,
    select: list,
    rows,
    profiles,
    addProfile: (profile: FamilyProfile) => setProfiles((last) => [...last, profile]),
    statusOf: (id: number) => statuses[id] ?? "idle",
    save,
  };
}

function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

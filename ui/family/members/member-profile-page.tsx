/** One member: who it is, and in tabs below what belongs to them. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import type { Theme } from "@mui/material/styles";
import { useCallback, useEffect, useState } from "react";
import { useNavigate } from "react-router";
import type { FamilyProfile } from "../../../common/records/family";
import { logger } from "../../shell/bridge/logger";
import { useFocusKept } from "../../shell/focus-return";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { getContentCardSxNoHover } from "../../shell/page/content-card";
import { PageContainer } from "../../shell/page/page-container";
import { goTo, useIdInAddress } from "../../shell/page/routing";
import { profileService } from "../../shell/people/profile-service";
import { trackFamily } from "./family-events";
import { MemberTabs } from "./member-tabs";
import { ProfileCard } from "./profile-card";

/**
 * Shows the member whose id is in the address, with a card on top and tabs below, and goes back to
 * the family when there is no usable id or no such member. The profile is read on opening and
 * again after each save of the card. A small state tells loading, ready, failed and unknown apart,
 * while the profile last read is kept beside it. That lets the card give way to a spinner during a
 * reload while the tabs stay as they are.
 */
export function MemberProfilePage() {
  const id = useIdInAddress("profileId");
  // Another member begins with nothing of the last one.
  return id ? <Profile key={id} id={id} /> : goTo("/family");
}

function Profile({ id }: { id: number }) {
  const [profile, setProfile] = useState<FamilyProfile | null>(null);
  // "unknown" means that the read succeeded but found no member, which leads away from the page;
  // "failed" means that the read itself went wrong, which shows an error and stays.
  const [state, setState] = useState<"loading" | "ready" | "failed" | "unknown">("loading");
  const navigate = useNavigate();
  const latest = useLatestAnswer();
  const place = useFocusKept<HTMLDivElement>();

  // Serves the first read and the one after a save. It is memoized because the effect below
  // depends on it: a new function on each render would read and track without end.
  const load = useCallback(() => {
    // Leaves `profile` as it was. Clearing it here would unmount the tabs on each save and lose
    // the chosen tab and what they had read.
    setState("loading");
    latest.ask(
      profileService.getProfile(id),
      (found) => {
        setProfile(found);
        setState(found ? "ready" : "unknown");
      },
      (error) => {
        logger.error("Failed to load profile", error);
        setState("failed");
      },
    );
  }, [id, latest]);
  // Counts one view when the page opens. The reload after a save calls `load` directly and so is
  // not counted as another view.
  useEffect(() => {
    trackFamily("member_profile_viewed");
    load();
  }, [load]);

  if (state === "unknown") return goTo("/family");
  return (
    <PageContainer>
      <Button
        variant="text"
        size="small"
        startIcon={<MinimalistIcon name="arrow-left" size="sm" />}
        onClick={() => navigate("/family")}
        sx={{ ml: -0.5, mb: 2 }}
      >
        Back
      </Button>
      {state === "failed" ? (
        <Alert severity="error">Failed to load profile.</Alert>
      ) : (
        <>
          <Box {...place}>
            {profile && state === "ready" ? (
              <ProfileCard profile={profile} onSaved={load} />
            ) : (
              <Box sx={waiting}>
                <CircularProgress aria-label="Loading" />
              </Box>
            )}
          </Box>
          {profile && <MemberTabs profileId={id} />}
        </>
      )}
    </PageContainer>
  );
}

/** As large as the card that comes, so that nothing below it moves. */
const waiting = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  display: "grid",
  placeItems: "center",
  minHeight: 104,
  mb: 2,
});

/** Whose vault this is. */
import Avatar from "@mui/material/Avatar";
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import type { AccountProfile } from "../../../common/records/account";
import { initialOf } from "../../../common/text";
import { trackProfilePageViewed } from "../../shell/analytics";
import { logger } from "../../shell/bridge/logger";
import { getAccountProfile } from "../../shell/bridge/readers";
import { unlessQuick } from "../../shell/page/loading";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { InlineSensitiveEmail, InlineSensitiveName } from "../../shell/privacy/sensitive-data";

/**
 * The card is there from the start, with "?" and dashes in place of the profile, so the page keeps
 * its shape when the answer arrives.
 */
export function ProfilePage() {
  const [profile, setProfile] = useState<AccountProfile | null>(null);
  useEffect(() => {
    trackProfilePageViewed();
    // A failed read is logged and leaves profile at null, so the placeholders stay. The empty
    // dependency list asks once per mount.
    getAccountProfile().then(setProfile, (error) =>
      logger.error("ProfilePage: Failed to load profile", error),
    );
  }, []);
  return (
    <PageContainer>
      <PageHeading title="Profile" />
      <Box sx={[card, !profile && unlessQuick]}>
        <Avatar variant="rounded" aria-hidden sx={avatar}>
          {initialOf(profile?.name) || "?"}
        </Avatar>
        <Box sx={{ minWidth: 0, overflowWrap: "anywhere" }}>
          <Typography variant="h4" component="p">
            {profile ? <InlineSensitiveName value={profile.name} /> : "—"}
          </Typography>
          <Typography variant="body2">
            {profile ? <InlineSensitiveEmail value={profile.email} /> : "—"}
          </Typography>
        </Box>
      </Box>
    </PageContainer>
  );
}

/**
 * A function, because the radius and the border colour are read from the theme; sx calls it.
 */
const card = ({ palette, custom }: Theme) => ({
  display: "flex",
  alignItems: "center",
  gap: 2.5,
  p: 3,
  border: `1px solid ${palette.divider}`,
  borderRadius: custom.borderRadius.lg,
  backgroundColor: palette.background.paper,
});

/**
 * A plain object is enough here: sx looks up names such as "primary.main" in the theme by itself.
 */
const avatar = {
  width: 56,
  height: 56,
  backgroundColor: "primary.main",
  color: "primary.contrastText",
  fontSize: "1.5rem",
  fontWeight: "fontWeightSemiBold",
};

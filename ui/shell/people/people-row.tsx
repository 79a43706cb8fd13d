/** Whose a record is: a row of its card with each member's picture and name, the primary one first. */
import Avatar from "@mui/material/Avatar";
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { FamilyProfile } from "../../../common/records/family";
import { PrimaryBadge } from "../fields/primary-badge";
import { InlineSensitiveName } from "../privacy/sensitive-data";
import { insuranceFieldLabelSx } from "../records/look";
import { profileDisplayName } from "../records/values";

/**
 * Just the two fields a row draws, so maps of whole profiles fit as well. The rows look members up
 * here and don't change the map.
 */
type Members = ReadonlyMap<number, Pick<FamilyProfile, "name" | "image_url">>;

interface PeopleCoveredRowProps {
  label: string;
  /**
   * The order carries meaning: the id at index 0 counts as the primary one. The ids are also the
   * React keys, so each may appear once only.
   */
  profileIds: readonly number[];
  profilesById: Members;
  showPrimary?: boolean;
}

/**
 * With profileIds [7, 3] member 7 gets the badge and 3 does not; with showPrimary false neither
 * does. No ids at all leave the label with a dash under it.
 */
export function PeopleCoveredRow(props: PeopleCoveredRowProps) {
  const { label, profileIds, profilesById, showPrimary = true } = props;
  return (
    <Box role="group" aria-label={label}>
      <Typography sx={insuranceFieldLabelSx}>{label}</Typography>
      {profileIds.length === 0 ? (
        <Typography variant="caption">—</Typography>
      ) : (
        <Box sx={{ display: "flex", flexWrap: "wrap", columnGap: 1.5, rowGap: 0.5, mt: 0.5 }}>
          {profileIds.map((id, at) => (
            <ProfileAvatarRow
              key={id}
              id={id}
              profilesById={profilesById}
              isPrimary={showPrimary && at === 0}
            />
          ))}
        </Box>
      )}
    </Box>
  );
}

interface ProfileAvatarRowProps {
  id: number;
  profilesById: Members;
  isPrimary?: boolean;
}

/**
 * Looks the member up by id rather than taking a profile, so an id that the map lacks still gets a
 * row: its picture comes out undefined, and Avatar then shows the first letter of the display name
 * instead. The picture's alt is empty because the name stands right beside it.
 */
export function ProfileAvatarRow({ id, profilesById, isPrimary = false }: ProfileAvatarRowProps) {
  const name = profileDisplayName(profilesById, id);
  return (
    <Box sx={{ display: "flex", alignItems: "center", gap: 0.75, minWidth: 0 }}>
      <Avatar src={profilesById.get(id)?.image_url ?? undefined} alt="" sx={avatar}>
        {name.charAt(0).toUpperCase()}
      </Avatar>
      <Typography noWrap variant="caption" sx={{ fontWeight: 600, color: "text.primary" }}>
        <InlineSensitiveName value={name} />
      </Typography>
      {isPrimary && <PrimaryBadge />}
    </Box>
  );
}

const avatar = ({ palette }: Theme) => ({
  width: 22,
  height: 22,
  fontSize: "0.65rem",
  color: palette.primary.contrastText,
  backgroundColor: palette.primary.main,
});

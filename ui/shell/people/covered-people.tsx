/** The family members whom the record of a card belongs to. */
import Avatar from "@mui/material/Avatar";
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { FamilyProfile } from "../../../common/records/family";
import { initialOf } from "../../../common/text";
import { PrimaryBadge } from "../fields/primary-badge";
import { InlineSensitiveName } from "../privacy/sensitive-data";
import { insuranceFieldLabelSx } from "../records/look";
import { profileDisplayName } from "../records/values";

type Profiles = ReadonlyMap<number, Pick<FamilyProfile, "name" | "image_url">>;

interface PeopleCoveredRowProps {
  /**
   * Both the visible caption and the accessible name of the group.
   */
  label: string;
  /** The primary member first. */
  profileIds: readonly number[];
  profilesById: Profiles;
  showPrimary?: boolean;
}

/**
 * Keeps the order of `profileIds` and gives the badge to the first of them, so a caller must not
 * sort the ids. For [7, 3] member 7 is marked as primary, unless `showPrimary` is false. An empty
 * list shows a dash under the label.
 */
export function PeopleCoveredRow(props: PeopleCoveredRowProps) {
  const { label, profileIds, profilesById, showPrimary = true } = props;
  return (
    <Box role="group" aria-label={label} sx={{ minWidth: 0 }}>
      <Typography sx={[insuranceFieldLabelSx, { mb: 0.5 }]}>{label}</Typography>
      {profileIds.length === 0 && <Typography variant="caption">—</Typography>}
      <Box sx={{ display: "flex", flexWrap: "wrap", columnGap: { xs: 0.75, sm: 1 }, rowGap: 0.5 }}>
        {profileIds.map((id, at) => (
          <ProfileAvatarRow
            key={id}
            id={id}
            profilesById={profilesById}
            isPrimary={showPrimary && at === 0}
          />
        ))}
      </Box>
    </Box>
  );
}

interface ProfileAvatarRowProps {
  id: number;
  profilesById: Profiles;
  isPrimary?: boolean;
}

/**
 * Works for an id that the map lacks as well: the picture is then undefined, and the avatar falls
 * back to the initial of whatever name `profileDisplayName` gives. The picture has an empty `alt`
 * because the name stands right beside it.
 */
export function ProfileAvatarRow({ id, profilesById, isPrimary = false }: ProfileAvatarRowProps) {
  const name = profileDisplayName(profilesById, id);
  return (
    <Box sx={{ display: "inline-flex", alignItems: "center", gap: 0.75, minWidth: 0 }}>
      <Avatar src={profilesById.get(id)?.image_url ?? undefined} alt="" sx={avatar}>
        {initialOf(name)}
      </Avatar>
      <Typography
        variant="caption"
        noWrap
        sx={{ fontWeight: 600, color: "text.primary", minWidth: 0 }}
      >
        <InlineSensitiveName value={name} />
      </Typography>
      {isPrimary && <PrimaryBadge />}
    </Box>
  );
}

/**
 * Declared below the component that uses it, which works because it is read only on rendering,
 * after the module has loaded.
 */
const avatar = {
  width: 22,
  height: 22,
  fontSize: "0.65rem",
  color: "primary.contrastText",
  backgroundColor: "primary.main",
};

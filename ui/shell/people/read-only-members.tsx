/** The members, or other records, that a record is linked to, as chips that can only be read. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import type { Key, ReactNode } from "react";
import type { FamilyProfile } from "../../../common/records/family";
import { ChipLabelWithPrimary } from "../fields/primary-badge";
import { InlineSensitiveName } from "../privacy/sensitive-data";
import { profileDisplayName } from "../records/values";

interface ReadOnlyMemberChipsProps {
  /**
   * The first item is the one that showPrimary marks. Keys must differ within one list, as React
   * tells the chips apart by them.
   */
  items: readonly { key: Key; label: ReactNode }[];
  showPrimary?: boolean;
}

export function ReadOnlyMemberChips({ items, showPrimary = true }: ReadOnlyMemberChipsProps) {
  // No empty box is left behind, so a caller that wants a sign for "none" has to draw it itself.
  if (items.length === 0) return null;
  return (
    <Box sx={{ display: "flex", flexWrap: "wrap", gap: 0.5, minWidth: 0 }}>
      {items.map(({ key, label }, at) => (
        <Chip
          key={key}
          size="small"
          label={<ChipLabelWithPrimary label={label} isPrimary={showPrimary && at === 0} />}
        />
      ))}
    </Box>
  );
}

/** In the order of the ids; "—" when there are none. */
export function insuranceProfileNames(
  profiles: readonly Pick<FamilyProfile, "id" | "name">[],
  ids: readonly number[],
  showPrimary = true,
): ReactNode {
  // Decided before the chips are made, because ReadOnlyMemberChips would draw nothing at all for
  // an empty list.
  if (ids.length === 0) return "—";
  // Used for lookup only: which chips appear, and in what order, follows the ids, so profiles that
  // no id names are left out.
  const byId = new Map(profiles.map((profile) => [profile.id, profile]));
  return (
    <ReadOnlyMemberChips
      showPrimary={showPrimary}
      items={ids.map((id) => ({
        key: id,
        label: <InlineSensitiveName value={profileDisplayName(byId, id)} />,
      }))}
    />
  );
}

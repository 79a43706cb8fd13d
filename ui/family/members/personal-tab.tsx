/** A member's identity documents, a tile for each kind. */
import Box from "@mui/material/Box";
import type { ProfileIdentity } from "../../../common/records/family";
import { IdentityTile } from "./identity-tile";
import type { MemberTabProps } from "./member-tabs";
import { documentEntry, identityDocumentConfigMap } from "./record-configs";

/**
 * The key order of the config map is the order of the tiles. Object.keys returns plain strings,
 * hence the cast.
 */
const TYPES = Object.keys(identityDocumentConfigMap) as (keyof ProfileIdentity)[];

/**
 * A member without any identity object still gets a tile for each kind, since the default is an
 * empty object.
 */
export function PersonalTab({ profileId, identity = {}, onChanged }: MemberTabProps) {
  return (
    <Box sx={{ display: "grid", gridTemplateColumns: "repeat(auto-fill, 240px)", gap: 2 }}>
      {TYPES.map((type) => {
        // Undefined when the member lacks this document; the tile then gets no entry.
        const stored = identity[type];
        return (
          <IdentityTile
            key={type}
            config={identityDocumentConfigMap[type]}
            profileId={profileId}
            entry={stored && documentEntry(stored)}
            onChanged={onChanged}
          />
        );
      })}
    </Box>
  );
}

/** How a member is shown wherever the page is about them. */
import Avatar from "@mui/material/Avatar";
import { format } from "date-fns";
import { parseIsoDateOnly } from "../../../common/dates";
import type { FamilyProfile } from "../../../common/records/family";
import { initialOf } from "../../../common/text";

interface MemberAvatarProps {
  member: Pick<FamilyProfile, "name" | "image_url">;
  size: number;
}

export function MemberAvatar({ member: { name, image_url }, size }: MemberAvatarProps) {
  return (
    <Avatar
      src={image_url ?? undefined}
      alt=""
      sx={{
        width: size,
        height: size,
        fontSize: size * 0.4,
        color: "primary.contrastText",
        backgroundColor: "primary.main",
      }}
    >
      {initialOf(name) || "F"}
    </Avatar>
  );
}

/** "5 Mar 2025"; a text that is no date stays as it is. */
export function formatDateOrFallback(text: string | null): string {
  const date = parseIsoDateOnly(text);
  return date ? format(date, "d MMM yyyy") : formatGenderOrFallback(text);
}

export function formatGenderOrFallback(text: string | null): string {
  return text || "-";
}

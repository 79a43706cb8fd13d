/** The family: who belongs to it, and the way to each member's page. */
import Alert from "@mui/material/Alert";
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import ButtonBase from "@mui/material/ButtonBase";
import Chip from "@mui/material/Chip";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import type { FamilyProfile } from "../../../common/records/family";
import { logger } from "../../shell/bridge/logger";
import { MinimalistIcon } from "../../shell/icons";
import { useLatestAnswer } from "../../shell/latest-answer";
import { getContentCardClickableSx } from "../../shell/page/content-card";
import { EmptyState } from "../../shell/page/empty-state";
import { Loading } from "../../shell/page/loading";
import { LongList } from "../../shell/page/long-list";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { AddMemberModal } from "../../shell/people/add-member-modal";
import { profileService } from "../../shell/people/profile-service";
import { InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { MetricCell } from "../../shell/records/details";
import { trackFamily } from "./family-events";
import { formatDateOrFallback, formatGenderOrFallback, MemberAvatar } from "./member-details";

/**
 * Draws one of four states, tested in this order: a failed load, no answer yet, a list with
 * members, an empty list. The header button and the modal stand outside that choice, so a member
 * can be added while the list is still loading or after it failed.
 */
export function MembersPage() {
  // Null means that no answer has come, which differs from an empty array: null shows the loading
  // sign, [] the invitation to add a first member.
  const [members, setMembers] = useState<readonly FamilyProfile[] | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const [isAdding, setAdding] = useState(false);
  const latest = useLatestAnswer();
  const navigate = useNavigate();
  // Serves the cards and the modal alike. A member who has just been created is opened at once, so
  // the list here needs no reload after adding. Only the id is read: a profile with id 7 leads to
  // /family/7.
  const open = ({ id }: FamilyProfile) => navigate(`/family/${id}`);
  const add = () => setAdding(true);

  // Depends on the identity of latest. If that object were new on each render, every render would
  // count another page view and ask for the list again.
  useEffect(() => {
    trackFamily("members_page_viewed");
    latest.ask(profileService.listProfiles(), setMembers, (error) => {
      logger.error("Failed to fetch family members", error);
      // Setting this is enough to replace the loading sign, although members is still null,
      // because the failure is tested first.
      setFailed(true);
    });
  }, [latest]);

  return (
    <PageContainer>
      <PageHeading
        title="Family Members"
        subtitle="Manage personal details, ID cards, contacts and documents for your family."
      >
        <Button
          variant="contained"
          size="small"
          onClick={add}
          startIcon={<MinimalistIcon name="plus" size="sm" />}
        >
          Add Member
        </Button>
      </PageHeading>
      {hasFailed ? (
        <Alert severity="error">Failed to load family members. Try again.</Alert>
      ) : !members ? (
        <Loading />
      ) : members.length > 0 ? (
        <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 1.5 }}>
          <LongList>
            {members.map((member) => (
              <MemberCard key={member.id} member={member} onOpen={() => open(member)} />
            ))}
          </LongList>
        </Box>
      ) : (
        <EmptyState
          icon={<MinimalistIcon name="users" strokeWidth={1.5} />}
          headline="No family members yet"
          description="Start by adding your first family member. You can link their contact details later."
          buttonText="Add Member"
          onButtonClick={add}
        />
      )}
      {isAdding && <AddMemberModal onMemberCreated={open} onClose={() => setAdding(false)} />}
    </PageContainer>
  );
}

/**
 * The whole card is a single button, so nothing inside it may be a control of its own. Name and
 * chip share a box that can shrink to nothing (minWidth 0), which lets noWrap cut a long name
 * while the chip keeps its width.
 */
function MemberCard({ member, onOpen }: { member: FamilyProfile; onOpen(): void }) {
  // Gender and date of birth always keep their cells, with fallback words when empty; an empty
  // relationship gets no chip at all.
  const { name, relationship, gender, date_of_birth } = member;
  return (
    <ButtonBase onClick={onOpen} sx={card}>
      <MemberAvatar member={member} size={44} />
      <Box sx={{ flex: "1 1 150px", minWidth: 0, display: "flex", alignItems: "center", gap: 1 }}>
        <Typography noWrap sx={{ fontWeight: 600 }}>
          <InlineSensitiveName value={name} />
        </Typography>
        {relationship && (
          <Chip component="span" size="small" label={relationship} sx={{ flexShrink: 0 }} />
        )}
      </Box>
      <Box sx={{ display: "grid", gridTemplateColumns: "80px 120px", gap: 2 }}>
        <MetricCell label="Gender" value={formatGenderOrFallback(gender)} />
        <MetricCell label="Date of birth" value={formatDateOrFallback(date_of_birth)} />
      </Box>
      <MinimalistIcon name="chevron-right" className="arrow" />
    </ButtonBase>
  );
}

/**
 * Keys after the spread win over those of the shared card look. The font shorthand also resets the
 * size, so fontSize has to follow it. The arrow is hidden by opacity and keeps its room, so
 * nothing shifts when it appears; it answers to keyboard focus as well as to the pointer.
 */
const card = (theme: Theme) => ({
  ...getContentCardClickableSx(theme),
  width: "100%",
  flexWrap: "wrap",
  gap: 2,
  font: "inherit",
  fontSize: "body2.fontSize",
  px: 2.5,
  py: 2,
  textAlign: "left",
  "& .arrow": { ml: "auto", opacity: 0, transition: "opacity 0.15s" },
  "&:hover .arrow, &:focus-visible .arrow": { opacity: 1 },
});

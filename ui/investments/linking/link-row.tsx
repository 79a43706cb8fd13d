/** Something with the family member that it belongs to, and a way to change that. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import CircularProgress from "@mui/material/CircularProgress";
import Collapse from "@mui/material/Collapse";
import type { Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { type ComponentType, type ReactNode, useRef } from "react";
import type { FamilyProfile } from "../../../common/records/family";
import { ProfileSingleSelect } from "../../shell/people/member-pickers";
import type { Linkable } from "./link-kind";
import { EXIT_COLLAPSE_MS, type LinkStatus } from "./use-links";

/**
 * The row keeps no state of its own: what is stored, picked and under way comes in, and clicks go
 * out. Picking a member other than the stored one brings up Save and Cancel; `status` then takes
 * it through saving, the flash of success and, if it must leave the list, the collapse.
 */
interface LinkRowProps<Row extends Linkable> {
  row: Row;
  Card: ComponentType<{ row: Row; footer: ReactNode }>;
  profiles: readonly FamilyProfile[];
  status: LinkStatus;
  /** Picked and not saved yet: a member, or null for nobody. */
  pending: number | null | undefined;
  onPick(profileId: number | null): void;
  onCreateMember(): void;
  onSave(profileId: number | null): void;
  onCancel(): void;
}

export function LinkRow<Row extends Linkable>(props: LinkRowProps<Row>) {
  const { row, Card, profiles, status, pending, onPick, onCreateMember } = props;
  // Absent and null both mean nobody. Made the same here, so that the strict comparisons with
  // `shown` hold.
  const stored = row.profileId ?? null;
  // Compared with undefined and not written with `??`, because null is a real pick. With 4 stored
  // and null picked, `shown` is null and the buttons appear; `??` would fall back to 4 and hide
  // them. Picking 4 again makes the two equal, and the buttons go.
  const shown = pending === undefined ? stored : pending;
  // A row on its way out is locked as well, so that no new change starts while it collapses.
  // "saved" doesn't lock it.
  const isBusy = status === "saving" || status === "exiting";
  // Focused from code only: its `tabIndex` of -1 keeps it out of the tab order.
  const footer = useRef<HTMLDivElement>(null);
  // The buttons go with the click, and the keyboard goes on from where they stood.
  const andStayHere = (act: () => void) => () => {
    // Must come before `act`, which can disable or remove the clicked button. Focus would be lost
    // with it, and the next Tab might start from the top of the dialog.
    footer.current?.focus();
    act();
  };
  // `useLinks` waits for the same `EXIT_COLLAPSE_MS` before it takes the row away, so the collapse
  // can run to its end.
  return (
    <Collapse in={status !== "exiting"} timeout={EXIT_COLLAPSE_MS}>
      <Box sx={[card, status === "saved" && saved]}>
        <Card
          row={row}
          footer={
            <Box ref={footer} tabIndex={-1} sx={footerLook}>
              <Typography component="span" sx={{ fontSize: "body2.fontSize", fontWeight: 700 }}>
                Linked to
              </Typography>
              <ProfileSingleSelect
                inline
                label="Linked to"
                profiles={profiles}
                value={shown}
                onChange={onPick}
                onCreateMember={onCreateMember}
                disabled={isBusy}
                sx={{ width: "auto" }}
              />
              {shown !== stored && (
                <>
                  <Button
                    variant="contained"
                    size="small"
                    disabled={isBusy}
                    onClick={andStayHere(() => props.onSave(shown))}
                  >
                    {status === "saving" ? (
                      <CircularProgress size={14} color="inherit" aria-label="Saving" />
                    ) : (
                      "Save"
                    )}
                  </Button>
                  <Button
                    variant="text"
                    size="small"
                    disabled={isBusy}
                    onClick={andStayHere(props.onCancel)}
                  >
                    Cancel
                  </Button>
                </>
              )}
              {shown === stored && status === "saved" && (
                <Typography role="status" variant="body2" color="success">
                  ✓ Saved
                </Typography>
              )}
            </Box>
          }
        />
      </Box>
    </Collapse>
  );
}

/** Part of the row, so that the gap closes with it. */
const card = ({ custom, transitions }: Theme) => ({
  mb: 1.5,
  borderRadius: custom.borderRadius.lg,
  outline: "2px solid transparent",
  outlineOffset: -2,
  transition: transitions.create("outline-color", { duration: transitions.duration.short }),
});

/**
 * Only the colour differs: `card` already has the outline, transparent, so it fades in and out
 * without moving anything.
 */
const saved = { outlineColor: ({ palette }: Theme) => palette.success.main };

/**
 * No outline, as the footer takes focus merely to hold the keyboard's place.
 */
const footerLook = {
  display: "flex",
  flexWrap: "wrap",
  alignItems: "center",
  gap: 1,
  mt: 1,
  outline: "none",
};

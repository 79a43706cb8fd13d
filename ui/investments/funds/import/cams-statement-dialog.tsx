/** The registrar has taken the request: where the statement will arrive, and what opens it. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import DialogActions from "@mui/material/DialogActions";
import DialogContent from "@mui/material/DialogContent";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { CamsStatementSubmission } from "../../../../common/records/portals";
import { MinimalistIcon } from "../../../shell/icons";
import { PasswordDisplayWithToggle } from "../../../shell/privacy/password-display";
import { CloseButton } from "./close-button";

interface CamsStatementSubmittedDialogProps {
  /**
   * Partial, as either value may be absent: the text then says “your email”, and the password
   * field is left out.
   */
  data: Partial<CamsStatementSubmission>;
  onClose(): void;
}

/**
 * Has no state and is open whenever it is mounted, so `onClose` must make the parent stop drawing
 * it. The cross, the button, Escape and a click beside the dialog all end there. It has no title
 * element, so its first sentence serves as its accessible name.
 */
export function CamsStatementSubmittedDialog({ data, onClose }: CamsStatementSubmittedDialogProps) {
  const { email, password } = data;
  return (
    <Dialog open onClose={onClose} maxWidth="xs" aria-labelledby="cams-submitted">
      <CloseButton onClick={onClose} />
      <DialogContent sx={content}>
        <Box sx={badge}>
          <MinimalistIcon name="check" size="lg" />
        </Box>
        <Typography id="cams-submitted">
          You will receive your mutual fund statement at <strong>{email || "your email"}</strong> in
          a few minutes.
        </Typography>
        <Typography variant="body2">
          Download the PDF from your inbox and upload it to Zelvanti using this password:
        </Typography>
        {password && <PasswordDisplayWithToggle value={password} chip />}
      </DialogContent>
      <DialogActions sx={{ justifyContent: "center" }}>
        <Button variant="contained" autoFocus onClick={onClose}>
          Got it
        </Button>
      </DialogActions>
    </Dialog>
  );
}

/**
 * The top padding leaves room for the close button, which lies over the content. Addresses have no
 * spaces to break at, hence `overflowWrap`. `as const` keeps values such as "column" from widening
 * to plain strings, which `sx` wouldn't accept.
 */
const content = {
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  gap: 2,
  pt: 5,
  textAlign: "center",
  overflowWrap: "anywhere",
} as const;

/**
 * A function of the theme, so the badge follows the palette: the dark success colour on a 12% tint
 * of the main one.
 */
const badge = ({ palette }: Theme) => ({
  display: "grid",
  placeItems: "center",
  width: 56,
  height: 56,
  borderRadius: "50%",
  color: palette.success.dark,
  backgroundColor: alpha(palette.success.main, 0.12),
});

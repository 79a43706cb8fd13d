/** The "x" in the corner of a dialog. */
import IconButton from "@mui/material/IconButton";
import { MinimalistIcon } from "../../../shell/icons";

/**
 * Positioned absolutely, so it takes no room in the dialog's layout. The icon has no text, so
 * `aria-label` names the button.
 */
export function CloseButton({ onClick }: { onClick(): void }) {
  return (
    <IconButton
      aria-label="Close"
      onClick={onClick}
      sx={{ position: "absolute", top: 16, right: 16, zIndex: 1, color: "text.secondary" }}
    >
      <MinimalistIcon name="x" size="base" />
    </IconButton>
  );
}

/** After how long without anybody there the vault locks itself. */
import Alert from "@mui/material/Alert";
import Typography from "@mui/material/Typography";
import { APP_CONFIG } from "../../shell/app-config";
import { ChoiceField } from "../../shell/fields/form-field";
import { useFocusAfter } from "../../shell/focus-return";
import type { AutoLock } from "./auto-lock";
import { SettingsSection } from "./settings-section";

/**
 * The field works with strings, so each value is turned into one here and back with Number on a
 * change: 600 becomes "600" and returns as 600.
 */
const CHOICES = APP_CONFIG.TIMEOUT_OPTIONS.map(({ value, label }) => ({
  value: String(value),
  label,
}));

/**
 * Keeps no timeout of its own. The value, the messages and the change handler all belong to
 * autoLock, which the settings page passes in.
 */
export function SecuritySection({ autoLock }: { autoLock: AutoLock }) {
  const { currentTimeout, isLoading, error, success, onTimeoutChange } = autoLock;
  // Tied to isLoading because the field is disabled for that time, and a disabled control can't
  // keep the keyboard focus.
  const choice = useFocusAfter<HTMLElement>(isLoading);
  return (
    <SettingsSection title="Security">
      <ChoiceField
        inputRef={choice}
        label="Auto-lock Timeout"
        choices={CHOICES}
        value={String(currentTimeout)}
        disabled={isLoading}
        onChange={(seconds) => onTimeoutChange(Number(seconds))}
        sx={{ maxWidth: 320 }}
      />
      <Typography variant="body2" sx={{ mt: 1.5 }}>
        Choose how long the app should wait before automatically locking after inactivity.
      </Typography>
      <Typography variant="body2" sx={{ mt: 1 }}>
        Your choice lasts until Zelvanti is closed. Then it is 10 minutes again.
      </Typography>
      {error && (
        <Alert severity="error" sx={{ mt: 2 }}>
          {error}
        </Alert>
      )}
      {success && (
        <Alert severity="success" sx={{ mt: 2 }}>
          {success}
        </Alert>
      )}
    </SettingsSection>
  );
}

/** The title bar's small buttons that switch the look of the whole window. */
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import { type IconName, type IconSize, MinimalistIcon } from "../icons";
import { usePrivacy } from "../privacy/privacy-provider";
import { useTheme } from "../theme/theme-provider";

interface ToggleProps {
  size?: "small" | "medium" | "large";
  showTooltip?: boolean;
}

export function ThemeToggle({ size = "medium", showTooltip = true }: ToggleProps) {
  const { mode, toggleTheme } = useTheme();
  const isLight = mode === "light";
  return (
    <ToggleButton
      icon={isLight ? "moon" : "sun"}
      label={isLight ? "Switch to Dark Mode" : "Switch to Light Mode"}
      onClick={toggleTheme}
      size={size}
      showTooltip={showTooltip}
    />
  );
}

export function PrivacyToggle({ size = "small", showTooltip = true }: ToggleProps) {
  const { isDataHidden, togglePrivacy } = usePrivacy();
  return (
    <ToggleButton
      icon={isDataHidden ? "eye-off" : "eye"}
      label={isDataHidden ? "Show sensitive data" : "Hide sensitive data"}
      color={isDataHidden ? "warning.main" : undefined}
      onClick={togglePrivacy}
      size={size}
      showTooltip={showTooltip}
    />
  );
}

const ICON_SIZES: Record<string, IconSize> = { small: "sm", large: "lg" };

interface ToggleButtonProps extends Required<ToggleProps> {
  icon: IconName;
  label: string;
  color?: string;
  onClick(): void;
}

function ToggleButton({ icon, label, color, onClick, size, showTooltip }: ToggleButtonProps) {
  const button = (
    <IconButton
      aria-label={label}
      onClick={onClick}
      sx={[{ color: color ?? "text.primary" }, size === "small" && { width: 32, height: 32 }]}
    >
      <MinimalistIcon name={icon} size={ICON_SIZES[size] ?? "md"} />
    </IconButton>
  );
  return showTooltip ? <Tooltip title={label}>{button}</Tooltip> : button;
}

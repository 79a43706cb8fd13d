/** Copies a value as it is stored, whatever privacy mode shows of it. */
import IconButton from "@mui/material/IconButton";
import Tooltip from "@mui/material/Tooltip";
import { MinimalistIcon } from "../shell/icons";
import { useBriefly } from "../shell/use-briefly";

interface CopyButtonProps {
  label: string;
  /** What it says on hover, if that isn't its label. */
  hint?: string;
  onClick(): void;
}

export function CopyButton({ label, hint = label, onClick }: CopyButtonProps) {
  return (
    <Tooltip title={hint}>
      <IconButton size="small" aria-label={label} onClick={onClick}>
        <MinimalistIcon name="copy" size="sm-xs" />
      </IconButton>
    </Tooltip>
  );
}

const COPIED_MS = 1500;

/** Keeps for a moment which value was copied last. Where there is no clipboard, nothing happens. */
export function useCopying(failed?: () => void) {
  const [copied, setCopied] = useBriefly<string>(COPIED_MS);
  const copy = async (value: string, name: string) => {
    try {
      if (!navigator.clipboard) return;
      await navigator.clipboard.writeText(value);
    } catch {
      return failed?.();
    }
    setCopied(name);
  };
  return { copied, copy };
}

/** How far an import has come. */
import Box from "@mui/material/Box";
import CircularProgress from "@mui/material/CircularProgress";
import LinearProgress from "@mui/material/LinearProgress";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import { useEffect, useState } from "react";
import { MinimalistIcon } from "../../../shell/icons";
import { CONNECTING_TO_DRIVE } from "../../../shell/status/read-only";
import { fileService, type ProcessingStepState, pendingSteps } from "./file-service";

interface ImportProgressProps {
  /** Google Drive has to answer first. */
  isConnecting: boolean;
}

/**
 * Serves both the wait for Google Drive and the upload itself. The dialog renders it in the same
 * place for both, so going straight from one to the other keeps the listener and the steps.
 */
export function ImportProgress({ isConnecting }: ImportProgressProps) {
  // The function is passed, not called, so React builds the pending list once at mount. Until the
  // first event arrives, all steps show as pending.
  const [steps, setSteps] = useState(pendingSteps);
  // Each event brings the complete list, so the setter can be the listener itself. The returned
  // function ends the subscription at unmount. Registering throws if the desktop bridge is absent.
  useEffect(() => fileService.setupProgressListener(setSteps), []);
  return (
    <Box sx={{ display: "grid", justifyItems: "center", gap: 1 }}>
      <CircularProgress size={60} aria-label="Importing" />
      <Typography role="status" sx={{ mt: 2, fontWeight: 500 }}>
        {isConnecting ? CONNECTING_TO_DRIVE : "Processing your statement..."}
      </Typography>
      {!isConnecting && (
        <Typography variant="body2" sx={{ mb: 2 }}>
          This may take a few moments
        </Typography>
      )}
      <FileProcessingProgress steps={steps} />
    </Box>
  );
}

type Status = ProcessingStepState["status"];

/**
 * The type check demands an entry for each status, so a new status fails to compile until it has
 * an icon and a colour here. A null colour makes the row fall back to neutral tones.
 */
const STATUSES = {
  completed: { icon: "circle-check", colour: "success" },
  error: { icon: "alert-circle", colour: "error" },
  processing: { icon: "refresh", colour: "primary" },
  pending: { icon: "clock", colour: null },
} as const satisfies Record<Status, object>;

function FileProcessingProgress({ steps }: { steps: readonly ProcessingStepState[] }) {
  // The step in progress doesn't count as done. While parsing, three of five are completed, so the
  // caption says 3/5 and the bar stands at 60.
  const completed = steps.filter(({ status }) => status === "completed").length;
  // An error outweighs everything else; green comes only once the last step is completed, too.
  const barColour = () => {
    if (steps.some(({ status }) => status === "error")) return "error";
    return completed === steps.length ? "success" : "primary";
  };
  return (
    <Box sx={{ width: "100%" }}>
      <Typography variant="caption" component="p" sx={{ mb: 0.5, textAlign: "right" }}>
        {completed}/{steps.length} steps
      </Typography>
      <LinearProgress
        variant="determinate"
        aria-label="Import"
        value={(completed / steps.length) * 100}
        color={barColour()}
        sx={{ height: 6, borderRadius: 3 }}
      />
      <Box component="ol" sx={{ m: 0, mt: 2, p: 0, listStyle: "none" }}>
        {steps.map(({ id, message, status }) => (
          <Box
            component="li"
            key={id}
            aria-current={status === "processing" ? "step" : undefined}
            sx={(theme) => row(theme, status)}
          >
            <MinimalistIcon name={STATUSES[status].icon} size="base" style={{ flexShrink: 0 }} />
            {message}
          </Box>
        ))}
      </Box>
    </Box>
  );
}

/**
 * Styles a row by its status: the main shade for the left border, the darker one for the text.
 * Only the current step gets bold text and a tint, matching the row marked with aria-current.
 */
function row({ palette, typography }: Theme, status: Status) {
  const { colour } = STATUSES[status];
  return {
    display: "flex",
    alignItems: "center",
    gap: 1.5,
    px: 1.5,
    py: 1,
    borderLeft: `3px solid ${colour ? palette[colour].main : palette.divider}`,
    fontSize: typography.body2.fontSize,
    color: colour ? palette[colour].dark : palette.text.secondary,
    ...(status === "processing" && {
      fontWeight: 500,
      backgroundColor: alpha(palette.primary.main, 0.08),
    }),
  };
}

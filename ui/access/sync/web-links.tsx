/** The ways from the family's drives to the web viewer, and what is said about it there. */
import Link from "@mui/material/Link";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { APP_CONFIG } from "../../shell/app-config";
import { MinimalistIcon } from "../../shell/icons";
import { openZelvantiWeb, TOOLTIP } from "../../shell/links";
import { trackFamilySharingZelvantiWebClicked } from "../../shell/status/family-sharing-events";

/** Which dialog the link is in. */
type Source = Parameters<typeof trackFamilySharingZelvantiWebClicked>[0];

function openWeb(source: Source): void {
  trackFamilySharingZelvantiWebClicked(source);
  openZelvantiWeb();
}

/** Inside a sentence. */
export function ZelvantiWebLink({ source, children }: { source: Source; children: ReactNode }) {
  return (
    <Link
      component="button"
      underline="hover"
      onClick={() => openWeb(source)}
      sx={{ verticalAlign: "baseline" }}
    >
      {children}
    </Link>
  );
}

export function OpenZelvantiWebLink({ source }: { source: Source }) {
  return (
    <Tooltip describeChild title={TOOLTIP} arrow>
      <Link
        component="button"
        underline="hover"
        onClick={() => openWeb(source)}
        sx={{
          display: "inline-flex",
          alignItems: "center",
          gap: 0.75,
          fontSize: "body2.fontSize",
          color: "text.secondary",
        }}
      >
        <MinimalistIcon name="external-link" size="sm-xs" />
        View in Zelvanti Web
      </Link>
    </Tooltip>
  );
}

/** The foot of the dialogs about sharing. */
export function LocalFirstNote({ source }: { source: Source }) {
  return (
    <Typography
      variant="caption"
      component="p"
      sx={{ mt: 5, pt: 2, borderTop: 1, borderColor: "divider" }}
    >
      <ZelvantiWebLink source={source}>{APP_CONFIG.BRANDING.APP_NAME}</ZelvantiWebLink> is
      local-first and end-to-end encrypted, your financial data never touches a central server. It
      lives strictly on your device and your personal drives. Only you hold the keys.
    </Typography>
  );
}

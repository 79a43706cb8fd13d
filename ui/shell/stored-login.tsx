/** The saved login of an account that comes from a portal. */
import Box from "@mui/material/Box";
import Dialog from "@mui/material/Dialog";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import { type ComponentType, type ReactNode, useEffect, useId, useState } from "react";
import type { Credential } from "../../common/records/credentials";
import { credentialService } from "./bridge/credential-service";
import { logger } from "./bridge/logger";
import { MinimalistIcon } from "./icons";
import { useLatestAnswer } from "./latest-answer";
import { openExternal } from "./links";
import { PasswordDisplayWithToggle } from "./privacy/password-display";
import { InlineSensitiveLoginId } from "./privacy/sensitive-data";
import { DetailRow, InsuranceFieldRow } from "./records/details";

interface StoredLoginProps {
  /** Whose it is, and one more line that tells. */
  name: ReactNode;
  /**
   * Rendered inside a `p`, so it should hold inline content and no blocks.
   */
  details: ReactNode;
  /**
   * Only the id is handed in; the login with its password is fetched once the dialog is there.
   */
  credentialId: number;
  /** Masks the user name in privacy mode. */
  Username?: ComponentType<{ value: string }>;
  /**
   * Called by the close button and, through the dialog, by Escape or a click outside. The owner
   * must then stop rendering this component, as it has no closed state of its own.
   */
  onClose(): void;
}

/**
 * The dialog shows at once with the name and details it was given, and the login's fields fill in
 * when the answer arrives.
 */
export function StoredLogin(props: StoredLoginProps) {
  const { name, details, credentialId, Username = InlineSensitiveLoginId, onClose } = props;
  // Null while the login is being loaded, and also when none is found or the first load fails. The
  // rows then stand without a user name, and the link is left out.
  const [login, setLogin] = useState<Credential | null>(null);
  const latest = useLatestAnswer();
  const titleId = useId();
  // Asks again when another credential is to be shown. `latest` is a dependency too, so it has to
  // stay the same object between renders; a new one each time would start a request after every
  // render.
  useEffect(() => {
    latest.ask(
      credentialService.getById(credentialId),
      (found) => setLogin(found ?? null),
      (error) => logger.error("StoredLogin: loading failed", error),
    );
  }, [credentialId, latest]);
  // An address of nothing but spaces becomes empty and hides the link row. The trimmed text is
  // both what is shown and what is opened.
  const url = login?.url?.trim();
  return (
    <Dialog
      open
      onClose={onClose}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: { width: "100%", maxWidth: 420 } } }}
    >
      <Box sx={{ display: "flex", alignItems: "flex-start", pr: 2, pt: 2 }}>
        <Box sx={{ flex: 1, minWidth: 0, pb: 2 }}>
          <DialogTitle id={titleId} sx={{ pt: 1, pb: 0, overflowWrap: "anywhere" }}>
            {name}
          </DialogTitle>
          <Typography variant="caption" component="p" sx={{ px: 3 }}>
            {details}
          </Typography>
        </Box>
        <IconButton aria-label="Close" onClick={onClose}>
          <MinimalistIcon name="close" size="base" />
        </IconButton>
      </Box>
      <DialogContent sx={{ display: "grid", gap: 2, pb: 3 }}>
        <InsuranceFieldRow>
          <DetailRow label="Username">
            {login?.username && <Username value={login.username} />}
          </DetailRow>
          <DetailRow label="Password">
            <PasswordDisplayWithToggle value={login?.password} />
          </DetailRow>
        </InsuranceFieldRow>
        {url && (
          <Box sx={{ display: "flex", alignItems: "center", gap: 1, minWidth: 0 }}>
            <MinimalistIcon name="globe" size="sm" />
            <Link
              component="button"
              type="button"
              underline="always"
              noWrap
              onClick={() => openExternal(url)}
              sx={{ fontSize: "body2.fontSize" }}
            >
              {url}
            </Link>
          </Box>
        )}
      </DialogContent>
    </Dialog>
  );
}

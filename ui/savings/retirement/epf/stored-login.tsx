/** The saved login of an account that comes from the portal. */
import Box from "@mui/material/Box";
import Dialog from "@mui/material/Dialog";
import DialogContent from "@mui/material/DialogContent";
import DialogTitle from "@mui/material/DialogTitle";
import IconButton from "@mui/material/IconButton";
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import { useEffect, useId, useState } from "react";
import type { Credential } from "../../../../common/records/credentials";
import { credentialService } from "../../../shell/bridge/credential-service";
import { logger } from "../../../shell/bridge/logger";
import { MinimalistIcon } from "../../../shell/icons";
import { useLatestAnswer } from "../../../shell/latest-answer";
import { openExternal } from "../../../shell/links";
import { PasswordDisplayWithToggle } from "../../../shell/privacy/password-display";
import { InlineSensitiveName, InlineSensitiveUAN } from "../../../shell/privacy/sensitive-data";
import {
  InsuranceDetailText,
  InsuranceDetailValue,
  InsuranceFieldRow,
} from "../../../shell/records/details";
import { holderName } from "../scheme";

/** As much of the account as names it. */
export interface LoginOwner {
  uan: string;
  member_name: string;
  credential_id: number;
}

interface StoredLoginProps {
  account: LoginOwner;
  onClose(): void;
}

export function StoredLogin({ account, onClose }: StoredLoginProps) {
  const [login, setLogin] = useState<Credential | null>(null);
  const latest = useLatestAnswer();
  const titleId = useId();
  useEffect(() => {
    latest.ask(
      credentialService.getById(account.credential_id),
      (found) => setLogin(found ?? null),
      (error) => logger.error("StoredLogin: loading failed", error),
    );
  }, [account, latest]);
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
            <InlineSensitiveName value={holderName(account)} />
          </DialogTitle>
          <Typography variant="caption" component="p" sx={{ px: 3 }}>
            UAN: <InlineSensitiveUAN value={account.uan} />
          </Typography>
        </Box>
        <IconButton aria-label="Close" onClick={onClose}>
          <MinimalistIcon name="close" size="base" />
        </IconButton>
      </Box>
      <DialogContent sx={{ display: "grid", gap: 2, pb: 3 }}>
        <InsuranceFieldRow>
          <InsuranceDetailValue
            label="Username"
            value={
              <InsuranceDetailText>
                {login?.username ? <InlineSensitiveUAN value={login.username} /> : "—"}
              </InsuranceDetailText>
            }
          />
          <InsuranceDetailValue
            label="Password"
            value={
              <InsuranceDetailText>
                <PasswordDisplayWithToggle value={login?.password} />
              </InsuranceDetailText>
            }
          />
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

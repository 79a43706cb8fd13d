/** A vault in Google Drive, in a few lines: whose it is, its file, and how new that is. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { DiscoveredVault } from "../../../common/records/onboarding";
import { MinimalistIcon } from "../../shell/icons";

/**
 * The password form takes the same width, so its edges line up with the card above it.
 */
export const CARD_WIDTH = 450;

/**
 * The role is looked at first, so a shared vault is called shared even if it is preferred. Only
 * among the others does `isPreferred` tell "Your" from "Duplicate".
 */
export function vaultTitle({ role, isPreferred }: DiscoveredVault): string {
  if (role === "shared") return "Shared Zelvanti";
  return isPreferred ? "Your Zelvanti" : "Duplicate Zelvanti";
}

/** A text that is no date stays as it came. */
export function formatLastUpdated(text: string): string {
  const date = new Date(text);
  // An unreadable text gives a date whose time is NaN, which would otherwise be shown as "Invalid
  // Date". So "yesterday" comes back as "yesterday".
  if (Number.isNaN(date.getTime())) return text;
  // The language is fixed but the time zone is the computer's: 2025-03-05T16:11Z reads "Mar 5,
  // 2025, 09:41 PM" at UTC+5:30 and "04:11 PM" at UTC.
  return date.toLocaleString("en-US", {
    year: "numeric",
    month: "short",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
  });
}

interface StripVaultLinesProps {
  vault: DiscoveredVault;
  notEligible?: boolean;
}

/**
 * `notEligible` changes three things together: the green check goes, the title turns smaller and
 * grey, and a badge stands beside it. The creator is named for shared vaults only.
 */
export function StripVaultLines({ vault, notEligible = false }: StripVaultLinesProps) {
  return (
    <Box sx={{ display: "flex", gap: 1.5 }}>
      {!notEligible && (
        <Box sx={{ color: "success.main", display: "flex" }}>
          <MinimalistIcon name="circle-check" size="lg" aria-hidden />
        </Box>
      )}
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Box sx={{ display: "flex", alignItems: "center", gap: 1 }}>
          <Typography
            noWrap
            sx={{
              flex: 1,
              fontWeight: "fontWeightBold",
              ...(notEligible && { color: "text.secondary", fontSize: "body2.fontSize" }),
            }}
          >
            {vaultTitle(vault)}
          </Typography>
          {notEligible && <NotEligible />}
        </Box>
        {vault.role === "shared" && (
          <Typography variant="body2" sx={{ overflowWrap: "anywhere" }}>
            From <strong>{vault.createdBy}</strong>
          </Typography>
        )}
        <Box sx={details}>
          <span>{vault.databaseFilename}</span>
          <span>Last updated: {formatLastUpdated(vault.lastUpdatedAt)}</span>
        </Box>
      </Box>
    </Box>
  );
}

function NotEligible() {
  return (
    <Typography variant="caption" sx={badge}>
      Not eligible
    </Typography>
  );
}

/** What is known of the vault at hand, with the account that it was found with. */
export function VaultCard({ email, children }: { email?: string; children?: ReactNode }) {
  // A long address is cut off with an ellipsis, so `title` offers it in full on hover. Without an
  // email only the children show.
  return (
    <Box sx={card}>
      {email && (
        <Typography variant="body2" noWrap title={email}>
          Signed in as <strong>{email}</strong>
        </Typography>
      )}
      {children}
    </Box>
  );
}

const card = {
  maxWidth: CARD_WIDTH,
  p: 2.5,
  display: "grid",
  gap: 2,
  border: 1,
  borderColor: "divider",
  borderRadius: 3,
} as const;

/**
 * Wrapping lets the date drop below a long file name in a narrow card.
 */
const details = {
  mt: 0.5,
  display: "flex",
  flexWrap: "wrap",
  justifyContent: "space-between",
  columnGap: 2,
  typography: "caption",
} as const;

/**
 * The badge keeps to one line; the title beside it gives way and is cut off instead.
 */
const badge = {
  px: 1,
  borderRadius: 1,
  textTransform: "uppercase",
  whiteSpace: "nowrap",
  backgroundColor: "action.selected",
} as const;

/** The last line of an account's card: the family member it belongs to, or how to give it one. */
import Box from "@mui/material/Box";
import Link from "@mui/material/Link";
import type { Theme } from "@mui/material/styles";
import { InlineSensitiveName } from "../privacy/sensitive-data";
import { linkAction } from "./account-filter";

interface FamilyAccountCardRowProps {
  profileName?: string | null;
  label?: string;
  /** Offered while the account belongs to nobody. */
  onLink?(): void;
}

export function FamilyAccountCardRow(props: FamilyAccountCardRowProps) {
  const { profileName, label = "Family account", onLink } = props;
  const name = profileName?.trim();
  return (
    <Box sx={[strip, name ? linked : { color: "text.secondary" }]}>
      <Box component="span" sx={{ flexShrink: 0 }}>
        {label}:
      </Box>
      <Box component="span" sx={{ overflow: "hidden", textOverflow: "ellipsis" }}>
        {name ? <InlineSensitiveName value={name} /> : "Unlinked"}
      </Box>
      {!name && onLink && (
        <Link
          component="button"
          type="button"
          onClick={(event) => {
            event.stopPropagation();
            onLink();
          }}
          // The card opens with the same keys.
          onKeyDown={(event) => event.stopPropagation()}
          sx={[linkAction, { fontWeight: "inherit" }]}
        >
          Link →
        </Link>
      )}
    </Box>
  );
}

const linked = ({ custom }: Theme) => ({ color: custom.config.colors.readable.primary });

const strip = ({ palette, custom }: Theme) => ({
  display: "flex",
  gap: 0.5,
  pt: 1,
  borderTop: `1px solid ${palette.divider}`,
  fontSize: "0.6875rem",
  fontWeight: custom.config.typography.weights.semibold,
  lineHeight: 1.35,
  whiteSpace: "nowrap",
});

/** Narrows a page to some of the household's family accounts. The page keeps what is selected. */
import Box from "@mui/material/Box";
import Button from "@mui/material/Button";
import Checkbox from "@mui/material/Checkbox";
import Divider from "@mui/material/Divider";
import Link from "@mui/material/Link";
import Popover from "@mui/material/Popover";
import type { SxProps, Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import { type ReactNode, useId, useState } from "react";
import { MinimalistIcon } from "../icons";
import { Meanwhile } from "../page/loading";
import {
  InlineSensitiveEmail,
  InlineSensitiveName,
  InlineSensitivePAN,
} from "../privacy/sensitive-data";
import { darkenColor } from "../theme/colours";
import { together } from "../theme/together";
import { themeColors } from "../theme/tokens";
import type { FamilyAccountOption } from "./account-options";

interface FamilyAccountFilterProps {
  accounts: readonly FamilyAccountOption[];
  selectedAccounts: readonly string[];
  onAccountsChange(identifiers: string[]): void;
  /** The side of its row on which the button sits, and the edge at which the list opens. */
  align?: "left" | "right";
  /** Offered with the records that belong to nobody. */
  onLinkUnlinked?(): void;
  linkUnlinkedLabel?: string;
  sx?: SxProps<Theme>;
}

export function FamilyAccountFilter(props: FamilyAccountFilterProps) {
  const { accounts, selectedAccounts, onAccountsChange, align = "left", sx } = props;
  const { onLinkUnlinked } = props;
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const titleId = useId();
  const count = `(${selectedAccounts.length}/${accounts.length})`;
  const toggle = (identifier: string) =>
    onAccountsChange(
      selectedAccounts.includes(identifier)
        ? selectedAccounts.filter((selected) => selected !== identifier)
        : [...selectedAccounts, identifier],
    );
  return (
    <Box sx={{ display: "flex", justifyContent: align === "right" ? "flex-end" : "flex-start" }}>
      <Tooltip title="Filter your portfolio by family account" describeChild>
        <Button
          variant="contained"
          color="secondary"
          size="small"
          aria-haspopup="dialog"
          aria-expanded={Boolean(anchor)}
          onClick={(event) => setAnchor(event.currentTarget)}
          startIcon={<MinimalistIcon name="users" size="sm" />}
          endIcon={<MinimalistIcon name="chevron-down" size="sm" />}
          sx={together(filterButton, sx)}
        >
          <span>
            Family Accounts {accounts.length === 0 ? <Meanwhile>{count}</Meanwhile> : count}
          </span>
        </Button>
      </Tooltip>
      <Popover
        open={Boolean(anchor)}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        anchorOrigin={{ vertical: "bottom", horizontal: align }}
        transformOrigin={{ vertical: "top", horizontal: align }}
        slotProps={{
          paper: {
            role: "dialog",
            "aria-labelledby": titleId,
            sx: { mt: 0.5, width: 450, maxWidth: "calc(100vw - 32px)" },
          },
        }}
      >
        <Box sx={{ px: 2, pt: 1.5, pb: 1 }}>
          <Typography id={titleId} variant="h6" component="h2" sx={{ mb: 0.5 }}>
            Filter by Family Account
          </Typography>
          <Box sx={{ display: "flex", justifyContent: "space-between", mx: -1 }}>
            <Button
              variant="text"
              size="small"
              onClick={() => onAccountsChange(accounts.map(({ identifier }) => identifier))}
            >
              Select All
            </Button>
            <Button variant="text" size="small" onClick={() => onAccountsChange([])}>
              Clear All
            </Button>
          </Box>
        </Box>
        <Divider />
        <Box component="ul" sx={{ m: 0, p: 0, py: 0.5, maxHeight: 300, overflowY: "auto" }}>
          {accounts.map((account) => (
            <AccountRow
              key={account.identifier}
              account={account}
              isSelected={selectedAccounts.includes(account.identifier)}
              onToggle={() => toggle(account.identifier)}
              secondLine={
                <SecondLine
                  account={account}
                  linkUnlinkedLabel={props.linkUnlinkedLabel}
                  // Whatever opens then doesn't lie over this list.
                  onLinkUnlinked={
                    onLinkUnlinked &&
                    (() => {
                      setAnchor(null);
                      onLinkUnlinked();
                    })
                  }
                />
              }
            />
          ))}
        </Box>
      </Popover>
    </Box>
  );
}

interface AccountRowProps {
  account: FamilyAccountOption;
  isSelected: boolean;
  onToggle(): void;
  secondLine: ReactNode;
}

function AccountRow({ account, isSelected, onToggle, secondLine }: AccountRowProps) {
  const isMember = account.type === "ACCOUNT_PROFILE";
  const nameId = useId();
  return (
    // The checkbox is there for the keyboard; for the pointer the whole row is one.
    <Box component="li" onClick={onToggle} sx={row}>
      <Checkbox
        size="small"
        checked={isSelected}
        slotProps={{ input: { "aria-labelledby": nameId } }}
        // The row answers the click.
        onClick={(event) => event.stopPropagation()}
        onChange={onToggle}
      />
      <Tooltip title={isMember ? "Family member" : "Not linked to a family member"}>
        <Box component="span" sx={{ display: "flex", color: "text.secondary" }}>
          <MinimalistIcon name={isMember ? "user" : "alert-circle"} size="sm" />
        </Box>
      </Tooltip>
      <Box sx={{ minWidth: 0, flex: 1 }}>
        <Typography id={nameId} noWrap sx={{ fontSize: "body2.fontSize", fontWeight: 500 }}>
          {isMember ? <InlineSensitiveName value={account.name} /> : "Unlinked"}
        </Typography>
        {secondLine}
      </Box>
    </Box>
  );
}

function SecondLine({
  account,
  onLinkUnlinked,
  linkUnlinkedLabel = "Link →",
}: { account: FamilyAccountOption } & Pick<
  FamilyAccountFilterProps,
  "onLinkUnlinked" | "linkUnlinkedLabel"
>) {
  const offersLink = account.type === "NON_LINKED" && onLinkUnlinked;
  return (
    <Typography
      variant="caption"
      component="div"
      noWrap
      onClick={offersLink ? (event) => event.stopPropagation() : undefined}
    >
      {renderSecondaryLabel(account)}
      {offersLink && (
        <>
          {" · "}
          <Link component="button" type="button" onClick={onLinkUnlinked} sx={linkAction}>
            {linkUnlinkedLabel}
          </Link>
        </>
      )}
    </Typography>
  );
}

function renderSecondaryLabel({ secondaryIdentifier, secondaryLabel }: FamilyAccountOption) {
  if (!secondaryIdentifier) return secondaryLabel;
  const { type, value } = secondaryIdentifier;
  const Masked = type === "pan" ? InlineSensitivePAN : InlineSensitiveEmail;
  return (
    <>
      <Masked value={value} /> • {secondaryLabel}
    </>
  );
}

/** White words need a darker ground than the secondary colour itself, in either mode. */
const ground = themeColors.light.readable.info;

const filterButton = ({ custom }: Theme) => ({
  color: "#FFFFFF",
  backgroundColor: ground,
  "&:hover": { backgroundColor: darkenColor(ground, 0.15) },
  fontWeight: custom.config.typography.weights.medium,
});

const row = ({ palette }: Theme) => ({
  display: "flex",
  alignItems: "center",
  gap: 1,
  minHeight: 48,
  pl: 1,
  pr: 2,
  cursor: "pointer",
  "&:hover": { backgroundColor: palette.surface.hover },
});

export const linkAction = ({ custom }: Theme) => ({
  font: "inherit",
  fontWeight: custom.config.typography.weights.medium,
  color: custom.config.colors.readable.primary,
  verticalAlign: "baseline",
  textDecoration: "none",
  "&:hover": { textDecoration: "underline" },
});

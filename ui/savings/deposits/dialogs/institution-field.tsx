/** Where a deposit is: at one of the user's own bank accounts, or anywhere else. */
import Box from "@mui/material/Box";
import Divider from "@mui/material/Divider";
import MenuItem from "@mui/material/MenuItem";
import { alpha, type Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { SavingsAccount, SavingsAccountEntry } from "../../../../common/records/deposits";
import { FormTextField, placeholderLook } from "../../../shell/fields/form-field";
import { TwoLineOption } from "../../../shell/fields/record-picker";
import { insuranceFieldLabelSx } from "../../../shell/records/look";
import type { InputProps } from "../../../shell/records/record-form";
import { accountLabel, formatSavingsAccountTypeLabel } from "../card-figures";
import { type DepositDraft, FD_INSTITUTION_OTHER_VALUE } from "./deposit-terms";

/** All of the user's, whatever the page's filter shows. None yet, or null when they couldn't be read. */
export type BankAccounts = readonly SavingsAccountEntry[] | null | undefined;

/**
 * Shown twice when the accounts are null: as helper text under the field, and as a disabled row
 * inside the open list.
 */
export const ACCOUNTS_UNREAD = "Unable to load bank accounts.";

/**
 * Ids are compared as text, because the draft holds what the select field gave it. The result is
 * undefined while there is no list, when the other institution is chosen, and when the id is in no
 * entry.
 */
export function linkedAccount(accounts: BankAccounts, { savings_account_id }: DepositDraft) {
  return accounts?.find(({ account }) => String(account.id) === savings_account_id);
}

interface FdInstitutionFieldProps extends InputProps<DepositDraft> {
  /**
   * Undefined leaves the list with its title and the last option, null adds the message that
   * loading failed, and an empty list says that there is no account yet. The other institution can
   * be chosen in each of these cases.
   */
  accounts: BankAccounts;
}

export function FdInstitutionField({ draft, change, accounts }: FdInstitutionFieldProps) {
  const linked = linkedAccount(accounts, draft);
  const isOther = draft.savings_account_id === FD_INSTITUTION_OTHER_VALUE;
  // Undefined when the draft's id matches no entry, and then the select gets "" in place of an id
  // that none of its options has. With id "7" and accounts still undefined, the placeholder shows
  // while the draft keeps "7"; the label appears once the list contains that account.
  const shown = isOther ? "Other institution" : linked && chosenLabel(linked, accounts);
  return (
    <FormTextField
      select
      required
      label="Bank or institution"
      value={shown ? draft.savings_account_id : ""}
      onChange={({ target }) => change({ savings_account_id: target.value })}
      helperText={accounts === null && ACCOUNTS_UNREAD}
      slotProps={{
        select: {
          displayEmpty: true,
          // Draws from `shown`, not from the value the select passes in. It is called for the
          // empty value only because of `displayEmpty`; without that the placeholder would not
          // appear.
          renderValue: () =>
            shown ?? <span style={placeholderLook}>Select bank or institution</span>,
          MenuProps: { slotProps: { paper: { sx: { maxHeight: 380 } } } },
        },
      }}
    >
      <Title />
      {accounts?.map(({ account }) => (
        <MenuItem key={account.id} value={String(account.id)}>
          <TwoLineOption
            icon="wallet"
            tone="primary"
            primary={accountPrimaryLabel(account)}
            subtitle={formatAccountSubtitle(account)}
          />
        </MenuItem>
      ))}
      {(accounts === null || accounts?.length === 0) && (
        <MenuItem disabled sx={{ "&.Mui-disabled": { opacity: 1 } }}>
          <TwoLineOption
            icon="wallet"
            tone="primary"
            primary={accounts ? "You don't have any bank account yet." : ACCOUNTS_UNREAD}
            subtitle={accounts && "You can add a bank account or choose other institution below."}
          />
        </MenuItem>
      )}
      <Line />
      <MenuItem value={FD_INSTITUTION_OTHER_VALUE} sx={otherInstitution}>
        <TwoLineOption
          icon="plus"
          tone="muted"
          primary="Other institution"
          subtitle="Post office, corporate FD, or any other"
        />
      </MenuItem>
    </FormTextField>
  );
}

// The list would make options of these two if they took what it gives them.
const Title = () => (
  <Box component="li" role="presentation" sx={{ px: 2, py: 1 }}>
    <Typography sx={insuranceFieldLabelSx}>Your bank accounts</Typography>
  </Box>
);
/**
 * The doubled && outranks the margins that a menu item gives to a divider right after it. With no
 * margin below, the tinted last row starts directly at the line.
 */
const Line = () => <Divider component="li" role="presentation" sx={{ "&&": { mt: 1, mb: 0 } }} />;

/**
 * The negative margin takes up the list's padding at the bottom, so that the tint reaches the
 * lower edge of the menu.
 */
const otherInstitution = ({ palette }: Theme) => ({
  mb: -1,
  py: 1.25,
  backgroundColor: palette.surface.disabled,
  "&.Mui-selected": { backgroundColor: alpha(palette.primary.main, 0.08) },
});

/**
 * A bank name of blanks trims to "", which || passes over in favour of the display name; ?? would
 * keep it and leave the option without a title.
 */
function accountPrimaryLabel({ bank_name, display_name }: SavingsAccount): string {
  return bank_name?.trim() || display_name;
}

/** The account's own name, too, where another one would read the same. */
function chosenLabel({ account }: SavingsAccountEntry, accounts: BankAccounts): string {
  // The filter finds the account itself as well, so one match means that the label is unique. With
  // two accounts that both read "SBI" there are two matches, and the longer label is used.
  const label = accountPrimaryLabel(account);
  const same = accounts?.filter((other) => accountPrimaryLabel(other.account) === label);
  return same && same.length > 1 ? accountLabel(account) : label;
}

/**
 * A missing or blank part drops out together with its separator: type "Savings" and name "Salary"
 * give "Savings · Salary", and without a type just "Salary" is left.
 */
function formatAccountSubtitle({ account_type, display_name }: SavingsAccount): string {
  const type = account_type?.trim() && formatSavingsAccountTypeLabel(account_type);
  return [type, display_name.trim()].filter(Boolean).join(" · ");
}

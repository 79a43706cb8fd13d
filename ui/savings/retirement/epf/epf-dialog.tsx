/** Adds, edits and shows an EPF account. What the portal keeps up to date can't be changed by hand. */
import Chip from "@mui/material/Chip";
import type {
  EpfAccount,
  EpfAccountFields,
  RetirementEntry,
} from "../../../../common/records/retirement";
import { toTitleCase } from "../../../../common/text";
import { credentialService } from "../../../shell/bridge/credential-service";
import { fieldLook } from "../../../shell/fields/form-field";
import { PasswordField } from "../../../shell/fields/password-field";
import type { Field, RecordForm } from "../../../shell/records/record-form";
import { parseOptionalNum } from "../../../shell/records/values";
import { AccountDialog, type AccountDialogProps, personName, told } from "../account-dialog";
import { epfService } from "../retirement-services";
import { isFromPortal } from "../scheme";
import {
  BALANCES,
  type Balance,
  EpfDetails,
  type EpfDraft,
  type EpfRecord,
  isTyped,
  LABELS,
  StoredBalance,
} from "./epf-details";

type EpfEntry = RetirementEntry<EpfAccount> & { password: string };

const ACCOUNT = { section: "Account", isShown: isTyped };
const EMPLOYER = { section: "Current employer", isShown: isTyped };

const balance = (column: Balance, placeholder: string): Field<EpfRecord, "member", EpfDraft> => ({
  kind: "amount",
  column,
  label: LABELS[column],
  placeholder,
  section: "Balances",
  control: ({ draft }) => (isTyped(draft) ? undefined : <StoredBalance {...{ draft, column }} />),
});

const form: RecordForm<EpfRecord, "member", EpfEntry, EpfDraft> = {
  called: "EPF account",
  calledShort: "account",
  texts: () => ({
    add: "Add EPF account",
    edit: "Edit EPF account",
    added: "EPF account added.",
  }),
  name: ({ member_name }) => personName(toTitleCase(member_name)) || "EPF account",
  notesPlaceholder: "Employer details, contribution notes, or anything else to remember.",
  start: {
    uan: "",
    password: "",
    member_name: "",
    total_epf_balance: "",
    epf_employee_share: "",
    epf_employer_share: "",
    total_eps_balance: "",
    current_establishment_name: "",
    current_establishment_id: "",
    date_of_joining: "",
    credential_id: "",
    last_synced_at: "",
    last_sync_type: "manual",
    member: [],
  },
  fields: [
    [
      {
        kind: "text",
        column: "uan",
        label: "UAN",
        placeholder: "12-digit UAN",
        required: "Please enter a UAN.",
        fixed: true,
        ...ACCOUNT,
      },
      {
        kind: "text",
        column: "password",
        label: "Password",
        ...ACCOUNT,
        control: ({ draft, change }) => (
          <PasswordField
            label="Password"
            size="small"
            autoComplete="off"
            helperText="Optional."
            value={draft.password}
            onChange={(password) => change({ password })}
            slotProps={{ inputLabel: { shrink: true } }}
            sx={fieldLook}
          />
        ),
      },
    ],
    {
      kind: "text",
      column: "member_name",
      label: "Member name",
      placeholder: "e.g. Vikram Rao",
      required: "Please enter the member name.",
      ...ACCOUNT,
    },
    [balance("total_epf_balance", "500000"), balance("epf_employee_share", "250000")],
    [balance("epf_employer_share", "250000"), balance("total_eps_balance", "75000")],
    [
      {
        kind: "text",
        column: "current_establishment_name",
        label: "Establishment",
        placeholder: "e.g. Deccan Software Pvt Ltd",
        ...EMPLOYER,
      },
      {
        kind: "text",
        column: "current_establishment_id",
        label: "Establishment ID",
        placeholder: "Establishment / trust ID",
        ...EMPLOYER,
      },
    ],
    { kind: "date", column: "date_of_joining", label: "Date of joining", ...EMPLOYER },
    { kind: "member", picked: "member", label: "Family account" },
  ],
  check(draft) {
    const unreadable = BALANCES.flat().find(
      (column) => draft[column].trim() && parseOptionalNum(draft[column]) === null,
    );
    return unreadable && `Please enter a valid number for ${LABELS[unreadable].toLowerCase()}.`;
  },
  async load(id) {
    const entry = await epfService.getAccount(id);
    if (!entry) return { success: false, error: "Unable to load EPF account." };
    const { credential_id } = entry.account;
    const login = credential_id === null ? null : await credentialService.getById(credential_id);
    return { success: true, ...entry, password: login?.password ?? "" };
  },
  read: ({ account, profile, password }) => [
    { ...account, password },
    { member: profile ? [profile.profileId] : [] },
  ],
  create: (account, { member }) =>
    told(
      "epf",
      epfService.createOrUpdateAccount(account, member[0] ?? null, null),
      () => member.length > 0,
      "manual",
    ),
  update: (id, account, draft) => {
    const { member } = draft;
    const isLinked = () => member.length > 0;
    const profileId = member[0] ?? null;
    return isFromPortal(draft)
      ? told(
          "epf",
          epfService.updatePortalMetadata(id, profileId, account.notes ?? null),
          isLinked,
          "portal",
        )
      : told("epf", updateByHand(id, account, profileId), isLinked, "manual");
  },
  details: EpfDetails,
};

/** The portal may have taken the account over while its form was open. Then its figures stay. */
async function updateByHand(id: number, account: EpfAccountFields, profileId: number | null) {
  const stored = await epfService.getAccount(id);
  if (stored && isFromPortal(stored.account)) return UPDATED_MEANWHILE;
  return epfService.createOrUpdateAccount(account, profileId, id);
}

const UPDATED_MEANWHILE = {
  success: false,
  error:
    "The EPFO portal has updated this account in the meantime. Please close this form and open the account again.",
} as const;

/** As much of an account with a saved login as names it. */
export interface LoginOwner {
  uan: string;
  member_name: string;
  credential_id: number;
}

interface AddEditEpfAccountModalProps extends AccountDialogProps {
  onViewCredentials(account: LoginOwner): void;
}

export function AddEditEpfAccountModal(props: AddEditEpfAccountModalProps) {
  const { onViewCredentials, ...dialog } = props;
  const beside = ({ uan, member_name, credential_id, ...draft }: EpfDraft) =>
    isFromPortal(draft) &&
    credential_id && (
      <Chip
        size="small"
        variant="outlined"
        label="View login credentials"
        sx={{ mt: 1, mr: 3 }}
        onClick={() =>
          onViewCredentials({ uan, member_name, credential_id: Number(credential_id) })
        }
      />
    );
  return <AccountDialog form={{ ...form, beside }} {...dialog} />;
}

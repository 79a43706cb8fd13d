/** What the tables of PPF and NPS accounts have in common, which the user keeps by hand. */
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { WriteBlockedReply } from "../../../common/bridge/write-blocked";
import type { RecordResult } from "../../../common/records/results";
import type { RetirementEntry } from "../../../common/records/retirement";
import { formatTimeAgo, formatTimestampLong } from "../../shell/formats/dates";
import { InlineSensitiveIdentifier } from "../../shell/privacy/sensitive-data";
import { InsuranceDetailText } from "../../shell/records/details";
import { parseOptionalNum } from "../../shell/records/values";
import { personName, told } from "./account-dialog";

export function numbered(institution: string | null, number: string): ReactNode {
  return (
    <>
      {institution?.trim() && `${institution.trim()} · `}
      <InlineSensitiveIdentifier value={number} />
    </>
  );
}

export function leaving(called: string, number: string): ReactNode {
  return (
    <>
      this {called} account (
      <strong>
        <InlineSensitiveIdentifier value={number} />
      </strong>
      )
    </>
  );
}

export const holder = {
  kind: "text",
  column: "member_name",
  label: "Account holder",
  placeholder: "e.g. Asha Rao",
  required: "Please enter the account holder name.",
  section: "Account",
  show: ({ member_name }: { member_name: string }) => (
    <InsuranceDetailText>{personName(member_name) || "—"}</InsuranceDetailText>
  ),
} as const;

export const dates = [
  { kind: "date", column: "opening_date", label: "Opening date", section: "Dates" },
  { kind: "date", column: "maturity_date", label: "Maturity date", section: "Dates" },
] as const;

export const member = { kind: "member", picked: "member", label: "Family account" } as const;

/** What stands in every new account, or comes from the core alone. */
export const START = {
  member_name: "",
  opening_date: "",
  maturity_date: "",
  credential_id: "",
  last_synced_at: "",
  last_sync_type: "",
  member: [],
};

export const Updated = ({ last_synced_at: time }: { last_synced_at: string }) =>
  time && (
    <Typography variant="caption" component="p" sx={{ width: "100%", px: 3, mt: -1.5, pb: 1.5 }}>
      Last updated: {formatTimeAgo(time)} ({formatTimestampLong(time)})
    </Typography>
  );

type Save<Fields, Account> = (
  account: Fields,
  profileId: number | null,
  accountId: number | null,
) => Promise<RecordResult<RetirementEntry<Account>> | WriteBlockedReply>;

export function savedBy<Fields, Account>(scheme: "ppf" | "nps", send: Save<Fields, Account>) {
  const save = (account: Fields, member: readonly number[], id: number | null) =>
    told(scheme, send(account, member[0] ?? null, id), ({ profile }) => profile !== null);
  type Chosen = { member: readonly number[] };
  return {
    create: (account: Fields, { member }: Chosen) => save(account, member, null),
    update: (id: number, account: Fields, { member }: Chosen) => save(account, member, id),
  };
}

/** The first amount has to be there. */
export function brokenValue(name: string, text: string): string | undefined {
  if (parseOptionalNum(text) === null) return `Please enter the ${inSentence(name)}.`;
  return brokenAmount(name, text);
}

export function brokenAmount(name: string, text: string): string | undefined {
  const amount = parseOptionalNum(text);
  if (amount === null) return text.trim() ? `Please enter a valid ${inSentence(name)}.` : undefined;
  return amount < 0 ? `${name} cannot be negative.` : undefined;
}

/** "total contribution", but "Tier I current value" */
function inSentence(name: string): string {
  return name.startsWith("Tier") ? name : name.toLowerCase();
}

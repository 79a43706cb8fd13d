/*
 * Shows the controls that filter by, name or pick family members. The filter works on account
 * options built from made-up buckets, while the pickers work on the shared `family` list and hold
 * member ids. Every way to add a member leads to one flag that mounts a single dialog, and linking
 * folios ends in a snackbar.
 */
import Button from "@mui/material/Button";
import Paper from "@mui/material/Paper";
import { useState } from "react";
import type { AccountSummaryBucket } from "../../common/records/household";
import { FamilyAccountCardRow } from "../../ui/shell/people/account-card-row";
import { FamilyAccountFilter } from "../../ui/shell/people/account-filter";
import { familyAccountOptions } from "../../ui/shell/people/account-options";
import { AddMemberModal } from "../../ui/shell/people/add-member-modal";
import { ProfileMultiSelect, ProfileSingleSelect } from "../../ui/shell/people/member-pickers";
import { useSnackbar } from "../../ui/shell/snackbar";
import { family } from "./family";
import type { Sample } from "./page";
import { Kept, State, States } from "./state";

/**
 * An empty name makes the bucket for folios linked to nobody: bucket("", 2) has the identifier "",
 * type NON_LINKED, the name "Unlinked" and folioIds [0, 1]. Ids start at 0 in every bucket, so
 * they overlap between buckets and only their number is meaningful here. `as const` keeps the two
 * types as literals rather than string.
 */
const bucket = (name: string, folios: number, metadata: AccountSummaryBucket["metadata"] = {}) => ({
  identifier: name,
  type: name ? ("ACCOUNT_PROFILE" as const) : ("NON_LINKED" as const),
  name: name || "Unlinked",
  metadata,
  folioIds: Array.from({ length: folios }, (_, id) => id),
});

/**
 * The buckets differ in what is known of the person: a PAN and an email, an email alone, or
 * nothing. The long name tests the width, and the last bucket is the unlinked one.
 */
const accounts = familyAccountOptions("mutualFunds", [
  bucket("Arun Iyer", 3, { pan: "ABCDE1234F", email: "arun@example.in" }),
  bucket("Meera Iyer", 1, { email: "meera.iyer@example.in" }),
  bucket("Savitri Lakshminarayanan Iyer who has a very long name", 12),
  bucket("", 2),
]);
/**
 * Taken from the finished options rather than the buckets, so the filter starts with exactly the
 * accounts it offers selected.
 */
const everybody = accounts.map(({ identifier }) => identifier);

function Content() {
  const { showSnackbar } = useSnackbar();
  // One flag serves all the pickers and the button. The dialog is mounted only while it is true,
  // so each opening starts with fresh state.
  const [isAdding, setAdding] = useState(false);
  // Passed on without an argument, so the dialog doesn't know which picker asked for it, and a new
  // member isn't selected anywhere.
  const create = () => setAdding(true);
  // Used by the filter and by the card row whose profile name is blank.
  const link = () => showSnackbar("Links folios", "info");
  // Some values name ids that no member has at the start: 9 in [3, 1, 2, 9], and 77 in the picker
  // that is asked for. They show how a picker treats a selection it can't find. family.slice(0, 3)
  // keeps that list at three, so "all of them" stays true after a fourth member is added. The card
  // rows cover a name, a name of one space and no name. For the read-only and disabled pair, the
  // first key of each settings object doubles as the React key.
  return (
    <States>
      <State name="Filter">
        <Kept initial={everybody}>
          {(selected, select) => (
            <FamilyAccountFilter
              accounts={accounts}
              selectedAccounts={selected}
              onAccountsChange={select}
              onLinkUnlinked={link}
              linkUnlinkedLabel="Link folios →"
            />
          )}
        </Kept>
      </State>
      <State name="Filter, nobody yet, on the right">
        <FamilyAccountFilter
          accounts={[]}
          selectedAccounts={[]}
          onAccountsChange={() => {}}
          align="right"
        />
      </State>
      <State name="Whose card it is">
        <Paper sx={{ p: 2 }}>
          <FamilyAccountCardRow profileName="Meera Iyer" />
          <FamilyAccountCardRow profileName=" " onLink={link} />
          <FamilyAccountCardRow />
        </Paper>
      </State>
      <State name="Several members">
        <Kept initial={[] as number[]}>
          {(value, setValue) => (
            <ProfileMultiSelect
              label="Account holders"
              emptyHint="Select account holders"
              required
              profiles={family}
              value={value}
              onChange={setValue}
              onCreateMember={create}
            />
          )}
        </Kept>
      </State>
      <State name="Several members, all of them, none primary">
        <Kept initial={[3, 1, 2, 9]}>
          {(value, setValue) => (
            <ProfileMultiSelect
              label="Nominees"
              markPrimary={false}
              profiles={family.slice(0, 3)}
              value={value}
              onChange={setValue}
              onCreateMember={create}
            />
          )}
        </Kept>
      </State>
      <State name="Several members, to read and disabled">
        {[{ readOnly: true }, { disabled: true }].map((state) => (
          <ProfileMultiSelect
            key={Object.keys(state)[0]}
            label="Owners"
            profiles={family}
            value={[2, 1]}
            onChange={() => {}}
            onCreateMember={create}
            {...state}
          />
        ))}
      </State>
      <State name="One member">
        <Kept initial={2 as number | null}>
          {(value, setValue) => (
            <ProfileSingleSelect
              label="Family member"
              profiles={family}
              value={value}
              onChange={setValue}
              onCreateMember={create}
            />
          )}
        </Kept>
      </State>
      <State name="One member, in a row">
        <Kept initial={null as number | null}>
          {(value, setValue) => (
            <ProfileSingleSelect
              inline
              label="Family member of folio 12345"
              profiles={family}
              value={value}
              onChange={setValue}
              onCreateMember={create}
            />
          )}
        </Kept>
      </State>
      <State name="One member, asked for">
        <Kept initial={false}>
          {(isAsked, ask) => (
            <>
              <ProfileSingleSelect
                label="Family member"
                profiles={family}
                value={77}
                onChange={() => {}}
                onCreateMember={create}
                autoFocusField={isAsked}
              />
              <Button variant="text" size="small" onClick={() => ask(!isAsked)}>
                Ask for it
              </Button>
            </>
          )}
        </Kept>
      </State>
      <State name="A new member">
        <Button variant="outlined" onClick={create}>
          Add a member
        </Button>
      </State>
      {isAdding && <AddMemberModal onClose={() => setAdding(false)} onMemberCreated={() => {}} />}
    </States>
  );
}

export const sample: Sample = { title: "People", Content };

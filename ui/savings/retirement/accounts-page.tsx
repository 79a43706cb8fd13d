/** The page of one scheme: what its accounts hold together, and a card for each. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { type ReactNode, useEffect, useState } from "react";
import { counted } from "../../../common/text";
import { isDesktopShell } from "../../shell/bridge/desktop-shell";
import { ConfirmDialog } from "../../shell/confirm-dialog";
import { formatTimeAgo } from "../../shell/formats/dates";
import { EmptyState } from "../../shell/page/empty-state";
import { Loading } from "../../shell/page/loading";
import { LongList } from "../../shell/page/long-list";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { FamilyAccountFilter } from "../../shell/people/account-filter";
import { getDisplayValue } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { AddMenu } from "../../shell/records/add-menu";
import { insuranceFormSectionTitleSx } from "../../shell/records/look";
import { ADD_BUTTON, cardId, useFocusAfterDelete } from "../../shell/records/record-cards";
import type { Item } from "../../shell/records/record-page";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { useSnackbar } from "../../shell/snackbar";
import { SchemeCard } from "./account-card";
import type { AccountDialogProps } from "./account-dialog";
import { FirstAccount, LINK, useAddRequest } from "./adding-accounts";
import { BalanceCard, lastSynced } from "./balance-card";
import { holderName, type Scheme, type Source, trackIn } from "./scheme";
import {
  type Accounts,
  type Rows,
  type SchemeName,
  shownEntries,
  useFreshAccounts,
  useProductRetirementFilter,
} from "./section";

/** Where accounts can also come from, and are brought up to date again. */
interface Portal<Account> {
  link(from: Source): void;
  sync(account: Account): void;
}

interface AccountsPageProps<Name extends SchemeName> {
  scheme: Scheme<Name>;
  portal?: Portal<Accounts[Name]>;
  dialog(props: AccountDialogProps): ReactNode;
}

export function AccountsPage<Name extends SchemeName>(props: AccountsPageProps<Name>) {
  const { title, name } = props.scheme;
  const outside = `${name.toUpperCase()} is available only in the desktop app.`;
  return (
    <PageContainer>
      <PageHeading title={title} subtitle={isDesktopShell() ? undefined : outside} />
      {isDesktopShell() && <Listing {...props} />}
    </PageContainer>
  );
}

type OpenDialog = Pick<AccountDialogProps, "mode" | "recordId" | "wanted">;

function Listing<Name extends SchemeName>({ scheme, portal, dialog }: AccountsPageProps<Name>) {
  const { name } = scheme;
  const called = name.toUpperCase();
  const section = useFreshAccounts();
  const { lists, problems, unread, isLoading, profiles, reload } = section;
  const filter = useProductRetirementFilter(section, name);
  const [opened, setOpened] = useState<OpenDialog | null>(null);
  const [leaving, setLeaving] = useState<Item<Rows> | null>(null);
  const { showSnackbar } = useSnackbar();
  const goOnAfter = useFocusAfterDelete<Rows>();

  const entries = lists[name];
  const shown = shownEntries(section, name) ?? [];
  const items = shown.map((row) => {
    const { id, member_name } = row.account;
    return { list: name, row, id, name: member_name } as Item<Rows>;
  });

  const isLeavingGone =
    leaving !== null && !entries?.some(({ account }) => account.id === leaving.id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once it is gone
  useEffect(() => {
    if (!isLeavingGone) return;
    setLeaving(null);
    goOnAfter([{ items }], leaving);
  }, [isLeavingGone]);

  const add = (source: Source) => {
    trackIn(name, portal ? "add_manual_clicked" : "add_clicked", { source });
    setOpened({ mode: "add" });
  };
  const edit = (recordId: number, source: Source, wanted?: "member") => {
    trackIn(name, "edit_clicked", { source });
    setOpened({ mode: "edit", recordId, wanted });
  };
  useAddRequest(name, () => add("overview"));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => trackIn(name, "page_viewed"), []);

  const { unlinkedId } = filter;
  return (
    <Box sx={{ display: "grid", gap: 3 }}>
      <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 1 }}>
        <FamilyAccountFilter
          accounts={filter.options}
          selectedAccounts={filter.selectedForProduct}
          onAccountsChange={filter.setSelectedForProduct}
          linkUnlinkedLabel="Link accounts →"
          onLinkUnlinked={
            unlinkedId === undefined
              ? undefined
              : () => edit(unlinkedId, "account_filter", "member")
          }
        />
        <AddMenu
          id={ADD_BUTTON}
          offers={[
            ...(portal ? [LINK] : []),
            { label: `Add ${called} account`, icon: "plus", list: name },
          ]}
          onAdd={(offer) => (offer === LINK ? portal?.link("header") : add("header"))}
        />
      </Box>
      <UnreadNotice
        // Without the family nobody can say here whose an account is; the other schemes don't matter.
        problems={problems.filter(
          (reason) => reason === unread[name] || !Object.values(unread).includes(reason),
        )}
        isLoading={isLoading}
        onRetry={() => reload()}
      />
      {!entries && isLoading && <Loading />}
      {shown.length > 0 && (
        <>
          <Summary scheme={scheme} entries={shown} />
          <Typography component="h2" sx={[insuranceFormSectionTitleSx, { mb: -1.5 }]}>
            {called} accounts
          </Typography>
          <Box sx={cards}>
            <LongList>
              {shown.map((entry, at) => {
                const { account } = entry;
                const { id } = account;
                const item = items[at] as Item<Rows>;
                return (
                  <Box key={id} id={cardId(item)}>
                    <SchemeCard
                      scheme={scheme}
                      entry={entry}
                      actions={{
                        onView() {
                          trackIn(name, "detail_modal_opened");
                          setOpened({ mode: "view", recordId: id });
                        },
                        onEdit: () => edit(id, "card_menu"),
                        onDelete() {
                          trackIn(name, "delete_clicked");
                          setLeaving(item);
                        },
                      }}
                      onLink={() => edit(id, "card_footer", "member")}
                      onSync={portal && (() => portal.sync(account))}
                    />
                  </Box>
                );
              })}
            </LongList>
          </Box>
        </>
      )}
      {entries && entries.length > 0 && shown.length === 0 && (
        <EmptyState
          headline={`No ${called} accounts match your filter`}
          description="Try selecting different family accounts in the filter above."
        />
      )}
      {entries?.length === 0 && !unread[name] && (
        <EmptyState
          headline={`No ${called} accounts yet`}
          description={scheme.invitation}
          action={
            <FirstAccount
              text={`Add ${called} account`}
              onAdd={() => add("empty_state")}
              onLink={portal && (() => portal.link("empty_state"))}
            />
          }
        />
      )}
      {opened &&
        // The family comes with the first reading; no later one takes away what is being typed.
        Object.keys(lists).length > 0 &&
        dialog({
          ...opened,
          profiles,
          onEdit: () => trackIn(name, "edit_clicked", { source: "detail_modal" }),
          onSaved: () => reload({ selectAll: true }),
          onFailed: () => reload(),
          onProfilesRefresh: section.reloadProfiles,
          onClose: () => setOpened(null),
        })}
      {leaving && (
        <ConfirmDialog
          title={`Delete ${called} account`}
          confirm="Delete"
          confirming="Deleting..."
          failure={`Failed to remove ${called} account`}
          run={() => scheme.remove(leaving.id)}
          onFailed={() => {
            trackIn(name, "delete_failed");
            // It may be gone already.
            reload();
          }}
          onClose={() => setLeaving(null)}
          onDone={() => {
            trackIn(name, "account_deleted");
            showSnackbar(`${called} account removed`, "success");
            goOnAfter([{ items }], items.find(({ id }) => id === leaving.id) ?? leaving);
            section.forget(leaving);
            reload();
          }}
        >
          Are you sure you want to delete {scheme.leaving((leaving.row as Rows[Name]).account)}?
          This cannot be undone.
          {scheme.aboutLeaving && (
            <Box sx={{ mt: 1 }}>{scheme.aboutLeaving((leaving.row as Rows[Name]).account)}</Box>
          )}
        </ConfirmDialog>
      )}
    </Box>
  );
}

interface SummaryProps<Name extends SchemeName> {
  scheme: Scheme<Name>;
  entries: readonly Rows[Name][];
}

function Summary<Name extends SchemeName>({ scheme, entries }: SummaryProps<Name>) {
  const { isDataHidden } = usePrivacy();
  const accounts = entries.map(({ account }) => account as Accounts[Name]);
  const synced = scheme.name === "epf" ? "synced" : "updated";
  return (
    <BalanceCard
      total={accounts.reduce((sum, account) => sum + scheme.value(account), 0)}
      caption={`From ${counted(accounts.length, "account")} · Last ${synced}: ${formatTimeAgo(lastSynced(accounts))}`}
      shares={accounts.map((account) => ({
        id: String(account.id),
        label: getDisplayValue(holderName(account), "name", isDataHidden),
        value: scheme.value(account),
        amounts: scheme.amounts(account),
      }))}
      emptyMessage="No account balance to display"
      whole="total balance"
    />
  );
}

const cards = {
  display: "grid",
  gap: 1.5,
  gridTemplateColumns: "repeat(auto-fill, minmax(min(280px, 100%), 1fr))",
  "& > div, & > div > *": { height: "100%" },
};

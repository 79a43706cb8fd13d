/** An account on its scheme's page. */
import { initialOf } from "../../../common/text";
import { InlineSensitiveName } from "../../shell/privacy/sensitive-data";
import { AccountCard } from "../../shell/records/account-card";
import { type RecordActions, StatusChip } from "../../shell/records/record-card";
import { holderName, isFromPortal, type Scheme } from "./scheme";
import type { Rows, SchemeName } from "./section";

/**
 * The type parameter ties the scheme to the rows it can read, so that its functions get an account
 * of their own kind.
 */
interface SchemeCardProps<Name extends SchemeName> {
  scheme: Scheme<Name>;
  entry: Rows[Name];
  actions: RecordActions;
  onLink(): void;
  /** Where accounts can come from a portal, which is asked again. */
  onSync?(): void;
}

/**
 * Whether `onSync` is given decides if the card tells portal and manual accounts apart by a chip.
 * Without it there is no chip on either.
 */
export function SchemeCard<Name extends SchemeName>(props: SchemeCardProps<Name>) {
  const { scheme, entry, actions, onLink, onSync } = props;
  const { account, profile } = entry;
  const name = holderName(account);
  const isPortals = isFromPortal(account);
  // Undefined unless the account is a portal's and can be synced. The menu starts with "Sync now"
  // when this is set and with "Edit" otherwise, so a synced account has no edit entry here, while
  // a portal's account without `onSync` does.
  const sync = isPortals ? onSync : undefined;
  return (
    <AccountCard
      name={<InlineSensitiveName value={name} />}
      initial={initialOf(name)}
      status={
        onSync && (
          <StatusChip
            label={isPortals ? "EPFO Portal" : "Manual"}
            color={isPortals ? "success" : "default"}
          />
        )
      }
      details={scheme.meta(account)}
      valueLabel={scheme.valueLabel}
      value={scheme.value(account)}
      renewed={isPortals ? "synced" : "updated"}
      renewedAt={account.last_synced_at}
      onSync={sync}
      profileName={profile?.profileName}
      onLink={onLink}
      onOpen={actions.onView}
      menu={[
        sync
          ? { text: "Sync now", icon: "refresh", run: sync }
          : { text: "Edit", icon: "edit", run: actions.onEdit },
        { text: "Delete", icon: "trash", run: actions.onDelete, isDanger: true },
      ]}
    />
  );
}

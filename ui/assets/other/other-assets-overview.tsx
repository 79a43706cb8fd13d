/** What gold and silver, vehicles and other assets are worth together. */
import Box from "@mui/material/Box";
import { useState } from "react";
import { useNavigate } from "react-router";
import { byName } from "../../../common/by-name";
import { OTHER_ASSET_NAMES, type OtherAssetName } from "../../../common/records/assets";
import { DefaultSegmentTooltipContent } from "../../shell/charts/category-bar";
import { EmptyState } from "../../shell/page/empty-state";
import { PageContainer } from "../../shell/page/page-container";
import { PageHeading } from "../../shell/page/page-heading";
import { FamilyAccountFilter } from "../../shell/people/account-filter";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { AddMenu } from "../../shell/records/add-menu";
import { shownLists } from "../../shell/records/record-groups";
import { useRecordLists } from "../../shell/records/record-lists";
import type { AddOffer } from "../../shell/records/record-page";
import { UnreadNotice } from "../../shell/records/unread-notice";
import { ASSETS, tabOf } from "../asset-names";
import { AssetSummary } from "../asset-summary";
import { sumCurrentValue } from "../asset-types";
import { type AllKinds, allKinds, KINDS, OVERVIEW_TEXTS } from "./all-kinds";

/**
 * Flattens the add offers of the kinds into one list for one menu. Only the first offer of a kind
 * gets the section name: a kind with three offers gives one entry with a section and two as they
 * were. The order of OTHER_ASSET_NAMES is the order of the sections.
 */
const OFFERS: readonly AddOffer<AllKinds>[] = OTHER_ASSET_NAMES.flatMap((name) =>
  KINDS[name].add.map((offer, at) => (at === 0 ? { ...offer, section: tabOf(name) } : offer)),
);

export function OtherAssetsOverview() {
  // One reading serves the filter, the notice, the sums and the dialog, so a reload from any of
  // them goes through the same state.
  const read = useRecordLists(allKinds);
  const { lists, unread, problems, isLoading, selection } = read;
  // The offer that was picked, or null while no dialog is open. Its list chooses the kind and its
  // type the start of the dialog.
  const [adding, setAdding] = useState<AddOffer<AllKinds> | null>(null);
  const navigate = useNavigate();
  const { isDataHidden } = usePrivacy();

  const shown = shownLists(allKinds, lists, selection);
  // A list that isn't there counts as no rows, so that there is an array for each name. isKnown
  // below keeps such a gap from passing for a real zero.
  const worths = byName(OTHER_ASSET_NAMES, (name) =>
    (shown[name] ?? []).map((row) => KINDS[name].list.record(row)),
  );
  const all = Object.values(worths).flat();
  // Once one list has an entry, a further loading is no first reading, and the empty states below
  // are no longer held back by it.
  const isFirstReading = isLoading && Object.keys(lists).length === 0;
  // A sum without one of its lists would be a wrong one.
  const isKnown = OTHER_ASSET_NAMES.every(
    (name) => lists[name] && !unread[name] && read.areOwnersKnown(name),
  );
  // This looks at the lists before the account filter, while isNothingWorth looks at the rows that
  // are shown. With one car in the lists and none among the shown rows, this is false and the sum
  // is 0, so the words about selected accounts appear instead of "No other assets yet".
  const isNothingThere = isKnown && Object.values(lists).every((rows) => rows.length === 0);
  // With no account selected this stays false, so neither the segments nor the words about
  // selected accounts hang on a sum that is 0 for that reason.
  const isNothingWorth = isKnown && !selection.isNothingSelected && sumCurrentValue(all) === 0;
  const addMenu = <AddMenu label="Add asset" offers={OFFERS} onAdd={setAdding} />;

  return (
    <PageContainer>
      <PageHeading title="Other Assets" subtitle={OVERVIEW_TEXTS.subtitle} />
      <Box sx={{ display: "grid", gap: 3 }}>
        <Box sx={{ display: "flex", flexWrap: "wrap", justifyContent: "space-between", gap: 1 }}>
          <FamilyAccountFilter
            accounts={selection.accounts}
            selectedAccounts={selection.selected}
            onAccountsChange={selection.select}
          />
          {addMenu}
        </Box>
        <UnreadNotice problems={problems} isLoading={isLoading} onRetry={() => read.reload()} />
        <AssetSummary
          label="Total value"
          isLoading={isFirstReading}
          assets={isKnown ? all : undefined}
          called={["asset"]}
          segments={
            isNothingWorth
              ? undefined
              : OTHER_ASSET_NAMES.map((name) => ({
                  id: name,
                  label: KINDS[name].title,
                  value: sumCurrentValue(worths[name]),
                }))
          }
          onSegmentClick={({ id }) => navigate(ASSETS[id as OtherAssetName].path)}
          renderSegmentTooltip={(segment) => (
            <DefaultSegmentTooltipContent
              {...segment}
              isDataHidden={isDataHidden}
              whole="other assets"
            />
          )}
        />
        {!isFirstReading && isNothingThere && (
          <EmptyState
            headline="No other assets yet"
            description={OVERVIEW_TEXTS.nothingYet}
            action={addMenu}
          />
        )}
        {!isFirstReading && !isNothingThere && isNothingWorth && (
          <EmptyState
            headline="No other assets for selected family accounts"
            description="Try selecting different family accounts in the filter above."
          />
        )}
      </Box>
      {adding &&
        KINDS[adding.list].list.dialog(
          {
            mode: "add",
            type: adding.type,
            profiles: read.profiles,
            // Only a save asks for all accounts to be selected; a failure reads again without
            // asking for that.
            onSaved: () => read.reload({ selectAll: true }),
            onFailed: () => read.reload(),
            onProfilesRefresh: read.reloadProfiles,
            // Going back to null takes the dialog off the page, and the next offer mounts a new
            // one.
            onClose: () => setAdding(null),
          },
          lists,
          {},
        )}
    </PageContainer>
  );
}

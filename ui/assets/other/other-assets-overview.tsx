/** What gold and silver, vehicles and other assets are worth together. */
import Box from "@mui/material/Box";
import { useState } from "react";
import { useNavigate } from "react-router";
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
import { AssetSummary } from "../asset-summary";
import { sumCurrentValue } from "../asset-types";
import { AddGoldSilverAssetModal } from "../gold-silver/gold-silver-dialog";
import { goldSilverPage } from "../gold-silver/gold-silver-page";
import { AddVehicleModal } from "../vehicles/vehicle-dialog";
import { vehiclePage } from "../vehicles/vehicle-page";
import { type AllKinds, allKinds } from "./all-kinds";
import { AddMiscAssetModal } from "./misc-dialog";
import { miscPage } from "./misc-page";

const CATEGORIES: readonly { id: keyof AllKinds; label: string; path: string }[] = [
  { id: "goldSilver", label: "Gold & Silver", path: "/assets/other/gold-silver" },
  { id: "vehicles", label: "Vehicles", path: "/assets/other/vehicles" },
  { id: "misc", label: "Other assets", path: "/assets/other/misc" },
];

const headed = <Row,>(section: string, offers: readonly AddOffer<Row>[]) =>
  offers.map((offer, at) => (at === 0 ? { ...offer, section } : offer));

const OFFERS: readonly AddOffer<AllKinds>[] = [
  ...headed("Gold & Silver", goldSilverPage.add),
  ...headed("Vehicles", vehiclePage.add),
  ...headed("Other", miscPage.add),
];

const DIALOGS = {
  goldSilver: AddGoldSilverAssetModal,
  vehicles: AddVehicleModal,
  misc: AddMiscAssetModal,
};

export function OtherAssetsOverview() {
  const read = useRecordLists(allKinds);
  const { lists, unread, problems, isLoading, selection } = read;
  const [adding, setAdding] = useState<AddOffer<AllKinds> | null>(null);
  const navigate = useNavigate();
  const { isDataHidden } = usePrivacy();

  const shown = shownLists(allKinds, lists, selection);
  const worths = {
    goldSilver: shown.goldSilver?.map(({ asset }) => asset) ?? [],
    vehicles: shown.vehicles?.map(({ vehicle }) => vehicle) ?? [],
    misc: shown.misc?.map(({ asset }) => asset) ?? [],
  };
  const all = Object.values(worths).flat();
  const isFirstReading = isLoading && Object.keys(lists).length === 0;
  // A sum without one of its lists would be a wrong one.
  const isKnown = CATEGORIES.every(({ id }) => lists[id] && !unread[id] && read.areOwnersKnown(id));
  const isNothingThere = isKnown && Object.values(lists).every((rows) => rows.length === 0);
  const isNothingWorth = isKnown && !selection.isNothingSelected && sumCurrentValue(all) === 0;
  const Dialog = adding && DIALOGS[adding.list];
  const addMenu = <AddMenu label="Add asset" offers={OFFERS} onAdd={setAdding} />;

  return (
    <PageContainer>
      <PageHeading title="Other Assets" subtitle="Gold, silver, vehicles, and other assets" />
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
              : CATEGORIES.map(({ id, label }) => ({
                  id,
                  label,
                  value: sumCurrentValue(worths[id]),
                }))
          }
          onSegmentClick={({ id }) => {
            const category = CATEGORIES.find((each) => each.id === id);
            if (category) navigate(category.path);
          }}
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
            description="Add gold, silver, vehicles, or other assets to see them here."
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
      {Dialog && (
        <Dialog
          mode="add"
          type={adding?.type}
          profiles={read.profiles}
          onSaved={() => read.reload({ selectAll: true })}
          onFailed={() => read.reload()}
          onProfilesRefresh={read.reloadProfiles}
          onClose={() => setAdding(null)}
        />
      )}
    </PageContainer>
  );
}

/** The card of anything that the household owns besides money: what it is worth, and whose it is. */
import Box from "@mui/material/Box";
import type { ComponentProps, ReactNode } from "react";
import type { FamilyProfile } from "../../common/records/family";
import type { EntityLink } from "../../common/records/household";
import { PeopleCoveredRow } from "../shell/people/covered-people";
import { Amount } from "../shell/records/amount";
import { MetricCell } from "../shell/records/details";
import { type RecordActions, RecordCard } from "../shell/records/record-card";
import { linkedMembers } from "../shell/records/values";

interface AssetCardProps {
  asset: { display_name: string; current_value: number | null; purchase_value: number | null };
  /** The line under the name. */
  meta: ReactNode;
  links: readonly EntityLink[];
  profilesById: ReadonlyMap<number, FamilyProfile>;
  actions: RecordActions;
}

export function AssetCard({ asset, meta, links, profilesById, actions }: AssetCardProps) {
  const owners = linkedMembers(links, "owner");
  return (
    <RecordCard name={asset.display_name} meta={meta} actions={actions}>
      <Box sx={{ display: "grid", gap: 2, gridTemplateColumns: "1fr 1fr" }}>
        <Value label="Current value" value={asset.current_value} sx={{ fontSize: "1.125rem" }} />
        <Value label="Purchase value" value={asset.purchase_value} />
      </Box>
      {owners.length > 0 && (
        <PeopleCoveredRow label="Owners" profileIds={owners} profilesById={profilesById} />
      )}
    </RecordCard>
  );
}

function Value(amount: ComponentProps<typeof Amount>) {
  const { label, value } = amount;
  return <MetricCell label={label} value={<Amount {...amount} value={value || null} />} />;
}

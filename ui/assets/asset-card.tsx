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
      <Box sx={cells}>
        <Value label="Current value" value={asset.current_value} sx={speaksFirst} />
        <Value label="Purchase value" value={asset.purchase_value} sx={onItsLine} />
        {owners.length > 0 && (
          <PeopleCoveredRow label="Owners" profileIds={owners} profilesById={profilesById} />
        )}
      </Box>
    </RecordCard>
  );
}

const onItsLine = { lineHeight: "1.6rem" };
const speaksFirst = { ...onItsLine, fontSize: "1.125rem" };

const cells = {
  gridColumn: "1 / -1",
  display: "grid",
  columnGap: 2,
  rowGap: 1.5,
  gridTemplateColumns: "1fr 1fr",
  // Whose it is stands beside the values where there is room, else below both.
  "& > [role=group]": { gridColumn: "1 / -1" },
  "@container (min-width: 560px)": {
    gridTemplateColumns: "1fr 1fr 1.5fr",
    "& > [role=group]": { gridColumn: "auto" },
  },
};

function Value(amount: ComponentProps<typeof Amount>) {
  const { label, value } = amount;
  return <MetricCell label={label} value={<Amount {...amount} value={value || null} />} />;
}

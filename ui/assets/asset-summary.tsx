/** What several assets are worth together, and what that is made of. */
import type { ComponentProps } from "react";
import { counted } from "../../common/text";
import { TotalCard } from "../shell/records/total-card";
import { sumCurrentValue, type Valued } from "./asset-types";

interface AssetSummaryProps extends Omit<ComponentProps<typeof TotalCard>, "total" | "caption"> {
  /** Missing while nobody knows all of them. */
  assets?: readonly Valued[];
  /** One of them, and many. */
  called: [one: string, many?: string];
}

export function AssetSummary({ assets, called, ...card }: AssetSummaryProps) {
  return (
    <TotalCard
      total={assets && sumCurrentValue(assets)}
      caption={assets && `From ${counted(assets.length, ...called)}`}
      {...card}
    />
  );
}

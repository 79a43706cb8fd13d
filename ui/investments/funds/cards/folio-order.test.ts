/*
 * Checks that folios sort by name or gain in the given direction, that missing values take part,
 * and that ties stay put.
 */
import { expect, test } from "vitest";
import type { GroupFolio } from "../../../../common/records/funds";
import { type FolioOrder, sortedFolios } from "./folio-order";

const folio = (id: number, investorName: string | null, totalGainLoss?: number) =>
  ({ id, investorName, unrealized: { totalGainLoss } }) as GroupFolio;
/**
 * Folio 2 has no gain and counts as 0, level with folio 4 and ahead of it.
 */
const folios = [folio(1, "Ravi", 5), folio(2, null), folio(3, "asha", -2), folio(4, "Ravi", 0)];

test.each<[FolioOrder, number[]]>([
  [{ key: "investorName", dir: "asc" }, [2, 3, 1, 4]],
  [{ key: "investorName", dir: "desc" }, [1, 4, 3, 2]],
  [{ key: "gainLoss", dir: "desc" }, [1, 2, 4, 3]],
])("sorted by %j, folios with equal values keep their places", (order, ids) => {
  expect(sortedFolios(folios, order).map(({ id }) => id)).toEqual(ids);
});

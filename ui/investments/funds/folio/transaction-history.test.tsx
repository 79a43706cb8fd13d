import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import type { FolioDetails, FundTransaction } from "../../../../common/records/funds";
import { TransactionHistory } from "./transaction-history";

test("a dividend paid out tells nothing of the units that are held", () => {
  const payout = { id: 1, date: "2024-01-05", type: "DIVIDEND_PAYOUT", description: "IDCW Payout" };
  const figures = { amount: 40, nav: 0, units: 0, balance: 0 };
  const page = renderToStaticMarkup(
    <TransactionHistory
      folio={{ closing_units: 400 } as FolioDetails}
      shown={[{ ...payout, ...figures } as FundTransaction]}
      pager={null}
      sortDir="desc"
      flip={() => {}}
    />,
  );
  const cells = [...page.matchAll(/<td[^>]*>([^<]*)</g)].map(([, text]) => text);
  expect(cells.slice(3)).toEqual(["₹40.00", "-", "0.0000", "-"]);
});

import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import type { FolioDetails, FundTransaction } from "../../../../common/records/funds";
import { TransactionHistory } from "./transaction-history";

test.each([
  ["a dividend paid out", "DIVIDEND_PAYOUT", "IDCW Payout"],
  ["the tax kept of it", "OTHER", "*** TDS on Above ***"],
])("%s tells nothing of the units that are held", (_, type, description) => {
  const line = { id: 1, date: "2024-01-05", type, description };
  const figures = { amount: 40, nav: 0, units: 0, balance: 0 };
  const page = renderToStaticMarkup(
    <TransactionHistory
      folio={{ closing_units: 400 } as FolioDetails}
      shown={[{ ...line, ...figures } as FundTransaction]}
      pager={null}
      sortDir="desc"
      flip={() => {}}
    />,
  );
  const cells = [...page.matchAll(/<td[^>]*>([^<]*)</g)].map(([, text]) => text);
  expect(cells.slice(3)).toEqual(["₹40.00", "-", "0.0000", "-"]);
});

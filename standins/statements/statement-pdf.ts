/** Draws a sample statement as a PDF that looks, and reads, like an older one of the registrars'. */
import { day, money, price, Sheet, type Style, schemeText, units } from "./sheet";
import {
  computeFolio,
  type FundHouseSummary,
  type SampleFolio,
  type SampleStatement,
  type SampleTransaction,
  summarize,
  totalsOf,
} from "./statement";

/**
 * In PDF points on an A4 page, with y growing downwards. `keepTogether` breaks the page against
 * `bottom`, while the foot is written at 818, below that limit.
 */
const PAGE = { width: 595.28, height: 841.89, left: 40, right: 555.28, top: 44, bottom: 790 };
const COLOURS = {
  ink: "#1f2a37",
  quiet: "#6b7280",
  accent: "#0f5c5c",
  onAccent: "#ffffff",
  panel: "#eef5f4",
  rule: "#d5dee0",
  outflow: "#a33a2b",
};

/** Right edges of the columns of figures. */
const COLUMNS = { amount: 345, units: 415, nav: 480, balance: PAGE.right - 6 };
/**
 * Leaves 178 points for the words. The amounts end at 345 and grow to the left, so they have the
 * 63 points from 282 on before they meet a description.
 */
const DESCRIPTION = { left: 104, right: 282 };
/**
 * Measured from the left margin, so a scheme's line ends by 460 and the registrar's name has the
 * last 95 points of the same line.
 */
const SCHEME_WIDTH = 420;

export async function drawStatement(
  statement: SampleStatement,
  password?: string,
): Promise<Uint8Array> {
  // The calls depend on each other through the cursor `y`: the opening leaves it where the summary
  // starts, and the summary leaves it where the first fund house goes.
  const drawing = new StatementDrawing(password);
  drawing.opening(statement);
  const fundHouses = summarize(statement);
  drawing.summary(fundHouses);
  for (const { fundHouse, folios } of fundHouses) drawing.fundHouse(fundHouse, folios);
  return drawing.finish();
}

/**
 * Everything is placed by the shared cursor `y`. Text goes at its current height and `next` moves
 * it down, whereas `box`, `rule` and `summaryRow` leave it where it was, so their callers have to
 * advance it.
 */
class StatementDrawing extends Sheet {
  // --- first page --------------------------------------------------------------------------------

  opening({ period, investor }: SampleStatement): void {
    this.box(0, 0, PAGE.width, 92, COLOURS.accent);
    const onAccent = { colour: COLOURS.onAccent };
    this.y = 46;
    this.text("Consolidated Account Statement", PAGE.left, { ...onAccent, size: 20, font: "bold" });
    this.y = 66;
    this.text(`${day(period.from)} To ${day(period.to)}`, PAGE.left, { ...onAccent, size: 10 });

    // The introduction on the right and the investor on the left run past each other, line by line.
    this.box(PAGE.left, 110, PAGE.right - PAGE.left, 90, COLOURS.panel);
    const left = PAGE.left + 14;
    const right = 310;
    const quiet: Style = { size: 8, colour: COLOURS.quiet };
    // Each entry carries its own height on the page, so nothing here advances the cursor step by
    // step. An empty mobile number yields an empty text instead of a label without a number.
    const lines: [y: number, text: string, x: number, style: Style][] = [
      [134, "This Consolidated Account Statement is brought to you by", right, quiet],
      [146, "INVESTOR", left, { ...quiet, size: 7 }],
      [146, "CAMS and KFintech and lists the transactions,", right, quiet],
      [158, "balances and valuation of Mutual Funds in which you are", right, quiet],
      [163, investor.name, left, { size: 13, font: "bold" }],
      [170, "holding investments.", right, quiet],
      [177, `Email Id: ${investor.email}`, left, { size: 8 }],
      [188, investor.mobile && `Mobile: ${investor.mobile}`, left, { size: 8 }],
    ];
    for (const [y, text, x, style] of lines) {
      this.y = y;
      this.text(text, x, style);
    }
    // Set outright, 28 points below the panel, which ends at 110 + 90 = 200, whatever height the
    // last of the lines had.
    this.y = 228;
  }

  summary(fundHouses: FundHouseSummary[]): void {
    // Adds up the houses' figures after they were rounded, so the total agrees with the rows. For
    // `smallStatement` both show a cost of 600 (half of the second purchase is left) and a market
    // value of 50 × 20 = 1000.
    const total = totalsOf(fundHouses);
    this.text("PORTFOLIO SUMMARY", PAGE.left, { size: 11, font: "bold", colour: COLOURS.accent });
    this.next(17);
    this.summaryRow("Mutual Fund", "Cost Value", "Market Value", {
      size: 8,
      colour: COLOURS.quiet,
    });
    this.rule(5);
    this.next(18);
    for (const { fundHouse, costValue, marketValue } of fundHouses) {
      // Enough for the total as well: after the last row the cursor moves 15 + 3 = 18 points, so
      // the total still stands above the limit on the same page.
      this.keepTogether(30);
      this.summaryRow(fundHouse, money(costValue), money(marketValue), { size: 9 });
      this.next(15);
    }
    this.rule(-10);
    this.next(3);
    this.summaryRow("Total", money(total.costValue), money(total.marketValue), {
      size: 9,
      font: "bold",
    });
    this.next(32);
  }

  private summaryRow(name: string, cost: string, market: string, style: Style): void {
    this.text(name, PAGE.left + 6, style);
    this.text(cost, COLUMNS.units, { ...style, align: "right" });
    this.text(market, COLUMNS.balance, { ...style, align: "right" });
  }

  // --- folios ------------------------------------------------------------------------------------

  fundHouse(name: string, folios: SampleFolio[]): void {
    // A heading alone at the foot of a page would have lost its folios.
    this.keepTogether(150);
    this.box(PAGE.left, this.y - 13, PAGE.right - PAGE.left, 20, COLOURS.accent);
    this.text(name, PAGE.left + 8, { size: 11, font: "bold", colour: COLOURS.onAccent });
    // Of the 150 points asked for above, 126 remain after this step. The first folio asks for 120,
    // so its own check cannot part it from the heading.
    this.next(24);
    for (const folio of folios) this.folio(folio);
  }

  private folio(folio: SampleFolio): void {
    // `balances` has one entry per transaction in the same order, which is why the loop below may
    // look them up by index.
    const { balances, closingUnits, costValue, marketValue } = computeFolio(folio);
    // Holds the head and the first line together, not the whole folio. With one holder, one scheme
    // line and nominees, the head takes 51 points, the column heads 15 and the opening balance 13,
    // which leaves 41 for a transaction that asks for 30.
    this.keepTogether(120);
    this.folioHead(folio);
    this.columnHeads();
    this.text("Opening Unit Balance:", DESCRIPTION.left, { size: 8, colour: COLOURS.quiet });
    this.text(units(folio.opening.units), COLUMNS.balance, { size: 8, align: "right" });
    this.next(13);
    for (const [index, transaction] of folio.transactions.entries()) {
      // Has to come before the transaction is drawn, so that on a new page the column heads stand
      // above it.
      if (this.keepTogether(30)) this.columnHeads();
      this.transaction(transaction, balances[index]!);
    }
    // The foot's panel reaches 9 points below the cursor, well within the 30. A break here repeats
    // no column heads, since no more rows follow.
    this.keepTogether(30);
    this.folioFoot([
      `Closing Unit Balance: ${units(closingUnits)}`,
      `NAV on ${day(folio.nav.date)}: INR ${price(folio.nav.value)}`,
      `Total Cost Value: ${money(costValue)}`,
      `Market Value on ${day(folio.nav.date)}: INR ${money(marketValue)}`,
    ]);
  }

  private folioHead(folio: SampleFolio): void {
    const folioNumber = folio.folioNumber.replace("/", " / ");
    this.text(`Folio No: ${folioNumber}`, PAGE.left, { size: 9, font: "bold" });
    // Without a PAN both of its entries go, and only the KYC remains.
    const identity = [`KYC: OK`, ...(folio.pan ? [`PAN: ${folio.pan}`, "PAN: OK"] : [])];
    this.text(identity.join("   "), PAGE.right, { size: 8, colour: COLOURS.quiet, align: "right" });
    this.next(12);
    for (const holder of [folio.investorName, ...(folio.jointHolders ?? [])]) {
      this.text(holder, PAGE.left, { size: 8.5 });
      this.next(12);
    }
    this.scheme(folio);
    if (folio.nominees) {
      // The trim matters for an empty name, which gives "Nominee 1:" without a blank at its end.
      // Three empty names still print three labels; only null drops the line.
      const nominees = folio.nominees.map((name, index) => `Nominee ${index + 1}: ${name}`.trim());
      this.texts(nominees, PAGE.left, { size: 7.5, colour: COLOURS.quiet });
      this.next(12);
    }
    this.next(3);
  }

  private scheme(folio: SampleFolio): void {
    const style: Style = { size: 8.5, font: "bold" };
    const pieces = this.breakAnywhere(schemeText(folio), SCHEME_WIDTH, style, folio.schemeBreaksAt);
    // The registrar's name falls one line below its label when the scheme needs a second line.
    const registrar =
      pieces.length === 1 ? [`Registrar : ${folio.registrar}`] : ["Registrar :", folio.registrar];
    for (const [index, piece] of pieces.entries()) {
      this.text(piece, PAGE.left, style);
      // There are at most two registrar texts, so from a third piece on this is undefined and only
      // the scheme is written.
      const beside = registrar[index];
      if (beside) this.text(beside, PAGE.right, { size: 8, colour: COLOURS.quiet, align: "right" });
      this.next(12);
    }
  }

  /**
   * Uses the same positions and alignment as the rows in `transaction`, so a change to `COLUMNS`
   * moves heads and figures together.
   */
  private columnHeads(): void {
    const style: Style = { size: 7.5, colour: COLOURS.quiet };
    this.text("Date", PAGE.left + 6, style);
    this.text("Transaction", DESCRIPTION.left, style);
    this.text("Amount (INR)", COLUMNS.amount, { ...style, align: "right" });
    this.text("Units", COLUMNS.units, { ...style, align: "right" });
    this.text("NAV (INR)", COLUMNS.nav, { ...style, align: "right" });
    this.text("Unit Balance", COLUMNS.balance, { ...style, align: "right" });
    this.rule(4);
    this.next(15);
  }

  /**
   * Which figures appear follows from the fields the kind has: a trade fills all columns, a tax
   * has an amount only, an allotment units but no amount or price, and a note at most a balance.
   */
  private transaction(transaction: SampleTransaction, balance: number | null): void {
    const isTax = transaction.kind === "tax";
    const isOutflow = transaction.kind === "trade" && transaction.units < 0;
    const style: Style = {
      size: 8,
      colour: isTax ? COLOURS.quiet : isOutflow ? COLOURS.outflow : COLOURS.ink,
    };
    const figure = (text: string, right: number) =>
      this.text(text, right, { ...style, align: "right" });
    this.text(day(transaction.date), PAGE.left + 6, style);
    // The words are shrunk rather than wrapped, so every transaction takes exactly one line of 12
    // points.
    this.text(transaction.description, DESCRIPTION.left, this.fit(transaction.description, style));
    if ("amount" in transaction) {
      // Written as one text with the amount. Since that is aligned to the right, the extra digits
      // extend it to the left, towards the description.
      const glued = transaction.kind === "trade" ? (transaction.gluedDigits ?? "") : "";
      figure(glued + money(transaction.amount), COLUMNS.amount);
    }
    if ("units" in transaction) figure(units(transaction.units), COLUMNS.units);
    if (transaction.kind === "trade") figure(price(transaction.nav), COLUMNS.nav);
    if (balance !== null) figure(units(balance), COLUMNS.balance);
    this.next(12);
  }

  private folioFoot(facts: string[]): void {
    this.next(3);
    this.box(PAGE.left, this.y - 11, PAGE.right - PAGE.left, 17, COLOURS.panel);
    this.texts(facts, PAGE.left + 6, { size: 7.5, font: "bold" });
    this.next(30);
  }

  // --- drawing -----------------------------------------------------------------------------------

  protected foot(page: string): void {
    // Moves the shared cursor and does not put it back, so content drawn afterwards needs a new
    // `y`, as `keepTogether` sets after adding a page.
    this.y = 818;
    const style: Style = { size: 7, colour: COLOURS.quiet };
    this.text(
      "A sample for demonstration: people, funds and figures are made up.",
      PAGE.left,
      style,
    );
    this.text(page, PAGE.right, { ...style, align: "right" });
  }

  /** Several texts side by side, smaller when the line would be too long. */
  private texts(texts: string[], x: number, style: Style): void {
    const gap = 14;
    // Starting at -gap counts one gap fewer than there are texts: widths of 100, 120 and 80 give
    // 300 + 2 × 14 = 328.
    const wanted = texts.reduce((sum, text) => sum + this.width(text, style) + gap, -gap);
    const room = PAGE.right - 6 - x;
    // One point of the room stays free. For the folio's foot, x is 46 and the room 503.28, so
    // texts that want 600 are scaled by 502.28 / 600, about 0.84, and 7.5 becomes about 6.3. The
    // gaps shrink by the same factor; otherwise the line would still be too long.
    const scale = Math.min(1, (room - 1) / wanted);
    const fitted = { ...style, size: (style.size ?? 9) * scale };
    let left = x;
    for (const text of texts) {
      this.text(text, left, fitted);
      left += this.width(text, fitted) + gap * scale;
    }
  }

  private fit(description: string, style: Style): Style {
    const room = DESCRIPTION.right - DESCRIPTION.left;
    // Never enlarges. A description 200 points wide gets 178 / 200 = 0.89 of its size; an empty
    // one divides by zero, and the minimum turns that infinity into 1.
    const scale = Math.min(1, room / this.width(description, style));
    return { ...style, size: (style.size ?? 9) * scale };
  }

  /**
   * x and y are the upper left corner. The fill covers what is already there, so a box has to be
   * drawn before the text that stands on it.
   */
  private box(x: number, y: number, width: number, height: number, colour: string): void {
    this.document.rect(x, y, width, height).fill(colour);
  }

  /**
   * A negative distance puts the line above the cursor.
   */
  private rule(below: number): void {
    this.box(PAGE.left, this.y + below, PAGE.right - PAGE.left, 0.6, COLOURS.rule);
  }

  /** Starts a new page when less than `height` is left; true when it did. */
  private keepTogether(height: number): boolean {
    // Ending exactly at the limit still fits: at y = 670 a height of 120 stays, at 671 it moves
    // on. The check is made once, so a height above 746, the room of a whole page, would run over
    // even on a new one.
    if (this.y + height <= PAGE.bottom) return false;
    this.document.addPage();
    this.y = PAGE.top;
    return true;
  }
}

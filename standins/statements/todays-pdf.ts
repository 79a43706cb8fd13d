/**
 * Draws a sample statement as the registrars have written them since 2024: narrow lines from edge to
 * edge of the paper, whose pages end anywhere and begin with the statement's head.
 */
import { day, money, price, Sheet, type Style, schemeText, units } from "./sheet";
import {
  computeFolio,
  type SampleFolio,
  type SampleStatement,
  type SampleTransaction,
  summarize,
  totalsOf,
} from "./statement";

const LEFT = 20;
const LINE = 9.6;
/**
 * The last height at which a line may still be written, not where its successor ends: `line`
 * compares before it draws. The foot follows at 815.
 */
const BOTTOM = 795;
const STYLE: Style = { size: 6.5, colour: "#000000" };
/**
 * With this style the x of a piece is its right edge instead of its left one.
 */
const RIGHT: Style = { ...STYLE, align: "right" };

/** Right edges of the columns of figures, and where the words between them and the date stand. */
const COLUMNS = { amount: 360, units: 425, nav: 490, balance: 572 };
/**
 * The words may reach 66 + 242 = 308, which leaves 52 points for an amount that ends at 360.
 */
const DESCRIPTION = { left: 66, width: 242 };
/**
 * From the left edge this reaches 490, 25 points short of where the registrar's column begins.
 */
const SCHEME_WIDTH = 470;
const REGISTRAR = 515;
/** Here the version of the registrars' program runs up the edge of the paper. */
const MARK = 586;

/** Side by side with whom the statement is for. */
const INTRODUCTION = [
  "This Consolidated Account Statement is brought to you as an investor",
  "friendly initiative by CAMS and KFintech, and lists the transactions,",
  "balances and valuation of Mutual Funds in which you are holding",
  "investments. The consolidation has been carried out based on the email id",
  "entered by you.",
];

export async function drawTodaysStatement(
  statement: SampleStatement,
  password?: string,
): Promise<Uint8Array> {
  // The constructor has already written the first page's head, so `opening` starts below it. The
  // folios come last because their column heads are repeated on every page that `line` adds.
  const drawing = new TodaysDrawing(statement, password);
  drawing.opening();
  drawing.summary();
  drawing.folios();
  return drawing.finish();
}

/**
 * `opening` and `summary` write at the cursor without looking for the end of the page. From the
 * folios on, rows go through `line`, the one place here that starts a new page.
 */
class TodaysDrawing extends Sheet {
  constructor(
    private readonly statement: SampleStatement,
    password?: string,
  ) {
    // The head prints the period from `statement`, a parameter property that is assigned only once
    // `super` has returned, so it cannot be written earlier.
    super(password);
    this.head();
  }

  opening(): void {
    const { name, email, mobile } = this.statement.investor;
    const top = this.y;
    // Counts lines from `top`, fractions included, so the two columns can be written one after the
    // other although they stand side by side: 2.5 is 24 points below the top.
    const at = (line: number, text: string, x: number, style = STYLE) => {
      this.y = top + line * LINE;
      this.text(text, x, style);
    };
    at(0, `Email Id: ${email}`, LEFT);
    at(2.5, name, LEFT, { ...STYLE, size: 9 });
    at(6, mobile && `Mobile: +91${mobile}`, LEFT);
    for (const [line, text] of INTRODUCTION.entries()) at(line, text, 240);
    this.y = top + 8 * LINE;
  }

  summary(): void {
    const fundHouses = summarize(this.statement);
    this.text("PORTFOLIO SUMMARY", 240, { ...STYLE, size: 9 });
    this.next(12);
    // Steps of 6 instead of a full row let "Mutual Fund" stand halfway between "Cost Value" and
    // the "(INR)" below it.
    this.summaryRow("", "Cost Value", "Market Value", 6);
    this.text("Mutual Fund", 60, STYLE);
    this.next(6);
    this.summaryRow("", "(INR)", "(INR)");
    // A fund house with neither cost nor value gets no row here, though `folios` still lists it.
    // The total is the same either way, as it would add zero.
    for (const { fundHouse, costValue, marketValue } of fundHouses)
      if (costValue || marketValue)
        this.summaryRow(fundHouse, money(costValue), money(marketValue));
    const { costValue, marketValue } = totalsOf(fundHouses);
    this.summaryRow("Total", money(costValue), money(marketValue), 20);
  }

  private summaryRow(name: string, cost: string, market: string, height = 11): void {
    this.text(name, 60, STYLE);
    this.text(cost, 380, RIGHT);
    this.text(market, 480, RIGHT);
    this.next(height);
  }

  folios(): void {
    this.columnHeads();
    for (const { fundHouse, folios } of summarize(this.statement)) {
      this.line([fundHouse, LEFT, { ...STYLE, size: 8 }]);
      for (const folio of folios) this.folio(folio);
    }
  }

  private folio(folio: SampleFolio): void {
    const { balances, closingUnits, costValue, marketValue } = computeFolio(folio);
    this.folioHead(folio);
    this.line([`Opening Unit Balance: ${units(folio.opening.units)}`, 430]);
    for (const [index, transaction] of folio.transactions.entries())
      this.transaction(transaction, balances[index]!);
    // Four facts on one line at fixed places; unlike the words of a transaction, they are not
    // broken when they are long.
    this.line(
      [`Closing Unit Balance: ${units(closingUnits)}`, LEFT],
      [`NAV on ${day(folio.nav.date)}: INR ${price(folio.nav.value)}`, 150],
      [`Total Cost Value: ${money(costValue)}`, 290],
      [`Market Value on ${day(folio.nav.date)}: INR ${money(marketValue)}`, 420],
    );
    this.line(["Current : Entry Load - Nil. Exit Load - If redeemed or switched out", LEFT]);
    this.line([`within a year. No load between the schemes of ${folio.fundHouse}`, LEFT]);
    this.line(["Folio No: 7654321 / 10 was merged into this one", LEFT]);
    // Without pieces it leaves a blank line, and may still start a new page.
    this.line();
  }

  private folioHead(folio: SampleFolio): void {
    const { pan, investorName, jointHolders = [], nominees, registrar } = folio;
    this.line(
      [`Folio No: ${folio.folioNumber.replace("/", " / ")}`, LEFT],
      [pan && `PAN: ${pan}`, 250],
      [pan ? "KYC: OK  PAN: OK" : "KYC: OK", 480],
    );
    for (const holder of [investorName, ...jointHolders]) this.line([holder, LEFT]);

    const text = schemeText(folio, /IDCW/.test(folio.schemeName) ? " - Payout" : "");
    const pieces = this.breakAnywhere(text, SCHEME_WIDTH, STYLE, folio.schemeBreaksAt);
    // For KFINTECH the name goes below its label even when the scheme fits on one line; for
    // others, as with "Registrar : CAMS", both share one.
    const beside =
      registrar === "KFINTECH" ? ["Registrar :", registrar] : [`Registrar : ${registrar}`];
    // Runs to the longer of the two sides and fills the shorter with empty texts, so a scheme of
    // one line beside a registrar of two takes two rows.
    for (let row = 0; row < Math.max(pieces.length, beside.length); row++)
      this.line([pieces[row] ?? "", LEFT], [beside[row] ?? "", REGISTRAR]);
    if (!nominees) return;
    // One place per nominee, so the list may hold three at most.
    const places = [LEFT + 4, 220, 420];
    this.line(
      ...nominees.map((name, at): Piece => [`Nominee ${at + 1}: ${name}`.trim(), places[at]!]),
    );
  }

  private transaction(transaction: SampleTransaction, balance: number | null): void {
    // The first line of the words shares its row with the figures. The others follow below it,
    // each through `line`, so a long description can continue on the next page.
    const [words = "", ...more] = this.breakAtBlanks(transaction.description);
    const glued = transaction.kind === "trade" ? (transaction.gluedDigits ?? "") : "";
    this.line(
      [day(transaction.date), LEFT],
      [words, DESCRIPTION.left],
      ["amount" in transaction ? glued + money(transaction.amount) : "", COLUMNS.amount, RIGHT],
      ["units" in transaction ? units(transaction.units) : "", COLUMNS.units, RIGHT],
      ["nav" in transaction ? price(transaction.nav) : "", COLUMNS.nav, RIGHT],
      [balance === null ? "" : units(balance), COLUMNS.balance, RIGHT],
    );
    for (const rest of more) this.line([rest, DESCRIPTION.left]);
  }

  private breakAtBlanks(description: string): string[] {
    const lines: string[] = [];
    for (const word of description.split(" ")) {
      const longer = lines.length > 0 ? `${lines.at(-1)} ${word}` : word;
      // Fills each line as far as it goes. "Purchase - SIP" grows from "Purchase" to "Purchase -"
      // to the whole, each replacing the last entry; for the first word the splice simply inserts.
      // A single word wider than the column keeps a line of its own.
      if (lines.length > 0 && this.width(longer, STYLE) > DESCRIPTION.width) lines.push(word);
      else lines.splice(-1, 1, longer);
    }
    return lines;
  }

  // --- pages -------------------------------------------------------------------------------------

  private head(): void {
    const { from, to } = this.statement.period;
    // Set outright, since the cursor comes from the end of the previous page. The head leaves it
    // at 30 + 12 + 14 = 56.
    this.y = 30;
    this.text("Consolidated Account Statement", 200, { ...STYLE, size: 10 });
    this.next(12);
    this.text(`${day(from)} To ${day(to)}`, 235, { ...STYLE, size: 8 });
    this.next(14);
  }

  private columnHeads(): void {
    this.text("Date", LEFT, STYLE);
    this.text("Transaction", DESCRIPTION.left, STYLE);
    this.text("Amount", COLUMNS.amount, RIGHT);
    this.text("Units", COLUMNS.units, RIGHT);
    this.text("NAV", COLUMNS.nav, RIGHT);
    this.text("Unit", COLUMNS.balance, RIGHT);
    this.next(8);
    this.text("(INR)", COLUMNS.amount, RIGHT);
    this.text("(INR)", COLUMNS.nav, RIGHT);
    this.text("Balance", COLUMNS.balance, RIGHT);
    this.next(LINE);
  }

  protected foot(page: string): void {
    this.y = 815;
    this.text(page, 280, STYLE);
    // Turns the page's axes around this point, so that moving right by 300 becomes moving up by
    // 300: the text starts at a height of 515 and runs upwards. Without the restore, whatever is
    // drawn next on the page would be turned too.
    this.document.save().rotate(-90, { origin: [MARK, this.y] });
    this.text("CAMSCASWS-100101234567 Version:V3.4 Live-1014", MARK + 300, STYLE);
    this.document.restore();
  }

  /** A page ends wherever it is full, be it within the head of a folio. */
  private line(...pieces: Piece[]): void {
    // Checked before drawing, so a line at exactly 795 still belongs to this page. The head has to
    // precede the column heads, because it sets the cursor from which they go on.
    if (this.y > BOTTOM) {
      this.document.addPage();
      this.head();
      this.columnHeads();
    }
    for (const [text, x, style = STYLE] of pieces) this.text(text, x, style);
    this.next(LINE);
  }
}

type Piece = [text: string, x: number, style?: Style];

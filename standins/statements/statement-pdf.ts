/** Draws a sample statement as a PDF that looks, and reads, like one of the registrars'. */
import PDFDocument from "pdfkit";
import {
  computeFolio,
  type FundHouseSummary,
  round,
  type SampleFolio,
  type SampleStatement,
  type SampleTransaction,
  summarize,
  totalsOf,
} from "./statement";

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
const FONTS = { plain: "Helvetica", bold: "Helvetica-Bold" };

/** Right edges of the columns of figures. */
const COLUMNS = { amount: 345, units: 415, nav: 480, balance: PAGE.right - 6 };
const DESCRIPTION = { left: 104, right: 282 };
const SCHEME_WIDTH = 420;

interface Style {
  size?: number;
  font?: keyof typeof FONTS;
  colour?: string;
  align?: "left" | "right";
}

export async function drawStatement(
  statement: SampleStatement,
  password?: string,
): Promise<Uint8Array> {
  const drawing = new StatementDrawing(password);
  drawing.opening(statement);
  const fundHouses = summarize(statement);
  drawing.summary(fundHouses);
  for (const { fundHouse, folios } of fundHouses) drawing.fundHouse(fundHouse, folios);
  return drawing.finish();
}

class StatementDrawing {
  private readonly document: PDFKit.PDFDocument;
  private readonly chunks: Buffer[] = [];
  /** The baseline of the next line. */
  private y = PAGE.top;

  constructor(password?: string) {
    this.document = new PDFDocument({
      size: "A4",
      margin: 0,
      bufferPages: true,
      pdfVersion: "1.7",
      info: { Title: "Consolidated Account Statement" },
      ...(password && { userPassword: password, ownerPassword: password }),
    });
    this.document.on("data", (chunk: Buffer) => this.chunks.push(chunk));
  }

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
    this.y = 228;
  }

  summary(fundHouses: FundHouseSummary[]): void {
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
    this.next(24);
    for (const folio of folios) this.folio(folio);
  }

  private folio(folio: SampleFolio): void {
    const { balances, closingUnits, costValue, marketValue } = computeFolio(folio);
    this.keepTogether(120);
    this.folioHead(folio);
    this.columnHeads();
    this.text("Opening Unit Balance:", DESCRIPTION.left, { size: 8, colour: COLOURS.quiet });
    this.text(units(folio.opening.units), COLUMNS.balance, { size: 8, align: "right" });
    this.next(13);
    for (const [index, transaction] of folio.transactions.entries()) {
      if (this.keepTogether(30)) this.columnHeads();
      this.transaction(transaction, balances[index]!);
    }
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
    const identity = [`KYC: OK`, ...(folio.pan ? [`PAN: ${folio.pan}`, "PAN: OK"] : [])];
    this.text(identity.join("   "), PAGE.right, { size: 8, colour: COLOURS.quiet, align: "right" });
    this.next(12);
    for (const holder of [folio.investorName, ...(folio.jointHolders ?? [])]) {
      this.text(holder, PAGE.left, { size: 8.5 });
      this.next(12);
    }
    this.scheme(folio);
    if (folio.nominees) {
      const nominees = folio.nominees.map((name, index) => `Nominee ${index + 1}: ${name}`.trim());
      this.texts(nominees, PAGE.left, { size: 7.5, colour: COLOURS.quiet });
      this.next(12);
    }
    this.next(3);
  }

  private scheme(folio: SampleFolio): void {
    const style: Style = { size: 8.5, font: "bold" };
    const text = `${folio.schemeCode}-${folio.schemeName} - ISIN: ${folio.isin}(Advisor: ${folio.advisor})`;
    const pieces = this.breakScheme(text, style, folio.schemeBreaksAt);
    // The registrar's name falls one line below its label when the scheme needs a second line.
    const registrar =
      pieces.length === 1 ? [`Registrar : ${folio.registrar}`] : ["Registrar :", folio.registrar];
    for (const [index, piece] of pieces.entries()) {
      this.text(piece, PAGE.left, style);
      const beside = registrar[index];
      if (beside) this.text(beside, PAGE.right, { size: 8, colour: COLOURS.quiet, align: "right" });
      this.next(12);
    }
  }

  /** Breaks like a registrar's printer: anywhere in a word, though never beside a blank. */
  private breakScheme(text: string, style: Style, breakAt?: number): string[] {
    let end = breakAt ?? text.length;
    while (this.width(text.slice(0, end), style) > SCHEME_WIDTH) end--;
    while (end < text.length && /\s/.test(text.slice(end - 1, end + 1))) end--;
    const rest = text.slice(end);
    return rest ? [text.slice(0, end), ...this.breakScheme(rest, style)] : [text];
  }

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
    this.text(transaction.description, DESCRIPTION.left, this.fit(transaction.description, style));
    if (transaction.kind !== "allotment") {
      const glued = transaction.kind === "trade" ? (transaction.gluedDigits ?? "") : "";
      figure(glued + money(transaction.amount), COLUMNS.amount);
    }
    if (transaction.kind !== "tax") figure(units(transaction.units), COLUMNS.units);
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

  async finish(): Promise<Uint8Array> {
    const { document } = this;
    const { count } = document.bufferedPageRange();
    for (let page = 0; page < count; page++) {
      document.switchToPage(page);
      this.y = 818;
      const style: Style = { size: 7, colour: COLOURS.quiet };
      this.text(
        "A sample for demonstration: people, funds and figures are made up.",
        PAGE.left,
        style,
      );
      this.text(`Page ${page + 1} of ${count}`, PAGE.right, { ...style, align: "right" });
    }
    const finished = new Promise((resolve) => document.on("end", resolve));
    document.end();
    await finished;
    return new Uint8Array(Buffer.concat(this.chunks));
  }

  private text(text: string, x: number, style: Style = {}): void {
    if (!text) return;
    const left = style.align === "right" ? x - this.width(text, style) : x;
    this.document
      .font(FONTS[style.font ?? "plain"], style.size ?? 9)
      .fillColor(style.colour ?? COLOURS.ink)
      .text(text, left, this.y, { lineBreak: false, baseline: "alphabetic" });
  }

  /** Several texts side by side, smaller when the line would be too long. */
  private texts(texts: string[], x: number, style: Style): void {
    const gap = 14;
    const wanted = texts.reduce((sum, text) => sum + this.width(text, style) + gap, -gap);
    const room = PAGE.right - 6 - x;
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
    const scale = Math.min(1, room / this.width(description, style));
    return { ...style, size: (style.size ?? 9) * scale };
  }

  private width(text: string, style: Style): number {
    return this.document.font(FONTS[style.font ?? "plain"], style.size ?? 9).widthOfString(text);
  }

  private box(x: number, y: number, width: number, height: number, colour: string): void {
    this.document.rect(x, y, width, height).fill(colour);
  }

  private rule(below: number): void {
    this.box(PAGE.left, this.y + below, PAGE.right - PAGE.left, 0.6, COLOURS.rule);
  }

  private next(step: number): void {
    this.y += step;
  }

  /** Starts a new page when less than `height` is left; true when it did. */
  private keepTogether(height: number): boolean {
    if (this.y + height <= PAGE.bottom) return false;
    this.document.addPage();
    this.y = PAGE.top;
    return true;
  }
}

// --- how a statement writes dates and figures ----------------------------------------------------

const MONTHS = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];

function day(date: string): string {
  const [year, month, dayOfMonth] = date.split("-");
  return `${dayOfMonth}-${MONTHS[Number(month) - 1]}-${year}`;
}

const figures = (least: number, most: number) => {
  const format = new Intl.NumberFormat("en-IN", {
    minimumFractionDigits: least,
    maximumFractionDigits: most,
  });
  return (value: number) => (value < 0 ? `(${format.format(-value)})` : format.format(value));
};
const money = figures(2, 2);
const units = figures(3, 3);
const exactPrice = figures(4, 4);
/** Two decimals or four, so that a column of prices lines up. */
const price = (value: number) => (value === round(value, 2) ? money(value) : exactPrice(value));

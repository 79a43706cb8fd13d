/** What statements are drawn on: pages that take text at its place, and figures as registrars write them. */
import PDFDocument from "pdfkit";
import { round, type SampleFolio } from "./statement";

const FONTS = { plain: "Helvetica", bold: "Helvetica-Bold" };

export interface Style {
  size?: number;
  font?: keyof typeof FONTS;
  colour?: string;
  align?: "left" | "right";
}

export abstract class Sheet {
  protected readonly document: PDFKit.PDFDocument;
  private readonly chunks: Buffer[] = [];
  /** The baseline of the next line. */
  protected y = 0;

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

  /** Stands at the end of every page. */
  protected abstract foot(page: string): void;

  async finish(): Promise<Uint8Array> {
    const { document } = this;
    const { count } = document.bufferedPageRange();
    for (let page = 0; page < count; page++) {
      document.switchToPage(page);
      this.foot(`Page ${page + 1} of ${count}`);
    }
    const finished = new Promise((resolve) => document.on("end", resolve));
    document.end();
    await finished;
    return new Uint8Array(Buffer.concat(this.chunks));
  }

  protected text(text: string, x: number, style: Style = {}): void {
    if (!text) return;
    const left = style.align === "right" ? x - this.width(text, style) : x;
    this.document
      .font(FONTS[style.font ?? "plain"], style.size ?? 9)
      .fillColor(style.colour ?? "#1f2a37")
      .text(text, left, this.y, { lineBreak: false, baseline: "alphabetic" });
  }

  protected width(text: string, style: Style): number {
    return this.document.font(FONTS[style.font ?? "plain"], style.size ?? 9).widthOfString(text);
  }

  /** Breaks like a registrar's printer: anywhere in a word, though never beside a blank. */
  protected breakAnywhere(text: string, room: number, style: Style, breakAt?: number): string[] {
    let end = breakAt ?? text.length;
    while (this.width(text.slice(0, end), style) > room) end--;
    while (end < text.length && /\s/.test(text.slice(end - 1, end + 1))) end--;
    const rest = text.slice(end);
    return rest ? [text.slice(0, end), ...this.breakAnywhere(rest, room, style)] : [text];
  }

  protected next(step: number): void {
    this.y += step;
  }
}

/** What tells the scheme apart; `remark` stands behind its ISIN. */
export function schemeText(folio: SampleFolio, remark = ""): string {
  const { schemeCode, schemeName, isin, advisor } = folio;
  return `${schemeCode}-${schemeName}${isin && ` - ISIN: ${isin}${remark}`}(Advisor: ${advisor})`;
}

const MONTHS = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"];

export function day(date: string): string {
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
export const money = figures(2, 2);
export const units = figures(3, 3);
const exactPrice = figures(4, 4);
/** Two decimals or four, so that a column of prices lines up. */
export const price = (value: number) =>
  value === round(value, 2) ? money(value) : exactPrice(value);

/** Papers as a household files them: printed pages, and pictures taken with a phone. */
import { crc32, deflateSync } from "node:zlib";
import PDFDocument from "pdfkit";

export interface Paper {
  title: string;
  /** Who has issued it. */
  from: string;
  /** What it says, by the names of its fields. */
  entries: Record<string, string>;
  text?: string;
  pages?: number;
}

/**
 * Draws the issuer, the title and then each entry as a small grey name above a larger dark value.
 * The result is ready only when PDFKit has ended its stream.
 */
export function drawPaper({ title, from, entries, text, pages = 1 }: Paper): Promise<Buffer> {
  const document = new PDFDocument({ size: "A4", margin: 64, info: { Title: title } });
  const chunks: Buffer[] = [];
  // Listening starts before anything is drawn, so no piece of the output can be missed.
  document.on("data", (chunk: Buffer) => chunks.push(chunk));
  document.fillColor("#6b7280").fontSize(11).text(from);
  document.moveDown(0.5).fillColor("#1f2a37").fontSize(22).text(title).moveDown(1.5);
  for (const [name, value] of Object.entries(entries)) {
    document.fillColor("#6b7280").fontSize(10).text(name);
    document.fillColor("#1f2a37").fontSize(13).text(value).moveDown(0.7);
  }
  if (text) document.moveDown().fontSize(11).text(text, { lineGap: 4 });
  // The first page exists already, so counting starts at 2: with pages = 3 this adds "page 2 of 3"
  // and "page 3 of 3", and with the default of 1 it adds none.
  for (let page = 2; page <= pages; page++)
    document.addPage().fontSize(11).text(`${title}, page ${page} of ${pages}`);
  // The listener is attached before end() is called, because the buffer is complete only once
  // "end" arrives.
  return new Promise((drawn) => {
    document.on("end", () => drawn(Buffer.concat(chunks)));
    document.end();
  });
}

const PHOTO = { width: 1200, height: 800 };

/** A house under an evening sky, as a PNG. */
export function drawPhoto(): Buffer {
  const { width, height } = PHOTO;
  const rows = Array.from({ length: height }, (_, y) => {
    // PNG puts a filter byte before each row. It stays 0, meaning no filter, which is why pixels
    // start at offset 1 and a row takes 1 + 1200 * 3 = 3601 bytes.
    const row = Buffer.alloc(1 + width * 3);
    // Positions are passed as fractions from 0 to just under 1, so the picture keeps its layout at
    // another size.
    for (let x = 0; x < width; x++) row.set(colourAt(x / width, y / height), 1 + x * 3);
    return row;
  });
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits per channel and colour type 2, which is plain RGB. The last three bytes stay 0:
  // standard compression, standard filtering, no interlacing.
  header.set([8, 2], 8);
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(Buffer.concat(rows))),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

/**
 * The first match wins, so order matters: windows and door lie within the wall's area and must be
 * tested before it, and the sky takes whatever is left.
 */
function colourAt(x: number, y: number): [red: number, green: number, blue: number] {
  const isBetween = (value: number, from: number, to: number) => value >= from && value < to;
  // Distance from the centre line makes everything symmetrical, so one test gives both windows.
  const fromMiddle = Math.abs(x - 0.5);
  if (isBetween(y, 0.6, 0.85) && isBetween(fromMiddle, 0.08, 0.15) && y < 0.7)
    return [255, 214, 130];
  if (isBetween(y, 0.65, 0.85) && fromMiddle < 0.035) return [92, 58, 40];
  if (isBetween(y, 0.5, 0.85) && fromMiddle < 0.2) return [226, 205, 178];
  // The roof widens downwards from a point at y = 0.32. Near y = 0.5 it reaches 0.18 * 1.35 =
  // 0.243 to each side, a little beyond the wall's 0.2.
  if (isBetween(y, 0.32, 0.5) && fromMiddle < (y - 0.32) * 1.35) return [150, 62, 48];
  if (y >= 0.8) return [70, 104, 66];
  return [90 + 150 * y, 120 + 60 * y, 190 - 60 * y].map(Math.round) as [number, number, number];
}

/**
 * Frames data as a PNG chunk: length, type, data, checksum. The length counts the data alone,
 * while the checksum covers the type as well.
 */
function chunk(type: string, data: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type, "latin1"), data]);
  // The type's four bytes are already in "named"; the eight extra are four for the length and four
  // for the checksum. An empty IEND thus takes 12 bytes.
  const framed = Buffer.alloc(named.length + 8);
  framed.writeUInt32BE(data.length, 0);
  named.copy(framed, 4);
  framed.writeUInt32BE(crc32(named), named.length + 4);
  return framed;
}

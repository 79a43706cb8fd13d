/** A scanned page as many offices send it: a PDF that holds nothing but a JPEG 2000 picture. */

/** Green, and redder to the right. */
const PICTURE = Buffer.from(
  "AAAADGpQICANCocKAAAAFGZ0eXBqcDIgAAAAAGpwMiAAAAAtanAyaAAAABZpaGRyAAAAQAAAADAAAwcHAAAAAAAPY29scgEAAAAAABAAAACyanAyY/9P/1EALwAAAAAAMAAAAEAAAAAAAAAAAAAAADAAAABAAAAAAAAAAAAAAwcBAQcBAQcBAf9SAAwAAAABAQUEBAAB/1wAE0BASEhQSEhQSEhQSEhQSEhQ/2QAJQABQ3JlYXRlZCBieSBPcGVuSlBFRyB2ZXJzaW9uIDIuNS4w/5AACgAAAAAAKwAB/5PGGA6bn9hgBkcw0QAJKoCAgICAgICAgICAgICAgP/Z",
  "base64",
);

/** Most pages are a few hundred points wide; some programs make a point of every pixel. */
export function drawScan(width = 300): Buffer {
  const height = (width / 3) * 4;
  const drawing = `q ${width} 0 0 ${height} 0 0 cm /Scan Do Q`;
  const picture = `/Type/XObject /Subtype/Image /Width 48 /Height 64 /Filter/JPXDecode`;
  return Buffer.concat([
    Buffer.from(`%PDF-1.5
1 0 obj << /Type/Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type/Pages /Kids[3 0 R] /Count 1 >> endobj
3 0 obj << /Type/Page /Parent 2 0 R /MediaBox[0 0 ${width} ${height}] /Contents 4 0 R
  /Resources << /XObject << /Scan 5 0 R >> >> >> endobj
4 0 obj << /Length ${drawing.length} >> stream
${drawing}
endstream endobj
5 0 obj << ${picture} /Length ${PICTURE.length} >> stream
`),
    PICTURE,
    Buffer.from("\nendstream endobj\ntrailer << /Root 1 0 R >>\n%%EOF\n"),
  ]);
}

/** Recognises which statement a document holds, from words that only that statement has. */

export interface StatementTypeResult {
  success: boolean;
  type: string;
  category: string;
  error?: string;
}

type Pattern = [key: string, matches: (text: string) => boolean];

const STATEMENT_TYPE_PATTERNS: { type: Pattern[]; category: Pattern[] } = {
  type: [
    ["CAMSKFINTECH", (text) => text.split("\n").some((line) => inOrder(line, "cams", "kfintech"))],
  ],
  category: [["CONSOLIDATED", (text) => /consolidated\s*account\s*statement/.test(text)]],
};

export class PdfTypeExtractor {
  async identifyStatementType(lines: string[]): Promise<StatementTypeResult> {
    const text = lines.join("\n").toLowerCase();
    const type = firstMatch(STATEMENT_TYPE_PATTERNS.type, text);
    const category = firstMatch(STATEMENT_TYPE_PATTERNS.category, text) ?? "UNKNOWN";
    if (type) return { success: true, type, category };
    return {
      success: false,
      type: "UNKNOWN",
      category,
      error: "Invalid statement type, please try again with a different file",
    };
  }
}

function firstMatch(patterns: Pattern[], text: string): string | null {
  return patterns.find(([, matches]) => matches(text))?.[0] ?? null;
}

function inOrder(line: string, first: string, second: string): boolean {
  const start = line.indexOf(first);
  return start >= 0 && line.includes(second, start + first.length);
}

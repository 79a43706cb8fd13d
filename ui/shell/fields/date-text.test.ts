import { expect, test } from "vitest";
import { displayOf, type Typed, typeDate } from "./date-text";

/** Types as a person does; "<" is Backspace, "|" only marks where the caret ends. */
function type(keys: string, from = ""): Typed {
  let typed: Typed = { text: from, caret: from.length, value: "" };
  for (const key of keys) {
    const { text, caret } = typed;
    const start = key === "<" ? caret - 1 : caret;
    const edited = text.slice(0, start) + (key === "<" ? "" : key) + text.slice(caret);
    typed = typeDate(text, edited, start + (key === "<" ? 0 : 1));
  }
  return typed;
}

test.each([
  ["12", "12/|", ""],
  ["12<", "12|", ""],
  ["12<3", "12/3|", ""],
  ["1203", "12/03/|", ""],
  ["12032024", "12/03/2024|", "2024-03-12"],
  ["12/03/2024", "12/03/2024|", "2024-03-12"],
  ["5/3/2024", "05/03/2024|", "2024-03-05"],
  ["1-4-2015", "01/04/2015|", "2015-04-01"],
  ["1.4.2015", "01/04/2015|", "2015-04-01"],
  ["12/8/26", "12/08/26|", ""],
  ["1 2x0", "12/0|", ""],
  ["31022024", "31/02/2024|", ""],
  ["29022023", "29/02/2023|", ""],
  ["29022024", "29/02/2024|", "2024-02-29"],
  ["31121799", "31/12/1799|", ""],
  ["01011800", "01/01/1800|", "1800-01-01"],
])("%s typed stands there as %s", (keys, shown, value) => {
  const typed = type(keys);
  expect(`${typed.text.slice(0, typed.caret)}|${typed.text.slice(typed.caret)}`).toBe(shown);
  expect(typed.value).toBe(value);
});

test("a pasted date counts as day, month and year", () => {
  expect(typeDate("", "05/01/2024").value).toBe("2024-01-05");
  expect(typeDate("", "5/1/2024").value).toBe("2024-01-05");
  expect(typeDate("", "5-1-2024").value).toBe("2024-01-05");
  expect(typeDate("", "2024-01-05")).toMatchObject({ text: "20/24/0105", value: "" });
});

test.each(["१२/०८/२०२६", "next May"])("%s pasted over a date leaves it there", (pasted) => {
  const left = { text: "12/03/2024", value: "2024-03-12" };
  expect(typeDate("12/03/2024", pasted)).toMatchObject(left);
  expect(typeDate("", pasted)).toMatchObject({ text: "", value: "" });
});

test("an edit in the middle leaves the caret where it is", () => {
  expect(typeDate("12/03/2024", "1/03/2024", 1)).toMatchObject({ text: "10/32/024", caret: 1 });
  expect(typeDate("12/03/2024", "12/0/2024", 4)).toMatchObject({ text: "12/02/024", caret: 4 });
});

test("only a date that exists is shown", () => {
  expect(["2024-03-12", "2024-02-30", "12/03/2024", ""].map(displayOf)).toEqual([
    "12/03/2024",
    "",
    "",
    "",
  ]);
});

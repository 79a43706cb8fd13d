import { expect, test } from "vitest";
import { memberNamed } from "./account-holder";

const HOUSEHOLD = ["Dr. Priya Raman", "K. Subramanian", "Lakshmi Subramanian", "Vikram Rao"];
const OTHERS = ["Asha Rao", "Asha K", "Md Imran", "Sri Lakshmi", "Lakshmi", "Subramanian K"];

const holder = (typed: string, names: string[]) =>
  memberNamed(
    typed,
    names.map((name) => ({ name })),
  )?.name;

test.each([
  ["vikram  RAO", "Vikram Rao"],
  ["VikramRao", "Vikram Rao"],
  ["SMT.LAKSHMI SUBRAMANIAN", "Lakshmi Subramanian"],
  ["Mrs. Lakshmi S", "Lakshmi Subramanian"],
  ["SUBRAMANIAN K", "K. Subramanian"],
  ["Shri K.Subramanian", "K. Subramanian"],
  ["Subramanian", "K. Subramanian"],
  ["R K Subramanian", "K. Subramanian"],
  ["SUBRAMANIAN KS", "K. Subramanian"],
  ["R. Subramanian", undefined],
  ["RS Subramanian", undefined],
  ["Kum. Priya", "Dr. Priya Raman"],
  ["RAMAN PRIYA", "Dr. Priya Raman"],
  ["Mr Vikram", "Vikram Rao"],
  ["Vikram K Rao", "Vikram Rao"],
  ["Vikram Kumar Rao", "Vikram Rao"],
  ["Meena Subramanian", undefined],
  ["Anita K Rao", undefined],
  ["Rao", undefined],
  ["K", undefined],
  ["Smt.", undefined],
  ["...", undefined],
])("%s is %s", (typed, name) => {
  expect(holder(typed, HOUSEHOLD)).toBe(name);
});

test.each([
  ["Meena Subramanian", undefined],
  ["Asha", undefined],
  ["Asha Singh", undefined],
  ["K Asha", "Asha K"],
  ["Md Salim", undefined],
  ["Sri Lakshmi", "Sri Lakshmi"],
  ["Smt Lakshmi", undefined],
])("among people with similar names, %s is %s", (typed, name) => {
  expect(holder(typed, OTHERS)).toBe(name);
});

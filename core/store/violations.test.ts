import Database from "better-sqlite3-multiple-ciphers";
import { expect, test } from "vitest";
import { isForeignKeyViolation, isUniqueViolation } from "./violations";

test.each([
  ["a second row of the same name", "INSERT INTO folder VALUES (2, 'Tax', 1)", "unique"],
  ["a second row of the same number", "INSERT INTO folder VALUES (1, 'Bank', 1)", "unique"],
  ["a missing name", "INSERT INTO folder VALUES (2, NULL, 1)", "other"],
  ["a broken rule", "INSERT INTO folder VALUES (2, 'Unique', 7)", "other"],
  ["a missing parent", "INSERT INTO paper VALUES (9)", "foreign key"],
])("%s", (_what, statement, expected) => {
  const database = new Database(":memory:");
  database.exec(`
    CREATE TABLE folder (id INTEGER PRIMARY KEY, name TEXT NOT NULL UNIQUE, flag INT CHECK (flag < 2));
    CREATE TABLE paper (folder INTEGER REFERENCES folder);
    INSERT INTO folder VALUES (1, 'Tax', 1);
  `);
  let failure: unknown;
  try {
    database.exec(statement);
  } catch (error) {
    failure = error;
  }
  expect(failure).toBeInstanceOf(Error);
  expect(isUniqueViolation(failure)).toBe(expected === "unique");
  expect(isForeignKeyViolation(failure)).toBe(expected === "foreign key");
});

/** Around each test: none passes while a read names a table or column that isn't there. */
import { afterAll, afterEach } from "vitest";
import { failOnMissingTable } from "./test-reads";

afterEach(failOnMissingTable);
afterAll(failOnMissingTable);

/** Hears of reads that answered nothing for a missing table or column: a test could pass all the same. */
import { logger } from "../app/log";
import { READ_NOTHING } from "./missing-table";

const heard: unknown[] = [];
const { error } = logger;
logger.error = (...args) => {
  if (args[0] === READ_NOTHING) heard.push(args[1]);
  error(...args);
};

/** For another process, whose log has such a line. Whoever closes it still closes all others. */
export function hearOfMissingTable(line: string): void {
  heard.push(new Error(line));
}

/** Fails with the first one since the last call, and says where it was made. */
export function failOnMissingTable(): void {
  const [first] = heard.splice(0);
  if (first) throw new Error(`${READ_NOTHING} ${(first as Error).stack}`);
}

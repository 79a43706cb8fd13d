/** Months, and the years in which taxes are counted: from 1 April to 31 March. */
import { format } from "date-fns";

/** The year of 2024-03-31 is "2023-24", that of the next day "2024-25". */
export function financialYearOf(date: string): string {
  const year = Number(date.slice(0, 4));
  return yearFrom(date.slice(5, 7) >= "04" ? year : year - 1);
}

export function financialYearStartDate(year: string): string {
  return `${year.slice(0, 4)}-04-01`;
}

export function financialYearEndDate(year: string): string {
  return `${startOf(year) + 1}-03-31`;
}

/** "2023-24" as "FY 23-24". */
export function formatFinancialYearLabel(year: string): string {
  return `FY ${year.slice(2)}`;
}

/** From the year of the first date to that of the last, oldest first. */
export function generateAllFinancialYears(first: string, last: string): string[] {
  const begin = startOf(financialYearOf(first));
  const count = Math.max(0, startOf(financialYearOf(last)) - begin + 1);
  return Array.from({ length: count }, (_, index) => yearFrom(begin + index));
}

/** The twelve months of a financial year, from "2023-04" to "2024-03". */
export function generateMonthKeys(year: string): string[] {
  const april = startOf(year) * 12 + 3;
  return Array.from({ length: 12 }, (_, index) => {
    const month = april + index;
    return `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, "0")}`;
  });
}

/** "2024-04" for every day of April 2024. */
export function monthKeyOf(date: string): string {
  return date.slice(0, 7);
}

/** "2024-04" as "April 2024". */
export function monthLabelOf(month: string): string {
  const [year, number] = month.split("-").map(Number) as [number, number];
  return format(new Date(year, number - 1), "MMMM yyyy");
}

/** "Apr", or "Apr 24". */
export function formatMonthLabel(date: Date, withYear: boolean): string {
  return format(date, withYear ? "MMM yy" : "MMM");
}

function startOf(year: string): number {
  return Number(year.slice(0, 4));
}

function yearFrom(start: number): string {
  return `${start}-${String((start + 1) % 100).padStart(2, "0")}`;
}

/**
 * Payments that come round: the next date follows from any earlier one. Years of months are counted in
 * plain numbers, because date objects take 80 times as long, and lists ask for these dates all the time.
 */
import { isIsoDate } from "../dates";

/** What was first due more periods ago than this was never kept up. */
const MOST_PERIODS = 600;
const DAY_IN_MS = 24 * 60 * 60 * 1000;
const MONTH_LENGTHS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** 20250410 is the 10th of April 2025, so later days are larger numbers. */
type DayNumber = number;

function dayNumber(year: number, month: number, day: number): DayNumber {
  return (year * 100 + month) * 100 + day;
}

function today(moment: Date): DayNumber {
  return dayNumber(moment.getFullYear(), moment.getMonth() + 1, moment.getDate());
}

function lengthOfMonth(year: number, month: number): number {
  const isLeapYear = year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0);
  return month === 2 && isLeapYear ? 29 : (MONTH_LENGTHS[month - 1] ?? 0);
}

/** Null for a text that names no day of the calendar. */
function readDay(text: string | null | undefined): DayNumber | null {
  const trimmed = text?.trim() ?? "";
  if (!isIsoDate(trimmed)) return null;
  const [year, month, day] = [trimmed.slice(0, 4), trimmed.slice(5, 7), trimmed.slice(8)].map(
    Number,
  ) as [number, number, number];
  return day >= 1 && day <= lengthOfMonth(year, month) ? dayNumber(year, month, day) : null;
}

function toIsoDate(day: DayNumber): string {
  const digits = String(day).padStart(8, "0");
  return `${digits.slice(0, 4)}-${digits.slice(4, 6)}-${digits.slice(6)}`;
}

/** What ends today is still running; what has no readable end never ends. */
export function hasEnded(endDate: string | null | undefined, moment: Date): boolean {
  const end = readDay(endDate);
  return end !== null && end < today(moment);
}

/**
 * The first date from today on, or null after the end. Each step goes on from the one before, so what was
 * due on the 31st is due on the 28th from February on.
 */
export function nextDueDate(
  dueDate: string | null | undefined,
  monthsApart: number,
  endDate: string | null | undefined,
  moment: Date,
): string | null {
  let due = readDay(dueDate);
  if (due === null) return null;
  const end = readDay(endDate) ?? Number.POSITIVE_INFINITY;
  const now = today(moment);
  let year = Math.floor(due / 10000);
  let month = Math.floor(due / 100) % 100;
  let day = due % 100;
  for (let period = 0; period < MOST_PERIODS && due < now && due <= end; period++) {
    month += monthsApart;
    while (month > 12) {
      month -= 12;
      year++;
    }
    // Every month has the first 28 days.
    if (day > 28) day = Math.min(day, lengthOfMonth(year, month));
    due = dayNumber(year, month, day);
  }
  return due <= end ? toIsoDate(due) : null;
}

/** 0 for today, less for a day that has passed. */
export function daysUntil(date: string, moment: Date): number {
  return (Date.parse(date) - Date.parse(toIsoDate(today(moment)))) / DAY_IN_MS;
}

/** Both today and the last of these days count. */
export function isWithinDays(days: number | null, limit: number): boolean {
  return days !== null && days >= 0 && days <= limit;
}

/** How long a deposit runs: from a tenure to its maturity date, and back. */
import {
  addDays,
  addMonths,
  addYears,
  differenceInCalendarDays,
  differenceInMonths,
  differenceInYears,
} from "date-fns";
import { formatIsoDate, isIsoDate, parseIsoDateOnly } from "../dates";

export interface Tenure {
  years: number;
  months: number;
  days: number;
}

export function isValidTenure({ years, months, days }: Tenure): boolean {
  const parts = [years, months, days].map(Math.trunc);
  return (
    parts.every((part) => Number.isFinite(part) && part >= 0) && parts.some((part) => part > 0)
  );
}

/** Whole parts with months from 0 to 11; days never become months. */
export function normalizeTenure({ years, months, days }: Tenure): Tenure {
  const whole = Math.trunc(months);
  const carried = Math.floor(whole / 12);
  return {
    years: Math.trunc(years) + carried,
    months: whole - carried * 12,
    days: Math.trunc(days) + 0,
  };
}

/** Null as well for a day after the year 9999, which couldn't be stored. */
export function maturityDateFromTenure(start: string, tenure: Tenure): string | null {
  const from = parseIsoDateOnly(start);
  if (!from || !isValidTenure(tenure)) return null;
  const { years, months, days } = normalizeTenure(tenure);
  const end = addDays(addMonths(addYears(from, years), months), days);
  if (Number.isNaN(end.getTime())) return null;
  const text = formatIsoDate(end);
  return isIsoDate(text) ? text : null;
}

/** Null unless the end is at least a day after the start. */
export function tenureFromDates(start: string, end: string): Tenure | null {
  const from = parseIsoDateOnly(start);
  const to = parseIsoDateOnly(end);
  if (!from || !to || differenceInCalendarDays(to, from) < 1) return null;
  const years = differenceInYears(to, from);
  const afterYears = addYears(from, years);
  let months = differenceInMonths(to, afterYears);
  // From 30 January to 28 February counts as a month that would end on the 29th.
  if (addMonths(afterYears, months) > to) months--;
  const days = differenceInCalendarDays(to, addMonths(afterYears, months));
  return normalizeTenure({ years, months, days });
}

/** "1Y 2M 3D", or "45 days" for days alone. */
export function formatTenureLabel(tenure: Tenure): string {
  const { years, months, days } = normalizeTenure(tenure);
  if (years <= 0 && months <= 0 && days > 0) return days === 1 ? "1 day" : `${days} days`;
  const parts = [
    years > 0 && `${years}Y`,
    months > 0 && `${months}M`,
    days > 0 && `${days}D`,
  ].filter(Boolean);
  return parts.join(" ") || "0D";
}

export type Refusal = { ok: false; error: string };

export function refuse(error: string): Refusal {
  return { ok: false, error };
}

/** The day a deposit ends. A maturity date that is given wins over the tenure. */
export function resolveMaturity(
  start: string,
  maturity: string | null | undefined,
  tenure: Tenure | null | undefined,
  startsWith: "investment" | "start" = "start",
): { ok: true; maturityDate: string } | Refusal {
  const given = maturity?.trim();
  if (given) {
    const end = parseIsoDateOnly(given);
    if (!end) return refuse("Maturity date must be YYYY-MM-DD.");
    if (end <= parseIsoDateOnly(start)!) {
      return refuse(`Maturity date must be after ${startsWith} date.`);
    }
    return { ok: true, maturityDate: given };
  }
  if (!tenure || !isValidTenure(tenure)) {
    return refuse("Provide tenure (years/months/days) or a maturity date.");
  }
  const maturityDate = maturityDateFromTenure(start, tenure);
  if (!maturityDate) return refuse("Unable to compute maturity date from tenure.");
  return { ok: true, maturityDate };
}

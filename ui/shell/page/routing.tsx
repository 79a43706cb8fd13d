/** What the `pages.tsx` of every feature is made of, besides its own screens. */
import { type ComponentType, lazy } from "react";
import { Navigate, useParams } from "react-router";

/** A screen that is loaded when it is first shown, so that the window opens fast. */
export function screen<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return lazy(async () => ({ default: await load() }));
}

/** Replaces the address, so that "back" doesn't lead here again. */
export const goTo = (path: string) => <Navigate to={path} replace />;

/** The record that the address names, by the digits with which this part of it begins; else nothing. */
export function useIdInAddress(part: string): number | null {
  const id = Number.parseInt(useParams()[part] ?? "", 10);
  return id > 0 ? id : null;
}

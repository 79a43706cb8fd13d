/** The guided walk for somebody's first minute, around everything a signed-in user sees (to come). */
import type { ReactNode } from "react";

export function WelcomeTour({ children }: { children: ReactNode }) {
  return children;
}

/** A link that opens in the system's browser and leaves this window where it is. */
import Link from "@mui/material/Link";
import type { ReactNode } from "react";
import { openExternal } from "../../shell/links";

export function ExternalLink({ href, children }: { href: string; children: ReactNode }) {
  return (
    <Link
      href={href}
      underline="hover"
      onClick={(event) => {
        event.preventDefault();
        openExternal(href);
      }}
      sx={{ fontWeight: "fontWeightMedium" }}
    >
      {children}
    </Link>
  );
}

/** Which version this is, and the way to whoever can help with it. */
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import { APP_CONFIG } from "../../shell/app-config";
import { openContactSupport } from "../../shell/links";
import type { Versions } from "./categories";
import { SettingsSection } from "./settings-section";

const { APP_NAME, DESCRIPTION } = APP_CONFIG.BRANDING;

/**
 * The two versions have different signs for "not known". `appVersion` is empty until it has been
 * read, so `||` turns that into "…". `dbSchemaVersion` is null then, and `??` replaces only a
 * missing value with "—", so a version 0 would still show as 0.
 */
export function AboutSection({ appVersion, dbSchemaVersion }: Versions) {
  return (
    <SettingsSection title={`About ${APP_NAME}`}>
      <Typography>App version: {appVersion || "…"}</Typography>
      <Typography>DB schema version: {dbSchemaVersion ?? "—"}</Typography>
      <Typography variant="body2" sx={{ mt: 2 }}>
        {DESCRIPTION}
      </Typography>
      <Typography variant="body2" sx={{ mt: 2 }}>
        Need help?{" "}
        <Link
          component="button"
          underline="hover"
          onClick={() => openContactSupport({ source: "settings_about" })}
          sx={{ verticalAlign: "baseline" }}
        >
          Contact support
        </Link>
      </Typography>
    </SettingsSection>
  );
}

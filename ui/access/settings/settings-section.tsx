/*
 * Frames one section of the settings: a heading, a subtitle if one is given, a divider, and then
 * whatever the caller passes as children. It keeps no state.
 */
import Divider from "@mui/material/Divider";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";

interface SettingsSectionProps {
  title: string;
  subtitle?: string;
  children: ReactNode;
}

export function SettingsSection({ title, subtitle, children }: SettingsSectionProps) {
  return (
    <section>
      <Typography variant="h3" component="h2">
        {title}
      </Typography>
      {subtitle && (
        <Typography variant="body2" sx={{ mt: 0.5 }}>
          {subtitle}
        </Typography>
      )}
      <Divider sx={{ my: 3 }} />
      {children}
    </section>
  );
}

/** Stands in for a section of the settings that doesn't exist yet. */
import Typography from "@mui/material/Typography";
import { type IconName, MinimalistIcon } from "../../shell/icons";
import { EmptyState } from "../../shell/page/empty-state";

/**
 * The title is an h2 in the structure of the page but has the look of an h3, as in
 * SettingsSection. Only title and icon vary; the text below them is the same for each caller.
 */
export function FutureSection({ title, icon }: { title: string; icon: IconName }) {
  return (
    <section>
      <Typography variant="h3" component="h2" sx={{ mb: 3 }}>
        {title}
      </Typography>
      <EmptyState
        icon={<MinimalistIcon name={icon} strokeWidth={1.5} />}
        headline="Nothing here yet"
        description="These settings come with a later version of Zelvanti."
      />
    </section>
  );
}

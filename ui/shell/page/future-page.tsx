/** An honest empty page for a part of Zelvanti that hasn't been built yet. */
import Typography from "@mui/material/Typography";
import { type IconName, MinimalistIcon } from "../icons";
import { EmptyState } from "./empty-state";
import { PageContainer } from "./page-container";

export function FuturePage({ title, icon }: { title: string; icon: IconName }) {
  return (
    <PageContainer>
      <Typography variant="h2" component="h1" sx={{ mb: 3 }}>
        {title}
      </Typography>
      <EmptyState
        icon={<MinimalistIcon name={icon} strokeWidth={1.5} />}
        headline="Nothing here yet"
        description="This page comes with a later version of Zelvanti."
      />
    </PageContainer>
  );
}

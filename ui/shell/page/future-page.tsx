/** An honest empty page for a part of Zelvanti that hasn't been built yet. */
import { type IconName, MinimalistIcon } from "../icons";
import { EmptyState } from "./empty-state";
import { PageContainer } from "./page-container";
import { PageHeading } from "./page-heading";

export function FuturePage({ title, icon }: { title: string; icon: IconName }) {
  return (
    <PageContainer>
      <PageHeading title={title} />
      <EmptyState
        icon={<MinimalistIcon name={icon} strokeWidth={1.5} />}
        headline="Nothing here yet"
        description="This page comes with a later version of Zelvanti."
      />
    </PageContainer>
  );
}

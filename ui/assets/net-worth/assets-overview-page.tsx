/** What stands at the head of all asset pages. */
import Typography from "@mui/material/Typography";
import { PAGE_TITLE_ID } from "../../shell/frame/layout";
import { PageContainer } from "../../shell/page/page-container";

/**
 * Shows a heading and one fixed sentence, and reads no data. The heading carries `PAGE_TITLE_ID`,
 * so whatever refers to the page's title by that id finds it.
 */
export function AssetsOverviewPage() {
  return (
    <PageContainer>
      <Typography variant="h5" component="h1" id={PAGE_TITLE_ID} sx={{ fontWeight: 600, mb: 1 }}>
        Assets Overview
      </Typography>
      <Typography variant="body2">
        Net worth allocation and asset summary will appear here.
      </Typography>
    </PageContainer>
  );
}

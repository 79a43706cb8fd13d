/** The frame of a page of holdings: its title, whose holdings show, and what can be done. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { PAGE_TITLE_ID } from "../../shell/frame/layout";
import { PageContainer } from "../../shell/page/page-container";
import { FamilyAccountFilter } from "../../shell/people/account-filter";
import type { FamilyAccountOption } from "../../shell/people/account-options";
import type { AccountSelection } from "../../shell/people/account-selection";

interface HoldingsPageProps {
  title: string;
  /** At the right of the title. */
  status: ReactNode;
  /** The entries of the filter. */
  accounts: readonly FamilyAccountOption[];
  selection: Pick<AccountSelection<never>, "selected" | "select">;
  /** Until the accounts are known, the filter only keeps its room. */
  isFilterShown: boolean;
  linkUnlinkedLabel: string;
  onLinkUnlinked?(): void;
  /** At the right of the filter. */
  actions: ReactNode;
  children: ReactNode;
}

export function HoldingsPage(props: HoldingsPageProps) {
  const { title, status, accounts, selection, isFilterShown, actions, children } = props;
  return (
    <PageContainer>
      <Box sx={[row, { minHeight: 34, mb: 3 }]}>
        <Typography variant="h2" component="h1" id={PAGE_TITLE_ID}>
          {title}
        </Typography>
        <Box sx={tools}>{status}</Box>
      </Box>
      <Box sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 3 }}>
        <Box sx={row}>
          <FamilyAccountFilter
            accounts={accounts}
            selectedAccounts={selection.selected}
            onAccountsChange={selection.select}
            onLinkUnlinked={props.onLinkUnlinked}
            linkUnlinkedLabel={props.linkUnlinkedLabel}
            sx={{ visibility: isFilterShown ? "visible" : "hidden" }}
          />
          <Box sx={tools}>{actions}</Box>
        </Box>
        {children}
      </Box>
    </PageContainer>
  );
}

const row = {
  display: "flex",
  flexWrap: "wrap",
  alignItems: "center",
  justifyContent: "space-between",
  gap: 1,
};

const tools = { display: "flex", flexWrap: "wrap", alignItems: "center", gap: 1 };

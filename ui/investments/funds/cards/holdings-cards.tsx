/** A group of holdings as a card: one for each way in which the page groups them. */
import Link from "@mui/material/Link";
import type {
  AccountGroup,
  CategoryGroup,
  FundHouseGroup,
  SchemeGroup,
} from "../../../../common/records/funds";
import {
  InlineSensitiveEmail,
  InlineSensitiveName,
  InlineSensitivePAN,
} from "../../../shell/privacy/sensitive-data";
import { countFamilyAccountsInFolios, joined } from "../../fund-texts";
import { NavLine } from "../nav-line";
import { type CardProps, GroupCard } from "./group-card";

interface AccountCardProps extends CardProps {
  account: AccountGroup;
  /** Only for the folios that belong to nobody. */
  onLinkUnlinked?(): void;
}

/**
 * Turns an account into the props of GroupCard; the rest, the row handler and the target key, goes
 * through untouched. There is no investor column, since the title already names the account. The
 * widths add up to 100%: 45, 20, 18 and 17.
 */
export function AccountDetailsCard({ account, onLinkUnlinked, ...card }: AccountCardProps) {
  // The type decides the second line: a profile shows PAN and email, anything else the link, or
  // nothing if no handler was given.
  const { identifier, type, accountName, pan, email } = account;
  return (
    <GroupCard
      {...card}
      group={account}
      cardKey={identifier || "NON_LINKED"}
      title={<InlineSensitiveName value={accountName ?? ""} />}
      subtitle={
        type === "ACCOUNT_PROFILE" ? (
          <>
            PAN: <InlineSensitivePAN value={pan || "Not Available"} /> | Email:{" "}
            <InlineSensitiveEmail value={email || "Not Available"} />
          </>
        ) : (
          onLinkUnlinked && <LinkFolios onClick={onLinkUnlinked} />
        )
      }
      columns={[
        ["schemeName", "45%"],
        ["marketValue", "20%"],
        ["gainLoss", "18%"],
        ["absoluteReturn", "17%"],
      ]}
      source="account_card"
      realizedContext={{ kind: "family_account", name: accountName || "Unknown" }}
    />
  );
}

/**
 * Sits inside the card's head, where a click anywhere opens or closes the card.
 */
function LinkFolios({ onClick }: { onClick(): void }) {
  return (
    <Link
      component="button"
      type="button"
      role="link"
      underline="hover"
      color="inherit"
      onClick={(event) => {
        // Without this the click would go on to the head and toggle the card as well.
        event.stopPropagation();
        onClick();
      }}
      sx={{ font: "inherit", fontWeight: 600, verticalAlign: "baseline" }}
    >
      Link folios →
    </Link>
  );
}

/**
 * Found by its ISIN but coloured by its name, as the title in the treemap's panel is, so for a
 * named scheme both colours come from the same key. The scheme stands in the title, hence the
 * first column names the investor.
 */
export function SchemeDetailsCard({ scheme, ...card }: CardProps & { scheme: SchemeGroup }) {
  const { isin, schemeName, planType, planOption, planSubOption } = scheme;
  // Empty parts drop out: "Growth" without a sub-option gives "Growth" with no dash after it, and
  // neither of them gives "", which shows as "N/A" below.
  const plan = joined([planOption, planSubOption], " - ");
  // Here, unlike in the plan, a missing part keeps its place, so that the order still tells which
  // is which: "Direct | Growth | N/A | Equity" lacks the scheme category.
  const line = [planType, plan, scheme.schemeCategory, scheme.fundCategory];
  return (
    <GroupCard
      {...card}
      group={scheme}
      cardKey={isin || "unknown"}
      colourKey={schemeName || "unknown"}
      title={schemeName}
      subtitle={line.map((part) => part || "N/A").join(" | ")}
      columns={[
        ["investorName", "36%"],
        ["marketValue", "22%"],
        ["gainLoss", "21%"],
        ["absoluteReturn", "21%"],
      ]}
      noInvestor="N/A"
      source="scheme_card"
      realizedContext={{ kind: "scheme", name: schemeName, accountCount: accountsIn(scheme) }}
    >
      <NavLine {...scheme.unrealized} navDate={scheme.navDate} />
    </GroupCard>
  );
}

export function CategoryDetailsCard(props: CardProps & { category: CategoryGroup }) {
  // The prop is renamed because the group has a field called category itself, the text that serves
  // as title, key and name.
  const { category: group, ...card } = props;
  const { category, schemeCategory, schemeCount } = group;
  return (
    <GroupCard
      {...card}
      group={group}
      cardKey={category || "unknown"}
      title={category}
      subtitle={`${schemeCategory || "N/A"} | ${schemeCount} Schemes`}
      columns={[
        ["schemeName", "35%"],
        ["investorName", "22%"],
        ["marketValue", "16%"],
        ["gainLoss", "14%"],
        ["absoluteReturn", "13%"],
      ]}
      source="category_card"
      realizedContext={{ kind: "category", name: category, accountCount: accountsIn(group) }}
    />
  );
}

/**
 * GroupCard compares its key strictly with targetCardId, a string, so the numeric id has to become
 * one; otherwise the card would never open as the target.
 */
export function AMCDetailsCard({ amc, ...card }: CardProps & { amc: FundHouseGroup }) {
  const { amcId, amcName, schemeCategoryBreakdown } = amc;
  return (
    <GroupCard
      {...card}
      group={amc}
      cardKey={String(amcId ?? "unknown")}
      title={amcName}
      subtitle={schemeCategoryBreakdown}
      columns={[
        ["schemeName", "30%"],
        ["investorName", "20%"],
        ["marketValue", "17%"],
        ["gainLoss", "17%"],
        ["absoluteReturn", "16%"],
      ]}
      source="amc_card"
      realizedContext={{ kind: "amc", name: amcName, accountCount: accountsIn(amc) }}
    />
  );
}

/**
 * Counts owners, not folios: three folios of two family members give 2. The account card does
 * without it, as its folios are one account's.
 */
const accountsIn = (group: SchemeGroup | CategoryGroup | FundHouseGroup) =>
  countFamilyAccountsInFolios(group.folios);

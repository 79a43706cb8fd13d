/** A group of holdings as a card: who or what it is, its figures, and its folios when it is opened. */
import type {
  AccountGroup,
  CategoryGroup,
  FundHouseGroup,
  GroupFolio,
  SchemeGroup,
} from "../../../../common/records/funds";

interface CardProps {
  /** Called with the folio of a clicked row. */
  onViewFolioDetail(folio: GroupFolio): void;
  /** The card with this key opens and comes into view. */
  targetCardId: string | null;
}

interface AccountCardProps extends CardProps {
  account: AccountGroup;
  /** Only for the folios that belong to nobody. */
  onLinkUnlinked?(): void;
}

export function AccountDetailsCard({ account }: AccountCardProps) {
  return <section>{account.accountName}</section>;
}

export function SchemeDetailsCard({ scheme }: CardProps & { scheme: SchemeGroup }) {
  return <section>{scheme.schemeName}</section>;
}

export function CategoryDetailsCard({ category }: CardProps & { category: CategoryGroup }) {
  return <section>{category.category}</section>;
}

export function AMCDetailsCard({ amc }: CardProps & { amc: FundHouseGroup }) {
  return <section>{amc.amcName}</section>;
}

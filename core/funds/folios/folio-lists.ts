/** The folios as the user picks them, to delete them or to say whose they are. */
import { DecimalMath } from "../../../common/money";
import type {
  FolioDeleteEntry,
  FolioDeleteGroup,
  LinkableFolio,
} from "../../../common/records/funds";
import { byExactLetters } from "../../../common/text";
import { getAccountsSummary, selectAccounts } from "../portfolio/accounts";
import { detailsOf, type Holding } from "../portfolio/holding";
import { PortfolioRepository } from "../portfolio/portfolio-repository";
import { folioWorth } from "../portfolio/worth";

const { add } = DecimalMath;
const repository = new PortfolioRepository();

export function getFolioGroupsForDelete(): FolioDeleteGroup[] {
  const accounts = getAccountsSummary();
  const entryOf = entriesFor(accounts.flatMap(({ folioIds }) => folioIds));
  return accounts.map(({ identifier, type, name, metadata, folioIds }) => {
    const folios = repository.listHoldings(folioIds).map(entryOf);
    return {
      identifier,
      type,
      name,
      profileId: metadata?.profileId ?? null,
      folios,
      folioCount: folios.length,
      marketValue: folios.reduce((sum, folio) => add(sum, folio.marketValue), 0),
      transactionCount: folios.reduce((sum, folio) => sum + folio.transactionCount, 0),
    };
  });
}

export function getFoliosForLink(identifiers: readonly string[]): LinkableFolio[] {
  const folioIds = selectAccounts(identifiers).flatMap((account) => account.folioIds);
  const entryOf = entriesFor(folioIds);
  return repository
    .listHoldings(folioIds)
    .map((holding) => ({
      ...entryOf(holding),
      profileId: holding.profile_id,
      profileName: holding.profile_name,
    }))
    .sort(
      (a, b) =>
        byExactLetters.compare(a.schemeName, b.schemeName) ||
        byExactLetters.compare(a.folioNumber, b.folioNumber),
    );
}

function entriesFor(folioIds: readonly number[]): (holding: Holding) => FolioDeleteEntry {
  const counts = repository.countTransactions(folioIds);
  return (holding) => ({
    id: holding.id,
    folioNumber: holding.folio_number,
    isin: holding.isin,
    schemeName: holding.scheme_name,
    amcName: holding.amc_name,
    investorName: holding.investor_name,
    folioPan: holding.pan,
    folioEmail: holding.email,
    marketValue: folioWorth(detailsOf(holding)).currentMarketValue,
    transactionCount: counts.get(holding.id) ?? 0,
  });
}

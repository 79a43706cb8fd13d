/** The investors, fund houses and schemes that a statement named, each with what became of it. */
import type {
  SaveOutcome,
  StatementProcessingResult,
} from "../../../../../common/records/statements";
import { codeLabelOf } from "../../../fund-texts";
import { eachOutcome, ResultList, ResultRow } from "./result-parts";

/**
 * Turns three parts of a processed statement into lists of ResultRow. Investors and AMCs are
 * records whose key is part of the label, so their entries are used directly. Schemes are nested
 * by fund house and status, so they pass through eachOutcome first.
 */
interface InvestorAccountSectionProps {
  /** By PAN. */
  investorAccounts: Record<string, SaveOutcome & { name: string }>;
}

/**
 * Spreading the account hands status and changes to the row. The name goes along with them, but
 * the row doesn't read it, so it is printed in the label instead.
 */
export function InvestorAccountSection({ investorAccounts }: InvestorAccountSectionProps) {
  return (
    <ResultList>
      {Object.entries(investorAccounts).map(([pan, account]) => (
        <ResultRow key={pan} {...account}>
          {pan} - {account.name}
        </ResultRow>
      ))}
    </ResultList>
  );
}

export function AMCSection({ amcs }: Pick<StatementProcessingResult, "amcs">) {
  return (
    <ResultList>
      {Object.entries(amcs).map(([name, outcome]) => (
        <ResultRow key={name} {...outcome}>
          {name}
        </ResultRow>
      ))}
    </ResultList>
  );
}

/**
 * The fields used for the label and the key are taken out first, and the rest goes to the row as
 * its outcome. Fund house and ISIN together make the key, so the same ISIN under two houses still
 * gives two distinct rows.
 */
export function SchemeSection({ schemes }: Pick<StatementProcessingResult, "schemes">) {
  return (
    <ResultList>
      {eachOutcome(schemes).map(({ fundHouse, name, isin, ...outcome }) => (
        <ResultRow key={`${fundHouse} ${isin}`} {...outcome}>
          {name} ({codeLabelOf(isin)}: {isin})
        </ResultRow>
      ))}
    </ResultList>
  );
}

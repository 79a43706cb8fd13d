/** The cards of life, health and vehicle policies. */
import Box from "@mui/material/Box";
import Chip from "@mui/material/Chip";
import type { ReactNode } from "react";
import { daysUntil } from "../../../common/dues/due-dates";
import {
  getEffectivePremiumDueDate,
  getRenewalDate,
  INSURANCE_PREMIUM_DUE_SOON_DAYS,
  isPolicyExpired,
  isPremiumDueWithinDays,
  normalizeFrequency,
} from "../../../common/dues/policies";
import type { InsurancePolicy } from "../../../common/records/insurance";
import { PeopleCoveredRow } from "../../shell/people/covered-people";
import { ReadOnlyMemberChips } from "../../shell/people/read-only-members";
import { Amount } from "../../shell/records/amount";
import { MetricCell } from "../../shell/records/details";
import { CardMetrics, RecordCard, StatusChip } from "../../shell/records/record-card";
import type { CardProps } from "../../shell/records/record-page";
import { linkedMembers } from "../../shell/records/values";
import { DueStatus } from "../dues";
import { linkedVehicleNames } from "../vehicles/vehicle-links";
import type { InsuranceRows, Named } from "./insurance-page";
import { renderPremiumDueValue } from "./premium-due";
import { formatPremiumFrequencySuffix } from "./premium-frequency";
import { formatVehiclePolicyType } from "./vehicle-policy-types";

/**
 * Without isRenewed this card goes by the date of the premium alone. Insured members and nominees
 * come out of the same links and are told apart only by the word given to linkedMembers.
 */
export function LifeInsurancePolicyCard(props: CardProps<InsuranceRows, "life", Named>) {
  const { row, profilesById } = props;
  return (
    <PolicyCard {...props} policy={row.policy} kind="Life insurance" cover="Sum assured">
      <Box sx={{ gridColumn: 1 }}>
        <CardMetrics shares={SHARES}>
          <PeopleCoveredRow
            label="Insured members"
            profileIds={linkedMembers(row.links, "insured")}
            profilesById={profilesById}
          />
          <PeopleCoveredRow
            label="Nominees"
            profileIds={linkedMembers(row.links, "nominee")}
            profilesById={profilesById}
            showPrimary={false}
          />
        </CardMetrics>
      </Box>
    </PolicyCard>
  );
}

/**
 * A health policy is renewed, so a renewal date, where there is one, goes before that of the
 * premium.
 */
export function HealthInsurancePolicyCard(props: CardProps<InsuranceRows, "health", Named>) {
  const { row, profilesById } = props;
  return (
    <PolicyCard
      {...props}
      policy={row.policy}
      kind="Health insurance"
      cover="Sum insured"
      isRenewed
    >
      <PeopleCoveredRow
        label="Covered members"
        profileIds={linkedMembers(row.links, "insured")}
        profilesById={profilesById}
      />
    </PolicyCard>
  );
}

export function VehicleInsurancePolicyCard(props: CardProps<InsuranceRows, "vehicle", Named>) {
  const { row, others } = props;
  const { policy, vehicleLinks } = row;
  // The policy has only links to its vehicles; their names come from the list that the page loads
  // beside the policies. When no name is found, `below` is false and nothing is drawn, not even
  // "Covers:".
  const covered = linkedVehicleNames(vehicleLinks, others.vehicles.rows);
  return (
    <PolicyCard
      {...props}
      policy={policy}
      kind="Vehicle insurance"
      type={policy.policy_type && formatVehiclePolicyType(policy.policy_type)}
      cover="IDV"
      coverInFull="Insured declared value"
      isRenewed
      below={
        covered.length > 0 && (
          <Box component="span" sx={covers}>
            Covers:
            <ReadOnlyMemberChips items={covered.map((name) => ({ key: name, label: name }))} />
          </Box>
        )
      }
    />
  );
}

/**
 * Takes from the page's card props only what does not depend on the kind of row. The three cards
 * pass all of theirs on, and the rest goes unused.
 */
type PolicyCardProps = Pick<CardProps<InsuranceRows, never, Named>, "moment" | "actions"> & {
  policy: InsurancePolicy;
  kind: string;
  /** What of its kind it is. */
  type?: string | null;
  /** What the insured amount is called. */
  cover: string;
  /**
   * Labels the amount where `cover` is an abbreviation, as with "IDV"; left out, `cover` itself is
   * used.
   */
  coverInFull?: string;
  /** It ends with its term, unless the next one is paid. */
  isRenewed?: true;
  /** Stands under the line that says what it is. */
  below?: ReactNode;
  children?: ReactNode;
};

function PolicyCard(props: PolicyCardProps) {
  const {
    policy,
    kind,
    type,
    cover,
    coverInFull = cover,
    isRenewed,
    below,
    moment,
    actions,
    children,
  } = props;
  // Null for life policies, which never ask for a renewal. The same moment goes into each date
  // question below, so the status, the due date and the highlight cannot disagree about what day
  // it is.
  const renewal = isRenewed ? getRenewalDate(policy, moment) : null;
  // The renewal wins over the premium whenever there is one.
  const dueDate = renewal ?? getEffectivePremiumDueDate(policy, moment);
  // A renewal date counts as due soon merely by being there, so how early it appears is up to
  // getRenewalDate; a premium is measured against the limit. If the renewal is 12 days away, the
  // corner reads "Due in 12 days". DueStatus looks at `ended` only when days is null, so a number
  // of days also goes before "Expired", and "Active" is left for when neither applies.
  const isDueSoon =
    renewal !== null || isPremiumDueWithinDays(policy, INSURANCE_PREMIUM_DUE_SOON_DAYS, moment);
  const frequency = normalizeFrequency(policy.premium_frequency);
  // A single premium has no period, so its amount stands without a suffix. The comparison needs
  // the normalized word, not the one in the record.
  const isPaidOnce = frequency === "single_premium";
  return (
    <RecordCard
      name={policy.display_name}
      meta={
        <>
          {[policy.insurer?.trim(), kind].filter(Boolean).join(" · ")}
          {type && <Chip size="small" variant="outlined" label={type} sx={{ ml: 1 }} />}
          {below}
        </>
      }
      status={
        <DueStatus
          days={isDueSoon && dueDate ? daysUntil(dueDate, moment) : null}
          ended={isPolicyExpired(policy, moment) && <StatusChip label="Expired" color="error" />}
        />
      }
      needsAttention={isDueSoon}
      actions={actions}
    >
      <CardMetrics shares={SHARES}>
        <MetricCell
          label={cover}
          value={<Amount label={coverInFull} value={policy.sum_assured ?? 0} />}
        />
        <MetricCell
          label="Premium"
          value={
            <Amount
              label="Premium"
              value={policy.premium_amount ?? 0}
              per={isPaidOnce ? undefined : formatPremiumFrequencySuffix(frequency)}
            />
          }
        />
        <MetricCell
          label="Premium due"
          value={renderPremiumDueValue(frequency, dueDate, isDueSoon)}
        />
      </CardMetrics>
      {children}
    </RecordCard>
  );
}

/**
 * Shared by the metrics of each card and the members' row of the life card, so that both divide
 * their width alike. It can stand below the components because they read it only when they render,
 * after the module has loaded.
 */
const SHARES = "1.4fr 1.4fr 0.8fr";

/**
 * Wraps, so that a policy with many vehicles continues on further lines.
 */
const covers = { display: "flex", alignItems: "center", flexWrap: "wrap", gap: 0.75, mt: 0.5 };

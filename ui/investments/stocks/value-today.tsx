import type { DayChange } from "../../../common/records/household";
import { DayChangeLine } from "../../shell/charts/day-change";
import { formatCurrencyLong, getReturnColor } from "../../shell/formats/money";
import { maskCurrencyForDisplay } from "../../shell/privacy/masking";
import { usePrivacy } from "../../shell/privacy/privacy-provider";
import { Hint } from "../../shell/records/amount";
import { InsuranceDetailText, InsuranceDetailValue } from "../../shell/records/details";

interface ValueTodayProps extends FullAmountProps {
  dayChange: DayChange | null;
}

/** What something is worth, and how that changed since the day before. */
export function ValueToday({ dayChange, ...amount }: ValueTodayProps) {
  return (
    <InsuranceDetailValue
      label={amount.label}
      value={
        <div>
          <FullAmount {...amount} />
          <DayChangeLine dayChange={dayChange} />
        </div>
      }
    />
  );
}

interface FullAmountProps {
  label: string;
  value: number | null;
}

function FullAmount({ label, value }: FullAmountProps) {
  const { isDataHidden } = usePrivacy();
  if (value === null)
    return <InsuranceDetailText sx={{ color: "text.secondary" }}>—</InsuranceDetailText>;
  const text = formatCurrencyLong(value);
  return (
    <Hint text={`${label}: ${text}`}>
      <InsuranceDetailText sx={{ color: getReturnColor(value) }}>
        {maskCurrencyForDisplay(text, isDataHidden)}
      </InsuranceDetailText>
    </Hint>
  );
}

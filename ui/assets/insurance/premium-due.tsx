/** When the next premium of a policy is due, as its card shows it. */
import Typography from "@mui/material/Typography";
import { insuranceListMetricTextSx } from "../../shell/records/look";
import { DueDate } from "../dues";

/** The key is that of a premium frequency. */
export function renderPremiumDueValue(
  frequencyKey: string,
  dueDate: string | null,
  isDueSoon: boolean,
) {
  if (frequencyKey === "single_premium")
    return <Typography sx={insuranceListMetricTextSx}>Single premium</Typography>;
  return <DueDate date={dueDate} isSoon={isDueSoon} />;
}

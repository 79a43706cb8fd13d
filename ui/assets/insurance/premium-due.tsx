/** When the next premium of a policy is due, as its card shows it. */
import Typography from "@mui/material/Typography";
import { fmtIsoDate } from "../../shell/records/values";

/** The key is that of a premium frequency; the colour is for a date that is near. */
export function renderPremiumDueValue(
  frequencyKey: string,
  dueDate: string | null,
  isDueSoon: boolean,
  dueSoonColour: string,
) {
  const [text, colour] =
    frequencyKey === "single_premium"
      ? ["Single premium", "text.primary"]
      : dueDate
        ? [fmtIsoDate(dueDate), isDueSoon ? dueSoonColour : "text.primary"]
        : ["—", "text.secondary"];
  return (
    <Typography
      sx={{ fontSize: "body2.fontSize", fontWeight: 500, lineHeight: 1.3, color: colour }}
    >
      {text}
    </Typography>
  );
}

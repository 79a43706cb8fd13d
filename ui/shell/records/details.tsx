/** The read-only blocks of record dialogs, and the same label over a value on cards. */
import Box from "@mui/material/Box";
import type { SxProps, Theme } from "@mui/material/styles";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import { InlineSensitiveIdentifier, SensitiveCurrency } from "../privacy/sensitive-data";
import { together } from "../theme/together";
import { insuranceDetailValueSx, insuranceFieldLabelSx, insuranceFormSectionTitleSx } from "./look";

/** Side by side in equal widths; below each other where the dialog itself has no room for that. */
export function InsuranceFieldRow({ children }: { children: ReactNode }) {
  return (
    <Box
      sx={{
        display: "flex",
        flexWrap: "wrap",
        alignItems: "flex-start",
        columnGap: 2,
        rowGap: 2.75,
        "& > *": { flex: "1 1 160px", minWidth: 0 },
      }}
    >
      {children}
    </Box>
  );
}

export function InsuranceFormSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Box
      component="section"
      aria-label={title}
      sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 2 }}
    >
      <Typography component="h3" sx={insuranceFormSectionTitleSx}>
        {title}
      </Typography>
      {children}
    </Box>
  );
}

interface LabelledValue {
  label: string;
  value: ReactNode;
}

export function InsuranceDetailValue({ label, value }: LabelledValue) {
  return (
    <Box
      role="group"
      aria-label={label}
      sx={{ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 0.25 }}
    >
      <Typography sx={insuranceFieldLabelSx}>{label}</Typography>
      {value}
    </Box>
  );
}

/** May be cut where its card ends. */
export function MetricCell({ label, value }: LabelledValue) {
  return (
    <Box sx={{ minWidth: 0 }}>
      <Typography noWrap sx={insuranceFieldLabelSx}>
        {label}
      </Typography>
      {value}
    </Box>
  );
}

interface DetailProps<Value> {
  children: Value;
  sx?: SxProps<Theme>;
}

export function InsuranceDetailText({ children, sx }: DetailProps<ReactNode>) {
  return (
    <Typography component="div" sx={together(insuranceDetailValueSx, sx)}>
      {children}
    </Typography>
  );
}

/** A text under its label; "—" when there is none. */
export function DetailRow({ label, children, sx }: DetailProps<ReactNode> & { label: string }) {
  return (
    <InsuranceDetailValue
      label={label}
      value={<InsuranceDetailText sx={sx}>{children || "—"}</InsuranceDetailText>}
    />
  );
}

/** An amount as it is written, "—" too: privacy mode doesn't even tell whether there is one. */
export function InsuranceDetailCurrency({ children, sx }: DetailProps<string>) {
  return <SensitiveCurrency value={children} sx={together(insuranceDetailValueSx, sx)} />;
}

export function InsuranceDetailIdentifier({ children }: { children: string }) {
  const text = children.trim();
  return (
    <InsuranceDetailText>
      {text ? <InlineSensitiveIdentifier value={text} /> : "—"}
    </InsuranceDetailText>
  );
}

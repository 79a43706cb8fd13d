/** Texts that mask themselves while privacy mode is on. */
import Typography, { type TypographyProps } from "@mui/material/Typography";
import type { CSSProperties, ReactNode } from "react";
import { together } from "../theme/together";
import { getDisplayValue, MASKED_AMOUNT, type SensitiveValueType } from "./masking";
import { usePrivacy } from "./privacy-provider";

/**
 * "children" is taken out because the text comes in as value, where it can be masked before it is
 * drawn.
 */
interface SensitiveDataProps extends Omit<TypographyProps, "children"> {
  /**
   * Give a plain text for the types "email" and "pan": their masks are made from its string form,
   * which an element doesn't have.
   */
  value: ReactNode;
  type?: SensitiveValueType;
}

/** A value with a line or a cell of its own. */
export function SensitiveData({ value, type = "text", sx, ...settings }: SensitiveDataProps) {
  const { isDataHidden } = usePrivacy();
  if (!isDataHidden) {
    return (
      <Typography {...settings} sx={together({ fontVariantNumeric: "tabular-nums" }, sx)}>
        {value}
      </Typography>
    );
  }
  // Only these two go through their own mask here; each other type, names and phones included,
  // reads "****". So "ABCDE1234F" shows as "AB∗∗∗∗∗∗∗∗4F" when its type is "pan", but as "****"
  // when it is "identifier".
  const keepsItsShape = type === "email" || type === "pan";
  return (
    <Typography {...settings} sx={together(maskedText, sx)}>
      {keepsItsShape ? getDisplayValue(value, type, true) : MASKED_AMOUNT}
    </Typography>
  );
}

/** As large as the value it stands for, so that nothing moves when privacy mode changes. */
const maskedText = {
  fontFamily: "monospace",
  letterSpacing: "0.1em",
  fontVariantNumeric: "tabular-nums",
  color: ({ palette }: { palette: { mode: string } }) =>
    palette.mode === "dark" ? "rgba(255, 255, 255, 0.7)" : "rgba(0, 0, 0, 0.6)",
} as const;

/**
 * The type stands after the spread, so nothing in the props can replace it.
 */
export function SensitiveCurrency(props: Omit<SensitiveDataProps, "type">) {
  return <SensitiveData {...props} type="currency" />;
}

interface InlineProps {
  value: string;
  style?: CSSProperties;
}

/** Inside a running sentence the mask takes its whole look from the words around it. */
const maskedInline: CSSProperties = {
  color: "inherit",
  font: "inherit",
  letterSpacing: "inherit",
  verticalAlign: "baseline",
};

/**
 * Unlike SensitiveData it uses the mask of every type. While hidden, maskedInline is spread last
 * and wins over the caller's colour, font and spacing; the rest of the style stays.
 */
function Inline({ value, style, type }: InlineProps & { type: SensitiveValueType }) {
  const { isDataHidden } = usePrivacy();
  if (!isDataHidden) return <span style={style}>{value}</span>;
  return <span style={{ ...style, ...maskedInline }}>{getDisplayValue(value, type, true)}</span>;
}

export const InlineSensitiveIdentifier = (props: InlineProps) => (
  <Inline {...props} type="identifier" />
);
/**
 * This and the next three are the same component under other names, so a change to
 * InlineSensitiveIdentifier reaches all of them. Blanks are removed before masking: "ABCDE 1234F"
 * ends in 4F.
 */
export const InlineSensitivePAN = InlineSensitiveIdentifier;
export const InlineSensitiveEstablishmentName = InlineSensitiveIdentifier;
export const InlineSensitiveEstablishmentId = InlineSensitiveIdentifier;
export const InlineSensitiveLoginId = InlineSensitiveIdentifier;

export const InlineSensitivePhone = (props: InlineProps) => <Inline {...props} type="phone" />;
/**
 * The phone mask drops everything but digits before it keeps the first and last two, so a value
 * with letters would lose them.
 */
export const InlineSensitiveUAN = InlineSensitivePhone;

export const InlineSensitiveName = (props: InlineProps) => <Inline {...props} type="name" />;
export const InlineSensitiveEmail = (props: InlineProps) => <Inline {...props} type="email" />;

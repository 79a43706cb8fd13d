/** A table whose edges stand in line with the text around it. */
export const flushTable = {
  fontVariantNumeric: "tabular-nums",
  "& th, & td": { px: 1 },
  "& tr > :first-of-type": { pl: 0 },
  "& tr > :last-child": { pr: 0 },
};

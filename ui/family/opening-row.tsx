/** A row of a list that opens with a click anywhere beside its buttons, and by its name with the keyboard. */
import Box from "@mui/material/Box";
import type { SxProps, Theme } from "@mui/material/styles";
import type { HTMLAttributes, ReactNode } from "react";
import { vaultRowLook } from "../shell/papers/vault-rows";
import { together } from "../shell/theme/together";

interface OpeningRowProps extends HTMLAttributes<HTMLDivElement> {
  onOpen(): void;
  sx?: SxProps<Theme>;
  children: ReactNode;
}

export function OpeningRow({ onOpen, sx, ...row }: OpeningRowProps) {
  return (
    // The name's click arrives here like any other. The second one of a double click would already
    // fall on what the first one has opened.
    <Box
      {...row}
      onClick={({ detail }) => detail < 2 && onOpen()}
      sx={together(vaultRowLook, sx)}
    />
  );
}

export const RowName = ({ children }: { children: string }) => (
  <Box component="button" type="button" sx={nameButton}>
    {children}
  </Box>
);

const nameButton = {
  all: "unset",
  display: "block",
  maxWidth: "100%",
  overflow: "hidden",
  textOverflow: "ellipsis",
  cursor: "pointer",
  borderRadius: 0.5,
  "&:focus-visible": {
    outline: ({ custom }: Theme) => `2px solid ${custom.config.colors.border.focus}`,
    outlineOffset: -2,
  },
};

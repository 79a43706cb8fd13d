/** How the files and folders of the vault look in every list. */
import Box from "@mui/material/Box";
import type { Theme } from "@mui/material/styles";
import Tooltip from "@mui/material/Tooltip";
import Typography from "@mui/material/Typography";
import type { ReactNode } from "react";
import type { VaultDocument } from "../../../common/records/documents";
import { formatTimestampLong } from "../formats/dates";
import { MinimalistIcon } from "../icons";
import { getContentCardSxNoHover } from "../page/content-card";
import { vaultFileCaption, vaultFileIconTint, vaultFolderIconTint } from "./file-texts";

interface VaultRowTextProps {
  kind: "file" | "folder";
  name: ReactNode;
  caption: string;
  /** When it was added or last changed; shown in full under the pointer. */
  since?: string;
}

export function VaultRowText({ kind, name, caption, since }: VaultRowTextProps) {
  const isFile = kind === "file";
  const below = (
    <Typography component="p" variant="caption" noWrap sx={{ width: "fit-content" }}>
      {caption}
    </Typography>
  );
  return (
    <Box sx={{ flex: 1, minWidth: 0, display: "flex", alignItems: "center", gap: 1.5 }}>
      <Box sx={[mark, isFile ? vaultFileIconTint : vaultFolderIconTint]} aria-hidden>
        <MinimalistIcon name={isFile ? "file-text" : "folder"} size="base" />
      </Box>
      <Box sx={{ minWidth: 0 }}>
        <Typography noWrap sx={{ fontSize: "0.875rem", fontWeight: "fontWeightMedium" }}>
          {name}
        </Typography>
        {since ? (
          <Tooltip title={formatTimestampLong(since)} describeChild>
            {below}
          </Tooltip>
        ) : (
          below
        )}
      </Box>
    </Box>
  );
}

export function VaultFileText({ doc, name }: { doc: VaultDocument; name?: ReactNode }) {
  return (
    <VaultRowText
      kind="file"
      name={name ?? doc.originalFilename}
      caption={vaultFileCaption(doc)}
      since={doc.createdAt}
    />
  );
}

const mark = {
  flexShrink: 0,
  display: "grid",
  placeItems: "center",
  width: 34,
  height: 34,
  borderRadius: 1,
};

/** One box around all rows, with a line between any two. */
export const vaultListLook = (theme: Theme) => ({
  ...getContentCardSxNoHover(theme),
  overflow: "hidden",
  "&& > * + *": { borderTop: `1px solid ${theme.palette.divider}` },
});

export const vaultRowLook = ({ palette }: Theme) => ({
  display: "flex",
  alignItems: "center",
  gap: 1,
  width: "100%",
  px: 2,
  py: 1.25,
  textAlign: "left",
  cursor: "pointer",
  "&:hover": { backgroundColor: palette.surface.hover },
});

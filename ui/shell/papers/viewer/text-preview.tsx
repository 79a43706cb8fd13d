/** A text as it is, in letters of one width. */
import Box from "@mui/material/Box";
import Typography from "@mui/material/Typography";
import { useMemo } from "react";
import { TEXT_PREVIEW_MAX_BYTES } from "../preview-measures";

export function TextPreviewView({ data }: { data: Uint8Array }) {
  const text = useMemo(
    () => (data.length > TEXT_PREVIEW_MAX_BYTES ? null : new TextDecoder().decode(data)),
    [data],
  );
  if (text === null) return <TextTooLarge bytes={data.length} />;
  return (
    <Box component="pre" sx={block}>
      {text}
    </Box>
  );
}

export function TextTooLarge({ bytes }: { bytes: number }) {
  return (
    <Typography variant="body2" sx={{ m: "auto" }}>
      File too large to preview ({Math.round(bytes / 1024)} KB). Download to view.
    </Typography>
  );
}

const block = {
  m: 0,
  fontFamily: "monospace",
  fontSize: "0.8125rem",
  lineHeight: 1.6,
  whiteSpace: "pre-wrap",
  overflowWrap: "anywhere",
};

/** Words on and beside coloured marks: always readable, and never longer than their room. */
import { getContrastRatio, lighten, type Theme } from "@mui/material/styles";
import { darkenColor } from "../theme/colours";
import { themeColors } from "../theme/tokens";

const WHITE = "#FFFFFF";
const DARK = themeColors.light.text.primary;

/** White or dark, whichever stands out more on this colour. */
export function readableOn(fill: string): string {
  return getContrastRatio(WHITE, fill) > getContrastRatio(DARK, fill) ? WHITE : DARK;
}

/** A mark's colour for words on the page, deeper by as much as it takes to read them. */
export function readableShade(colour: string, { palette }: Theme): string {
  let shade = colour;
  while (getContrastRatio(shade, palette.background.paper) < 4.5)
    shade = palette.mode === "dark" ? lighten(shade, 0.1) : darkenColor(shade, 0.1);
  return shade;
}

const pen = globalThis.document?.createElement("canvas").getContext("2d");

export interface TextLook {
  fontSize: number;
  fontWeight: number;
}

/** Pixels. */
export function widthOf(text: string, { fontSize, fontWeight }: TextLook, theme: Theme): number {
  if (!pen) return text.length * fontSize * 0.55;
  pen.font = `${fontWeight} ${fontSize}px ${theme.typography.fontFamily}`;
  return pen.measureText(text).width;
}

/** Ends in "…" where there is no room for more. */
export function fitted(text: string, room: number, look: TextLook, theme: Theme): string {
  if (widthOf(text, look, theme) <= room) return text;
  let end = text.length - 1;
  while (end > 0 && widthOf(`${text.slice(0, end).trimEnd()}…`, look, theme) > room) end--;
  return end > 0 ? `${text.slice(0, end).trimEnd()}…` : "";
}

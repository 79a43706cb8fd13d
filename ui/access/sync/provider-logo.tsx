/** The mark of a sign-in or storage provider, as the core sends it or as the pages know it. */
import Box from "@mui/material/Box";
import { DEFAULT_LOGOS } from "../../shell/branding";

interface Marked {
  logoSvg?: string;
}

interface ProviderLogoProps {
  /** An id in any case, or a record that brings its mark. */
  provider: string | Marked;
  size?: number;
  providerInfo?: Marked | null;
  providerInfoMap?: Record<string, Marked>;
}

export function ProviderLogo({ size = 18, ...props }: ProviderLogoProps) {
  const logoSvg = findLogo(props);
  if (!logoSvg) return null;
  // As an image the mark can do nothing but be seen, wherever it came from.
  const source = `data:image/svg+xml,${encodeURIComponent(logoSvg)}`;
  return (
    <Box component="img" src={source} alt="" sx={{ display: "block", width: size, height: size }} />
  );
}

function findLogo({ provider, providerInfo, providerInfoMap }: ProviderLogoProps) {
  if (typeof provider !== "string") return provider.logoSvg;
  const id = provider.toLowerCase();
  return providerInfo?.logoSvg || providerInfoMap?.[id]?.logoSvg || DEFAULT_LOGOS[id]?.logoSvg;
}

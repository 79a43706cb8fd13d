/** The icon of the website that a credential is for, or a lock. */
import Box from "@mui/material/Box";
import { alpha, type Theme } from "@mui/material/styles";
import { useState } from "react";
import { desktopBridge } from "../../shell/bridge/desktop-shell";
import { MinimalistIcon } from "../../shell/icons";

/** People leave out the scheme, also of an address that names another one further on. */
export function fullAddress(url: string): string {
  const address = url.trim();
  return /^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `https://${address}`;
}

function getHostFromUrl(url: string | null): string | null {
  const address = url?.trim() && fullAddress(url);
  return address && URL.canParse(address) ? new URL(address).hostname || null : null;
}

/** One for each icon service, in the order in which they are tried. */
const FAVICON_SOURCES = [
  (host: string) => `/s2/favicons?domain=${host}&sz=64`,
  (host: string) => `/ip3/${host}.ico`,
];

interface CredentialAvatarProps {
  url: string | null;
  /** Large on the credential's own page, small in the list. */
  isLarge?: boolean;
}

export function CredentialAvatar({ url, isLarge = false }: CredentialAvatarProps) {
  const host = getHostFromUrl(url);
  return (
    <Box sx={(theme) => tile(theme, isLarge)}>
      {host ? <SiteIcon key={host} host={host} /> : <Lock />}
    </Box>
  );
}

function SiteIcon({ host }: { host: string }) {
  const [tried, setTried] = useState(0);
  const service = desktopBridge()?.iconServices[tried];
  const source = FAVICON_SOURCES[tried];
  if (!service || !source) return <Lock />;
  return (
    <img
      key={tried}
      src={service + source(host)}
      alt=""
      referrerPolicy="no-referrer"
      onError={() => setTried(tried + 1)}
      style={{ width: "100%", height: "100%", objectFit: "cover" }}
    />
  );
}

const Lock = () => <MinimalistIcon name="lock" size="base" />;

const tile = ({ palette, custom }: Theme, isLarge: boolean) => ({
  flexShrink: 0,
  display: "grid",
  placeItems: "center",
  overflow: "hidden",
  width: isLarge ? 48 : 36,
  height: isLarge ? 48 : 36,
  borderRadius: custom.borderRadius.md,
  ...(isLarge
    ? { color: palette.text.secondary, backgroundColor: palette.action.hover }
    : { color: palette.secondary.main, backgroundColor: alpha(palette.secondary.main, 0.1) }),
});

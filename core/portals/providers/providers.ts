/** The four portals. */
import type { PortalProvider } from "../../../common/records/portals";
import { cams } from "./cams";
import { cdsl } from "./cdsl";
import { epfo } from "./epfo";
import { nsdl } from "./nsdl";
import type { PortalProviderConfig } from "./provider";

const providers = new Map<string, PortalProviderConfig>(
  [cams, cdsl, nsdl, epfo].map((config) => [config.id, config]),
);

export function getPortalProvider(id: PortalProvider): PortalProviderConfig {
  const provider = providers.get(id);
  if (!provider)
    throw new Error(`Unknown portal provider: ${typeof id === "string" ? id : typeof id}`);
  return provider;
}

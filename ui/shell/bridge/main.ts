/**
 * Runs in the main window before the first script of every page: takes the raw way to the core out
 * of the pages' reach and leaves the bridge in its place.
 */
import { BRIDGE_NAME, buildBridge } from "../../../common/bridge/desktop-bridge";
import { type PageTransport, TRANSPORT_NAME } from "../../../common/bridge/transport";

const scope = globalThis as Record<string, unknown>;
const transport = scope[TRANSPORT_NAME] as PageTransport | undefined;
delete scope[TRANSPORT_NAME];
if (transport) publishBridge(transport);

function publishBridge(transport: PageTransport): void {
  const log = (level: string, ...values: unknown[]) => transport.send(`logger.${level}`, values);
  log("debug", "Bridge: starting");
  try {
    scope[BRIDGE_NAME] = freezeAll(buildBridge(transport));
    log("debug", "Bridge: requests and events exposed");
  } catch (error) {
    log("error", "Bridge: nothing exposed", error instanceof Error ? error.message : error);
  }
}

/** No page can replace a part of the bridge. */
function freezeAll<Value extends object>(value: Value): Value {
  for (const member of Object.values(value))
    if (typeof member === "object" && member !== null) freezeAll(member);
  return Object.freeze(value);
}

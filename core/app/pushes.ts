/** Sends the core's own notices to a window. */
import type { PushName, PushPayloads } from "../../common/bridge/pushes";
import type { AppWindow } from "../platform/platform";

/** False when there is no such window any more; the notice is lost then. */
export function pushTo<Name extends PushName>(
  window: AppWindow | null | undefined,
  name: Name,
  payload: PushPayloads[Name],
): boolean {
  if (!window || window.isDestroyed()) return false;
  void window.push(name, payload);
  return true;
}

/** The sheet that lies over a portal's page until people can use it. */
import type { PortalCover } from "../platform";

const ID = "zelvanti-cover";

/**
 * Puts the sheet over the document. It knows by itself when to say what: while the first page is being
 * waited for, the browser passes nothing on. `since` is when the waiting began.
 */
export function coverScript(cover: PortalCover, since: number): string {
  return `(${drawCover})(${JSON.stringify(ID)}, ${JSON.stringify(cover)}, ${since})`;
}

export const UNCOVER_SCRIPT = `(${removeCover})(${JSON.stringify(ID)})`;

/** Body and title stay untouched: they are read. */
function drawCover(id: string, { label, statuses }: PortalCover, since: number): void {
  if (document.getElementById(id)) return;
  const part = (style: string, text = "") => {
    const element = document.createElement("div");
    element.style.cssText = `all:initial;color:#475569;font:15px system-ui,sans-serif;${style}`;
    element.textContent = text;
    return element;
  };
  const ring = part(
    "width:36px;height:36px;box-sizing:border-box;border:3px solid #e2e8f0;border-top-color:#475569;border-radius:50%",
  );
  ring.animate({ transform: ["none", "rotate(360deg)"] }, { duration: 700, iterations: Infinity });
  // Always two lines high, so that nothing jumps when there is something to say.
  const status = part(
    "max-width:280px;height:40px;font-size:13px;line-height:20px;text-align:center",
  );
  for (const { afterMs, text } of statuses)
    setTimeout(() => status.replaceChildren(text), since + afterMs - Date.now());
  const sheet = part(
    "position:fixed;inset:0;z-index:2147483647;display:flex;flex-direction:column;gap:14px;align-items:center;justify-content:center;background:#f9fafb",
  );
  sheet.id = id;
  sheet.setAttribute("role", "status");
  sheet.append(ring, part("", label), status);
  if (document.documentElement) return document.documentElement.append(sheet);
  // Nothing of the page has arrived, and perhaps nothing will before the sheet is taken away.
  const begun = new MutationObserver(() => {
    begun.disconnect();
    if (!("isUncovered" in globalThis)) document.documentElement.append(sheet);
  });
  begun.observe(document, { childList: true });
}

function removeCover(id: string): void {
  Object.assign(globalThis, { isUncovered: true });
  document.getElementById(id)?.remove();
}

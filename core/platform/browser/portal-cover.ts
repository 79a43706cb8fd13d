/** The sheet that lies over a portal's page until people can use it. */
import type { PortalCover } from "../platform";

/** Puts the sheet over the document, or takes it away. Runs beside the page. */
export function coverScript(cover: PortalCover | null): string {
  return `(${drawCover})(${JSON.stringify(cover)})`;
}

/** Body and title stay untouched: they are read. */
function drawCover(cover: PortalCover | null): void {
  const world = globalThis as { wantedCover?: PortalCover | null };
  world.wantedCover = cover;
  const id = "zelvanti-cover";
  const present = document.getElementById(id);
  const status = present?.lastElementChild;
  if (cover && status) {
    status.textContent = cover.status;
    return;
  }
  present?.remove();
  if (!cover) return;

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
  const sheet = part(
    "position:fixed;inset:0;z-index:2147483647;display:flex;flex-direction:column;gap:14px;align-items:center;justify-content:center;background:#f9fafb",
  );
  sheet.id = id;
  sheet.setAttribute("role", "status");
  sheet.append(
    ring,
    part("", cover.label),
    // Always two lines high, so that nothing jumps when there is something to say.
    part(
      "max-width:280px;height:40px;font-size:13px;line-height:20px;text-align:center",
      cover.status,
    ),
  );
  if (document.documentElement) return document.documentElement.append(sheet);
  // The page has only just begun, and the sheet may be taken away before it goes on.
  const begun = new MutationObserver(() => {
    begun.disconnect();
    if (world.wantedCover === cover) document.documentElement.append(sheet);
  });
  begun.observe(document, { childList: true });
}

/** What people press while a portal's window opens, and after it has, goes nowhere but into its page. */
import { expect } from "vitest";
import { EventBroadcaster } from "../core/notices/event-broadcaster";
import { openPortal } from "../core/portals/windows/portal-windows";
import { activeWindow, press, testOnScreen, type } from "./own-screen";
import { closeByHand, eyes, portalPage } from "./steered-portals";

testOnScreen.each([
  ["cdsl", "#UserName", "cdsl-canceled"],
  ["nsdl", '[name="uid"]', "nsdl-canceled"],
  ["epfo", "#username", "epfo-canceled"],
  ["cams", '[formcontrolname="email_id"]', "cams-statement-canceled"],
] as const)(
  "a login typed at %s goes to no search engine",
  async (provider, selector, canceled) => {
    const shown: string[] = [];
    const session = await eyes.newBrowserCDPSession();
    session.on("Target.targetInfoChanged", ({ targetInfo }) => shown.push(targetInfo.url));
    await session.send("Target.setDiscoverTargets", { discover: true });

    let isOpening = true;
    const opened = openPortal(provider, null).finally(() => {
      isOpening = false;
    });
    while (isOpening) await press("a", "b", "Return");
    await opened;

    const page = await portalPage(provider);
    const field = page.locator(selector);
    await expect.poll(activeWindow).toContain(await page.title());
    await field.focus();
    await type("asha");
    await expect.poll(() => field.inputValue()).toBe("asha");

    // Asked for once more, a covered window comes to the front.
    await EventBroadcaster.getInstance().getMainWindow()?.focus();
    await expect.poll(activeWindow).toBe("Zelvanti");
    await openPortal(provider, null);
    await expect.poll(activeWindow).toContain(await page.title());
    await type(".rao");
    await expect.poll(() => field.inputValue()).toBe("asha.rao");

    // The portals' doubles have no certificates.
    expect(shown.filter((address) => address.startsWith("https:"))).toEqual([]);
    await closeByHand(page, canceled);
  },
);

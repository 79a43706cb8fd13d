/** However a password is typed at a portal, what is kept is what its field held. */
import { expect, test } from "vitest";
import { openPortal } from "../core/portals/windows/portal-windows";
import { signIn } from "./portal-sign-in";
import { portalPage, portals, seen } from "./steered-portals";

const KEYS = /^(Control|Shift|Tab|Space|Home|End|Arrow|Backspace)/;
/** Back in the password's field, the button lies one field ahead. */
const LOGIN = ["Tab", "Space", "Shift+Tab", "End"];

test.each<
  [how: string, steps: string[], kept: string, filledIn?: string, left?: string, at?: "blur"]
>([
  ["as it is", ["Neem-7"], "Neem-7"],
  ["anew over all of it", ["Nem-7", "Control+a", "Neem-7"], "Neem-7"],
  ["anew after its last word was taken off", ["Nem", "Control+Backspace", "Neem-7"], "Neem-7"],
  ["with a letter put in the middle", ["Nem-7", "Home", "ArrowRight", "e"], "Neem-7"],
  ["in two goes", ["Neem", "Shift+Tab", "Tab", "End", "-7"], "Neem-7"],
  ["with its last letter corrected", ["End", "Backspace", "7"], "Neem-7", "Neem-6"],
  ["not at all", [], "", "Neem-6"],
  ["with a letter taken back", ["ab", "Backspace", "c"], "ac"],
  ["on after a login", ["Neem", ...LOGIN, "-7"], "Neem-7"],
  ["on after a login with the stored one", [...LOGIN, "-7"], "Neem-7", "Neem"],
  ["behind what the page has put there", ["ac", ...LOGIN, "d"], "d", "", "****"],
  ["behind it, and taken back", ["ac", ...LOGIN, "d", "Backspace"], "ac", "", "****"],
  ["behind what stood there before the login", [...LOGIN, "d"], "d", "Neem", "8f3c", "blur"],
  ["anew where the page has emptied the field", ["Nem", ...LOGIN, "Neem-7"], "Neem-7", "", ""],
  ["with a letter corrected after a login", ["ab", ...LOGIN, "Backspace", "c"], "ac"],
  ["anew after a login, beginning the same", ["N", ...LOGIN, "Control+a", "Neem-7"], "Neem-7"],
  ["as before a letter was taken off", ["Neem-7", "Backspace", ...LOGIN, "Control+z"], "Neem-7"],
])("a password typed %s", async (_how, steps, kept, filledIn = "", left, at) => {
  portals.nsdl.leavesInField = left ?? null;
  portals.nsdl.changesFieldAt = at ?? "formdata";
  // The page stays for as long as its login isn't answered.
  const release = portals.hold("LogonAction");
  await openPortal("nsdl", { values: { username: "sita01", password: filledIn } });
  const page = await portalPage("nsdl");
  await expect.poll(() => page.locator('[name="uid"]').inputValue()).toBe("sita01");
  await page.locator("#pass").focus();
  for (const step of [...steps, "Tab", "Space"]) {
    const before = portals.requests().length;
    await (KEYS.test(step) ? page.keyboard.press(step) : page.keyboard.type(step));
    // A login is on its way before anything else happens.
    if (step === "Space")
      await expect.poll(() => portals.requests().length).toBeGreaterThan(before);
  }
  release();
  await page.locator("#otp").press("Enter");
  const credentials = { loginId: "sita01", password: kept };
  await expect.poll(() => seen).toMatchObject([["nsdl-payload-ready", { credentials }]]);
});

test("what was typed into a field that the page has replaced isn't kept for the stored password", async () => {
  const release = portals.hold("logo.png");
  const opened = openPortal("cdsl", { values: { username: "ravi01", password: "Neem-7" } });
  const page = await portalPage("cdsl");
  const field = page.locator("#tPassword");
  await field.pressSequentially("Ne");
  await field.evaluate((typed) => typed.replaceWith(typed.cloneNode()));
  release();
  await opened;
  await expect.poll(() => field.inputValue()).toBe("Neem-7");
  await signIn(page, "cdsl", {});
  const credentials = { loginId: "ravi01", password: "" };
  await expect.poll(() => seen).toMatchObject([["cdsl-payload-ready", { credentials }]]);
});

test.each([
  ["cdsl", "#UserName", "#tPassword", "#btn-login"],
  ["epfo", "#username", "#password", "#login"],
] as const)(
  "a password that %s refuses is filled in twice; then the cursor waits for the right one",
  async (provider, user, password, button) => {
    const values = { username: "sita01", uan: "sita01", password: "wrong" };
    await openPortal(provider, { values, loginMode: "username" });
    const page = await portalPage(provider);
    const field = page.locator(password);
    // Enter also presses the button, and is one login all the same.
    for (const send of [() => field.press("Enter"), () => page.locator(button).click()]) {
      await expect.poll(() => field.inputValue()).toBe("wrong");
      const isBack = page.waitForEvent("load");
      await send();
      await isBack;
    }
    await page.locator(`${password}:focus`).waitFor();
    expect([await page.locator(user).inputValue(), await field.inputValue()]).toEqual([
      "sita01",
      "",
    ]);
    await page.keyboard.type("Neem-7");
    await page.keyboard.press("Enter");
    if (provider === "cdsl") await page.locator("#otp").press("Enter");
    await expect.poll(() => JSON.stringify(seen)).toContain('"password":"Neem-7"');
  },
);

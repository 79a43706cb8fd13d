import { expect, test } from "vitest";
import { createMainWindow } from "./main-window";
import { ManualClock } from "./platform/clock";
import { type AppWindow, platform, usePlatform } from "./platform/platform";
import { useTestPlatform } from "./platform/test-platform";

test("a page that died is loaded anew, but one that always dies only every 30 seconds", async () => {
  const clock = new ManualClock();
  const { window } = useTestPlatform({ clock });
  const loads: number[] = [];
  const begun = clock.now();
  let die = () => {};
  const on = (event: string, listener: (details: string) => void) => {
    if (event === "process-gone") die = () => listener("crashed");
  };
  const load = async () => void loads.push((clock.now() - begun) / 1000);
  const mortal = { ...window, load, on: on as AppWindow["on"] };
  usePlatform({
    ...platform(),
    windows: { ...platform().windows, open: async () => mortal },
  });
  await createMainWindow();
  for (let deaths = 0; deaths < 3; deaths++) {
    die();
    await clock.advance(5000);
  }
  await clock.advance(100_000);
  expect(loads).toEqual([0, 0, 30, 60]);

  die();
  die();
  await clock.advance(5000);
  // Whoever has loaded it by hand meanwhile may be typing there.
  mortal.pageNumber += 1;
  await clock.advance(100_000);
  expect(loads).toHaveLength(5);
});

/** What a test's directions do inside the core. */
import { expect, test, vi } from "vitest";
import { RequestRegistry } from "./app/requests";
import { type Directions, followDirections } from "./directions";
import { EventBroadcaster } from "./notices/event-broadcaster";
import { useTestPlatform } from "./platform/test-platform";

test("a portal's capture reaches the core's own subscribers, and the window only hears how it ended", async () => {
  const machine = useTestPlatform();
  const follow = vi.fn<(name: keyof Directions, args: unknown[]) => unknown>();
  machine.application.onDirection = (given) => void follow.mockImplementation(given);
  const writes = { checkWriteAllowed: () => true, blockingGate: () => undefined };
  followDirections(new RequestRegistry(writes));
  const events = EventBroadcaster.getInstance();
  events.setMainWindow(machine.window);
  const seen: unknown[] = [];
  const end = events.on("epfo-payload-ready", (payload) => {
    seen.push(payload);
    events.broadcast("epfo-data-ready", { outcome: "invalid_data" });
  });
  const payload = { uan: "100200300400", verification: true, missing: [] };
  const outcome = await follow("emitCapture", ["epfo-payload-ready", payload]);
  end();
  expect(outcome).toEqual({ outcome: "invalid_data" });
  expect(seen).toEqual([payload]);
  expect(machine.pushes).toEqual([{ channel: "epfo-data-ready", args: [outcome] }]);
});

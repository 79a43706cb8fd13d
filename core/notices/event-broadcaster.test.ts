import { beforeEach, expect, test } from "vitest";
import { BackgroundEvent } from "../../common/events";
import { type TestPlatform, useTestPlatform } from "../platform/test-platform";
import { EventBroadcaster } from "./event-broadcaster";

let machine: TestPlatform;
let broadcaster: EventBroadcaster;

beforeEach(() => {
  machine = useTestPlatform();
  broadcaster = new EventBroadcaster();
});

test("tells the core first, then the window, whatever a subscriber does", () => {
  const heard: string[] = [];
  broadcaster.setMainWindow(machine.window);
  broadcaster.on("notification-read", () => {
    throw new Error("broken");
  });
  broadcaster.on("notification-read", ({ id }) => heard.push(`${id}, ${machine.pushes.length}`));
  broadcaster.broadcast(BackgroundEvent.NOTIFICATION_READ, { id: "a" });
  expect(heard).toEqual(["a, 0"]);
  expect(machine.pushes).toEqual([{ channel: "notification-read", args: [{ id: "a" }] }]);
});

test("keeps the captured logins inside the core", () => {
  const heard: unknown[] = [];
  broadcaster.setMainWindow(machine.window);
  broadcaster.on("epfo-payload-ready", (payload) => heard.push(payload.uan));
  const payload = { uan: "100", password: "p", verification: true, missing: [] };
  broadcaster.emitToBackendOnly("epfo-payload-ready", payload);
  // @ts-expect-error these events have no way to the window
  const leak = () => broadcaster.broadcast("epfo-payload-ready", payload);
  expect(leak).toBeTypeOf("function");
  expect(heard).toEqual(["100"]);
  expect(machine.pushes).toEqual([]);
});

test("a change of the subscriptions takes effect during the delivery", () => {
  const heard: string[] = [];
  const removed = () => heard.push("removed");
  const added = () => heard.push("added");
  broadcaster.on("cdsl-canceled", () => {
    broadcaster.off("cdsl-canceled", removed);
    broadcaster.on("cdsl-canceled", added);
  });
  broadcaster.on("cdsl-canceled", removed);
  broadcaster.broadcast("cdsl-canceled", {});
  expect(heard).toEqual(["added"]);
});

test("the same handler counts once", () => {
  let heard = 0;
  const hear = () => void heard++;
  broadcaster.on("cdsl-canceled", hear);
  const end = broadcaster.on("cdsl-canceled", hear);
  broadcaster.broadcast("cdsl-canceled", {});
  end();
  broadcaster.broadcast("cdsl-canceled", {});
  expect(heard).toBe(1);
});

test("does without a window, or with one that is gone or broken", () => {
  broadcaster.broadcast("nsdl-canceled", {});
  expect(broadcaster.isReady()).toBe(false);

  let isDestroyed = false;
  const push = () => {
    throw new Error("The page has crashed");
  };
  broadcaster.setMainWindow({ ...machine.window, isDestroyed: () => isDestroyed, push });
  expect(broadcaster.isReady()).toBe(true);
  broadcaster.broadcast("nsdl-canceled", {});
  isDestroyed = true;
  expect(broadcaster.isReady()).toBe(false);
});

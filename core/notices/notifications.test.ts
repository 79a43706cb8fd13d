import { beforeEach, describe, expect, it } from "vitest";
import { NotificationPriority, NotificationType } from "../../common/notifications";
import { ManualClock } from "../platform/clock";
import { type TestPlatform, useTestPlatform } from "../platform/test-platform";
import { NotificationHelper, NotificationService } from "./notifications";

const service = NotificationService.getInstance();
let clock: ManualClock;
let machine: TestPlatform;

beforeEach(() => {
  // 23:59 in India.
  clock = new ManualClock(Date.parse("2025-01-02T18:29:00Z"));
  machine = useTestPlatform({ clock });
  service.setMainWindow(machine.window);
  service.clearOnStartup();
});

const add = (title: string, more = {}) =>
  service.addNotification({ type: NotificationType.INFO, title, message: "", ...more });
const titles = () => service.getNotifications().map(({ title }) => title);

async function addMany(count: number): Promise<string[]> {
  const ids: string[] = [];
  for (let number = 1; number <= count; number++) {
    ids.push(add(`n${number}`));
    await clock.advance(1);
  }
  return ids;
}

describe("the list's limit", () => {
  it("drops the oldest read one for the 101st", async () => {
    const ids = await addMany(100);
    service.markAsRead(ids[4]!);
    service.markAsRead(ids[7]!);
    add("latest");
    expect(titles()).toHaveLength(100);
    expect(titles()).toContain("n1");
    expect(titles()).not.toContain("n5");
    expect(titles()).toContain("n8");
  });

  it("drops the oldest of all when none was read", async () => {
    await addMany(100);
    add("latest");
    expect(titles()[0]).toBe("n2");
    expect(titles().at(-1)).toBe("latest");
  });

  it("drops an expired one with the next that arrives, not before", async () => {
    add("short-lived", { expiresAt: new Date(clock.now() + 1000) });
    await clock.advance(2000);
    expect(titles()).toEqual(["short-lived"]);
    add("next");
    expect(titles()).toEqual(["next"]);
  });
});

describe("changes", () => {
  it("move a notification to the newest place only when they carry a time", async () => {
    const [first, second] = await addMany(3);
    service.updateNotification(second!, { title: "changed" });
    expect(titles()).toEqual(["n1", "changed", "n3"]);
    service.updateNotification(first!, { timestamp: new Date(clock.now()) });
    expect(titles()).toEqual(["changed", "n3", "n1"]);
  });

  it("reach the window, a repeated reading only once", () => {
    const id = add("deposit", { priority: NotificationPriority.HIGH });
    machine.pushes.length = 0;
    service.markAsRead(id);
    service.markAsRead(id);
    service.updateNotification("unknown", { read: false });
    expect(JSON.stringify(machine.pushes)).toContain(id);
    expect(machine.pushes).toHaveLength(1);
    expect(
      service.getNotifications({ minPriority: NotificationPriority.HIGH, read: true }),
    ).toHaveLength(1);
    expect(service.getNotifications({ read: false })).toEqual([]);
  });
});

describe("a domain's notice", () => {
  const notice = (message: string) => ({
    source: "attention-deposits",
    title: "Deposits maturing",
    message,
    type: NotificationType.WARNING,
    metadata: { href: "/assets/deposits" },
  });

  it("stays as it is for the day and is rewritten, unread again, on the next", async () => {
    const first = NotificationHelper.upsertDomainNotification(notice("1 deposit"));
    expect(first.action).toBe("add");
    service.markAsRead(first.id);
    expect(NotificationHelper.upsertDomainNotification(notice("2 deposits")).action).toBe("skip");
    expect(service.getNotifications()[0]).toMatchObject({ message: "1 deposit", read: true });

    await clock.advance(2 * 60_000);
    expect(NotificationHelper.upsertDomainNotification(notice("2 deposits"))).toEqual({
      action: "update",
      id: first.id,
    });
    expect(service.getNotifications()).toMatchObject([{ message: "2 deposits", read: false }]);
  });

  it("is added anew after the list was cleared", () => {
    NotificationHelper.upsertDomainNotification(notice("1 deposit"));
    service.clearAllNotifications();
    expect(service.findBySource("attention-deposits")).toBeNull();
    expect(NotificationHelper.upsertDomainNotification(notice("1 deposit")).action).toBe("add");
  });
});

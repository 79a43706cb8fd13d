/**
 * What a sign-in brings up to date once a day, prices and due dates, each with one notification. The
 * services behind it belong to other parts of the application and register here.
 */
import { BackgroundEvent } from "../../common/events";
import { NotificationType } from "../../common/notifications";
import type { EquityPriceUpdateResult } from "../../common/records/stocks";
import { capitalized } from "../../common/text";
import { logger } from "../app/log";
import { messageOf } from "../app/refusal";
import { now } from "../platform/now";
import { EventBroadcaster } from "./event-broadcaster";
import { NotificationHelper, NotificationService } from "./notifications";

export interface AttentionNotice {
  title: string;
  message: string;
}

/** A service that hasn't registered is skipped. */
export interface DailyServices {
  updateAllNavs(): Promise<{ success: boolean; message: string }>;
  updateEquityPrices(): Promise<EquityPriceUpdateResult>;
  depositsNotice(): AttentionNotice | null;
  insuranceNotice(): AttentionNotice | null;
  liabilitiesNotice(): AttentionNotice | null;
}

const services: Partial<DailyServices> = {};

export function provideDailyServices(provided: Partial<DailyServices>): void {
  Object.assign(services, provided);
}

// --- due dates -----------------------------------------------------------------------------------

const NOTICES = [
  { domain: "deposits", href: "/assets/deposits" },
  { domain: "insurance", href: "/insurance" },
  { domain: "liabilities", href: "/liabilities" },
] as const;

const sourceOf = ({ domain }: (typeof NOTICES)[number]) => `attention-${domain}`;

/** Other data has taken the place of what they speak of. The next sign-in posts new ones. */
export function withdrawAttentionNotices(): void {
  NotificationService.getInstance().removeFrom(NOTICES.map(sourceOf));
}

export function postAttentionNotices(): void {
  for (const entry of NOTICES) {
    const { domain, href } = entry;
    try {
      const notice = services[`${domain}Notice`]?.();
      if (!notice) continue;
      const source = sourceOf(entry);
      const type = NotificationType.WARNING;
      NotificationHelper.upsertDomainNotification({ ...notice, source, type, metadata: { href } });
    } catch (error) {
      const failed = `${capitalized(domain)} attention notification failed on login`;
      logger.error(`BackgroundTaskManager: ${failed}`, error);
    }
  }
}

// --- prices --------------------------------------------------------------------------------------

interface PriceUpdate<Answer> {
  source: "nav-update" | "equity-price-update";
  title: string;
  progress: string;
  unexpected: string;
  href: string;
  work: (() => Promise<Answer>) | undefined;
  announce: (answer: Answer) => void;
}

/** Answers the outcome for the task record; null when there is no such service yet. */
export type UpdateOutcome = { notificationId: string; success: boolean; result: unknown } | null;

export function updateNavs(): Promise<UpdateOutcome> {
  return update({
    source: "nav-update",
    title: "Mutual Fund NAV Update",
    progress: "Updating latest NAV for mutual fund schemes...",
    unexpected: "An unexpected error occurred during NAV update",
    href: "/assets/mutual-funds",
    work: services.updateAllNavs,
    announce: ({ success }) =>
      EventBroadcaster.getInstance().broadcast(BackgroundEvent.NAV_UPDATE_COMPLETE, { success }),
  });
}

export function updateEquityPrices(): Promise<UpdateOutcome> {
  return update({
    source: "equity-price-update",
    title: "Stock Prices Update",
    progress: "Updating latest closing prices for stocks and ETFs...",
    unexpected: "An unexpected error occurred during equity price update",
    href: "/assets/stocks",
    work: services.updateEquityPrices,
    announce: (result) =>
      EventBroadcaster.getInstance().broadcast(BackgroundEvent.STOCK_PRICE_UPDATE_COMPLETE, result),
  });
}

/** At most one notice a day: a later success says nothing new, only an unexpected failure does. */
async function update<Answer extends { success: boolean; message: string }>({
  source,
  title,
  progress,
  unexpected,
  href,
  work,
  announce,
}: PriceUpdate<Answer>): Promise<UpdateOutcome> {
  if (!work) return null;
  const metadata = { href };
  const gate = NotificationHelper.evaluateDomainNotifyGate(source);
  const notificationId =
    gate.action === "add"
      ? NotificationHelper.progress(title, progress, source, metadata)
      : gate.id;
  const rewrite = (type: NotificationType, message: string) =>
    NotificationService.getInstance().updateNotification(notificationId, {
      type,
      title,
      message,
      metadata,
      read: false,
      timestamp: now(),
    });
  try {
    const answer = await work();
    const type = answer.success ? NotificationType.SUCCESS : NotificationType.WARNING;
    if (gate.action === "add") NotificationHelper.update(notificationId, type, answer.message);
    if (gate.action === "update") rewrite(type, answer.message);
    announce(answer);
    return { notificationId, success: answer.success, result: answer };
  } catch (error) {
    logger.error(`BackgroundTaskManager: ${source} failed`, error);
    if (gate.action === "add") {
      NotificationHelper.update(notificationId, NotificationType.ERROR, unexpected);
    } else rewrite(NotificationType.ERROR, unexpected);
    const message = messageOf(error);
    return { notificationId, success: false, result: { error: message } };
  }
}

/** Brings a part of the page into view inside the frame's own scrolling area. */
import { logger } from "../bridge/logger";
import { CONTENT_AREA_ID } from "../frame/layout";

export function scrollToElement(
  element: Element | null | undefined,
  offset = 80,
  behavior: ScrollBehavior = "smooth",
): void {
  const area = document.getElementById(CONTENT_AREA_ID);
  if (!area || !element) {
    logger.warn("Scroll target or container not found");
    return;
  }
  const distance = element.getBoundingClientRect().top - area.getBoundingClientRect().top;
  area.scrollTo({ top: Math.max(0, area.scrollTop + distance - offset), behavior });
}

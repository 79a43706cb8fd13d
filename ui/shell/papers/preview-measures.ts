/** The measures of a document's preview. */

/** PDF pages are drawn larger than shown, so that they stay sharp. */
export const PDF_SCALE = 1.5;
/** A photo of a paper can be a page of several metres: a browser draws nothing so large. */
export const MOST_PAGE_PIXELS = 2 ** 25;
/** Pixels between two pages. */
export const PAGE_GAP = 16;
/** A longer text would hold up the window. */
export const TEXT_PREVIEW_MAX_BYTES = 1024 * 1024;

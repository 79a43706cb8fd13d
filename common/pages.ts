/** The address under which the main window finds its pages. */
export const PAGES_ORIGIN = "https://app.zelvanti.local";

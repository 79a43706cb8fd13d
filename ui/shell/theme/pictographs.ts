/** For words with pictographs among them: the computer's own, or ours where it has none. */
export const withPictographs = {
  fontFamily: 'Roboto, "Apple Color Emoji", "Segoe UI Emoji", "Noto Color Emoji", Pictographs',
};

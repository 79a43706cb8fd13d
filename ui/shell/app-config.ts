/** The application's own constants that screens read: its name, its addresses, its time limits. */
export const APP_CONFIG = {
  BRANDING: {
    APP_NAME: "Zelvanti",
    TAGLINE: "Your household's money in one private place",
    DESCRIPTION: "A secure, local-first personal finance management application",
  },
  // Addresses of the maker, given when the pages are built.
  URLS: {
    ZELVANTI_WEB: import.meta.env.VITE_ZELVANTI_WEB ?? "https://web.zelvanti.example",
    TERMS: import.meta.env.VITE_TERMS ?? "https://zelvanti.example/terms",
    PRIVACY: import.meta.env.VITE_PRIVACY ?? "https://zelvanti.example/privacy",
    SUPPORT_EMAIL: import.meta.env.VITE_SUPPORT_EMAIL ?? "support@zelvanti.example",
    RELEASES: {
      BASE: import.meta.env.VITE_RELEASES ?? "https://zelvanti.example/releases",
      TAG_PREFIX: "v",
    },
  },
  SESSION_TIMEOUT: {
    DEFAULT_SECONDS: 600,
    MIN_SECONDS: 5,
    MAX_SECONDS: 3600,
    CHECK_INTERVAL_MS: 1000,
  },
  AUTO_UPDATE: { POST_UPDATE_DISPLAY_MS: 8000 },
  TIMEOUT_OPTIONS: [
    { value: 5, label: "5 seconds" },
    { value: 10, label: "10 seconds" },
    { value: 30, label: "30 seconds" },
    { value: 60, label: "1 minute" },
    { value: 300, label: "5 minutes" },
    { value: 600, label: "10 minutes" },
    { value: 1800, label: "30 minutes" },
    { value: 3600, label: "1 hour" },
  ],
};

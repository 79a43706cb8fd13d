/** The core remembers the tour of the net-worth page as completed under this name. */
export const NET_WORTH_WELCOME_TOUR_ID = "netWorthWelcomeV2";

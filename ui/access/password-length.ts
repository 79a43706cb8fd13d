/** Of every new master password. Blanks count, and nothing is trimmed. */
export const PASSWORD_MIN_LENGTH = 8;

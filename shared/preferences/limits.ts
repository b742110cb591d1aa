// The bounds of the author's numeric choices, shared by the form that offers them and the store that keeps them.
export const AI_SESSION_LIMIT_MIN = 10
export const AI_SESSION_LIMIT_MAX = 200
export const DAILY_WORD_TARGET_MIN = 100
export const DAILY_WORD_TARGET_MAX = 50_000
export const CUSTOM_BANNED_WORDS_MAX = 200
export const CUSTOM_BANNED_WORD_LENGTH = 40

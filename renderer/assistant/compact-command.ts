export const COMPACT = 'compact'

/** The author wants the conversation summed up, and asks the model nothing. */
export const isCompactCommand = (text: string): boolean => text.trim() === `/${COMPACT}`

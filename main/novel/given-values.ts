// What a page or the assistant hands over, as every store of the novel takes it.

/** The text without the space around it; blank text is refused with these words. */
export function requireText(text: string, refusal: string): string {
  const trimmed = text.trim()
  if (!trimmed) throw new Error(refusal)
  return trimmed
}

export const requireProjectId = (id: string): string => requireText(id, 'Project ID is required.')

/** A planned length is a whole number of words, and never below none. */
export const toPlannedWords = (count: number): number => Math.max(0, Math.round(count))

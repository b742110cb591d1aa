type Take = (words: string) => void

/** The card that waits in each conversation. */
const waiting = new Map<string, Take>()

/** Whoever shows a proposal takes what the author says to it in the message field: it is the reason for their no. */
export function takeWordsForNo(sessionId: string, take: Take): () => void {
  waiting.set(sessionId, take)
  return () => {
    if (waiting.get(sessionId) === take) waiting.delete(sessionId)
  }
}

/** False where no card is there to take them. */
export function giveWordsForNo(sessionId: string, words: string): boolean {
  const take = waiting.get(sessionId)
  take?.(words)
  return take !== undefined
}

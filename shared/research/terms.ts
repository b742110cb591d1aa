/** A term as a book or a report may write it: it may begin a sentence. */
export function spellingsOf(term: string): string[] {
  const [first = ''] = term
  return [...new Set([term, first.toUpperCase() + term.slice(first.length)])]
}

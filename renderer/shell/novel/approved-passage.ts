const listeners = new Set<(passage: string) => void>()

/** The author has agreed to this change of a chapter: where that is open, they see what has become of it. */
export function showApproved(before: string, after: string): void {
  const old = before.split('\n')
  const paragraphs = after.split('\n')
  const first = paragraphs.findIndex((paragraph, index) => paragraph !== old[index])
  // Of a passage that went, what follows shows the place.
  const passage = paragraphs.slice(Math.max(0, first)).find((paragraph) => paragraph.trim() !== '')
  if (first >= 0 && passage !== undefined) for (const show of listeners) show(passage)
}

/** For the chapter that is open. The result takes that back. */
export function onApproved(show: (passage: string) => void): () => void {
  listeners.add(show)
  return () => void listeners.delete(show)
}

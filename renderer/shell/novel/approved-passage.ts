type Show = (passages: readonly string[]) => void
const listeners = new Set<Show>()

/** A text before and after what the author has agreed to. */
export interface ApprovedChange {
  before: string
  after: string
}

/** The author has agreed to these changes of chapters: where one is open, they see what has become of it. */
export function showApproved(changes: readonly ApprovedChange[]): void {
  const passages = changes.flatMap((change) => passageOf(change) ?? [])
  if (passages.length > 0) for (const show of listeners) show(passages)
}

function passageOf({ before, after }: ApprovedChange): string | undefined {
  const old = before.split('\n')
  const paragraphs = after.split('\n')
  const first = paragraphs.findIndex((paragraph, index) => paragraph !== old[index])
  if (first < 0) return undefined
  // Of a passage that went, what follows shows the place.
  return paragraphs.slice(first).find((paragraph) => paragraph.trim() !== '')
}

/** For the chapter that is open. The result takes that back. */
export function onApproved(show: Show): () => void {
  listeners.add(show)
  return () => void listeners.delete(show)
}

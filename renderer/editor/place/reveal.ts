import { collectTextSpans, joinSpans } from './rendered-text.ts'

const REVEALED_CLASS = 'quillvane-mention-highlight'
const REVEALED_MS = 2400

/**
 * Shows the paragraph in which a text stands: at the given place if it stands exactly there, else where it
 * comes first. Answers false when there is nothing to show.
 */
export function locateMentionText(root: HTMLElement | null, text: string, textRangeStart?: number): boolean {
  if (!root) return false
  const spans = collectTextSpans(root)
  const joined = joinSpans(spans)
  const given = Math.max(0, textRangeStart ?? 0)
  const wanted = text.trim()
  const first = wanted === '' ? -1 : joined.indexOf(wanted)
  const target = first < 0 || joined.startsWith(wanted, given) ? given : first
  const span = spans.find(({ end }) => end > target) ?? spans[0]
  return revealBlock(span?.node)
}

/** The same for a stretch of the page. */
export const revealRange = (range: Range | undefined): boolean => revealBlock(range?.startContainer)

function revealBlock(node: Node | undefined): boolean {
  const element = node instanceof Element ? node : node?.parentElement
  const block = element?.closest('p, li') ?? element
  if (!block) return false
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
  block.scrollIntoView({ block: 'center', behavior: isStill ? 'auto' : 'smooth' })
  block.classList.add(REVEALED_CLASS)
  setTimeout(() => block.classList.remove(REVEALED_CLASS), REVEALED_MS)
  return true
}

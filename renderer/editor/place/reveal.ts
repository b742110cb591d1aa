import { collectTextSpans, joinSpans } from './rendered-text.ts'
import { $textSpans } from './text-range.ts'

const REVEALED_CLASS = 'quillvane-mention-highlight'
const REVEALED_MS = 2400

/** A mention stands at its given place if its text is exactly there, else where that comes first. */
function findMention(texts: string, text: string, textRangeStart = 0): number {
  const given = Math.max(0, textRangeStart)
  const wanted = text.trim()
  const first = wanted === '' ? -1 : texts.indexOf(wanted)
  return first < 0 || texts.startsWith(wanted, given) ? given : first
}

/** Which block of the chapter a mention stands in, counted from 0; undefined in a chapter without text. */
export function $mentionBlockIndex(text: string, textRangeStart?: number): number | undefined {
  const spans = [...$textSpans()]
  const target = findMention(spans.map(({ node }) => node.getTextContent()).join(''), text, textRangeStart)
  const span = spans.find(({ end }) => end > target) ?? spans[0]
  return span?.node.getTopLevelElement()?.getIndexWithinParent()
}

/** Shows the paragraph in which a mention stands. Answers false when there is nothing to show. */
export function locateMentionText(root: HTMLElement | null, text: string, textRangeStart?: number): boolean {
  if (!root) return false
  const spans = collectTextSpans(root)
  const target = findMention(joinSpans(spans), text, textRangeStart)
  const span = spans.find(({ end }) => end > target) ?? spans[0]
  return revealBlock(span?.node)
}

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

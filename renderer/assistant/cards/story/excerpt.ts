import { cutText } from '../../../../shared/text/index.ts'
import { textOf } from '../result.ts'

const MAX_ROWS = 20
const EXCERPT = 200

/** The first of these that says something, cut to what can be taken in beside others. */
export function excerpt(...texts: readonly unknown[]): string | undefined {
  const text = texts.map(textOf).find(Boolean)
  return text && text.length > EXCERPT ? `${cutText(text, EXCERPT)}…` : text
}

/** As many as can be taken in, and how many more there are. */
export const firstOf = <Fact>(facts: readonly Fact[]): { facts: Fact[]; more: number } => ({
  facts: facts.slice(0, MAX_ROWS),
  more: facts.length - MAX_ROWS,
})

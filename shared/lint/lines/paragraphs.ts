import { type TextSpan, trimSpan } from '../../text/index.ts'
import type { LintParagraphInput } from '../engine/types.ts'

/** A line of a chapter's prose that holds text. Its key is the line's number. */
export interface LintLine extends LintParagraphInput {
  /** Where the line begins in the prose. */
  offset: number
}

/**
 * What is checked of a chapter, for pages and the main process alike: its lines that hold text, of which the last one ends
 * it. An empty line behind them changes nothing.
 */
export function toParagraphInputs(prose: string): LintLine[] {
  const inputs: LintLine[] = []
  let offset = 0
  for (const [line, text] of prose.split('\n').entries()) {
    if (text.trim() !== '') inputs.push({ key: String(line), text, offset, isChapterEnd: false })
    offset += text.length + 1
  }
  const last = inputs.at(-1)
  if (last) last.isChapterEnd = true
  return inputs
}

/** The paragraphs of a text, without the blanks around them. */
export const splitParagraphs = (text: string): TextSpan[] =>
  toParagraphInputs(text).flatMap(
    ({ offset, text: line }) => trimSpan(text, offset, offset + line.length) ?? [],
  )

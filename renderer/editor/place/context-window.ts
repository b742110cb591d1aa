import type { SelectionToken } from './text-range.ts'

const CONTEXT_CHARACTERS = 500

interface ContextWindow {
  beforeContext: string
  afterContext: string
}

/** What stands around a selected passage. The token tells apart passages that read alike. */
export function buildContextWindow(
  plainText: string,
  selectedText: string,
  token?: Pick<SelectionToken, 'start' | 'end' | 'selectedText'>,
): ContextWindow {
  const place = findPassage(plainText, selectedText, token)
  if (!place) return { beforeContext: plainText.slice(-CONTEXT_CHARACTERS), afterContext: '' }
  const { start, end } = place
  return {
    beforeContext: plainText.slice(Math.max(0, start - CONTEXT_CHARACTERS), start),
    afterContext: plainText.slice(end, end + CONTEXT_CHARACTERS),
  }
}

function findPassage(
  plainText: string,
  selectedText: string,
  token?: Pick<SelectionToken, 'start' | 'end' | 'selectedText'>,
): { start: number; end: number } | undefined {
  const wanted = withoutBreaks(selectedText)
  if (wanted === '') return undefined
  const letters = withoutBreaks(plainText)
  const isAnchored = token?.selectedText === selectedText && letters.slice(token.start, token.end) === wanted
  if (!isAnchored) {
    const exact = plainText.indexOf(selectedText)
    if (exact >= 0) return { start: exact, end: exact + selectedText.length }
  }
  const start = isAnchored ? token.start : letters.indexOf(wanted)
  if (start < 0) return undefined
  const end = start + wanted.length
  return { start: toPlainTextOffset(plainText, start), end: toPlainTextOffset(plainText, end - 1) + 1 }
}

/** The place in a plain text of the character at a text offset, which counts no breaks between lines. */
export function toPlainTextOffset(plainText: string, textOffset: number): number {
  let letters = 0
  for (let at = 0; at < plainText.length; at++) {
    if (plainText[at] === '\n') continue
    if (letters === textOffset) return at
    letters += 1
  }
  return plainText.length
}

/** The other way round. A place between two lines becomes the start of the second. */
export const toTextOffset = (plainText: string, plainTextOffset: number): number =>
  withoutBreaks(plainText.slice(0, plainTextOffset)).length

const withoutBreaks = (text: string) => text.replaceAll(/[\r\n]/g, '')

import { $getRoot, type RangeSelection } from 'lexical'
import { $selectionBetween, $textSpans, type SelectionToken } from './text-range.ts'

/**
 * Finds the passage that an author selected some time ago. Where the chapter has changed since, its text alone
 * decides, and only if it stands there once.
 */
export function $resolveProseSelection(
  selectedText: string,
  token?: Pick<SelectionToken, 'start' | 'end' | 'selectedText'>,
): { selection: RangeSelection; start: number } | undefined {
  if (selectedText === '') return undefined
  const spans = [...$textSpans()]
  const candidate = (start: number, end: number) => {
    const selection = $selectionBetween(spans, start, end)
    return selection?.getTextContent() === selectedText ? { selection, start } : undefined
  }
  if (token?.selectedText === selectedText) {
    const remembered = candidate(token.start, token.end)
    if (remembered) return remembered
  }

  const text = $getRoot()
    .getAllTextNodes()
    .map((node) => node.getTextContent())
    .join('')
  let only: ReturnType<typeof candidate>
  const tried = new Set<string>()
  // The texts have nothing between the blocks, where a selection has line breaks.
  for (const needle of new Set([selectedText, selectedText.replaceAll(/\r?\n/g, '')])) {
    if (needle === '') continue
    for (let start = text.indexOf(needle); start >= 0; start = text.indexOf(needle, start + 1)) {
      const end = start + needle.length
      if (tried.has(`${start}:${end}`)) continue
      tried.add(`${start}:${end}`)
      const found = candidate(start, end)
      if (found && only) return undefined
      only ??= found
    }
  }
  return only
}

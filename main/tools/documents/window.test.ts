/*
 * Checks that paging through a long text loses nothing, neither between pages nor in the size
 * limit for results.
 */
import { expect, test } from 'vitest'
import { TOOLS } from '../../../shared/assistant/index.ts'
import { projectToolResult } from '../../assistant/record/index.ts'
import { MAX_WINDOW, readDocumentWindow } from './window.ts'

// The leading "a" puts each sheep at an odd offset, so a cut at 16000 would split a surrogate
// pair.
test.each([
  ['Chinese', '潮水退去。'.repeat(5000), 2],
  ['emoji', `a${'🐑'.repeat(9000)}`, 2],
  ['characters that take six bytes each', '\u0001'.repeat(20_000), 3],
])('the model sees all of every page of %s', (_what, text, most) => {
  const pages: string[] = []
  for (let next: number | null = 0; next !== null;) {
    const page = readDocumentWindow(text, next, MAX_WINDOW)
    const { resultBytes: budgetBytes } = TOOLS.read_document
    // Equality means that the projection has shortened nothing.
    expect(JSON.parse(projectToolResult({ modelView: page }, { budgetBytes }))).toEqual(page)
    pages.push(page.content)
    next = page.nextOffset
  }
  expect(pages.join('')).toBe(text)
  expect(pages.length).toBeLessThanOrEqual(most)
})

import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { ReferenceSourceSummary } from '../../../../shared/research/index.ts'
import { scriptedNews } from '../../../shell/data/scripted-news.ts'

const { news, api } = vi.hoisted(() => ({
  news: {} as ReturnType<typeof scriptedNews>,
  api: {} as Record<string, unknown>,
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: api }))
const { useReferenceSources } = await import('./use-reference-sources.ts')

test('books behind the first page follow the news, and one whose file was chosen again comes first', async () => {
  let books = ['a', 'b', 'c', 'd'].map(
    (id) => ({ id, revisionId: `${id}1`, hasText: false }) as ReferenceSourceSummary,
  )
  Object.assign(news, scriptedNews())
  Object.assign(api, {
    onDataChanged: news.onDataChanged,
    /** Two on a page. */
    listReferenceSources: async ({ cursor }: { cursor?: string }) => {
      const start = books.findIndex(({ id }) => id === cursor) + 1
      const items = books.slice(start, start + 2)
      return { items, nextCursor: start + 2 < books.length ? items.at(-1)!.id : null }
    },
    getReferenceSource: async ({ revisionId }: { revisionId: string }) =>
      books.find((book) => book.revisionId === revisionId) ?? null,
  })
  const { result } = await act(async () => renderHook(() => useReferenceSources()))
  const shown = () => result.current.sources?.map(({ id, hasText }) => `${id}${hasText ? '!' : ''}`).join(' ')
  expect(shown()).toBe('a b')
  await act(() => result.current.more!.run())
  expect(shown()).toBe('a b c d')
  expect(result.current.more).toBeUndefined()

  books = books.filter(({ id }) => id !== 'c')
  await act(async () => news.tell(null, 'reports'))
  expect(shown()).toBe('a b d')
  books = books.map((book) => (book.id === 'd' ? { ...book, hasText: true } : book))
  await act(() => result.current.showFirst('d1'))
  expect(shown()).toBe('d! a b')
})

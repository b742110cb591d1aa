import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { DataChange } from '../../../../../shared/requests/index.ts'
import type { ChapterFindingSummary } from '../../../../../shared/review/index.ts'

/** The titles of the rows in the order in which they were drawn. */
const drawn = vi.hoisted(() => [] as string[])
vi.mock('./row-end.tsx', () => ({ RowEnd: () => null }))
const bridge = vi.hoisted(() => ({
  onDataChanged: vi.fn((_listener: (change: DataChange) => void) => () => {}),
  listProjectConsistencyFindingSummaries: vi.fn(async (): Promise<ChapterFindingSummary[]> => []),
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: bridge }))
vi.mock('../../../../shell/index.ts', async (importActual) => {
  const shell = await importActual<typeof import('../../../../shell/index.ts')>()
  const Tooltip = ({ content }: { content: string }) => {
    drawn.push(content)
    return null
  }
  return { ...shell, Tooltip }
})
const { WritingChapterTree } = await import('./writing-chapter-tree.tsx')
const { isVolumeOpen, toggleVolume } = await import('./expansion.ts')

afterEach(cleanup)

const chapter = (title: string, orderIndex: number) => ({ id: title, title, orderIndex, wordCount: 0 })
const volume = (title: string, chapterCount: number) => ({ id: title, title, chapterCount })
const arrangement = {
  loose: [chapter('Lost letter', 2)],
  volumes: [
    { volume: volume('Ebb', 2), chapters: [chapter('Lamp', 1), chapter('Lamplight', 4)] },
    { volume: volume('Flood', 1), chapters: [chapter('Harbour', 3)] },
  ],
}

const actions = {
  onSelectChapter: vi.fn(),
  onEditChapter: vi.fn(),
  onDeleteChapter: vi.fn(),
  onEditVolume: vi.fn(),
}
const tree = (selectedChapterId: string) => (
  <WritingChapterTree
    projectId="tides"
    language="en-US"
    arrangement={arrangement}
    selectedChapterId={selectedChapterId}
    isEmpty={false}
    actions={actions}
    onCreateChapter={() => {}}
    onCreateVolume={() => {}}
    onCollapse={() => {}}
  />
)
const rows = () => screen.getAllByRole('listitem').map(({ textContent }) => textContent)

test('the volume that is being written is open, and a search shows what it finds in the others', () => {
  render(tree('Harbour'))
  expect(rows()).toEqual(['Lost letter', 'Ebb2', 'Flood1', 'Harbour'])
  const search = screen.getByRole('searchbox')
  fireEvent.change(search, { target: { value: 'LAMP' } })
  expect(rows()).toEqual(['Ebb2', 'Lamp', 'Lamplight', 'Flood'])
  const isLeftToChapter = fireEvent.keyDown(search, { key: 'Enter' })
  expect(isLeftToChapter).toBe(false)
  expect(actions.onSelectChapter).toHaveBeenLastCalledWith('Lamp')
  fireEvent.change(search, { target: { value: ' lamp' } })
  screen.getByText('没有找到章节')
  expect(screen.queryAllByRole('listitem')).toEqual([])
  fireEvent.change(search, { target: { value: ' ' } })
  expect(rows()).toEqual(['Lost letter', 'Ebb2', 'Flood1', 'Harbour'])
})

test('a new chapter is not hidden by what was searched for before', () => {
  render(tree('Harbour'))
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'LAMP' } })
  fireEvent.click(screen.getByRole('button', { name: '新章节' }))
  expect(rows()).toEqual(['Lost letter', 'Ebb2', 'Flood1', 'Harbour'])
})

test('for the Tab key the list is one stop; the other keys lead through its rows', () => {
  render(tree('Harbour'))
  const stops = () =>
    screen.getAllByRole('listitem').flatMap((row) => {
      const buttons = [...row.querySelectorAll('button')]
      return buttons.filter(({ tabIndex }) => tabIndex === 0).map(() => row.textContent)
    })
  expect(stops()).toEqual(['Harbour'])
  screen.getByRole('button', { name: /Harbour/ }).focus()
  for (const [key, expected] of [
    ['ArrowUp', 'Flood1'],
    ['ArrowLeft', 'Flood1'],
    ['ArrowUp', 'Ebb2'],
    ['ArrowRight', 'Ebb2'],
    ['ArrowDown', 'Lamp'],
    ['End', 'Flood1'],
    ['ArrowDown', 'Flood1'],
    ['Home', 'Lost letter'],
  ] as const) {
    fireEvent.keyDown(document.activeElement!, { key })
    expect(document.activeElement?.closest('li')?.textContent, key).toBe(expected)
    expect(stops()).toEqual([expected])
  }
})

test('another choice draws two rows anew, however many there are', () => {
  const { rerender } = render(tree('Lamp'))
  drawn.length = 0
  rerender(tree('Lamplight'))
  expect(drawn).toEqual(['第 1 章', '第 4 章'])
})

test('a chapter says how many issues it has, and only its own row is drawn anew', async () => {
  render(tree('Lamp'))
  await act(async () => {})
  drawn.length = 0
  bridge.listProjectConsistencyFindingSummaries.mockResolvedValue([
    { chapterId: 'Lamplight', openCount: 2, maxSeverity: 3 },
  ])
  await act(async () => {
    for (const [listener] of bridge.onDataChanged.mock.calls)
      listener({ projectId: 'tides', kinds: ['findings'] })
  })
  screen.getByRole('button', { name: /Lamplight.*发现 2 处一致性问题/ })
  expect(drawn).toEqual(['第 4 章'])
})

test('the first volume that the author opens or closes leaves the others as they are', () => {
  const ids = ['Ebb', 'Flood', 'Neap']
  const open = (expansion: Parameters<typeof isVolumeOpen>[0], current?: string) =>
    [...ids, 'New'].filter((id) => isVolumeOpen(expansion, id, current))
  expect(open(undefined, 'Ebb')).toEqual(['Ebb'])
  expect(open(toggleVolume(undefined, 'Flood', ids, 'Ebb'), 'Neap')).toEqual(['Ebb', 'Flood', 'New'])
  expect(open(undefined)).toEqual([...ids, 'New'])
  expect(open(toggleVolume(undefined, 'Flood', ids, undefined))).toEqual(['Ebb', 'Neap', 'New'])
})

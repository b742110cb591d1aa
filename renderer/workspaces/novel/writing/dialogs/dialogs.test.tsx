import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ChapterSummary, OutlineNode } from '../../../../../shared/novel/index.ts'
import { ChapterDialog } from './chapter-dialog.tsx'
import { plannedWords } from './outline-dialog.tsx'

afterEach(cleanup)

const volumes = [{ id: 'ebb', title: 'Ebb' }] as OutlineNode[]
const save = vi.fn(async (_plan: unknown) => {})
const fill = (label: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name: label }), { target: { value } })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('a new chapter names a volume only when its author has chosen one', async () => {
  const onClose = vi.fn()
  render(<ChapterDialog volumes={volumes} save={(plan) => save(plan)} onClose={onClose} />)
  fill('章节名', '  ')
  press('创建')
  expect(save).not.toHaveBeenCalled()
  fill('章节名', ' The lamp ')
  save.mockRejectedValueOnce(new Error('UNKNOWN'))
  press('创建')
  await screen.findByText('无法创建章节，请稍后重试。')
  expect(onClose).not.toHaveBeenCalled()
  press('创建')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(save).toHaveBeenLastCalledWith({
    title: 'The lamp',
    outlineSummary: '',
    estimatedWordCount: 3000,
  })
})

test('a chapter that is changed keeps its volume, also when that is the latest', async () => {
  const chapter = { title: 'Lamp', volumeId: 'ebb', outlineSummary: 'Light', estimatedWordCount: 700 }
  render(
    <ChapterDialog
      chapter={chapter as ChapterSummary}
      volumes={volumes}
      save={(plan) => save(plan)}
      onClose={() => {}}
    />,
  )
  fill('章节大纲', 'Dark')
  press('保存')
  await waitFor(() =>
    expect(save).toHaveBeenLastCalledWith({
      title: 'Lamp',
      outlineSummary: 'Dark',
      estimatedWordCount: 700,
    }),
  )
})

test('an outline is not thrown away by a key', async () => {
  const onClose = vi.fn()
  render(<ChapterDialog volumes={volumes} save={(plan) => save(plan)} onClose={onClose} />)
  fill('章节大纲', 'She waits.')
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  expect(onClose).not.toHaveBeenCalled()
  press('继续编写')
  expect(screen.getByRole('textbox', { name: '章节大纲' })).toHaveProperty('value', 'She waits.')
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  press('丢弃')
  expect(onClose).toHaveBeenCalled()
})

test('what is typed for a chapter that cannot be made stands in its outline', async () => {
  render(<ChapterDialog volumes={volumes} save={(plan) => save(plan)} onClose={() => {}} />)
  fill('章节名', 'The lamp')
  save.mockImplementationOnce(
    () => new Promise((_, reject) => setTimeout(() => reject(new Error('UNKNOWN')))),
  )
  press('创建')
  fireEvent.change(document.activeElement!, { target: { value: 'She waits.' } })
  await screen.findByText('无法创建章节，请稍后重试。')
  expect(screen.getByRole('textbox', { name: '章节大纲' })).toHaveProperty('value', 'She waits.')
})

test.each([
  [null, 3000],
  [0, 3000],
  [300, 500],
  [700, 700],
])('a plan of %s words means %i', (given, expected) => {
  expect(plannedWords(given, { usual: 3000, least: 500 })).toBe(expected)
})

/*
 * Renders the dialog over a mocked bridge and copies its pieces through a spied clipboard. It
 * checks the order of work, the editors saving before the chapter is read, and then how the same
 * text changes with the platform.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { registerEditorSave } from '../../../shell/index.ts'
import { PlatformCopyDialog } from './platform-copy-dialog.tsx'

const bridge = vi.hoisted(() => ({
  onDataChanged: () => () => {},
  listChapters: async () => [],
  getChapter: vi.fn(async () => ({
    id: 'two',
    orderIndex: 2,
    title: '夜',
    content: null,
    plainText: '灯亮了。\n\n潮退了。',
    authorNote: '谢谢',
  })),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: bridge }))
afterEach(cleanup)

test('each field of the platform gets its text, with the latest words', async () => {
  const save = vi.fn(async () => {})
  const forget = registerEditorSave(save)
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const project = { id: 'tides', language: 'zh-CN', submissionPlatform: 'fanqie' } as ProjectRecord
  render(<PlatformCopyDialog project={project} chapterId="two" onClose={() => {}} />)
  // Each piece is a region named by its label with one button in it, so the label alone finds what
  // to click.
  const copy = async (label: string) =>
    fireEvent.click(within(await screen.findByRole('region', { name: label })).getByRole('button'))
  for (const label of ['章节名', '章节正文', '作者的话']) await copy(label)
  // The blank line between the stored paragraphs becomes a single line break for this platform.
  expect(writeText.mock.calls.flat()).toEqual(['第2章 夜', '灯亮了。\n潮退了。', '谢谢'])
  expect(save).toHaveBeenCalledBefore(bridge.getChapter)
  // Three characters in each of two paragraphs make six: the full stops do not count.
  screen.getByText('本章 6 字')

  fireEvent.click(screen.getByRole('combobox'))
  fireEvent.click(await screen.findByRole('option', { name: '晋江文学城' }))
  await copy('章节正文')
  expect(writeText).toHaveBeenLastCalledWith('\u3000\u3000灯亮了。\n\n\u3000\u3000潮退了。')
  forget()
})

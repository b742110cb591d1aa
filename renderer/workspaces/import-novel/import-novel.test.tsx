/*
 * Drives the import dialog through the DOM with only `quillVane` mocked, so that reading the file,
 * the hook and the sender run for real. Each test gets a freshly rendered dialog, picks a file and
 * waits for a text that shows how far the import has come. Elements are found by their Chinese
 * interface texts, so a reworded message breaks these tests.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ImportCommitInput, ImportPreview, ImportPreviewInput } from '../../../shared/novel/index.ts'
import { ImportNovelDialog } from './index.ts'

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this object by then.
 * Unless a test says otherwise, each preview finds three chapters and is held under the same id.
 */
const bridge = vi.hoisted(() => ({
  importPreview: vi.fn(async (_input: ImportPreviewInput): Promise<ImportPreview> => ({
    sourceId: 'held',
    chapters: ['潮', '灯', '信'].map((title) => ({ title, bodyPreview: '', charCount: 9 })),
  })),
  importCommit: vi.fn(async (_input: ImportCommitInput) => ({ projectId: 'tides', chapterCount: 2 })),
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: bridge }))
/**
 * Has the shape in which `refusalReason` recognizes that the manuscript must be sent again.
 */
const outdated = Object.assign(new Error('VALIDATION_FAILED'), { details: { reason: 'outdated_preview' } })

const onImported = vi.fn()
beforeEach(() => {
  // Forgets the recorded calls, on which the counts below rely, but keeps the implementations
  // given above.
  vi.clearAllMocks()
  render(<ImportNovelDialog onClose={() => {}} onImported={onImported} />)
})
afterEach(cleanup)

const pick = (name: string, content = '潮水退了。') =>
  fireEvent.change(document.querySelector('input[type=file]')!, {
    target: { files: [new File([content], name)] },
  })
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
const commitButton = () => screen.getByRole<HTMLButtonElement>('button', { name: '导入' })

test('a manuscript is sent once, and only the pattern at which the author stops is tried', async () => {
  pick('潮间带.TXT')
  await screen.findByText('找到 3 章')
  // The changes follow each other well within the preview delay, so each one clears the timer of
  // the one before.
  for (const pattern of ['^', '^第', '^第.+夜']) type('自定义标题格式', pattern)
  // The old chapters go as soon as the pattern changes. Without this check the next line could be
  // satisfied by the old heading.
  expect(screen.queryByText('找到 3 章')).toBeNull()
  await screen.findByText('找到 3 章')
  expect(bridge.importPreview.mock.calls.map(([input]) => input)).toEqual([
    { source: { format: 'txt', text: '潮水退了。' }, language: 'en-US' },
    { sourceId: 'held', language: 'en-US', patternSource: '^第.+夜' },
  ])
  // Another file is another source, so the held id no longer fits and the text is sent.
  pick('另一部.md', '灯亮了。')
  await waitFor(() => expect(bridge.importPreview).toHaveBeenCalledTimes(3))
  const another = { source: { format: 'md', text: '灯亮了。' }, language: 'en-US' }
  expect(bridge.importPreview).toHaveBeenLastCalledWith(another)
})

test('the novel gets the chapters as their author has named and joined them', async () => {
  pick('潮间带.md')
  await screen.findByText('找到 3 章')
  expect(screen.queryByLabelText('自定义标题格式')).toBeNull()
  expect(screen.getAllByLabelText('并入上一章')).toHaveLength(2)
  // The first chapter has no such checkbox, so index 1 belongs to the third, `信`.
  fireEvent.click(screen.getAllByLabelText('并入上一章')[1]!)
  await screen.findByText('找到 2 章')
  type('第 2 章的标题', ' ')
  await screen.findByText('第 2 章还没有标题。')
  // The button is enabled, but validation stops at the blank title and moves the focus there.
  fireEvent.click(commitButton())
  expect(document.activeElement).toBe(screen.getByLabelText('第 2 章的标题'))
  expect(bridge.importCommit).not.toHaveBeenCalled()
  type('第 2 章的标题', '马灯')

  // The main process has started anew, and knows nothing of the manuscript.
  bridge.importCommit.mockRejectedValueOnce(outdated)
  fireEvent.click(commitButton())
  await waitFor(() => expect(onImported).toHaveBeenCalledWith('tides'))
  // The refused attempt carried only the id; the repeated one carries the text with the same
  // edits. The title comes from the file's name without its extension.
  expect(bridge.importCommit).toHaveBeenLastCalledWith({
    source: { format: 'md', text: '潮水退了。' },
    language: 'en-US',
    title: '潮间带',
    chapterEdits: [
      { title: '潮', mergeWithPrevious: false, isLeftOut: false },
      { title: '马灯', mergeWithPrevious: false, isLeftOut: false },
      { title: '信', mergeWithPrevious: true, isLeftOut: false },
    ],
  })
})

test('a novel is called as its manuscript says, unless its author says otherwise, and shows its volumes', async () => {
  const chapters = [{ title: '潮', bodyPreview: '', charCount: 9, book: '潮间带', volume: '第一卷' }]
  const preview = { sourceId: 'held', chapters }
  bridge.importPreview.mockResolvedValueOnce(preview).mockResolvedValueOnce(preview)
  // Only the last extension is removed, so the title is `稿子3.docx` until the book's name replaces
  // it.
  pick('稿子3.docx.md')
  await screen.findByText('第一卷')
  expect(screen.getByDisplayValue('潮间带')).toBeTruthy()
  pick('稿子4.md')
  // Typed before the preview arrives. The title then differs from the file's name, which keeps the
  // book's name from replacing it.
  type('书名', '马灯')
  await screen.findByText('第一卷')
  expect(screen.getByDisplayValue('马灯')).toBeTruthy()
})

test('a title page stays out until its author takes it in, and the first chapter is number 1', async () => {
  const [page, ...chapters] = ['序', '潮', '灯'].map((title) => ({ title, bodyPreview: '', charCount: 9 }))
  bridge.importPreview.mockResolvedValueOnce({
    sourceId: 'held',
    chapters: [{ ...page!, isTitlePage: true, hasLook: true }, ...chapters],
  })
  pick('潮间带.md')
  await screen.findByText('找到 2 章')
  expect(screen.getByText('斜体、链接和图片不会一起导入。')).toBeTruthy()
  // The first character of a row is its number, since titles are input values and not part of
  // `textContent`. The row left out has no number, hence the `slice(1)` below.
  const numbers = () => screen.getAllByRole('listitem').map(({ textContent }) => textContent[0])
  expect(numbers().slice(1)).toEqual(['1', '2'])
  // Only `灯` can join: `潮` is the first chapter that counts.
  expect(screen.getAllByLabelText('并入上一章')).toHaveLength(1)
  fireEvent.click(screen.getAllByLabelText('不导入')[0]!)
  await screen.findByText('找到 3 章')
  expect(numbers()).toEqual(['1', '2', '3'])
})

test('an author hears that the disk is full, and imports once there is room', async () => {
  pick('潮间带.md')
  await screen.findByText('找到 3 章')
  // Carries no `reason`, so the sender does not repeat the request and the author gets the message
  // for a full disk.
  const full = Object.assign(new Error('Local data write failed.'), { details: { storage: 'full' } })
  bridge.importCommit.mockRejectedValueOnce(full)
  fireEvent.click(commitButton())
  await screen.findByText('磁盘已满，请腾出空间后重试。')
  fireEvent.click(commitButton())
  await waitFor(() => expect(onImported).toHaveBeenCalledWith('tides'))
})

test('a file that is no manuscript takes the chapters of the last one away, and says why', async () => {
  pick('潮间带.txt')
  await screen.findByText('找到 3 章')
  pick('潮间带.txt', '%PDF-1.7')
  await screen.findByText(/文件的内容和它的扩展名不符/)
  expect(screen.queryByText('找到 3 章')).toBeNull()
  // Without chapters the file counts as missing, so the focus goes to the file button, which shows
  // the name.
  fireEvent.click(commitButton())
  expect(document.activeElement?.textContent).toContain('潮间带.txt')
})

test('an author who changes the language hears again why a file could not be read', async () => {
  // Plain text under a `.docx` name yields an error and no manuscript, a case in which a change of
  // language reads the file again.
  pick('潮间带.docx')
  await screen.findByText(/文件的内容和它的扩展名不符/)
  fireEvent.click(screen.getByRole('combobox'))
  fireEvent.click(await screen.findByRole('option', { name: '日本語' }))
  // Reading again first clears the error. Without waiting for that, the last line could be met by
  // the old message.
  await waitFor(() => expect(screen.queryByText(/文件的内容和它的扩展名不符/)).toBeNull())
  await screen.findByText(/文件的内容和它的扩展名不符/)
})

/*
 * Drives the export dialog through its visible labels, with the bridge to the application replaced
 * by stubs, and checks what reaches those stubs. The preview stub answers with the name of the
 * format, so waiting for "as txt" tells a test that the first preview has arrived and the dialog
 * has come to rest. The news object stands in for changes made elsewhere. The last group leaves
 * the dialog out and tests the stored preferences alone.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ExportNovelInput, ProjectRecord } from '../../../../shared/novel/index.ts'
import { registerEditorSave, selectAccountStorage } from '../../../shell/index.ts'
import { ExportNovelDialog } from './export-novel-dialog.tsx'
import { exportPreferencesStore } from './export-settings.ts'

/**
 * Mock factories are lifted above the imports, so whatever they use has to be hoisted too, and
 * this module has to be imported dynamically.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../shell/data/scripted-news.ts')).scriptedNews(),
)
/**
 * Both chapters bear the same title on purpose: the first test expects the notice about repeated
 * titles.
 */
const bridge = vi.hoisted(() => ({
  listChapters: vi.fn(async () => [
    { id: 'one', orderIndex: 1, title: '尾声' },
    { id: 'two', orderIndex: 2, title: '尾声' },
  ]),
  previewNovelExport: vi.fn(async ({ format }: ExportNovelInput) => ({
    text: `as ${format}`,
    chapterCount: 2,
  })),
  exportNovel: vi.fn(async (_input: ExportNovelInput) => ({
    status: 'exported',
    filePath: '/home/lin/潮.docx',
    chapterCount: 2,
  })),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: { ...bridge, onDataChanged: news.onDataChanged },
}))

/**
 * The platform differs from the fallback "generic", so a test can tell that it was taken from the
 * project.
 */
const project = { id: 'tides', title: '潮', language: 'zh-CN', submissionPlatform: 'jjwxc' } as ProjectRecord
const open = () => render(<ExportNovelDialog project={project} onClose={() => {}} />)
const choose = (name: string) => fireEvent.click(screen.getByRole('radio', { name }))
/**
 * The first checked radio in document order is the purpose; radios further down do not count here.
 */
const chosen = () =>
  screen.getAllByRole('radio', { checked: true }).map((radio) => radio.textContent || radio.ariaLabel)[0]

// Preferences outlive a dialog, so without clearing the storage one test would start with the
// settings exported by another. Clearing the mocks forgets their calls.
beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  selectAccountStorage('lin')
})
afterEach(cleanup)

test('it begins with what the platform of the novel wants, and afterwards with what was exported last', async () => {
  open()
  await screen.findByText('as txt')
  screen.getByText('有章节标题相同，这个平台不允许重复。')
  choose('交稿')
  // Until the next one is there the last preview stays.
  screen.getByText('as txt')
  await screen.findByText('as docx')
  fireEvent.change(screen.getByLabelText('笔名'), { target: { value: '林晚舟' } })
  fireEvent.click(screen.getByRole('button', { name: '导出' }))
  await screen.findByText('已导出 2 章：/home/lin/潮.docx')
  // The purpose chosen above brings docx and the title page, the platform comes from the project,
  // and the pen name was typed in. The format is expected beside the options, not among them.
  const settings = {
    exportPreset: 'jjwxc',
    author: '林晚舟',
    includeTitlePage: true,
    includeChapterTitles: true,
    includeAuthorNotes: false,
  }
  expect(bridge.exportNovel).toHaveBeenCalledExactlyOnceWith({
    projectId: 'tides',
    format: 'docx',
    options: settings,
  })

  // A second mount has only the storage to go by, so the purpose must be recognised from the saved
  // values. Without its title page a docx matches no purpose exactly, and the choice becomes
  // "custom".
  cleanup()
  open()
  expect(chosen()).toBe('交稿')
  fireEvent.click(screen.getByRole('checkbox', { name: '书名页' }))
  expect(chosen()).toBe('自定义')
})

test('an open dialog asks for a preview only after a change', async () => {
  open()
  await screen.findByText('as txt')
  // Three changes in one go fall within the delay of 300 ms, so only the last is asked for. It is
  // txt again, which makes two requests in all, and none for epub or docx.
  for (const purpose of ['电子书', '交稿', '连载']) choose(purpose)
  await waitFor(() => expect(bridge.previewNovelExport).toHaveBeenCalledTimes(2))
  fireEvent.click(screen.getByRole('button', { name: '导出' }))
  await screen.findByText(/已导出/)
  // Well beyond the preview delay, so a request set off by the export itself would have been
  // counted.
  await new Promise((resolve) => setTimeout(resolve, 700))
  expect(bridge.previewNovelExport.mock.calls.map(([{ format }]) => format)).toEqual(['txt', 'txt'])
})

test('what an open editor still holds is saved before the novel goes out', async () => {
  open()
  await screen.findByText('as txt')
  const save = vi.fn(async () => {})
  // Registered only after the first preview, which settles the editors as well. The save seen here
  // therefore belongs to the export.
  const forget = registerEditorSave(save)
  fireEvent.click(screen.getByRole('button', { name: '导出' }))
  await screen.findByText(/已导出/)
  forget()
  expect(save).toHaveBeenCalledBefore(bridge.exportNovel)
})

test('the chosen chapters stay the same when somebody adds one before them', async () => {
  open()
  await screen.findByText('as txt')
  choose('部分章节')
  const chapters = await bridge.listChapters()
  // Answers just the next read, the one that the news below sets off.
  bridge.listChapters.mockResolvedValueOnce([
    { id: 'new', orderIndex: 1, title: '楔子' },
    ...chapters.map((chapter) => ({ ...chapter, orderIndex: chapter.orderIndex + 1 })),
  ])
  act(() => news.tell('tides', 'outline'))
  await screen.findAllByText('第 2 章 · 尾声')
  fireEvent.click(screen.getByRole('button', { name: '导出' }))
  await screen.findByText(/已导出/)
  // No chapter is selected, so the part starts at position 0, which was "one". That position now
  // belongs to "new", yet the export still names "one".
  expect(bridge.exportNovel.mock.calls[0]?.[0].options).toMatchObject({ chapterIds: ['one'] })
})

test.each([
  ['nothing that was stored', 'null'],
  ['no record', '{'],
  ['an unknown format', { format: 'pdf' }],
  ['an unknown platform', { exportPreset: 'tides' }],
  ['a pen name too long for one', { author: 'x'.repeat(201) }],
  ['a switch that is neither on nor off', { includeTitlePage: 1 }],
])('%s counts as no settings', (_name, change) => {
  // A pen name of exactly 200 characters is still accepted; the table above tries 201.
  const good = {
    format: 'txt',
    exportPreset: 'generic',
    author: 'x'.repeat(200),
    includeTitlePage: true,
    includeChapterTitles: true,
    includeAuthorNotes: true,
  } as const
  const store = exportPreferencesStore('tides')
  store.save(good)
  expect(store.read()).toEqual(good)
  // Strings go into the storage as they are, while objects spoil a single field of the good
  // record, so each case fails for one reason.
  const stored = typeof change === 'string' ? change : JSON.stringify({ ...good, ...change })
  localStorage.setItem('account:lin:export-preferences:tides', stored)
  expect(store.read()).toBeUndefined()
})

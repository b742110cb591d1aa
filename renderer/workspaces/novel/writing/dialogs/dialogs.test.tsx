/*
 * Renders the chapter and asset dialogs against a faked `quillVane` and works them as an author
 * would, through labels, buttons and keys. The checks look at what was sent, whether the dialog
 * closed, and what the fields still hold after a failure or a reopening. Kept forms go through the
 * real storage helpers, which is why storage is emptied after each test. Nothing here clears the
 * call records of the fake, so tests mostly look at the last call, and a check for no call or a
 * single one depends on what ran before.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChapterSummary, OutlineNode } from '../../../../../shared/novel/index.ts'
import { keepUnsaved, selectAccountStorage } from '../../../../shell/index.ts'
import { AssetFromPassage } from './asset-from-passage.tsx'
import { ChapterDialog } from './chapter-dialog.tsx'
import { withPlannedWords } from './outline-dialog.tsx'

/**
 * `vi.mock` is moved above the imports, so the object its factory uses has to be hoisted as well.
 */
const api = vi.hoisted(() => ({
  createChapter: vi.fn(async (_plan: unknown) => ({ id: 'new' })),
  updateChapter: vi.fn(async (_plan: unknown) => ({ id: 'lamp' })),
  getChapter: vi.fn(),
  // These plain functions are there for the dialogs to call, and no test looks at them.
  keepUnsavedTexts: async () => {},
  onDataChanged: () => () => {},
  matchAssetsForText: async () => [],
  extractAssetDraftFromText: vi.fn(),
  createAsset: vi.fn(async (_asset: object) => ({ id: 'odile' })),
  updateAsset: vi.fn(async (_asset: object) => ({ id: 'odile' })),
  createAssetMention: vi.fn(async (_mention: object) => ({ id: 'mention', created: true })),
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: api }))
beforeEach(() => selectAccountStorage('lin'))
// Unmounting comes before the storage is emptied; a form left there would fill the fields of the
// next test.
afterEach(() => {
  cleanup()
  localStorage.clear()
})

/**
 * Its 700 words lie above the least of 500, so the plan would be stored unchanged.
 */
const lamp = { id: 'lamp', title: 'Lamp', volumeId: 'ebb', outlineSummary: 'Light', estimatedWordCount: 700 }
const onClose = vi.fn()
/**
 * Without a chapter the dialog plans a new one. `onClose` is shared by the tests, so its calls are
 * cleared first.
 */
function open(chapter?: ChapterSummary, shownVolumeId?: string) {
  onClose.mockClear()
  render(
    <ChapterDialog
      projectId="tides"
      chapter={chapter}
      volumes={[{ id: 'ebb', title: 'Ebb' }] as OutlineNode[]}
      shownVolumeId={shownVolumeId}
      onSaved={async () => {}}
      onClose={onClose}
    />,
  )
}
const field = (label: string) => screen.getByRole('textbox', { name: label })
const fill = (label: string, value: string) => fireEvent.change(field(label), { target: { value } })
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('a new chapter names a volume only when its author has chosen one', async () => {
  open()
  // A title of blanks counts as missing, and nothing may be sent for it.
  fill('章节名', '  ')
  press('创建')
  expect(api.createChapter).not.toHaveBeenCalled()
  fill('章节名', 'The lamp')
  // Only the next call fails, so the second press goes through with the same fields still filled
  // in.
  api.createChapter.mockRejectedValueOnce(new Error('UNKNOWN'))
  press('创建')
  await screen.findByText('无法创建章节，请稍后重试。')
  expect(onClose).not.toHaveBeenCalled()
  press('创建')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(api.createChapter).toHaveBeenLastCalledWith({
    projectId: 'tides',
    title: 'The lamp',
    outlineSummary: '',
    estimatedWordCount: 3000,
  })
})

test('a new chapter begins in the volume of the one that is open', async () => {
  open(undefined, 'ebb')
  fill('章节名', 'The lamp')
  press('创建')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(api.createChapter.mock.lastCall).toMatchObject([{ volumeId: 'ebb' }])
})

// The first save meets a conflict, the chapter is read anew, and the second save goes out against
// the newer outline.
test('of a chapter only what its author has changed is saved, and an outline of others first shown', async () => {
  open(lamp as ChapterSummary)
  fill('章节大纲', 'Dark')
  api.updateChapter.mockRejectedValueOnce(Object.assign(new Error('ALREADY_EXISTS'), { code: 'CONFLICT' }))
  // Others have changed both the title and the outline, but the author only the outline.
  api.getChapter.mockResolvedValueOnce({ ...lamp, title: 'Lantern', outlineSummary: 'Dusk' })
  press('保存')
  await screen.findByText(/Dusk/)
  // The title is not among the changes, and `before` holds the outline as the author first saw it.
  expect(api.updateChapter).toHaveBeenLastCalledWith({
    id: 'lamp',
    outlineSummary: 'Dark',
    before: { outlineSummary: 'Light' },
  })
  // The dialog is still open. The untouched title has taken the stored value, while the author's
  // outline waits for a second press.
  expect([onClose.mock.calls.length, field('章节名')]).toEqual([
    0,
    expect.objectContaining({ value: 'Lantern' }),
  ])
  press('保存')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // `before` is now "Dusk", the outline the author has been shown, and "Dark" may replace it.
  expect(api.updateChapter).toHaveBeenLastCalledWith({
    id: 'lamp',
    outlineSummary: 'Dark',
    before: { outlineSummary: 'Dusk' },
  })
})

// Each row gives the chapter, the volume shown, the button, the call to look at and the volume
// expected in it.
test.each([
  ['a new chapter goes into the latest one', undefined, '最新一卷', '创建', api.createChapter, undefined],
  ['another one stays where it is', lamp as ChapterSummary, 'Ebb', '保存', api.updateChapter, 'ebb'],
])('when the chosen volume is gone by now, %s', async (_, chapter, shown, submit, sent, volumeId) => {
  // Written to storage before the dialog opens, as if left from an earlier visit. "flood" is not
  // among the volumes that `open` passes.
  const kept = { changes: { title: 'The lamp', volumeId: 'flood' }, before: { title: '', volumeId: null } }
  keepUnsaved(`quillVane_chapterPlan:${chapter?.id ?? 'tides'}`, kept)
  open(chapter)
  expect(screen.getByRole('combobox').textContent).toContain(shown)
  press(submit)
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(sent.mock.lastCall![0]).toMatchObject({ title: 'The lamp' })
  // Undefined for the new chapter: the volume must be missing from the call, not null.
  expect((sent.mock.lastCall![0] as Partial<ChapterSummary>).volumeId).toBe(volumeId)
})

test('an outline is not thrown away by a key, and is there again until its author does so', async () => {
  open()
  fill('章节大纲', 'She waits.')
  // Escape brings up a question instead of closing, because an outline has been written.
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  expect(onClose).not.toHaveBeenCalled()
  press('继续编写')
  // Unmounting without an answer leaves the kept form alone, so the next dialog finds the outline
  // again.
  cleanup()
  open()
  expect(field('章节大纲')).toHaveProperty('value', 'She waits.')
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' })
  // Discarding ends the kept form, and the dialog opened after it starts empty.
  press('丢弃')
  expect(onClose).toHaveBeenCalled()
  cleanup()
  open()
  expect(field('章节大纲')).toHaveProperty('value', '')
})

test('what is typed for a chapter that cannot be made stands in its outline', async () => {
  open()
  fill('章节名', 'The lamp')
  // The refusal comes by a timer, which leaves time to type while the request is still running.
  api.createChapter.mockImplementationOnce(
    () => new Promise((_, reject) => setTimeout(() => reject(new Error('UNKNOWN')))),
  )
  press('创建')
  // Typed into whatever holds the focus during the wait, not into the outline field by name.
  fireEvent.change(document.activeElement!, { target: { value: 'She waits.' } })
  await screen.findByText('无法创建章节，请稍后重试。')
  expect(field('章节大纲')).toHaveProperty('value', 'She waits.')
})

// Null and 0 both mean the usual 3000, 300 is raised to the least of 500, and 700 stays.
test.each([
  [null, 3000],
  [0, 3000],
  [300, 500],
  [700, 700],
])('a plan of %s words means %i', (estimatedWordCount, expected) => {
  expect(withPlannedWords({ estimatedWordCount }, { usual: 3000, least: 500 })).toEqual({
    estimatedWordCount: expected,
  })
})

const passage = {
  projectId: 'tides',
  chapterId: 'lamp',
  text: 'She',
  // A fixed answer is enough here, since "She" is linked as a whole, from 0 to 3.
  noteOf: () => ({ textRangeStart: 0, textRangeEnd: 3 }),
}

test('what an author corrects after an asset was made, but not linked, is kept in that one', async () => {
  onClose.mockClear()
  render(<AssetFromPassage {...passage} onClose={onClose} />)
  api.createAssetMention.mockRejectedValueOnce(new Error('UNKNOWN'))
  press('创建')
  await waitFor(() => expect(api.createAssetMention).toHaveBeenCalledOnce())
  // The form ignores a submit while saving is pending, so the second press must wait for the
  // button.
  await waitFor(() => expect(screen.getByRole('button', { name: '创建' })).toHaveProperty('disabled', false))
  fill('核心设定', 'She fears the sea.')
  press('创建')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // Two presses, but one asset: the second one corrects it under the id from the first.
  expect(api.createAsset).toHaveBeenCalledOnce()
  expect(api.updateAsset).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ id: 'odile', coreSetting: 'She fears the sea.' }),
  )
})

test('a model fills in an asset once its author has agreed, and what they write meanwhile stays', async () => {
  const draft = { name: 'Odile', coreSetting: 'A keeper.', tags: ['widow'] }
  // Receives the promise's `resolve`, so the test decides when the model answers and can type
  // before that.
  let answer = (_draft: object) => {}
  api.extractAssetDraftFromText.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  render(<AssetFromPassage {...passage} onClose={onClose} />)
  const question = () => within(screen.getByRole('alertdialog'))
  press('让 AI 填写')
  // Cancelling the question must not reach the model; only the second round confirms it.
  fireEvent.click(question().getByRole('button', { name: '取消' }))
  expect(api.extractAssetDraftFromText).not.toHaveBeenCalled()
  press('让 AI 填写')
  fireEvent.click(question().getByRole('button', { name: '让 AI 填写' }))
  fill('核心设定', 'She fears the sea.')
  answer(draft)
  // The name was left alone and takes the draft's. Its arrival shows that the draft has been
  // applied, so the next check cannot pass too early.
  await screen.findByDisplayValue('Odile')
  expect(field('核心设定')).toHaveProperty('value', 'She fears the sea.')
  // Nothing is stored that its author has not seen.
  screen.getByText('widow')
})

/*
 * Runs the draft hook against an in-memory store to see what happens when the author and others
 * change the same template. Others write straight into the store, and the hook learns of it when
 * the page is rendered again or a save is refused because its expected hash is no longer the
 * current one.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TemplateContent, TemplateDetail } from '../../../../../shared/templates/index.ts'
import { selectAccountStorage } from '../../../../shell/index.ts'
import { put } from './edits.ts'
import type { TemplateDraft } from './parts.ts'
import { useTemplateDraft } from './use-template-draft.ts'

/** What the main process has. */
const store = vi.hoisted(() => ({
  template: {} as TemplateDetail,
  kept: '',
  // The hash follows from the counter, so the first write turns `hash 0` into `hash 1`. The hook
  // ignores a template whose hash it knows or whose `updatedAt` is lower than the one it knows.
  write(content: object) {
    const updatedAt = store.template.updatedAt + 1
    store.template = { ...store.template, ...content, updatedAt, contentHash: `hash ${updatedAt}` }
    return store.template
  },
}))
/**
 * `vi.mock` is lifted above the imports, so what its factory uses must be hoisted as well.
 */
const bridge = vi.hoisted(() => ({
  onDataChanged: () => () => {},
  keepUnsavedTexts: async (input: object) => void (store.kept += JSON.stringify(input)),
  getTemplate: async () => store.template,
  saveTemplate: async ({
    expectedContentHash,
    ...content
  }: TemplateContent & { expectedContentHash: string }) =>
    expectedContentHash === store.template.contentHash
      ? { status: 'saved', template: store.write(content) }
      : { status: 'conflict', currentContentHash: store.template.contentHash },
  createTemplate: vi.fn<(input: TemplateContent & { intentId: string }) => Promise<TemplateDetail>>(),
}))
vi.mock('../../../../shell/quill-vane.ts', () => ({ quillVane: bridge }))

beforeEach(() => {
  localStorage.clear()
  selectAccountStorage('mei')
  store.template = {
    id: 'harbour',
    title: 'Harbour',
    sections: [],
    structure: { scaffoldVersion: 2, summary: '', useCases: [] },
    contentHash: 'hash 0',
    updatedAt: 0,
  } as unknown as TemplateDetail
})
afterEach(cleanup)

const open = () =>
  renderHook(({ template }) => useTemplateDraft({ template, onCreated: () => {} }), {
    initialProps: { template: store.template as TemplateDetail | undefined },
  })
const othersWrite = (at: string, value: unknown) =>
  store.write(put(at, value)(store.template as TemplateDraft))

test.each([
  ['a text that was empty', 'structure.summary', 'Mine', 'Theirs', 'summary'],
  ['a list', 'structure.useCases', ['Mine'], ['Theirs', 'too'], 'useCases'],
  [
    'what was added since',
    'structure.plotlinesTemplate.0.payoff',
    'Mine',
    'Theirs',
    'plotlinesTemplate:love.payoff',
  ],
])('%s is not written over before its author has seen it', async (_what, at, mine, theirs, part) => {
  const { result, rerender } = open()
  // Taken over by the effect before the author types: the last case needs `love` to stand at index
  // 0, or its payoff would belong to no known item.
  rerender({ template: othersWrite('structure.plotlinesTemplate', [{ id: 'love', name: 'Love' }]) })
  act(() => result.current.change(put(at, mine)))
  const { contentHash } = othersWrite(at, theirs)
  // The hook still expects `hash 1` while the store is at `hash 2`, so the save meets a conflict,
  // and the text of the others is fetched instead of replaced.
  await act(() => result.current.saving.run())
  expect(store.template.contentHash).toBe(contentHash)
  expect(result.current.form.unseen).toEqual({ [part]: [theirs].flat().join('\n') })
  await act(() => result.current.saving.run())
  // Putting the author's value where it already stands changes nothing, so equality shows that the
  // second save stored it, whatever path the case uses.
  expect(put(at, mine)(store.template as TemplateDraft)).toEqual(store.template)
})

test('what others have written is still to be seen after a crash, and after they have written more', () => {
  const first = open()
  act(() => first.result.current.change(put('structure.summary', 'Mine')))
  first.unmount()
  othersWrite('structure.summary', 'Theirs')
  const { result, rerender } = open()
  expect(result.current.form.unseen).toEqual({ summary: 'Theirs' })
  // Only the title is news here; the summary was already known when the page opened, and its
  // notice must outlast this update.
  rerender({ template: othersWrite('title', 'Haven') })
  expect(result.current.draft).toMatchObject({ title: 'Haven', structure: { summary: 'Mine' } })
  expect(result.current.form.unseen).toEqual({ summary: 'Theirs' })
})

test('what was saved stays in view while the page still has what was read before', async () => {
  const { result } = open()
  act(() => result.current.change(put('title', 'Haven')))
  let saved: Promise<unknown> | undefined
  // The page is drawn while the answer is on its way.
  act(() => {
    // Not awaited inside `act`, so that the pending state can be seen before the answer arrives.
    saved = result.current.saving.run()
  })
  expect(result.current.saving.isPending).toBe(true)
  await act(() => saved)
  expect(store.template.title).toBe('Haven')
  // The page still passes the template with `updatedAt` 0 while the hook knows 1; taking it over
  // would bring back `Harbour`.
  expect(result.current.draft.title).toBe('Haven')
})

test('a new template is asked for once it is on the disk which one it is', async () => {
  let keptBefore = ''
  bridge.createTemplate.mockImplementation(async ({ intentId: _intent, ...content }) => {
    // Read at the moment of the request, since finding the id there afterwards would not prove
    // that it was kept first.
    keptBefore = store.kept
    return store.write(content)
  })
  const { result } = renderHook(() => useTemplateDraft({ template: undefined, onCreated: () => {} }))
  act(() => result.current.change(put('title', 'Haven')))
  await act(() => result.current.saving.run())
  expect(keptBefore).toContain(bridge.createTemplate.mock.lastCall![0].intentId)
})

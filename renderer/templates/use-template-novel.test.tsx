import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { CreateTemplateNovelInput, TemplateDetail } from '../../shared/templates/index.ts'
import { selectAccountStorage } from '../shell/index.ts'
import { useTemplateNovel } from './use-template-novel.ts'

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object by then.
 */
const bridge = vi.hoisted(() => ({
  kept: '',
  onDataChanged: () => () => {},
  // Collects all that is handed over for keeping, so that the creation below can look for its
  // intent id in it.
  keepUnsavedTexts: async (input: object) => void (bridge.kept += JSON.stringify(input)),
  createNovelFromTemplate: vi.fn<(input: CreateTemplateNovelInput) => Promise<{ projectId: string }>>(),
}))
vi.mock('../shell/quill-vane.ts', () => ({ quillVane: bridge }))
vi.mock('../shell/frame/navigation/use-project-navigation.ts', () => ({
  useProjectNavigation: () => ({ openProject: () => {} }),
}))
afterEach(cleanup)

const template = {
  id: 'harbour',
  title: 'Harbour',
  sections: [],
  structure: { scaffoldVersion: 2, summary: '', useCases: [] },
  contentHash: 'hash',
} as unknown as TemplateDetail

test('a novel whose answer was lost is asked for again as it was, and what was written since stays', async () => {
  selectAccountStorage('mei')
  // Each call mounts the hook afresh, as a reopened dialog would, and picks up the fields kept for
  // this template.
  const open = () => renderHook(() => useTemplateNovel(template)).result
  const isKnown: boolean[] = []
  bridge.createNovelFromTemplate.mockImplementation(async ({ intentId }) => {
    // Notes whether the request was already handed over when the creation was called.
    isKnown.push(bridge.kept.includes(intentId))
    // An error without a `code` counts as a lost answer and not as a refusal, so the hook holds on
    // to the request.
    if (isKnown.length === 1) throw new Error('The answer was lost.')
    return { projectId: 'novel' }
  })
  const novel = open()
  act(() => novel.current.change({ title: 'Ribs' }))
  await act(() => novel.current.creation.run())
  act(() => novel.current.change({ title: 'Ribs and sails' }))
  await act(() => novel.current.creation.run())
  // Had the program ended in between, it would have been the same novel, too.
  expect(isKnown).toEqual([true, true])
  const [[first], [second]] = bridge.createNovelFromTemplate.mock.calls as [[object], [object]]
  // The repeated request is the first one unchanged, title 'Ribs' included, although the field
  // says 'Ribs and sails' by then.
  expect(second).toEqual(first)

  const later = open()
  // The novel was made as 'Ribs', so the newer title belongs to none yet: only `sent` is cleared
  // and the form lives on.
  expect(later.current.form.fields).toMatchObject({ title: 'Ribs and sails', sent: null })
  await act(() => later.current.creation.run())
  expect(bridge.createNovelFromTemplate.mock.lastCall![0].title).toBe('Ribs and sails')
  // Here the request and the fields agreed, which ended the form, and a new one starts empty.
  expect(open().current.form.fields.title).toBe('')
})

test('a question of the template names people as they are filled in', () => {
  selectAccountStorage('mei')
  const templateParameters = [{ key: 'hero', label: 'Hero', description: '', defaultValue: 'Clara' }]
  const structure = { ...template.structure!, templateParameters }
  const { result } = renderHook(() => useTemplateNovel({ ...template, id: 'ferry', structure }))
  const ask = () => result.current.wordsOf('Who suits {{hero}}?')
  expect(ask()).toBe('Who suits Clara?')
  act(() => result.current.fillIn('hero', 'Lin'))
  expect(ask()).toBe('Who suits Lin?')
  // A blank value is still a given one, so the default 'Clara' doesn't return and the label 'Hero'
  // takes its place.
  act(() => result.current.fillIn('hero', ' '))
  expect(ask()).toBe('Who suits Hero?')
})

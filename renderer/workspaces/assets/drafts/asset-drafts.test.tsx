/*
 * Tests useAssetDrafts against a mocked bridge, above all what remains of the drafts when
 * something fails. Each test generates drafts first and then queues the answers for the next
 * calls, so the order of the queued answers decides which call fails.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { useAssetDrafts } from './use-asset-drafts.ts'

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object by then.
 */
const bridge = vi.hoisted(() => ({
  generateAssets: vi.fn(),
  createAsset: vi.fn(async ({ name }: { name: string }) => ({ id: name, name })),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({ quillVane: bridge }))
afterEach(cleanup)

const draft = (name: string) => ({ type: 'item', name, coreSetting: '', tags: [], importance: 3 })

test('after a failure only what is left is created', async () => {
  bridge.generateAssets.mockResolvedValue({ assets: ['sack', 'whistle', 'lamp'].map(draft) })
  const { result } = renderHook(() =>
    useAssetDrafts({ formKey: 'new', projectId: 'tides', language: 'en-US', onCreated: () => {} }),
  )
  // The spaces around the text are deliberate: the request below is expected without them.
  act(() => result.current.setPrompt(' things on board '))
  await act(async () => result.current.generate())
  expect(bridge.generateAssets.mock.calls).toEqual([
    [{ prompt: 'things on board', projectId: 'tides', language: 'en-US' }],
  ])

  // Queued answers are used up in order: "sack" succeeds, "whistle" fails, and the loop stops
  // before "lamp". Later calls fall back to the default, which succeeds.
  bridge.createAsset.mockResolvedValueOnce({ id: 'sack', name: 'sack' })
  bridge.createAsset.mockRejectedValueOnce(new Error('The disk is full'))
  await act(async () => {
    await result.current.create('tides')
  })
  expect(result.current.error).toBeDefined()
  expect(result.current.drafts.map(({ name }) => name)).toEqual(['whistle', 'lamp'])
  // Reads result.current afresh, since the earlier create still closes over all three drafts.
  await act(async () => {
    await result.current.create('tides')
  })
  // "whistle" appears twice, once for the failed attempt and once for the retry; "sack" was gone
  // from the list and isn't sent again.
  expect(bridge.createAsset.mock.calls.map(([{ name }]) => name)).toEqual([
    'sack',
    'whistle',
    'whistle',
    'lamp',
  ])
  expect(result.current.drafts).toEqual([])
})

test('new drafts come without the failure of those before them', async () => {
  bridge.generateAssets.mockResolvedValue({ assets: [draft('sack')] })
  const { result } = renderHook(() =>
    useAssetDrafts({ formKey: 'new', projectId: 'tides', language: 'en-US', onCreated: () => {} }),
  )
  act(() => result.current.setPrompt('things on board'))
  await act(async () => result.current.generate())
  bridge.createAsset.mockRejectedValueOnce(new Error('The disk is full'))
  await act(async () => {
    await result.current.create('tides')
  })
  expect(result.current.error).toBeDefined()
  // The error came from creating, so generate has to clear that one too and not just its own.
  await act(async () => result.current.generate())
  expect(result.current.error).toBeUndefined()
})

// Both ways of getting no drafts, a rejection and an empty list, have to set an error and leave
// the list alone.
test.each([
  ['refused', () => Promise.reject(new Error('No credit is left'))],
  ['answered with nothing', async () => ({ assets: [] })],
])('drafts that the author has edited stay until new ones come: %s', async (_case, answer) => {
  bridge.generateAssets.mockResolvedValueOnce({ assets: [draft('sack')] })
  const { result } = renderHook(() =>
    useAssetDrafts({ formKey: 'edited', projectId: 'tides', language: 'en-US', onCreated: () => {} }),
  )
  const names = () => result.current.drafts.map(({ name }) => name)
  act(() => result.current.setPrompt('things on board'))
  await act(async () => result.current.generate())
  // The changed name tells the author's own draft from one generated again.
  act(() => result.current.change(result.current.drafts[0]!.key, { name: 'mail sack' }))

  bridge.generateAssets.mockImplementationOnce(answer)
  await act(async () => result.current.generate())
  expect(result.current.error).toBeDefined()
  expect(names()).toEqual(['mail sack'])

  bridge.generateAssets.mockResolvedValueOnce({ assets: [draft('lamp')] })
  await act(async () => result.current.generate())
  // A successful answer replaces the list as a whole; nothing is merged with the edited draft.
  expect(names()).toEqual(['lamp'])
})

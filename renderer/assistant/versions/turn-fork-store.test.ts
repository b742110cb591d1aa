import { renderHook } from '@testing-library/react'
import { beforeAll, expect, test, vi } from 'vitest'
import { loadAssistantTexts } from '../../shell/index.ts'
import {
  forkAnchorKey,
  forkOf,
  openFork,
  ORIGINAL_CANDIDATE_ID,
  selectFork,
  useForkState,
} from './turn-fork-store.ts'

/**
 * Calls of vi.mock are moved above the rest of the module, so the object they use has to be
 * hoisted as well.
 */
const bridge = vi.hoisted(() => ({
  turnForkPreflight: vi.fn(),
  turnForkStart: vi.fn(),
  turnForkCancel: vi.fn(async () => ({ cancelled: 0 })),
  cancelSelectionRewrite: vi.fn(async () => {}),
  respondToAiAssistantApproval: vi.fn(),
  recordModelPick: vi.fn(async () => {}),
  joinAiAssistantRun: vi.fn(async () => []),
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: bridge }))
// It loads the conversation's own code, perhaps only when the last test has ended.
vi.mock('../refresh-conversation.ts', () => ({ refreshConversation: async () => {} }))
beforeAll(loadAssistantTexts)

const model = { providerId: 'p', modelId: 'm', providerName: 'Mine' }

const taken = { landedId: ORIGINAL_CANDIDATE_ID }
const drifted = { ok: false, refusal: 'baseline_drifted' } as const

// Each row holds the title, the anchor's kind, the answer to the approval and the expected state.
// A null answer means that no approval may be sent at all.
test.each([
  ['waits for its author is written with their yes', 'pending_write', 'recorded', taken],
  [
    'nobody waits for any longer stays unwritten',
    'pending_write',
    'run_terminal',
    { landedId: undefined, refusal: 'anchor_already_settled' },
  ],
  [
    'was refused on its card stays unwritten',
    'pending_write',
    'CONFLICT',
    { landedId: undefined, refusal: 'anchor_already_settled' },
  ],
  ['stands in its chapter stays there', 'committed_write', null, taken],
  [
    'was proposed for a text that has changed stays unwritten',
    'pending_write',
    null,
    { landedId: undefined, refusal: 'baseline_drifted' },
  ],
] as const)('a first version that %s', async (_, kind, outcome, state) => {
  // Kind and outcome together differ in every row, so no row meets the fork of an earlier one.
  const address = { sessionId: 's', runId: 'r', toolInstanceId: `${kind} ${outcome}` }
  // Only the last row has a refusal without an outcome, so only there does the preflight report a
  // changed text. In the rows 'run_terminal' and 'CONFLICT' it agrees, and the refusal has to come
  // from the approval.
  bridge.turnForkPreflight.mockResolvedValue('refusal' in state && !outcome ? drifted : { ok: true })
  const key = forkAnchorKey(address)
  const anchor = { kind, projectId: 'n', chapterId: 'c', chapterTitle: 'Ebb', model }
  const candidates = [{ sessionId: 'other' }]
  const started = { ok: true, anchor, originalContent: 'Rain.', candidates, unsubscribe: () => {} }
  bridge.turnForkStart.mockResolvedValue(started)
  // The reset drops the calls of earlier rows, which the exact comparison of calls below would
  // otherwise count. Paging to index 1 during the approval shows that the version accepted is the
  // one on view when selectFork was called.
  bridge.respondToAiAssistantApproval.mockReset().mockImplementation(async () => {
    // The author looks at another one meanwhile.
    forkOf(key).setActiveIndex(1)
    if (outcome === 'CONFLICT') throw Object.assign(new Error('Decided differently.'), { code: outcome })
    return { outcome }
  })
  await openFork(address, { totalCandidateCount: 2, models: [] })
  await selectFork(key)
  const decision = { sessionId: 's', runId: 'r', interactionId: address.toolInstanceId, approved: true }
  // The approval goes out once, under the tool instance's id as interactionId. For a committed
  // chapter and for a changed text it must not go out.
  expect(bridge.respondToAiAssistantApproval.mock.calls).toEqual(outcome ? [[decision]] : [])
  expect(renderHook(() => useForkState(key)).result.current).toMatchObject(state)
})

test('versions that are asked for while one of the former ones is written are left to be written', async () => {
  const address = { sessionId: 's', runId: 'r', toolInstanceId: 'asked again' }
  const key = forkAnchorKey(address)
  const anchor = { kind: 'pending_write', projectId: 'n', chapterId: 'c', chapterTitle: 'Ebb', model }
  const candidates = [{ sessionId: 'other' }]
  const started = { ok: true, anchor, originalContent: 'Rain.', candidates, unsubscribe: () => {} }
  bridge.turnForkPreflight.mockResolvedValue({ ok: true })
  bridge.turnForkStart.mockResolvedValue(started)
  const open = () => openFork(address, { totalCandidateCount: 2, models: [] })
  // The same address is opened again before the approval answers, so 'recorded' arrives when newer
  // versions have taken the place of the former ones.
  bridge.respondToAiAssistantApproval.mockReset().mockImplementation(async () => {
    await open()
    return { outcome: 'recorded' }
  })
  await open()
  await selectFork(key)
  // Read after both calls, this is the id of the newer batch. Landing the former version must not
  // cancel that one.
  const { batchId } = forkOf(key).getState()!
  expect(bridge.turnForkCancel).not.toHaveBeenCalledWith({ batchId })
  // Just the anchor: the late answer leaves neither a landedId nor a refusal on the newer
  // versions.
  expect(renderHook(() => useForkState(key)).result.current).toEqual({ anchor })
})

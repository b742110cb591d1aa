/*
 * Checks which numbers the usage popover shows for a conversation with no turns, one with counted
 * tokens, and one that was completed without a count. Each case folds its events into a turn with
 * the real `applyRunEvent`, puts that into a stub registry and renders `SessionContextUsage` over
 * a mocked `quillVane`.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { applyRunEvent, emptyTurn } from '../../../shared/assistant/turn/index.ts'
import { loadAssistantTexts, useAppPreferencesStore } from '../../shell/index.ts'
import { type AgentRunRegistry, AgentRunRegistryContext, NO_SESSION_SNAPSHOT } from '../runs/index.ts'
import { SessionContextUsage } from './index.ts'

// Vitest lifts this call above the imports, so the components already get the mock when they load.
vi.mock('../../shell/quill-vane.ts', () => ({
  quillVane: {
    listModelProviders: async () => [{ id: 'p', contextWindowTokens: 20_000 }],
    onModelProvidersChanged: () => () => {},
    listAiAssistantSessionGroups: async () => [],
    onAiAssistantSessionUpdated: () => () => {},
    listAiAssistantRunSummaries: async () => [],
    onAiAssistantRunSummariesChanged: () => () => {},
  },
}))
beforeAll(loadAssistantTexts)
afterEach(cleanup)

/**
 * The totals differ from the request's own counts on purpose: 8,000 + 5 gives the expected 8,005,
 * while adding up the totals would give 9,005.
 */
const usage = { inputTokens: 9000, outputTokens: 5, requestInputTokens: 8000, requestOutputTokens: 5 }

test.each([
  ['nothing was said yet', [], '0 tokens'],
  [
    'the server has counted',
    [
      ['usage', usage],
      ['completed', {}],
    ],
    '8,005 tokens',
  ],
  ['the server counts nothing', [['completed', {}]], 'Not known'],
] as const)('a conversation is as full as its server says: %s', async (_, events, said) => {
  const turn = events.reduce(
    (before, [eventType, payload], index) =>
      applyRunEvent(before, {
        runId: 'r',
        sessionId: 's',
        sequence: index + 1,
        eventType,
        payload,
        createdAt: 1,
      }),
    emptyTurn('r'),
  )
  // Without events there is no turn at all, rather than an empty one.
  const snapshot = { ...NO_SESSION_SNAPSHOT, turns: new Map(events.length > 0 ? [['r', turn]] : []) }
  const registry = {
    subscribe: () => () => {},
    ensureSession: async () => {},
    getSnapshot: () => snapshot,
  } as unknown as AgentRunRegistry
  const { preferences } = useAppPreferencesStore.getState()
  // The component draws nothing unless this preference is on. The other preferences are spread in
  // because `setState` merges only the top level.
  useAppPreferencesStore.setState({ preferences: { ...preferences, showContextUsage: true } })
  render(
    <AgentRunRegistryContext value={registry}>
      <SessionContextUsage sessionId="s" model={{ providerId: 'p', modelId: 'm' }} />
    </AgentRunRegistryContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'How full this conversation is' }))
  // Waits for the provider list, which arrives asynchronously.
  await screen.findByText('20,000 tokens')
  expect(screen.getAllByText(said).length).toBeGreaterThan(0)
})

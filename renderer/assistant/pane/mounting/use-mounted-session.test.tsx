/*
 * Runs the hook for the mounted session against a stubbed router and a stubbed quillVane, with the
 * real store and run registry. Both of these are shared by the whole module, so each test selects
 * an account first and then waits by polling, because sessions are looked up asynchronously.
 */
import { act, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { quillVane, selectAccountStorage } from '../../../shell/index.ts'
import { useAiAssistantStore } from '../../assistant-store.ts'
import { AgentRunRegistryContext, agentRunRegistry } from '../../runs/index.ts'
import { useMountedSession } from './use-mounted-session.ts'

/**
 * Hoisted because the mocks below are moved above the imports and could not reach an ordinary
 * constant. A test changes the pathname in place.
 */
const router = vi.hoisted(() => ({
  state: { location: { pathname: '/ai-assistant', search: {}, state: {} } },
  navigate: vi.fn(),
}))
vi.mock('@tanstack/react-router', () => ({
  useRouter: () => router,
  useNavigate: () => router.navigate,
  // Passes the location as the one match, which is enough for a selector that reads the path and
  // the state from it.
  useMatches: ({ select }: { select: (matches: object[]) => unknown }) => select([router.state.location]),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    keepUnsavedTexts: async () => {},
    onAiAssistantRunSummariesChanged: () => () => {},
    onAiAssistantSessionUpdated: () => () => {},
    listAiAssistantRunSummaries: async () => [],
    listAiAssistantSessionGroups: vi.fn(async (): Promise<object[]> => []),
    // No stored conversation, so the lookup of the latest one ends in a draft.
    listAiAssistantSessions: async () => [],
    createAiAssistantSession: vi.fn(async () => ({})),
    setAgentSettings: vi.fn(async () => ({})),
  },
}))

const wrapper = ({ children }: { children: ReactNode }) => (
  <AgentRunRegistryContext value={agentRunRegistry}>{children}</AgentRunRegistryContext>
)

// Calls the same persistDraft twice, as a caller would that took it before its files were read.
// The second call comes when the draft has already been stored, and must neither navigate again
// nor use up a mode chosen since.
test('files that are still read leave their author alone, who has gone on to another conversation', async () => {
  selectAccountStorage('mei')
  const { result } = renderHook(() => useMountedSession(true), { wrapper })
  await expect.poll(() => result.current.mounted?.isDraft).toBe(true)
  // Taken once and held on purpose: reading it from the result again would give the one of a later
  // render.
  const { persistDraft } = result.current
  await act(persistDraft)
  expect(router.navigate).toHaveBeenCalledTimes(1)

  // Set between the two calls, so it can belong only to what the author does next.
  useAiAssistantStore.getState().setDraftApprovalMode('auto')
  await act(persistDraft)
  expect(quillVane.setAgentSettings).not.toHaveBeenCalled()
  expect(useAiAssistantStore.getState().draftApprovalMode).toBe('auto')
  expect(router.navigate).toHaveBeenCalledTimes(1)
})

test('a conversation that has made the open novel is not called one about something else', async () => {
  selectAccountStorage('mei')
  // Both have no project of their own and differ in madeProjectId alone, so that field must
  // explain the different outcomes.
  const sessions = [
    { id: 'made', projectId: null, madeProjectId: 'tides' },
    { id: 'other', projectId: null },
  ]
  vi.mocked(quillVane.listAiAssistantSessionGroups).mockResolvedValue([{ sessions }] as never)
  router.state.location.pathname = '/projects/tides'
  const { result } = renderHook(() => useMountedSession(false), { wrapper })
  const open = (id: string) =>
    act(() => useAiAssistantStore.getState().openSessionFromHistory(id, { scopeType: 'global' }))
  // The unrelated one comes first: the mismatch has to be there before its absence can prove
  // something.
  open('other')
  await expect.poll(() => result.current.mismatch).toEqual({ scopeType: 'project', projectId: 'tides' })
  open('made')
  await expect.poll(() => result.current.mismatch).toBeUndefined()
  // Rules out that the mismatch is gone merely because nothing or something else is mounted.
  expect(result.current.mounted?.sessionId).toBe('made')
})

import { act, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { quillVane, selectAccountStorage } from '../../../shell/index.ts'
import { useAiAssistantStore } from '../../assistant-store.ts'
import { AgentRunRegistryContext, agentRunRegistry } from '../../runs/index.ts'
import { useMountedSession } from './use-mounted-session.ts'

const router = vi.hoisted(() => ({
  state: { location: { pathname: '/ai-assistant', search: {}, state: {} } },
  navigate: vi.fn(),
}))
vi.mock('@tanstack/react-router', () => ({
  useRouter: () => router,
  useNavigate: () => router.navigate,
  useMatches: ({ select }: { select: (matches: object[]) => unknown }) => select([router.state.location]),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: {
    keepUnsavedTexts: async () => {},
    onAiAssistantRunSummariesChanged: () => () => {},
    onAiAssistantSessionUpdated: () => () => {},
    listAiAssistantRunSummaries: async () => [],
    listAiAssistantSessionGroups: async () => [],
    listAiAssistantSessions: async () => [],
    createAiAssistantSession: vi.fn(async () => ({})),
    setAgentSettings: vi.fn(async () => ({})),
  },
}))

test('files that are still read leave their author alone, who has gone on to another conversation', async () => {
  selectAccountStorage('mei')
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AgentRunRegistryContext value={agentRunRegistry}>{children}</AgentRunRegistryContext>
  )
  const { result } = renderHook(() => useMountedSession(true), { wrapper })
  await expect.poll(() => result.current.mounted?.isDraft).toBe(true)
  const { persistDraft } = result.current
  await act(persistDraft)
  expect(router.navigate).toHaveBeenCalledTimes(1)

  useAiAssistantStore.getState().setDraftApprovalMode('auto')
  await act(persistDraft)
  expect(quillVane.setAgentSettings).not.toHaveBeenCalled()
  expect(useAiAssistantStore.getState().draftApprovalMode).toBe('auto')
  expect(router.navigate).toHaveBeenCalledTimes(1)
})

import type { AiAssistantSession, AiAssistantSessionGroup } from '../../../shared/assistant/index.ts'
import { type ChangeSignal, quillVane, type Read, useRead } from '../../shell/index.ts'

const CHANGES: readonly ChangeSignal[] = [
  // New conversations, deleted ones, and those that were used again.
  (listener) => quillVane.onAiAssistantRunSummariesChanged(listener),
  (listener) => quillVane.onAiAssistantSessionUpdated(listener),
]

/** All conversations of the author, novel by novel. */
export const useSessionGroups = (): Read<AiAssistantSessionGroup[]> =>
  useRead('assistant-sessions', () => quillVane.listAiAssistantSessionGroups(), { refetchOn: CHANGES })

/** None for one that is not stored yet. */
export const findSession = (
  groups: readonly AiAssistantSessionGroup[],
  sessionId: string | null,
): AiAssistantSession | undefined =>
  groups.flatMap(({ sessions }) => sessions).find(({ id }) => id === sessionId)

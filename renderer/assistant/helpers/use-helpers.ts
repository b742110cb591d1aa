import type { SubagentSummary } from '../../../shared/subagents/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'
import { RUN_STATE_CHANGES } from '../attention/run-attention.ts'

/** Those that the assistant has sent out in a conversation, the latest first; undefined until they are read. */
export const useHelpers = (sessionId: string, isEnabled = true): readonly SubagentSummary[] | undefined =>
  useRead(`helpers:${sessionId}`, () => quillVane.listSubagents({ parentSessionId: sessionId }), {
    isEnabled,
    refetchOn: RUN_STATE_CHANGES,
  }).value

/** What one was told, and what it and the assistant have written to each other. */
export const useHelper = (subagentId: string) =>
  useRead(`helper:${subagentId}`, () => quillVane.getSubagentConversation({ subagentId }), {
    refetchOn: RUN_STATE_CHANGES,
  })

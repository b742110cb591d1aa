/*
 * Checks that a message sent in the middle of a cancelled turn splits its work in two, and that
 * both pieces end as cancelled.
 */
import { expect, test } from 'vitest'
import { emptyTurn, type ToolItem } from '../../../shared/assistant/turn/index.ts'
import type { SubagentMessage } from '../../../shared/subagents/index.ts'
import { subagentConversationTimeline } from './timeline.ts'

/**
 * One number serves as start, end and sequence, so `at` alone puts a call before or after the
 * message.
 */
const lookedUpAt = (at: number): ToolItem => ({
  kind: 'tool',
  id: `i${at}`,
  sequence: at,
  startedAt: at,
  endedAt: at,
  toolCallId: `c${at}`,
  toolName: 'read_document',
  state: 'completed',
  argsText: '{}',
  resultPreview: '{}',
})

test('nothing that a helper did before a message is done while the rest was stopped', () => {
  const end = { status: 'cancelled', at: 6 } as const
  const turn = { ...emptyTurn('r'), items: [lookedUpAt(1), lookedUpAt(5)], end }
  const message: SubagentMessage = {
    eventId: 'm',
    kind: 'message',
    content: 'The elder.',
    fromParent: true,
    createdAt: 3,
    state: 'read',
  }
  // The message at 3 is the only break: the call at 1 falls before it and the call at 5 after it.
  const entries = subagentConversationTimeline({ messages: [], turns: new Map([['r', turn]]) }, [message])
  const ends = entries.map((entry) => (entry.kind === 'work' ? entry.turn.end?.status : entry.kind))
  expect(ends).toEqual(['cancelled', 'message', 'cancelled'])
})

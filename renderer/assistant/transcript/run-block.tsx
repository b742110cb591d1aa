import { memo, useMemo } from 'react'
import type { AssistantTurn } from '../../../shared/assistant/turn/index.ts'
import { RunContext } from '../cards/index.ts'
import { InterruptedTurnNoticeLine } from './message/interrupted-notice.tsx'
import { MessageActions } from './message/message-actions.tsx'
import { AiAssistantTurn } from './turn/assistant-turn.tsx'

interface RunBlockProps {
  sessionId: string
  turn: AssistantTurn
  /** When the author asked. */
  askedAt?: number
  isLatest: boolean
}

/** One run of the assistant. It keeps its place on the page when it ends. */
export const RunBlock = memo(function RunBlock({ sessionId, turn, askedAt, isLatest }: RunBlockProps) {
  const text = turn.items.flatMap((item) => (item.kind === 'text' ? item.text : [])).join('\n\n')
  const { runId } = turn
  const run = useMemo(() => ({ sessionId, runId }), [sessionId, runId])
  return (
    <div className="group/message flex flex-col gap-4">
      <RunContext value={run}>
        <AiAssistantTurn turn={turn} startedAt={askedAt} />
      </RunContext>
      {turn.end && (
        <div className="-mt-2">
          <InterruptedTurnNoticeLine turn={turn} />
          {text && <MessageActions text={text} createdAt={turn.end.at} alwaysVisible={isLatest} />}
        </div>
      )}
    </div>
  )
})

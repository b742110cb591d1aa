import { memo, useCallback, useContext, useMemo, useState } from 'react'
import type { AssistantTurn, ToolItem } from '../../../shared/assistant/turn/index.ts'
import { EndOfRun } from '../attention/index.ts'
import { RunContext, ToolActionContext } from '../cards/index.ts'
import { AssistantTurnArtifactLinks, OpenArtifactButton, PlannedWriting } from '../links/index.ts'
import { DisclosureInteractionContext } from './disclosure.tsx'
import { FailedAnswer } from './message/failed-answer.tsx'
import { InterruptedTurnNoticeLine } from './message/interrupted-notice.tsx'
import { MessageActions } from './message/message-actions.tsx'
import { type Reveal, RevealContext } from './reveal.tsx'
import { AiAssistantTurn } from './turn/assistant-turn.tsx'

interface RunBlockProps {
  sessionId: string
  /** The novel that the conversation is about. */
  projectId: string | undefined
  turn: AssistantTurn
  /** When the author asked. */
  askedAt?: number
  isLatest: boolean
  /** Nobody has seen yet how it has ended. */
  isUnseen: boolean
}

const openButtonOf = (item: ToolItem) => item.state === 'completed' && <OpenArtifactButton item={item} />

/** One run of the assistant. It keeps its place on the page when it ends. */
export const RunBlock = memo(function RunBlock({
  sessionId,
  projectId,
  turn,
  askedAt,
  isLatest,
  isUnseen,
}: RunBlockProps) {
  const text = turn.items.flatMap((item) => (item.kind === 'text' ? item.text : [])).join('\n\n')
  const { runId } = turn
  const run = useMemo(() => ({ sessionId, runId }), [sessionId, runId])
  const [reveal, setReveal] = useState<Reveal | null>(null)
  const beforeReveal = useContext(DisclosureInteractionContext)
  const showCard = useCallback(
    (itemId: string) => {
      beforeReveal()
      setReveal((last) => ({ itemId, version: (last?.version ?? 0) + 1 }))
    },
    [beforeReveal],
  )
  return (
    <div className="group/message flex flex-col gap-4">
      <RunContext value={run}>
        <ToolActionContext value={openButtonOf}>
          <RevealContext value={reveal}>
            <AiAssistantTurn turn={turn} startedAt={askedAt} />
          </RevealContext>
        </ToolActionContext>
        {turn.end ? (
          <AssistantTurnArtifactLinks items={turn.items} onReveal={showCard} />
        ) : (
          <PlannedWriting items={turn.items} />
        )}
      </RunContext>
      {turn.end && (
        <EndOfRun
          className={turn.end.status === 'error' ? 'mb-2' : 'not-first:-mt-2'}
          run={run}
          isUnseen={isUnseen}
        >
          {turn.end.status === 'error' ? (
            <FailedAnswer sessionId={sessionId} projectId={projectId} turn={turn} isLatest={isLatest} />
          ) : (
            <InterruptedTurnNoticeLine turn={turn} />
          )}
          {text && <MessageActions text={text} createdAt={turn.end.at} alwaysVisible={isLatest} />}
        </EndOfRun>
      )}
    </div>
  )
})

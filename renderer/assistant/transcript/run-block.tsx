/*
 * Draws one run from its first step to its end: the turn itself, then links to what it made or,
 * while it is still going, what it plans to write. Once the turn has an end, a closing block
 * follows with the failure or the notice of an interruption, and with the actions when there is
 * text to copy. The run's identity is shared through a context, so that what is nested needs no
 * props for it.
 */
import { memo, useMemo } from 'react'
import type { AssistantTurn, ToolItem } from '../../../shared/assistant/turn/index.ts'
import { cn, useTranslation } from '../../shell/index.ts'
import { EndOfRun } from '../attention/index.ts'
import { RunContext, ToolActionContext } from '../cards/index.ts'
import { AssistantTurnArtifactLinks, OpenArtifactButton, PlannedWriting } from '../links/index.ts'
import { FailedAnswer } from './message/failed-answer.tsx'
import { InterruptedTurnNoticeLine } from './message/interrupted-notice.tsx'
import { MessageActions } from './message/message-actions.tsx'
import { readableText } from './text/assistant-text.tsx'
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

/**
 * Kept outside the component so that the context value is the same function on every render. For a
 * call that isn't completed it gives false, which React draws as nothing.
 */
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
  const { t } = useTranslation()
  // Only the text items count, with a blank line between them. A run that has merely used tools
  // gives an empty string, and then the actions are left out and a margin may stand in for them.
  const text = turn.items.flatMap((item) => (item.kind === 'text' ? item.text : [])).join('\n\n')
  const { runId } = turn
  // A new turn object with the same ids keeps this object, so the readers of the context aren't
  // drawn again because of it.
  const run = useMemo(() => ({ sessionId, runId }), [sessionId, runId])
  return (
    <div className="group/message flex flex-col gap-4">
      <RunContext value={run}>
        <ToolActionContext value={openButtonOf}>
          <AiAssistantTurn turn={turn} startedAt={askedAt} />
        </ToolActionContext>
        {turn.end ? <AssistantTurnArtifactLinks items={turn.items} /> : <PlannedWriting items={turn.items} />}
      </RunContext>
      {turn.end && (
        <EndOfRun
          className={cn(
            turn.end.status === 'error' ? 'mb-2' : 'not-first:-mt-2',
            // As far from the next question as an answer with its actions.
            !text && !isLatest && 'mb-7',
          )}
          run={run}
          isUnseen={isUnseen}
        >
          {turn.end.status === 'error' ? (
            <FailedAnswer sessionId={sessionId} projectId={projectId} turn={turn} isLatest={isLatest} />
          ) : (
            <InterruptedTurnNoticeLine turn={turn} />
          )}
          {text && (
            <MessageActions text={readableText(text, t)} createdAt={turn.end.at} alwaysVisible={isLatest} />
          )}
        </EndOfRun>
      )}
    </div>
  )
})

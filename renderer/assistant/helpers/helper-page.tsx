/*
 * Shows one helper as a page: status and reason on top, then its instructions, then its
 * conversation. Two sources feed it: useHelper gives the helper's record and messages, and the run
 * registry gives the talk of its child session. Work merges the two into one timeline and draws
 * each entry as a spoken message or as an assistant turn. When the record names a run that the
 * talk does not hold, Work asks the registry to refresh.
 */
import { Square } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import type { SubagentMessage } from '../../../shared/subagents/index.ts'
import { Button } from '../../kit/index.ts'
import { cn, quillVane, StatusMessage, useAction, useTranslation } from '../../shell/index.ts'
import type { ArtifactViewerProps } from '../artifact-kinds.ts'
import { RunContext } from '../cards/decisions/run-context.ts'
import { ArtifactContent, ArtifactPage } from '../dock/viewers/artifact-page.tsx'
import { useAgentRun, useAgentRunRegistry } from '../runs/index.ts'
import { MessageActions } from '../transcript/message/message-actions.tsx'
import { AiAssistantTurn } from '../transcript/turn/assistant-turn.tsx'
import { HelperReason, HelperStatus, isAtWork } from './helper-status.tsx'
import { subagentConversationTimeline } from './timeline.ts'
import { useHelper } from './use-helpers.ts'

/**
 * Shown under each message in the timeline. The instructions carry no such state, so they are
 * drawn without one.
 */
const STATES = {
  sent: 'ai.assistant.subagent.messageAccepted',
  read: 'ai.assistant.subagent.messageHandled',
  closed: 'ai.assistant.subagent.messageClosed',
} as const

/** What one helper was told, and what it does. */
export function HelperPage({ artifact, onClose }: ArtifactViewerProps) {
  const { t } = useTranslation()
  const read = useHelper(artifact.id)
  const helper = read.value
  // Takes the session id when it runs, because the hook is called before the helper has been read.
  // What is stopped is the helper's own child session, not the conversation that started it.
  const stopping = useAction(async (sessionId: string) => {
    await quillVane.stopAiAssistantRun({ sessionId })
  }, 'ai.assistant.subagent.notStopped')
  const title = helper?.label ?? artifact.title ?? t('ai.assistant.subagent.title')
  return (
    <ArtifactPage
      label={title}
      onClose={onClose}
      actions={
        helper &&
        isAtWork(helper) && (
          <Button
            variant="ghost"
            size="sm"
            icon={Square}
            label={t('ai.assistant.composer.stop')}
            isDisabled={stopping.isPending}
            onClick={() => void stopping.run(helper.childSessionId)}
          />
        )
      }
    >
      <ArtifactContent read={read} goneKey="ai.assistant.artifact.gone">
        {(shown) => (
          <>
            <HelperStatus helper={shown} />
            <p>
              <HelperReason helper={shown} />
            </p>
            {stopping.error && <StatusMessage tone="error">{stopping.error}</StatusMessage>}
            <div className="mt-4 flex flex-col gap-4 border-t border-(--color-border) pt-4">
              <Said by="parent" text={shown.instructions} at={shown.createdAt} />
              <Work sessionId={shown.childSessionId} runId={shown.childRunId} messages={shown.messages} />
            </div>
          </>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}

interface WorkProps {
  sessionId: string
  runId: string | null
  messages: readonly SubagentMessage[]
}

function Work({ sessionId, runId, messages }: WorkProps) {
  const { t } = useTranslation()
  const registry = useAgentRunRegistry()
  const talk = useAgentRun(sessionId)
  // Counts only once the talk is ready, so a first read under way is not taken for a missing run.
  // If the record names run r2 while the talk holds r1, this is true until the talk moves on to
  // r2. A null runId means there is no run to look for.
  const isUnknown = talk.reading === 'ready' && runId !== null && talk.runId !== runId
  // A refresh that fails is ignored and not tried again while these values stay the same; the page
  // goes on showing the talk it has.
  useEffect(() => {
    // No list tells of a helper's runs: the page hears of the next one from the helper itself.
    if (isUnknown) void registry.refresh(sessionId).catch(() => {})
  }, [isUnknown, registry, sessionId])
  // The keys come from the timeline entries, not from their positions, so a row keeps its state
  // when an entry is put in before it.
  return subagentConversationTimeline(talk, messages).map((entry) => {
    if (entry.kind === 'instruction')
      return <Said key={entry.key} by="parent" text={entry.text} at={entry.at} />
    if (entry.kind === 'message') {
      const { fromParent, content, state, createdAt } = entry.message
      return (
        <Said key={entry.key} by={fromParent ? 'parent' : 'child'} text={content} at={createdAt}>
          {t(STATES[state])}
        </Said>
      )
    }
    // Gives what is drawn inside the turn the child's session and that turn's own run, which may
    // be an older one than the helper's current run.
    return (
      <RunContext key={entry.key} value={{ sessionId, runId: entry.turn.runId }}>
        <div className="flex flex-col gap-3">
          <AiAssistantTurn turn={entry.turn} />
        </div>
      </RunContext>
    )
  })
}

interface SaidProps {
  by: 'parent' | 'child'
  text: string
  at: number
  /** What became of it. */
  children?: ReactNode
}

/**
 * The parent's words stand at the end side on a filled ground under the assistant's name; the
 * helper's stand at the start side with a border.
 */
function Said({ by, text, at, children }: SaidProps) {
  const { t } = useTranslation()
  const isParent = by === 'parent'
  return (
    <div
      className={cn(
        'group/message flex max-w-[88%] flex-col gap-1',
        isParent ? 'items-end self-end' : 'items-start',
      )}
    >
      <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {t(isParent ? 'nav.aiAssistant' : 'ai.assistant.subagent.title')}
      </p>
      <p
        className={cn(
          'rounded-(--radius-container) px-3 py-2 leading-[22px] wrap-anywhere whitespace-pre-wrap select-text',
          isParent ? 'bg-(--color-neutral)' : 'border border-(--color-border)',
        )}
      >
        {text}
      </p>
      <div className="flex items-center gap-1 text-(length:--text-supporting-size) text-(--color-text-secondary)">
        {children}
        <MessageActions text={text} createdAt={at} alwaysVisible />
      </div>
    </div>
  )
}

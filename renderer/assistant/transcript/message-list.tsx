/*
 * Shows one conversation, from its stored messages to the run in progress. The run registry gives
 * the snapshot and the session groups give the summary; transcriptEntries joins both into entries,
 * of which useEarlierEntries picks those to draw. Each entry is drawn within its own error
 * boundary, so one that fails leaves the others standing. Effects ask the registry for a newer
 * record when the summary has no place yet, and scroll down when a question is sent.
 */
import { useCallback, useEffect, useMemo } from 'react'
import { Button } from '../../kit/index.ts'
import { Delayed, ErrorBoundary, ErrorState, useTranslation } from '../../shell/index.ts'
import { NovelLanguage } from '../cards/index.ts'
import { HelpersAtWork } from '../helpers/asking-helpers.tsx'
import { useAgentRun, useAgentRunRegistry } from '../runs/index.ts'
import { findSession, useSessionGroups } from '../sessions/index.ts'
import { ChatContainer, useChatScroll } from './chat-container.tsx'
import { type TranscriptEntry, transcriptEntries } from './entries.ts'
import { AssistantContinueAction } from './message/continue-action.tsx'
import { UserMessage } from './message/user-message.tsx'
import { AuthoredTurnNavigator } from './navigator/authored-turn-navigator.tsx'
import { projectAuthoredTurnAnchors } from './navigator/authored-turns.ts'
import { RunBlock } from './run-block.tsx'
import { SummaryDivider } from './summary-divider.tsx'
import { useEarlierEntries } from './use-earlier-entries.ts'

interface AiAssistantMessageListProps {
  sessionId: string
  /** The novel that it is about. */
  projectId?: string
  centered: boolean
}

/** The conversation as it was said, with the answer that is on its way. */
export function AiAssistantMessageList({ sessionId, projectId, centered }: AiAssistantMessageListProps) {
  const { t } = useTranslation()
  const registry = useAgentRunRegistry()
  const snapshot = useAgentRun(sessionId)
  const { messages, turns, runId, reading, hasOlder, isLoading, status, unseen } = snapshot
  const { value: groups } = useSessionGroups()
  // Undefined until the groups are read, and for a conversation that is not stored yet; the
  // transcript is then drawn without a summary.
  const session = groups && findSession(groups, sessionId)
  const entries = useMemo(
    () => transcriptEntries({ messages, turns, runId }, session),
    [messages, turns, runId, session],
  )
  const summedUpTo = session?.summaryCoversUntilMessageId
  // True when the summary reaches to a message that is not among the loaded ones. With messages m1
  // to m8 and a summary up to m9, the divider has nowhere to stand until m9 is loaded.
  const isPlaceUnknown =
    reading === 'ready' && Boolean(summedUpTo) && !messages.some(({ id }) => id === summedUpTo)
  // Runs again only when one of its dependencies changes. If a refresh does not bring the message,
  // the same summary does not cause another one, so this can't loop.
  useEffect(() => {
    // An answer that arrived on this page is known by its run, and gets its message only from the record.
    if (isPlaceUnknown) void registry.refresh(sessionId).catch(() => {})
  }, [isPlaceUnknown, summedUpTo, registry, sessionId])
  const scroll = useChatScroll()
  const lastMessage = messages.at(-1)
  // A question counts as being sent while it is the last message and has no run. Its id is kept
  // rather than a flag, so that another question scrolls again; once the run is known this turns
  // undefined and no longer moves the text.
  const beingSent = lastMessage?.role === 'user' && !lastMessage.runId ? lastMessage.id : undefined
  const { scrollToBottom } = scroll
  useEffect(() => {
    // Whoever has read further up wants to see now what comes of the question.
    if (beingSent !== undefined) void scrollToBottom('instant')
  }, [beingSent, scrollToBottom])
  // Keeps its identity until the registry or the session changes. It is handed on only while there
  // are older messages to load.
  const loadOlder = useCallback(() => registry.loadOlder(sessionId), [registry, sessionId])
  const shown = useEarlierEntries(entries, scroll.scrollRef, hasOlder ? loadOlder : undefined)
  // Made from the messages, not from the entries shown, so the navigator does not depend on how
  // many of those are drawn.
  const anchors = useMemo(
    () => projectAuthoredTurnAnchors(messages, t('ai.assistant.research.received')),
    [messages, t],
  )
  // Questions and summaries behind the last run are passed over: for question, run 1, question,
  // run 2, question this is run 2. Only that block can be marked as unseen.
  const latest = entries.findLast(({ kind }) => kind === 'run')
  // The offer to continue is keyed by its run, so nothing of its state carries over to the next
  // interrupted one.
  return (
    <ChatContainer
      scroll={scroll}
      isBusy={isLoading}
      centered={centered}
      aside={<AuthoredTurnNavigator anchors={anchors} scroller={scroll.scrollRef} />}
    >
      {reading === 'loading' && (
        <Delayed>
          <p role="status" className="text-(--color-text-secondary)">
            {t('ai.assistant.loadingLocalConversation')}
          </p>
        </Delayed>
      )}
      {reading === 'failed' && (
        <ErrorState
          action={
            <Button
              size="sm"
              label={t('common.retry')}
              onClick={() => void registry.ensureSession(sessionId).catch(() => {})}
            />
          }
        >
          {t('ai.assistant.loadFailed')}
        </ErrorState>
      )}
      <NovelLanguage projectId={projectId}>
        {shown.map((entry) => (
          // What is out of sight costs nothing until somebody scrolls there.
          <div key={entry.key} className="[contain-intrinsic-size:auto_160px] [content-visibility:auto]">
            <ErrorBoundary
              resetKey={contentOf(entry)}
              fallback={
                <p className="text-(--color-text-secondary)">{t('ai.assistant.messageRenderFailed')}</p>
              }
            >
              {entry.kind === 'summary' ? (
                <SummaryDivider summary={entry.summary} />
              ) : entry.kind === 'user' ? (
                <UserMessage sessionId={sessionId} projectId={projectId} message={entry.message} />
              ) : (
                <RunBlock
                  sessionId={sessionId}
                  projectId={projectId}
                  turn={entry.turn}
                  askedAt={entry.askedAt}
                  isLatest={entry === latest}
                  isUnseen={entry === latest && unseen}
                />
              )}
            </ErrorBoundary>
          </div>
        ))}
      </NovelLanguage>
      <HelpersAtWork sessionId={sessionId} />
      {runId !== null && status === 'interrupted' && (
        <AssistantContinueAction
          key={runId}
          sessionId={sessionId}
          sourceRunId={runId}
          canContinue={snapshot.canContinue}
        />
      )}
    </ChatContainer>
  )
}

/** The same object until something about it changes. */
function contentOf(entry: TranscriptEntry): unknown {
  // The entry itself would not do as a reset key, because transcriptEntries builds new entries
  // each time it runs, and a failed block would be tried again with every change elsewhere.
  // Message and turn are passed through as they came, and a summary is a string, compared by its
  // value.
  if (entry.kind === 'user') return entry.message
  return entry.kind === 'run' ? entry.turn : entry.summary
}

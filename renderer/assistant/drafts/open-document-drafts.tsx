/*
 * Shows open chapter drafts and left texts of a session in one section, and draws nothing while
 * the run is loading or waits for an interaction. Two separate reads fill the lists, and both are
 * fetched again when run summaries change. The lists share one limit, with drafts taking the first
 * places, and one button expands them together. A discard in either list refreshes only that list.
 */
import { useState } from 'react'
import type { OpenDocumentDraft } from '../../../shared/assistant/index.ts'
import { Button } from '../../kit/index.ts'
import {
  type ChangeSignal,
  cn,
  ErrorState,
  lateView,
  quillVane,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
} from '../../shell/index.ts'
import { useAiAssistantStore } from '../assistant-store.ts'
import { Titled } from '../cards/documents/index.ts'
import { NovelLanguage } from '../cards/index.ts'
import { useAgentRunSelector } from '../runs/index.ts'

/**
 * Loaded by dynamic import, since many conversations need not show such rows: the view is rendered
 * only when shownLeft has entries.
 */
const LeftTexts = lateView(async () => (await import('./earlier/left-texts.tsx')).LeftTexts)
/**
 * The limit for both lists together while they are folded.
 */
const SHOWN = 3
/**
 * Made once outside the component, so both reads get the same array on every render.
 */
const RUN_CHANGES: readonly ChangeSignal[] = [
  (listener) => quillVane.onAiAssistantRunSummariesChanged(listener),
]

/** What the assistant has begun to note down and left lying. While it works, the work is its own. */
export function OpenDocumentDrafts({ sessionId, centered }: { sessionId: string; centered: boolean }) {
  const { t } = useTranslation()
  const isAtWork = useAgentRunSelector(
    sessionId,
    ({ isLoading, waitingInteractionKind }) => isLoading || waitingInteractionKind !== null,
  )
  const [isExpanded, setExpanded] = useState(false)
  const {
    value: drafts = [],
    error,
    refresh,
  } = useRead(`open-drafts:${sessionId}`, () => quillVane.listOpenDocumentDrafts({ sessionId }), {
    refetchOn: RUN_CHANGES,
  })
  const {
    value: left = [],
    error: leftError,
    refresh: refreshLeft,
  } = useRead(`left-texts:${sessionId}`, () => quillVane.listLeftTexts({ sessionId }), {
    refetchOn: RUN_CHANGES,
  })
  // One failed read is enough to show the error, and retry repeats both reads. Rows that the other
  // read brought still appear below it.
  const hasFailed = error !== undefined || leftError !== undefined
  if (isAtWork || !(drafts.length || left.length || hasFailed)) return null
  // Does not depend on isExpanded, so the button stays after expanding and can fold the lists
  // again. With 2 drafts and 4 left texts it is 3; with 3 entries or fewer it is 0 or below and
  // there is no button.
  const hidden = drafts.length + left.length - SHOWN
  // Left texts get the places that drafts leave free: 2 drafts leave 1. With 5 drafts the
  // difference is -2, and without Math.max slice(0, -2) would show all but the last two left texts
  // instead of none.
  const shownLeft = isExpanded ? left : left.slice(0, Math.max(0, SHOWN - drafts.length))
  return (
    <section
      aria-label={t(
        drafts.length || hasFailed ? 'ai.assistant.drafts.title' : 'ai.assistant.drafts.leftTitle',
      )}
      className={cn(
        'flex max-h-48 shrink-0 flex-col gap-1 overflow-y-auto px-4 py-2 text-(length:--text-supporting-size)',
        centered && 'mx-auto w-full max-w-[860px] px-[clamp(24px,10%,80px)]',
      )}
    >
      {hasFailed && (
        <ErrorState retry={() => Promise.all([refresh(), refreshLeft()])}>
          {t('ai.assistant.drafts.loadFailed')}
        </ErrorState>
      )}
      {drafts.slice(0, isExpanded ? undefined : SHOWN).map((draft) => (
        <DraftRow
          key={draft.draftId}
          sessionId={sessionId}
          draft={draft}
          onDiscarded={() => void refresh()}
        />
      ))}
      {shownLeft.length > 0 && (
        <LeftTexts sessionId={sessionId} texts={shownLeft} onDiscarded={() => void refreshLeft()} />
      )}
      {hidden > 0 && (
        <Button
          size="sm"
          variant="ghost"
          className="self-start"
          aria-expanded={isExpanded}
          label={t(isExpanded ? 'ai.assistant.drafts.showFewer' : 'ai.assistant.drafts.showMore', {
            count: hidden,
          })}
          onClick={() => setExpanded(!isExpanded)}
        />
      )}
    </section>
  )
}

interface DraftRowProps {
  sessionId: string
  draft: OpenDocumentDraft
  onDiscarded: () => void
}

function DraftRow({ sessionId, draft, onDiscarded }: DraftRowProps) {
  const { t } = useTranslation()
  const { openAssistantWithComposerPrefill } = useAiAssistantStore()
  // Held by each row for itself, so a first click on one draft never confirms the discard of
  // another.
  const [isSure, setSure] = useState(false)
  const { draftId, projectId, chapterId, title, orderIndex } = draft
  // The list is read again only after the discard has gone through; a rejected call skips
  // onDiscarded and leaves its message under the row.
  const discard = useAction(
    () => quillVane.discardDocumentDraft({ sessionId, draftId }).then(onDiscarded),
    'ai.assistant.drafts.discardFailed',
  )
  return (
    <>
      <div className="flex items-center gap-1">
        <span className="min-w-0 grow wrap-anywhere text-(--color-text-secondary)">
          <NovelLanguage projectId={projectId}>
            <Titled textKey="ai.assistant.drafts.open" document={{ kind: 'chapter', title }} />
          </NovelLanguage>
        </span>
        <Button
          size="sm"
          variant="secondary"
          label={t('ai.assistant.drafts.askContinue')}
          onClick={() =>
            openAssistantWithComposerPrefill(t('ai.assistant.drafts.request'), {
              sessionId,
              references: [{ type: 'chapter', projectId, chapterId, label: title, orderIndex }],
            })
          }
        />
        <Button
          size="sm"
          variant="ghost"
          isDisabled={discard.isPending}
          label={t(isSure ? 'ai.assistant.drafts.confirmDiscard' : 'ai.assistant.drafts.discard')}
          onClick={() => (isSure ? void discard.run() : setSure(true))}
          onBlur={() => setSure(false)}
        />
      </div>
      {discard.error && <StatusMessage tone="error">{discard.error}</StatusMessage>}
    </>
  )
}

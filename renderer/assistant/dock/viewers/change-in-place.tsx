/*
 * Puts the change that a call has made to a text in place of the plain text, and lets it be
 * undone. ChangeInPlace asks for a preview of the call and settles which of three things is drawn:
 * the children as they are, the children below a notice of the finished undo, or ChangedText.
 * ChangedText turns the texts before and after into rows, and falls back to the same children
 * while there are no rows or the reader wants the text alone.
 */
import { Check, Undo2 } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { Button, Icon } from '../../../kit/index.ts'
import {
  ProseParagraph,
  quillVane,
  StatusMessage,
  useProseRows,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { useUndo } from '../../cards/reviews/index.ts'

/** A call that has written a text, by which its change can be shown and undone. */
export interface WrittenChange {
  runId: string
  toolInstanceId: string
}

/**
 * The children are the plain text, ready to be drawn. They are what is seen whenever no change can
 * be shown, so they must make sense without one.
 */
interface ChangeInPlaceProps {
  sessionId: string
  change: WrittenChange | undefined
  language: string | undefined
  /** The text as it is. */
  children: ReactNode
}

/** A text with what a call has changed in it, for as long as the text is the one that the call has left. */
export function ChangeInPlace({ sessionId, change, language, children }: ChangeInPlaceProps) {
  // Without a change the read is switched off. The check inside the reader also lets the type of
  // `change` be narrowed before it is spread into the request.
  const { value: review } = useRead(
    `written-change:${change?.toolInstanceId}`,
    async () => change && (await quillVane.getChapterToolPreview({ sessionId, ...change })),
    { shows: ['prose'], isEnabled: change !== undefined },
  )
  // Hooks must run in the same order in each render, so this one stands above the early returns
  // and is called even when there is nothing to undo.
  const undo = useUndo({ sessionId, runId: change?.runId ?? '' }, change?.toolInstanceId)
  const { t } = useTranslation()
  // This is asked before the preview is looked at. A preview that can't be undone any more leads
  // to the plain children, and the notice of success would be lost with it.
  if (undo.isDone)
    return (
      <>
        <StatusMessage tone="success" className="mt-4">
          {t('ai.assistant.continuation.undoWriteDone')}
        </StatusMessage>
        {children}
      </>
    )
  if (review?.status !== 'ready' || !review.canUndo) return children
  return (
    <ChangedText before={review.before} after={review.after} language={language} undo={undo}>
      {children}
    </ChangedText>
  )
}

interface ChangedTextProps {
  before: string
  after: string
  language: string | undefined
  undo: ReturnType<typeof useUndo>
  children: ReactNode
}

function ChangedText({ before, after, language, undo, children }: ChangedTextProps) {
  const { t } = useTranslation()
  const [isTextOnly, setTextOnly] = useState(false)
  const rows = useProseRows(before, after)
  const text = useRef<HTMLDivElement>(null)
  // The effect depends on whether there are rows, not on the rows themselves. It scrolls when the
  // comparison first appears, and a new set of rows doesn't pull the reader away again. If the
  // text alone is shown at that moment, the ref is empty and nothing scrolls.
  const isCompared = rows !== undefined
  // A change far down the chapter would be out of sight.
  useLayoutEffect(() => {
    if (isCompared) text.current?.querySelector('[data-changed]')?.scrollIntoView({ block: 'nearest' })
  }, [isCompared])
  return (
    <>
      <div className="mt-3 flex min-h-10 flex-wrap items-center gap-1.5 border-y border-(--color-border) text-(length:--text-supporting-size)">
        <Icon icon={Check} size="sm" color="success" />
        <span className="grow">
          {t('ai.assistant.dock.changes', { count: rows?.filter(({ changed }) => changed).length ?? '…' })}
        </span>
        <Button
          variant="ghost"
          size="sm"
          label={t('ai.assistant.dock.textOnly')}
          aria-pressed={isTextOnly}
          onClick={() => setTextOnly(!isTextOnly)}
        />
        <Button
          variant="ghost"
          size="sm"
          icon={Undo2}
          label={t('ai.assistant.continuation.undoWrite')}
          isDisabled={undo.isPending}
          onClick={() => void undo.run()}
        />
      </div>
      {undo.failureKey && (
        <StatusMessage tone="error" className="mt-2">
          {t(undo.failureKey)}
        </StatusMessage>
      )}
      {isTextOnly || !rows ? (
        children
      ) : (
        <div
          ref={text}
          lang={language}
          className="manuscript mt-5 text-[16px] leading-[1.75] select-text [&_ins]:font-semibold [&_ins]:underline-offset-4"
        >
          {rows.map((row) => (
            <ProseParagraph
              key={row.id}
              row={row}
              isFirstWrite={before.trim() === ''}
              className="scroll-my-24 not-first:mt-[0.6em]"
            />
          ))}
        </div>
      )}
    </>
  )
}

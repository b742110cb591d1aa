/*
 * Puts a history button into the header and lists the chapter's revisions in its popover, each
 * with a way to compare and to restore it. Neither is carried out here: the popover closes and the
 * chosen revision goes to the owner's callbacks. The list reads the revisions itself and shows
 * nothing while it waits, an error with a retry, a note that there are none, or the rows.
 */
import { History } from 'lucide-react'
import { useState } from 'react'
import { Button, Heading, Popover } from '../../../../kit/index.ts'
import { ErrorState, useTranslation } from '../../../../shell/index.ts'
import { formatRevisionTime, revisionLabel } from './revision-labels.ts'
import type { ChapterHistoryActions } from './use-chapter-history.tsx'
import { useChapterRevisions } from './use-chapter-revisions.ts'

/** The earlier texts of a chapter, at hand while it is written. */
export function ChapterHistory({
  chapterId,
  onCompare,
  onRestore,
}: ChapterHistoryActions & { chapterId: string }) {
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const label = t('editor.sidePanel.history')
  return (
    <Popover
      label={label}
      placement="below"
      alignment="start"
      width={320}
      isOpen={isOpen}
      onOpenChange={setOpen}
      content={
        <section className="flex max-h-[70dvh] flex-col pt-4 pb-2">
          <Heading level={4} accessibilityLevel={2} className="px-4">
            {label}
          </Heading>
          <HistoryList
            chapterId={chapterId}
            onCompare={(revision) => {
              // Closed first, so that the popover does not stay open beside the dialog that the
              // owner shows for a comparison.
              setOpen(false)
              onCompare(revision)
            }}
            onRestore={(revision) => {
              setOpen(false)
              onRestore(revision)
            }}
          />
        </section>
      }
    >
      <Button variant="ghost" size="sm" isIconOnly icon={History} label={label} />
    </Popover>
  )
}

function HistoryList({ chapterId, onCompare, onRestore }: ChapterHistoryActions & { chapterId: string }) {
  const { t, lang } = useTranslation()
  const { value: revisions, error, refresh } = useChapterRevisions(chapterId)
  // A list that is there wins over an error: the error is drawn only when there are no revisions
  // to show.
  if (!revisions) {
    // Neither a list nor an error means that the answer is still to come. Drawing nothing keeps
    // this apart from a chapter without revisions, which is an empty array.
    if (error === undefined) return null
    return (
      <ErrorState className="px-4 pt-2" retry={refresh}>
        {t('editor.sidePanel.revisionLoadFailed')}
      </ErrorState>
    )
  }
  if (revisions.length === 0) {
    return (
      <p className="px-4 py-4 text-center text-(--color-text-secondary)">
        {t('editor.sidePanel.revisionEmpty')}
      </p>
    )
  }
  // The time and the buttons share the end of a row. On hover, or when the focus is inside, the
  // time turns invisible but keeps its room, so the label does not shift, and the buttons laid
  // over it become opaque. They are hidden by opacity alone and so can still be reached with the
  // Tab key, which then reveals them.
  return (
    <ul className="mt-2 min-h-0 overflow-y-auto px-2">
      {revisions.map((revision) => (
        <li
          key={revision.id}
          className="group relative flex min-h-11 items-center gap-2 rounded-(--radius-element) px-2 focus-within:bg-(--color-overlay-hover) hover:bg-(--color-overlay-hover)"
        >
          <span className="min-w-0 grow truncate">{t(revisionLabel(revision))}</span>
          <span className="shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums group-focus-within:invisible group-hover:invisible">
            {formatRevisionTime(revision, lang)}
          </span>
          <span className="absolute end-1 flex opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
            <Button
              variant="ghost"
              size="sm"
              label={t('editor.sidePanel.viewDiff')}
              onClick={() => onCompare(revision)}
            />
            <Button
              variant="ghost"
              size="sm"
              label={t('editor.sidePanel.restore')}
              onClick={() => onRestore(revision)}
            />
          </span>
        </li>
      ))}
    </ul>
  )
}

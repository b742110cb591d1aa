/*
 * Shows the saved versions of a chapter in a list and compares the chosen one with the present
 * text. It rests on two reads, the revisions and the present prose, and both the comparison and
 * the restore button need a result from each. The choice lives with the owner: a click goes out
 * through `onViewRevision` and comes back as `revision`. The comparison turns the two texts into
 * rows and scrolls from one changed row to another. Restoring is only asked for here, through
 * `onRestore`, and the dialog stays open while it runs.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import { useRef } from 'react'
import { proseOf } from '../../../../../shared/document/index.ts'
import type { ChapterRevision } from '../../../../../shared/novel/index.ts'
import { Button, Dialog, Heading } from '../../../../kit/index.ts'
import {
  cn,
  ErrorState,
  indexRow,
  ProseParagraph,
  quillVane,
  settleEditors,
  StatusMessage,
  useProseRows,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'
import { formatRevisionTime, revisionLabel } from './revision-labels.ts'
import { useChapterRevisions } from './use-chapter-revisions.ts'

interface ChapterRevisionDialogProps {
  chapterId: string
  language: string
  /** The one that is compared; the newest until the author has chosen. */
  revision: ChapterRevision | undefined
  /**
   * While true, requests to close are ignored, the close button is disabled and the restore button
   * shows that it is loading.
   */
  isRestoring: boolean
  /**
   * Takes the place of the note in the footer. Failed reads do not come this way; the dialog finds
   * and shows them itself.
   */
  error: string | undefined
  onViewRevision: (revision: ChapterRevision) => void
  onRestore: (revision: ChapterRevision) => void
  onClose: () => void
}

/** Down to here reaches the chapter's heading, which goes on saying whose versions these are. */
const HEADING_END_PX = 160
/**
 * The additional 24px stay free below the dialog. In a window 900px high it gets 900 - 184 = 716px
 * and reaches from 160 to 876.
 */
const HEIGHT = `calc(100dvh - ${HEADING_END_PX + 24}px)`

/** A small desk with the earlier versions of a chapter; the chosen one lies beside them, over the present text. */
export function ChapterRevisionDialog({
  chapterId,
  language,
  revision,
  isRestoring,
  error,
  onViewRevision,
  onRestore,
  onClose,
}: ChapterRevisionDialogProps) {
  const { t, lang } = useTranslation()
  const { value: revisions, error: loadError, refresh } = useChapterRevisions(chapterId)
  // Looked up by id in the list just read, so that `each === shown` can mark the current entry by
  // identity even when `revision` is an older object. An id that is not in the list falls back to
  // the first entry, and an empty list gives `undefined`.
  const shown = revisions?.find(({ id }) => id === revision?.id) ?? revisions?.[0]
  // Lets the editors settle before it reads, so that the comparison is made with what the author
  // has just written and not with an earlier state.
  const present = useRead(`prose:${chapterId}`, async () => {
    await settleEditors()
    const chapter = await quillVane.getChapter({ id: chapterId })
    // Turns a missing chapter into a failed read, which withholds the comparison and the restore
    // button and shows the error with its retry.
    if (!chapter) throw new Error('The chapter is gone')
    return chapter.plainText
  })
  // What was read before it failed may be old, and nobody restores over a text that they cannot see.
  const currentText = present.error === undefined ? present.value : undefined
  // The failure of the list goes first. Either way the result has a `refresh`, so one error state
  // serves both and repeats the read that failed, and `failed === present` later picks the
  // message.
  const failed = loadError !== undefined ? { refresh } : present.error !== undefined ? present : undefined
  // The present text is tested against `undefined` and not for truth, because '' is a valid text:
  // an emptied chapter can still be compared and restored over. The `key` on the comparison mounts
  // it anew for each version, so a scroll position does not carry over from one to the next.
  return (
    <Dialog
      isOpen
      purpose={isRestoring ? 'required' : 'info'}
      width="var(--dialog-width-lg)"
      maxHeight={HEIGHT}
      position={{ top: HEADING_END_PX }}
      padding={0}
      aria-labelledby="revisions-title"
      onOpenChange={() => {
        // Closing in the middle of a restore would take away the footer in which a failure is
        // reported.
        if (!isRestoring) onClose()
      }}
    >
      <div
        className="grid grid-cols-[212px_minmax(0,1fr)] bg-(--color-background-body)"
        // Where there is nothing to compare, one sentence needs no desk.
        style={{ height: revisions?.length === 0 ? undefined : HEIGHT }}
      >
        <nav
          aria-labelledby="revisions-title"
          className="flex min-h-0 flex-col gap-4 border-e border-(--color-border) ps-3 pt-6.5"
        >
          <Heading level={2} accessibilityLevel={1} id="revisions-title" className="ps-3">
            {t('editor.sidePanel.history')}
          </Heading>
          <ul className="-me-px min-h-0 overflow-y-auto pb-3">
            {revisions?.map((each) => (
              <li key={each.id}>
                <button
                  type="button"
                  aria-current={each === shown || undefined}
                  onClick={() => onViewRevision(each)}
                  className={cn(indexRow, 'h-13 flex-col items-start justify-center gap-0 px-3')}
                >
                  <span className="max-w-full truncate">{t(revisionLabel(each))}</span>
                  <span className="text-(length:--text-supporting-size) leading-5 font-normal text-(--color-text-secondary) tabular-nums">
                    {formatRevisionTime(each, lang)}
                  </span>
                </button>
              </li>
            ))}
          </ul>
        </nav>
        <div className="flex min-h-0 min-w-0 flex-col bg-(--color-background-surface)">
          {shown && currentText !== undefined ? (
            <Comparison key={shown.id} before={shown.plainText} after={currentText} language={language} />
          ) : (
            <div className="grow px-8 pt-6">
              {failed ? (
                <ErrorState retry={failed.refresh}>
                  {t(failed === present ? 'editor.openFailed' : 'editor.sidePanel.revisionLoadFailed')}
                </ErrorState>
              ) : (
                revisions?.length === 0 && (
                  <p className="text-(--color-text-secondary)">{t('editor.sidePanel.revisionEmpty')}</p>
                )
              )}
            </div>
          )}
          <footer className="flex shrink-0 items-center gap-2 border-t border-(--color-border) py-3 ps-8 pe-4">
            <div className="grow text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
              {error ? (
                <StatusMessage tone="error">{error}</StatusMessage>
              ) : (
                shown && t('editor.revision.restoreNote')
              )}
            </div>
            <Button variant="ghost" label={t('common.close')} isDisabled={isRestoring} onClick={onClose} />
            {shown && currentText !== undefined && (
              <Button
                variant="primary"
                label={t('editor.revision.restoreButton')}
                isLoading={isRestoring}
                onClick={() => onRestore(shown)}
              />
            )}
          </footer>
        </div>
      </div>
    </Dialog>
  )
}

/** Always the whole chapter; the arrows lead from change to change. */
function Comparison({ before, after, language }: { before: string; after: string; language: string }) {
  const { t } = useTranslation()
  // Can be undefined for a while. The count is drawn only once there are rows, so the header does
  // not call the texts the same before they have been compared.
  const rows = useProseRows(proseOf(before), proseOf(after))
  const prose = useRef<HTMLDivElement>(null)
  // Counts rows and not single edits: a row with three edits adds 1.
  const changes = rows?.filter(({ changed }) => changed).length ?? 0
  // Works from the scroll position and keeps no index, so the arrows go on from wherever the
  // author has scrolled to. `step` is 1 for the next change and -1 for the previous one.
  const goToChange = (step: 1 | -1) => {
    const { current: region } = prose
    if (!region) return
    // Measured in the window's coordinates, like the rows below, so that the two can be
    // subtracted.
    const middle = region.getBoundingClientRect().top + region.clientHeight / 2
    // The attribute is not set in this component: the rows are drawn by `ProseParagraph`, and the
    // arrows find nothing if it stops marking the changed ones.
    const places = [...region.querySelectorAll('[data-changed]')].map((row) => {
      const { top, height } = row.getBoundingClientRect()
      // Multiplying by `step` makes whatever lies in the wanted direction positive. With the
      // middle at 400, a row 100px high whose top is at 700 has its centre at 750, which gives 350
      // on the way down and -350 on the way up, where the filter drops it.
      return { row, distance: (top + Math.min(height, region.clientHeight) / 2 - middle) * step }
    })
    // The one in the middle is where the author is.
    const ahead = places
      .filter(({ distance }) => distance > 2)
      .sort((one, other) => one.distance - other.distance)
    // The nearest row in that direction. Distances of up to 2px count as being there already,
    // which absorbs the fractions of a pixel left by centring. When nothing lies ahead, the list
    // is empty and the view stays where it is, without wrapping round.
    ahead[0]?.row.scrollIntoView({ block: 'center' })
  }
  // `tabIndex` lets the region take the focus, so that it can be scrolled from the keyboard. An
  // old text of nothing but white space counts as empty for `isFirstWrite`.
  return (
    <>
      <header className="flex shrink-0 items-center gap-2 pt-5 ps-8 pe-4 pb-3">
        <div className="min-w-0 grow">
          <Heading level={4} accessibilityLevel={2}>
            {t('editor.revision.compareTitle')}
          </Heading>
          <p className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
            {t('editor.revision.compareHint')}
          </p>
        </div>
        {rows && (
          <span
            role="status"
            className="shrink-0 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums"
          >
            {changes === 0 ? t('editor.revision.same') : t('editor.revision.differences', { count: changes })}
          </span>
        )}
        {changes > 0 && (
          <span className="flex">
            <Button
              variant="ghost"
              size="sm"
              isIconOnly
              icon={ArrowUp}
              label={t('editor.revision.previousChange')}
              onClick={() => goToChange(-1)}
            />
            <Button
              variant="ghost"
              size="sm"
              isIconOnly
              icon={ArrowDown}
              label={t('editor.revision.nextChange')}
              onClick={() => goToChange(1)}
            />
          </span>
        )}
      </header>
      <div
        ref={prose}
        role="region"
        aria-label={t('editor.proseDiff.prose')}
        tabIndex={0}
        lang={language}
        className="manuscript min-h-0 grow overflow-y-auto px-8 pt-3 pb-8 text-[16px] leading-[1.75] [&:lang(zh)]:tracking-[0.05em] [&:lang(ja)]:tracking-[0.05em]"
      >
        {rows?.map((row) => (
          <ProseParagraph
            key={row.id}
            row={row}
            isFirstWrite={before.trim() === ''}
            className="not-first:mt-[0.6em]"
          />
        ))}
      </div>
    </>
  )
}

/*
 * Draws the trash page: the lists on one side and, beside them, the one item that is open.
 * useTrash is given the three sync lists besides its own reads, and the page's error, retry and
 * empty notice go by what it returns. Restores run through useRecovery, which reports back in a
 * notice; a chapter whose volume is in the trash too raises a question first. Purging a chapter
 * has to be confirmed in a dialog.
 */
import { useState } from 'react'
import type { ChapterRecoveryItem } from '../../../shared/novel/index.ts'
import type { NamedRow } from '../../../shared/sync/conflicts.ts'
import { Button } from '../../kit/index.ts'
import {
  cn,
  ConfirmDialog,
  ErrorState,
  PageHead,
  quillVane,
  StatusMessage,
  useAction,
  useTranslation,
} from '../../shell/index.ts'
import { CloudCleanupList, useCloudCleanup } from './cloud-cleanup.tsx'
import { Conflict } from './conflict.tsx'
import { DeletedChapter } from './deleted-chapter.tsx'
import { DeletedChapters } from './deleted-chapters.tsx'
import { DeletedNovels } from './deleted-novels.tsx'
import { DeletedVolumes } from './deleted-volumes.tsx'
import { ReplacedRow } from './replaced-row.tsx'
import { Conflicts, Replaced, useConflicts, useReplaced } from './set-aside.tsx'
import { type ChapterRestore, useRecovery } from './use-recovery.ts'
import { useTrash, volumeOf } from './use-trash.ts'
import { VolumeQuestion } from './volume-question.tsx'

/** What was deleted, and the way back. */
export function TrashWorkspace() {
  const { t } = useTranslation()
  // openId and setAside exclude each other: opening one kind clears the other, so a single panel
  // stands beside the lists.
  const [openId, setOpenId] = useState<string>()
  /** Something that sync has set aside, in the place of a chapter. */
  const [setAside, setSetAside] = useState<{ kind: 'conflict' | 'replaced'; row: NamedRow }>()
  const conflicts = useConflicts()
  const replaced = useReplaced()
  const cleanup = useCloudCleanup()
  const trash = useTrash([conflicts, replaced, cleanup])
  const { novels, chapters, chapterPages, volumes, shelf } = trash
  const openChapter = (id: string) => {
    setSetAside(undefined)
    setOpenId(id)
  }
  // The list gives the kind when it is drawn, and the row follows when it is opened. The whole row
  // is kept, not its id, so the panel stays even if a reread drops that row from the list.
  const openSetAside = (kind: 'conflict' | 'replaced') => (row: NamedRow) => {
    setOpenId(undefined)
    setSetAside({ kind, row })
  }
  const closeSetAside = () => setSetAside(undefined)
  // A restore that waits for an answer. It keeps the target novel, so that the text alone can
  // still go where it was meant to.
  const [asked, setAsked] = useState<ChapterRestore>()
  const [purged, setPurged] = useState<ChapterRecoveryItem>()
  // Called after a successful restore, a volume's too: the panel closes before the lists are read
  // again.
  const recovery = useRecovery(trash, () => setOpenId(undefined))
  // When the purge throws, the lines after it are not reached, so the dialog stays open and shows
  // the error.
  const purging = useAction(async ({ id }: ChapterRecoveryItem) => {
    await quillVane.purgeChapterRecovery({ id })
    setPurged(undefined)
    setOpenId(undefined)
    await trash.refresh()
  }, 'trash.purgeFailed')

  // Looked up in the current list, so the panel closes by itself once the chapter has gone from
  // it, even while openId still names it.
  const open = chapters.find(({ id }) => id === openId)
  // Looked up on each render as well: when volumeOf no longer finds the volume, the question
  // disappears.
  const askedVolume = asked && volumeOf(trash, asked.copy)
  const purgedVolume = purged && volumeOf(trash, purged)
  const { notice } = recovery
  const shown = [novels, chapters, volumes, conflicts.rows, replaced.rows, cleanup.rows]
  // An empty later page says nothing about the pages before it, so each paged list has to be on
  // its first.
  const isOnFirstPages = [chapterPages, conflicts.pages, replaced.pages, cleanup.pages].every(
    ({ page }) => page === 0,
  )
  // This also holds while nothing is loaded or after a failed read; the notice below therefore
  // checks isLoaded and hasFailed too.
  const isEmpty = isOnFirstPages && shown.every(({ length }) => length === 0)

  // If the chapter's volume is found in the trash, nothing is restored yet. The bodyOnly that was
  // passed is dropped then, because the answer decides between the whole volume and the text
  // alone.
  const restore = (copy: ChapterRecoveryItem, into: { targetProjectId: string; bodyOnly: boolean }) => {
    if (volumeOf(trash, copy)) setAsked({ copy, targetProjectId: into.targetProjectId })
    else recovery.restoreChapter(copy, into)
  }
  // With volumeRecoveryId null the whole chapter is asked for. With an id whose volume is found,
  // restore asks its question; with an id whose volume is not found, the text comes back alone.
  const restoreFromRow = (copy: ChapterRecoveryItem) => {
    // Where it goes has to be chosen when its own novel is not there.
    if (!shelf.some(({ id }) => id === copy.projectId)) openChapter(copy.id)
    else restore(copy, { targetProjectId: copy.projectId, bodyOnly: copy.volumeRecoveryId !== null })
  }
  // Shared by the notice and the volume question. Both hold an optional restore, so undefined is
  // accepted and does nothing.
  const restoreText = (wanted: ChapterRestore | undefined) => {
    if (wanted) {
      recovery.restoreChapter(wanted.copy, { targetProjectId: wanted.targetProjectId, bodyOnly: true })
    }
  }
  return (
    <div className="@container h-full">
      <div
        className={cn(
          'grid h-full grid-cols-[minmax(0,1fr)]',
          (open || setAside) && '@min-[860px]:grid-cols-[minmax(0,1fr)_max(400px,42%)]',
        )}
      >
        <section
          aria-labelledby="trash-title"
          className={cn(
            'min-w-0 overflow-y-auto ps-8 pe-5 pt-10 pb-16 [scrollbar-gutter:stable]',
            (open || setAside) && '@max-[860px]:hidden',
          )}
        >
          <PageHead
            title={t('nav.trash')}
            titleId="trash-title"
            note={t(
              novels.some(({ expiresAt }) => expiresAt === null) ? 'trash.keptWithoutSync' : 'trash.keptFor',
            )}
          />
          {trash.hasFailed && <ErrorState retry={trash.refresh}>{t('trash.recoveryLoadFailed')}</ErrorState>}
          {notice && (
            <StatusMessage
              tone={notice.tone}
              action={
                notice.textAlone && (
                  <Button
                    variant="ghost"
                    size="sm"
                    label={t('trash.textAlone')}
                    onClick={() => restoreText(notice.textAlone)}
                  />
                )
              }
              className="mt-4"
            >
              {notice.text}
            </StatusMessage>
          )}
          {isEmpty && trash.isLoaded && !trash.hasFailed && (
            <p className="mt-8 text-(--color-text-secondary)">{t('trash.isEmpty')}</p>
          )}
          <Conflicts
            rows={conflicts.rows}
            pages={conflicts.pages}
            openId={setAside?.row.id}
            onOpen={openSetAside('conflict')}
          />
          <DeletedNovels trash={trash} />
          <DeletedChapters
            trash={trash}
            open={open}
            isBusy={recovery.isBusy}
            onOpen={openChapter}
            onRestore={restoreFromRow}
          />
          <DeletedVolumes trash={trash} isBusy={recovery.isBusy} onRestore={recovery.restoreVolume} />
          <Replaced
            rows={replaced.rows}
            pages={replaced.pages}
            openId={setAside?.row.id}
            onOpen={openSetAside('replaced')}
          />
          <CloudCleanupList cleanup={cleanup} />
        </section>
        {setAside?.kind === 'conflict' && (
          <Conflict key={setAside.row.id} conflict={setAside.row} onClose={closeSetAside} />
        )}
        {setAside?.kind === 'replaced' && (
          <ReplacedRow key={setAside.row.id} entry={setAside.row} onClose={closeSetAside} />
        )}
        {open && (
          <DeletedChapter
            key={open.id}
            copy={open}
            trash={trash}
            isBusy={recovery.isBusy}
            onRestore={(into) => restore(open, into)}
            onPurge={() => setPurged(open)}
            onClose={() => setOpenId(undefined)}
          />
        )}
      </div>
      {asked && askedVolume && (
        <VolumeQuestion
          volume={askedVolume}
          onCancel={() => setAsked(undefined)}
          onRestoreVolume={() => {
            setAsked(undefined)
            recovery.restoreVolume(askedVolume)
          }}
          onTextAlone={() => {
            // Clearing the state does not change asked in this render, so the next line still
            // passes on the chapter.
            setAsked(undefined)
            restoreText(asked)
          }}
        />
      )}
      {purged && (
        <ConfirmDialog
          open
          title={t('trash.purgeChapterConfirm', { title: purged.title })}
          description={
            purgedVolume
              ? t('trash.purgeChapterOfVolume', { volume: purgedVolume.title })
              : t('trash.purgeChapterNote')
          }
          confirmLabel={t('trash.purge')}
          cancelLabel={t('common.cancel')}
          pending={purging.isPending}
          error={purging.error}
          onConfirm={() => void purging.run(purged)}
          onCancel={() => {
            // Otherwise the error of this purge would still stand in the dialog when it opens for
            // another chapter.
            purging.clearError()
            setPurged(undefined)
          }}
        />
      )}
    </div>
  )
}

/*
 * Lists the deleted novels and carries out what the author asks: restore one, purge one, or purge
 * them all. Restoring and purging are two separate actions that share one busy state, which
 * disables the buttons of both, and one message below the table. Each reads the trash again once
 * it is done, so the rows follow what has happened.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { DeletedProject } from '../../../shared/novel/index.ts'
import { Button } from '../../kit/index.ts'
import { BookCover, quillVane, StatusMessage, useAction, useTranslation } from '../../shell/index.ts'
import { DaysLeft, RestoreButton, TrashRow, TrashTable } from './trash-table.tsx'
import type { Notice } from './use-recovery.ts'
import type { Trash } from './use-trash.ts'

/** Deleted novels, whole as they were. The question before one is gone for good comes from outside the page. */
export function DeletedNovels({ trash: { novels, refresh } }: { trash: Trash }) {
  const { t, lang } = useTranslation()
  const [notice, setNotice] = useState<Notice>()
  const restoring = useAction(async ({ id, title }: DeletedProject) => {
    setNotice(undefined)
    await quillVane.restoreProject({ id })
    // Said as soon as the novel is back, without waiting for the list to be read again.
    setNotice({ tone: 'success', text: t('trash.restored', { title }) })
    await refresh()
  }, 'trash.restoreFailed')
  // Serves both purges: given a novel it removes that one, and called with nothing it empties the
  // bin.
  const purging = useAction(async (novel?: DeletedProject) => {
    setNotice(undefined)
    if (novel) await quillVane.purgeProject({ projectId: novel.id })
    else {
      // Emptying can fail in part without throwing, so the count has to be looked at. With 3
      // purged and 1 failed the notice gives both numbers; with none failed there is no notice.
      const { purged, failed } = await quillVane.emptyRecycleBin()
      if (failed > 0) setNotice({ tone: 'error', text: t('trash.purgePartlyFailed', { purged, failed }) })
    }
    // Needed after a partial failure too, as some of the novels are gone by then.
    await refresh()
  }, 'trash.purgeFailed')
  const failure = restoring.error ?? purging.error
  const isBusy = restoring.isPending || purging.isPending
  // A thrown error goes before a notice, so both never compete for the one message.
  const shown = failure === undefined ? notice : ({ tone: 'error', text: failure } satisfies Notice)
  const day = new Intl.DateTimeFormat(lang, { month: 'long', day: 'numeric' })
  return (
    <>
      {novels.length > 0 && (
        <TrashTable
          id="trash-novels"
          title={t('trash.novels')}
          about={t('trash.deleted')}
          end={novels.some(({ expiresAt }) => expiresAt !== null) && t('trash.daysLeft')}
          action={
            <Button
              variant="ghost"
              size="sm"
              label={t('trash.purgeAll')}
              isDisabled={isBusy}
              onClick={() => {
                // Each action keeps its own error, and that of restoring is shown first. Left
                // standing, it would hide the outcome of this purge.
                restoring.clearError()
                void purging.run()
              }}
              className="max-w-none"
            />
          }
        >
          {novels.map((novel) => (
            <TrashRow
              key={novel.id}
              picture={<BookCover {...novel} seed={novel.id} size="modal" />}
              name={novel.title}
              language={novel.language}
              about={day.format(novel.deletedAt)}
              end={novel.expiresAt !== null && <DaysLeft until={novel.expiresAt} />}
              actions={
                <>
                  <RestoreButton
                    isDisabled={isBusy}
                    onClick={() => {
                      // An old purge error would otherwise cover the news that this novel is back.
                      purging.clearError()
                      void restoring.run(novel)
                    }}
                  />
                  <Button
                    variant="ghost"
                    size="sm"
                    isIconOnly
                    icon={Trash2}
                    label={t('trash.purge')}
                    isDisabled={isBusy}
                    onClick={() => {
                      restoring.clearError()
                      void purging.run(novel)
                    }}
                  />
                </>
              }
            />
          ))}
        </TrashTable>
      )}
      {shown && (
        <StatusMessage tone={shown.tone} className="mt-4">
          {shown.text}
        </StatusMessage>
      )}
    </>
  )
}

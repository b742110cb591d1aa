/*
 * Draws the current page of deleted chapters as a table with a pager below. The rows come ready
 * from trash, and both actions go back to the caller: opening passes the id, restoring the whole
 * copy.
 */
import { FileText } from 'lucide-react'
import type { ChapterRecoveryItem } from '../../../shared/novel/index.ts'
import { Icon } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { DaysLeft, NovelTitle, RestoreButton, TrashPages, TrashRow, TrashTable } from './trash-table.tsx'
import { novelOf, type Trash } from './use-trash.ts'

interface DeletedChaptersProps {
  trash: Trash
  /** The one that is being read. */
  open: ChapterRecoveryItem | undefined
  /**
   * Disables the restore buttons of all rows together, not just the one that was clicked.
   */
  isBusy: boolean
  onOpen: (id: string) => void
  onRestore: (copy: ChapterRecoveryItem) => void
}

/** Deleted chapters, a page at a time. */
export function DeletedChapters({ trash, open, isBusy, onOpen, onRestore }: DeletedChaptersProps) {
  const { t } = useTranslation()
  // The table stays on an empty page after the first. The open row is found by identity, so open
  // has to be an object out of this very array, not a copy of it.
  const { chapters, chapterPages } = trash
  return (
    <>
      {(chapters.length > 0 || chapterPages.page > 0) && (
        <TrashTable
          id="trash-chapters"
          title={t('trash.chapters')}
          about={t('trash.from')}
          end={t('trash.daysLeft')}
        >
          {chapters.map((copy) => (
            <TrashRow
              key={copy.id}
              picture={<Icon icon={FileText} />}
              name={copy.title}
              language={novelOf(trash, copy.projectId)?.language}
              about={<NovelTitle novel={novelOf(trash, copy.projectId)} />}
              end={<DaysLeft until={copy.expiresAt} />}
              isOpen={copy === open}
              onOpen={() => onOpen(copy.id)}
              actions={<RestoreButton isDisabled={isBusy} onClick={() => onRestore(copy)} />}
            />
          ))}
        </TrashTable>
      )}
      <TrashPages {...chapterPages} />
    </>
  )
}

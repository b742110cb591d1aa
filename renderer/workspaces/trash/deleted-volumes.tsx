/*
 * Draws the deleted volumes as a table, each with its chapter count and the days it has left.
 * Restoring is handed to the caller with the whole volume.
 */
import { Folder } from 'lucide-react'
import type { VolumeRecoveryItem } from '../../../shared/novel/index.ts'
import { Icon } from '../../kit/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { DaysLeft, NovelTitle, RestoreButton, TrashRow, TrashTable } from './trash-table.tsx'
import { novelOf, type Trash } from './use-trash.ts'

interface DeletedVolumesProps {
  trash: Trash
  isBusy: boolean
  onRestore: (volume: VolumeRecoveryItem) => void
}

/** Deleted volumes. One of which a chapter has come back, or is gone for good, returns chapter by chapter. */
export function DeletedVolumes({ trash, isBusy, onRestore }: DeletedVolumesProps) {
  const { t } = useTranslation()
  // There is no pager to keep here, so without volumes the heading goes as well.
  if (trash.volumes.length === 0) return null
  // Two cells of a row hang on canRestore and have to agree: if it is true, the row names the
  // novel and has a restore button; if not, it says that the volume returns in parts and has no
  // button.
  return (
    <TrashTable
      id="trash-volumes"
      title={t('trash.volumes')}
      about={t('trash.from')}
      end={t('trash.daysLeft')}
    >
      {trash.volumes.map((volume) => (
        <TrashRow
          key={volume.id}
          picture={<Icon icon={Folder} />}
          name={volume.title}
          language={novelOf(trash, volume.projectId)?.language}
          note={t('trash.chapterCount', { count: volume.chapterCount })}
          about={
            volume.canRestore ? (
              <NovelTitle novel={novelOf(trash, volume.projectId)} />
            ) : (
              t('trash.volumeInParts')
            )
          }
          end={<DaysLeft until={volume.expiresAt} />}
          actions={
            volume.canRestore && <RestoreButton isDisabled={isBusy} onClick={() => onRestore(volume)} />
          }
        />
      ))}
    </TrashTable>
  )
}

/*
 * Opens one deleted chapter for reading and lets the author restore it into a novel or purge it.
 * The text is read by the id of the chapter, while the possible destinations come from the trash
 * that is passed in. The component works out only the destination and whether the text goes there
 * alone; restoring and purging are left to the caller through onRestore and onPurge.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { ChapterRecoveryItem } from '../../../shared/novel/index.ts'
import { Button } from '../../kit/index.ts'
import {
  cn,
  ErrorState,
  formatNotificationTime,
  PROSE_PARAGRAPH,
  quillVane,
  Selector,
  useRead,
  useTranslation,
} from '../../shell/index.ts'
import { TrashPanel } from './trash-panel.tsx'
import { novelOf, type Trash } from './use-trash.ts'

interface DeletedChapterProps {
  copy: ChapterRecoveryItem
  trash: Trash
  isBusy: boolean
  onRestore: (into: { targetProjectId: string; bodyOnly: boolean }) => void
  onPurge: () => void
  onClose: () => void
}

/** A deleted chapter, open for reading, and where it can go. */
export function DeletedChapter({ copy, trash, isBusy, onRestore, onPurge, onClose }: DeletedChapterProps) {
  const { t, lang } = useTranslation()
  const { id, projectId, title, capturedAt, volumeRecoveryId } = copy
  const {
    value: preview,
    error,
    refresh,
  } = useRead(`trash:chapter:${id}`, () => quillVane.previewChapterRecovery({ id }))
  const { shelf, novels } = trash
  const [chosen, setChosen] = useState<string>()
  // The author's pick comes first, then the chapter's own novel, then the first one on the shelf.
  // With novels a and b on the shelf and a chapter from c, which is not there, a is proposed. An
  // empty shelf leaves this undefined, and the footer then offers only the purge.
  const destination = shelf.find((novel) => novel.id === (chosen ?? projectId)) ?? shelf[0]
  // The chapter comes back as more than its text only if it has no volumeRecoveryId and goes to
  // its own novel. One from a that is sent to b is text alone. The label and onRestore use the
  // same value, so the author is told what will be done.
  const bodyOnly = volumeRecoveryId !== null || destination?.id !== projectId
  const label = t(bodyOnly ? 'trash.destinationTextAlone' : 'trash.destination')
  const novel = novelOf(trash, projectId)
  // Found when the chapter's novel is in the trash itself. The footer then names that novel, and
  // another destination can still be chosen.
  const deletedNovel = novels.find((deleted) => deleted.id === projectId)
  return (
    <TrashPanel
      title={title}
      about={t('trash.deletedAt', {
        novel: novel?.title ?? t('trash.goneNovel'),
        time: formatNotificationTime(capturedAt, lang),
      })}
      lang={novel?.language}
      onClose={onClose}
      footer={
        <>
          {deletedNovel && <span>{t('trash.novelFirst', { title: deletedNovel.title })}</span>}
          {destination ? (
            <div className="flex items-end gap-2">
              <div className="flex min-w-0 grow flex-col gap-1">
                <span aria-hidden="true">{label}</span>
                <Selector
                  label={label}
                  isLabelHidden
                  value={destination.id}
                  options={shelf.map((each) => ({ value: each.id, label: each.title }))}
                  onChange={(value) => setChosen(value ?? undefined)}
                />
              </div>
              <PurgeButton isBusy={isBusy} onPurge={onPurge} />
              <Button
                variant="primary"
                label={t('trash.restore')}
                isLoading={isBusy}
                onClick={() => onRestore({ targetProjectId: destination.id, bodyOnly })}
              />
            </div>
          ) : (
            <div className="flex items-center gap-2">
              <span className="grow">{t('trash.noDestination')}</span>
              <PurgeButton isBusy={isBusy} onPurge={onPurge} />
            </div>
          )}
        </>
      }
    >
      <div className="manuscript text-[16px] leading-[1.75]">
        {error !== undefined && (
          <ErrorState action={<Button label={t('common.retry')} clickAction={refresh} />}>
            {t('trash.recoveryLoadFailed')}
          </ErrorState>
        )}
        {preview?.plainText.trim() === '' && (
          <p lang={lang} className="text-(--color-text-secondary)">
            {t('editor.chapter.empty')}
          </p>
        )}
        {preview?.plainText.split(/\n+/).map((paragraph, index) => (
          <p key={index} className={cn(PROSE_PARAGRAPH, 'not-first:mt-[0.6em]')}>
            {paragraph}
          </p>
        ))}
      </div>
    </TrashPanel>
  )
}

/**
 * Shared by both forms of the footer, so a chapter can be purged whether or not there is a novel
 * to take it in.
 */
function PurgeButton({ isBusy, onPurge }: Pick<DeletedChapterProps, 'isBusy' | 'onPurge'>) {
  const { t } = useTranslation()
  return (
    <Button
      variant="ghost"
      isIconOnly
      icon={Trash2}
      label={t('trash.purge')}
      isDisabled={isBusy}
      onClick={onPurge}
    />
  )
}

import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { ChapterRecoveryItem } from '../../../shared/novel/index.ts'
import { Button, Heading } from '../../kit/index.ts'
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
  const destination = shelf.find((novel) => novel.id === (chosen ?? projectId)) ?? shelf[0]
  const bodyOnly = volumeRecoveryId !== null || destination?.id !== projectId
  const label = t(bodyOnly ? 'trash.destinationTextAlone' : 'trash.destination')
  const novel = novelOf(trash, projectId)
  const deletedNovel = novels.find((deleted) => deleted.id === projectId)
  return (
    <article
      aria-labelledby="deleted-chapter"
      lang={novel?.language}
      className="flex min-h-0 flex-col border-(--color-border) @min-[860px]:border-s"
    >
      <header className="px-8 pt-11">
        <Button
          variant="ghost"
          size="sm"
          icon="chevronLeft"
          label={t('nav.trash')}
          onClick={onClose}
          className="-ms-2 mb-3 @min-[860px]:hidden"
        />
        <Heading level={2} id="deleted-chapter" className="manuscript">
          {title}
        </Heading>
        <p
          lang={lang}
          className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)"
        >
          {t('trash.deletedAt', {
            novel: novel?.title ?? t('trash.goneNovel'),
            time: formatNotificationTime(capturedAt, lang),
          })}
        </p>
      </header>
      <div
        role="region"
        aria-labelledby="deleted-chapter"
        tabIndex={0}
        className="manuscript min-h-0 grow overflow-y-auto py-6 ps-8 pe-5 [scrollbar-gutter:stable] text-[16px] leading-[1.75]"
      >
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
      <footer
        lang={lang}
        className="flex shrink-0 flex-col gap-2 border-t border-(--color-border) px-8 py-4 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)"
      >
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
      </footer>
    </article>
  )
}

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

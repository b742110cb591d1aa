import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import { Heading } from '../../../../kit/index.ts'
import {
  quillVane,
  Selector,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'

const UNSET = 'unset'

/** Through whose eyes the chapter is told. */
export function ChapterPov({ chapter }: { chapter: OpenChapter }) {
  const { t } = useTranslation()
  const { id: chapterId, projectId, povType, povAssetId } = chapter
  const { value: read, error } = useRead(
    `characters:${projectId}`,
    () => quillVane.listAssets({ projectId, type: 'character' }),
    { shows: ['assets'], projectId },
  )
  const choice = useAction(async (assetId: string) => {
    const isSet = assetId !== UNSET
    await quillVane.setChapterPov({
      chapterId,
      povType: isSet ? 'single' : 'unset',
      povAssetId: isSet ? assetId : null,
    })
  }, 'editor.pov.saveFailed')
  const characters = read ?? []
  const label = t('editor.pov.label')
  return (
    <section>
      <Heading level={4} accessibilityLevel={2}>
        {label}
      </Heading>
      <Selector
        label={label}
        isLabelHidden
        hasSearch={characters.length > 10}
        width="100%"
        // A character that is gone tells nothing any more.
        value={characters.find(({ id }) => povType === 'single' && id === povAssetId)?.id ?? UNSET}
        isLoading={!read && !error}
        isDisabled={choice.isPending}
        options={[
          { value: UNSET, label: t('editor.pov.unset') },
          ...characters.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        onChange={(assetId) => void choice.run(assetId)}
        className="mt-2"
      />
      {(choice.error ?? error) !== undefined && (
        <StatusMessage tone="error" className="mt-2">
          {choice.error ?? t('editor.pov.loadFailed')}
        </StatusMessage>
      )}
    </section>
  )
}

/*
 * Offers the characters of a novel as the point of view of one chapter, with an option for none.
 * The characters are read here, while the current choice comes in as props; a pick is written at
 * once, and the selector shows it when the caller passes the new props.
 */
import type { PovType } from '../../../shared/novel/index.ts'
import { ErrorState, quillVane, Selector, useAction, useRead, useTranslation } from '../../shell/index.ts'

/**
 * Stands for no character among the string values of the selector; it is turned into null before
 * it is written.
 */
const UNSET = 'unset'

interface PovSelectorProps {
  projectId: string
  chapterId: string
  povType: PovType
  /**
   * Counts only while povType is 'single'; with another type the selector shows the unset option.
   */
  povAssetId: string | null
  /** One of many on its page. */
  isSmall?: boolean
  className?: string
}

/** Through whose eyes a chapter is told: nobody's, or those of one character. */
export function PovSelector({
  projectId,
  chapterId,
  povType,
  povAssetId,
  isSmall = false,
  className,
}: PovSelectorProps) {
  const { t } = useTranslation()
  const {
    value: read,
    error,
    refresh,
  } = useRead(`characters:${projectId}`, () => quillVane.listAssets({ projectId, type: 'character' }), {
    shows: ['assets'],
    projectId,
  })
  // Type and character are written together, so that 'single' goes with an id and 'unset' with
  // null.
  const choice = useAction(async (assetId: string) => {
    const isSet = assetId !== UNSET
    await quillVane.setChapterPov({
      chapterId,
      povType: isSet ? 'single' : 'unset',
      povAssetId: isSet ? assetId : null,
    })
  }, 'editor.pov.saveFailed')
  // Empty until the first read succeeds, which leaves the unset option alone in the list.
  const characters = read ?? []
  return (
    <div className={className}>
      <Selector
        label={t('editor.pov.label')}
        isLabelHidden
        size={isSmall ? 'sm' : undefined}
        variant={isSmall ? 'ghost' : undefined}
        hasSearch={characters.length > 10}
        width={isSmall ? 'auto' : '100%'}
        // A character that is gone tells nothing any more.
        value={characters.find(({ id }) => povType === 'single' && id === povAssetId)?.id ?? UNSET}
        isLoading={!read && !error}
        isDisabled={choice.isPending}
        options={[
          { value: UNSET, label: t('editor.pov.unset') },
          ...characters.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        onChange={(assetId) => void choice.run(assetId)}
      />
      {(choice.error ?? error) !== undefined && (
        <ErrorState className="mt-2" retry={choice.error ? undefined : refresh}>
          {choice.error ?? t('editor.pov.loadFailed')}
        </ErrorState>
      )}
    </div>
  )
}

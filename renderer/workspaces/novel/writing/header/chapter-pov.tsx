/*
 * Puts a heading over the selector for the point of view and hands it the chapter's current
 * choice.
 */
import type { OpenChapter } from '../../../../../shared/novel/index.ts'
import { Heading } from '../../../../kit/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { PovSelector } from '../../pov-selector.tsx'

/** Through whose eyes the open chapter is told. */
export function ChapterPov({ chapter }: { chapter: OpenChapter }) {
  const { t } = useTranslation()
  // Nothing is kept here, so what the selector is given changes only when a new `chapter` comes
  // in.
  const { id, projectId, povType, povAssetId } = chapter
  return (
    <section>
      <Heading level={4} accessibilityLevel={2}>
        {t('editor.pov.label')}
      </Heading>
      <PovSelector
        projectId={projectId}
        chapterId={id}
        povType={povType}
        povAssetId={povAssetId}
        className="mt-2"
      />
    </section>
  )
}

/*
 * Reads one template by the artifact's id and shows its summary, a button and the full reading, in
 * the page frame that artifacts share. The button only sets a flag; the dialog that the flag
 * mounts stands beside the content and needs nothing but the template's id.
 */
import { useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { TemplateNovelDialog, TemplateReading, TemplateText, useTemplate } from '../../../templates/index.ts'
import type { ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useCurrentTitle } from '../tabs/dock-store.ts'
import { ArtifactContent, ArtifactPage } from './artifact-page.tsx'

/** What a template gives to a novel, and the way to one. */
export function TemplateArtifact({ artifact, onClose }: ArtifactViewerProps) {
  const { t } = useTranslation()
  const read = useTemplate(artifact.id)
  const title = read.value?.title ?? artifact.title
  // The dialog exists only while this is true, so each opening starts with new component state.
  const [isMakingNovel, setIsMakingNovel] = useState(false)
  // Gets the title only as read, undefined until then; the fallback to the artifact's own title
  // serves the page heading alone.
  useCurrentTitle(artifact, read.value?.title)
  return (
    <ArtifactPage title={title} label={t('templates.kind')} onClose={onClose}>
      <ArtifactContent read={read} goneKey="templates.gone">
        {({ structure, sections }) =>
          structure && (
            <div className="mt-1 flex flex-col gap-4">
              <p className="wrap-anywhere text-(--color-text-secondary) select-text">
                <TemplateText
                  text={structure.summary}
                  parameters={structure.templateParameters}
                  choices={structure.choices}
                />
              </p>
              <div>
                <Button size="sm" label={t('templates.novel.title')} onClick={() => setIsMakingNovel(true)} />
              </div>
              <TemplateReading structure={structure} sections={sections} />
            </div>
          )
        }
      </ArtifactContent>
      {isMakingNovel && (
        <TemplateNovelDialog templateId={artifact.id} onClose={() => setIsMakingNovel(false)} />
      )}
    </ArtifactPage>
  )
}

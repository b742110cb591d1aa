import { BookOpen } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import {
  type ChangeSignal,
  quillVane,
  StatusMessage,
  useProjectNavigation,
  useRead,
  useTranslation,
  Markdown,
} from '../../../shell/index.ts'
import type { ArtifactViewerProps } from '../../artifact-kinds.ts'
import { ArtifactContent, ArtifactPage } from './artifact-page.tsx'

const CHANGES: readonly ChangeSignal[] = [(listener) => quillVane.onPitchBriefUpdated(listener)]

/** What a conversation has settled of a novel that doesn't exist yet. */
export function PitchBriefPanel({ sessionId, onClose }: ArtifactViewerProps) {
  const { t } = useTranslation()
  const { openProject } = useProjectNavigation()
  const read = useRead(`dock-brief:${sessionId}`, () => quillVane.getPitchBrief({ sessionId }), {
    refetchOn: CHANGES,
  })
  const novelId = read.value?.consumedProjectId
  return (
    <ArtifactPage
      label={t('ai.pitchBrief.title')}
      onClose={onClose}
      actions={
        novelId && (
          <Button
            variant="ghost"
            size="sm"
            icon={BookOpen}
            label={t('ai.pitchBrief.openProject')}
            onClick={() => openProject({ projectId: novelId })}
          />
        )
      }
    >
      <ArtifactContent read={read} goneKey="ai.pitchBrief.empty">
        {({ sections, consumed, consumedProjectTitle }) => (
          <>
            {consumed && (
              <StatusMessage className="mt-4">
                {consumedProjectTitle
                  ? t('ai.pitchBrief.consumedArchiveBannerNamed', { title: consumedProjectTitle })
                  : t('ai.pitchBrief.consumedArchiveBanner')}
              </StatusMessage>
            )}
            {sections.map(({ key, content }) => (
              <section key={key} className="mt-5 select-text">
                <h3 className="mb-1 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
                  {t(`ai.pitchBrief.${key}`)}
                </h3>
                {content.trim() ? <Markdown content={content} /> : '—'}
              </section>
            ))}
          </>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}

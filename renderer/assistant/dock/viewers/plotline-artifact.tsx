import { ListTree } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import {
  PlotlineEffects,
  PlotlineThread,
  quillVane,
  useOpenProjectArtifact,
  useRead,
  useStoryAxis,
  useTranslation,
} from '../../../shell/index.ts'
import type { ArtifactTabRef, ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useCurrentTitle } from '../tabs/dock-store.ts'
import { ArtifactContent, ArtifactFacts, ArtifactPage } from './artifact-page.tsx'

export interface PlotlineRef extends ArtifactTabRef {
  projectId: string
}

/** What a plotline is about, and where it stands. */
export function PlotlineArtifact({ artifact, onClose }: ArtifactViewerProps<PlotlineRef>) {
  const { projectId, id, title } = artifact
  const { t } = useTranslation()
  const axis = useStoryAxis(projectId)
  const openProjectArtifact = useOpenProjectArtifact()
  const read = useRead(
    `dock-plotline:${id}`,
    async () => (await quillVane.listPlotlines({ projectId })).find((one) => one.id === id) ?? null,
    { shows: ['plotlines'], projectId },
  )
  useCurrentTitle(artifact, read.value?.name)
  return (
    <ArtifactPage
      title={read.value?.name ?? title}
      label={t('ai.assistant.artifact.plotlineTitle')}
      actions={
        <Button
          variant="ghost"
          size="sm"
          icon={ListTree}
          label={t('shortcuts.cmd.goToOutline')}
          onClick={() => openProjectArtifact({ projectId, kind: 'plotline', artifactId: id })}
        />
      }
      onClose={onClose}
    >
      <ArtifactContent read={read} goneKey="ai.assistant.artifact.gone">
        {({ intentSummary, currentState, entryCount, marks, lifecycleStatus }) => (
          <>
            <ArtifactFacts facts={[t('ai.assistant.artifact.plotlineEffects', { count: entryCount })]} />
            <div className="mt-5 flex flex-col gap-4 select-text">
              {intentSummary && <p className="wrap-anywhere whitespace-pre-line">{intentSummary}</p>}
              {currentState && (
                <section>
                  <h3 className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
                    {t('ai.assistant.artifact.plotlineState')}
                  </h3>
                  <p className="wrap-anywhere whitespace-pre-line">{currentState}</p>
                </section>
              )}
              <PlotlineThread
                axis={axis}
                marks={marks}
                isOpen={lifecycleStatus === 'active'}
                className="text-(--color-accent)"
              />
              <PlotlineEffects projectId={projectId} plotlineId={id} />
            </div>
          </>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}

/*
 * Shows one plotline with its intent, its present state, its marks along the story and the
 * promises it has opened. The plotline and its effects are read separately, so the page can appear
 * before the promises do. The effects also help to set the axis, which the thread and the promises
 * share so that both are drawn to the same scale.
 */
import { ListTree } from 'lucide-react'
import { Button } from '../../../kit/index.ts'
import { quillVane, useOpenProjectArtifact, useRead, useTranslation } from '../../../shell/index.ts'
import { PlotlineEffects, PlotlineThread, usePlotlineEffects, useStoryAxis } from '../../../story/index.ts'
import type { ArtifactTabRef, ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useCurrentTitle } from '../tabs/dock-store.ts'
import { ArtifactContent, ArtifactFacts, ArtifactPage } from './artifact-page.tsx'
import { PlotlinePromises, THREAD_ROW } from './plotline-promises.tsx'

export interface PlotlineRef extends ArtifactTabRef {
  projectId: string
}

/** What a plotline is about, and where it stands. */
export function PlotlineArtifact({ artifact, onClose }: ArtifactViewerProps<PlotlineRef>) {
  const { projectId, id, title } = artifact
  const { t } = useTranslation()
  // Undefined until the effects are there; the promises are left out until then.
  const { value: effects } = usePlotlineEffects({ id, projectId })
  // Gathers how far ahead promises are still due. A paid one counts as 0, and so does one without
  // a due chapter. A paid promise due in 9, an open one due in 12 and an open one with no date
  // give 0, 12 and 0, so the axis is asked to reach 12.
  const due = effects?.flatMap(({ opensPromises }) =>
    opensPromises.map(({ paid, dueChapterOrder }) => (paid ? 0 : (dueChapterOrder ?? 0))),
  )
  // The leading 0 covers a plotline without promises, since Math.max of nothing is -Infinity.
  const axis = useStoryAxis(projectId, Math.max(0, ...(due ?? [])))
  const openProjectArtifact = useOpenProjectArtifact()
  // The plotline is picked from the whole list of its project. When it isn't in there, `find`
  // gives undefined, which ArtifactContent would take for something not read; null makes it say
  // that the plotline is gone.
  const read = useRead(
    `dock-plotline:${id}`,
    async () => (await quillVane.listPlotlines({ projectId })).find((one) => one.id === id) ?? null,
    { shows: ['plotlines'], projectId },
  )
  // Hands the name that was read to the dock along with the tab's reference; until then it is
  // undefined, and the page itself shows the title the tab came with.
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
          <div className="@container flex flex-col gap-5 select-text">
            {intentSummary && <p className="mt-1 wrap-anywhere whitespace-pre-line">{intentSummary}</p>}
            <section aria-label={t('ai.assistant.artifact.plotlineState')} className={THREAD_ROW}>
              <div className="min-w-0">
                {currentState && <p className="wrap-anywhere whitespace-pre-line">{currentState}</p>}
                <ArtifactFacts
                  facts={[
                    t(`assets.plotlines.status.${lifecycleStatus}`),
                    t('ai.assistant.artifact.plotlineEffects', { count: entryCount }),
                  ]}
                />
              </div>
              <PlotlineThread
                axis={axis}
                marks={marks}
                isOpen={lifecycleStatus === 'active'}
                className="text-(--color-accent)"
              />
            </section>
            {effects && (
              <PlotlinePromises effects={effects} axis={axis} isAbandoned={lifecycleStatus === 'abandoned'} />
            )}
            <div className="border-t border-(--color-border) pt-3">
              <PlotlineEffects projectId={projectId} plotlineId={id} />
            </div>
          </div>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}

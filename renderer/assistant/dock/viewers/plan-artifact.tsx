/*
 * Shows a writing plan with its progress, either the one the session follows now or an ended one
 * that was stored with its call. The live projection is tried first, then the last known plan, and
 * only when neither fits is the committed plan read. That choice also settles whether progress is
 * shown and whether a chapter can be marked as being written.
 */
import { quillVane, useRead, useTranslation } from '../../../shell/index.ts'
import type { ArtifactTabRef, ArtifactViewerProps } from '../../artifact-kinds.ts'
import { useNovelLanguage } from '../../cards/novel-language.tsx'
import { PlanView, titleOfPlan } from '../../cards/plans/index.ts'
import { findPlannedWrite, useActivePlan } from '../../plan/index.ts'
import { useAgentRunSelector } from '../../runs/index.ts'
import { ArtifactContent, ArtifactFacts, ArtifactPage } from './artifact-page.tsx'

/** Each conversation has one tab for its plans. Of an ended one only the call that made it knows. */
export interface PlanRef extends ArtifactTabRef {
  /**
   * Compared only when the reference also names a call; without one, any plan the session has will
   * do.
   */
  batchId: string
  toolInstanceId?: string
}

/** A writing plan, and how far the assistant has come with it. */
export function PlanArtifact({
  artifact: { batchId, toolInstanceId },
  sessionId,
  onClose,
}: ArtifactViewerProps<PlanRef>) {
  const { t } = useTranslation()
  const language = useNovelLanguage()
  const { projection, lastKnown } = useActivePlan(sessionId)
  // Without a call it is the plan by which the assistant writes now, whichever that has become.
  const followed = [projection, lastKnown].find(
    (plan) => plan && (toolInstanceId === undefined || plan.batchId === batchId),
  )
  // A last known plan can be followed without being active. Its progress is then told as completed
  // or ended.
  const isActive = projection !== null && followed === projection
  // Runs only when no plan is followed. Without a call there is nothing to look up, and null leads
  // to the notice that the plan is unavailable.
  const committed = useRead(
    `committed-plan:${toolInstanceId}`,
    async () =>
      toolInstanceId === undefined ? null : quillVane.getCommittedPlanArtifact({ sessionId, toolInstanceId }),
    { isEnabled: !followed },
  )
  // Looks into the current run alone, and only while its turn has no end; otherwise no chapter is
  // marked.
  const writingId = useAgentRunSelector(sessionId, ({ turns, runId }) => {
    const turn = runId === null ? undefined : turns.get(runId)
    return isActive && turn && !turn.end ? findPlannedWrite(turn.items, projection) : undefined
  })
  const plan = followed ?? committed.value
  return (
    <ArtifactPage
      label={plan ? titleOfPlan(t, plan) : t('ai.assistant.artifact.planTitle')}
      onClose={onClose}
    >
      <ArtifactContent read={{ ...committed, value: plan }} goneKey="ai.assistant.artifact.planUnavailable">
        {(shown) => (
          <>
            {followed && (
              <ArtifactFacts
                facts={[
                  progressOf(followed.chapters),
                  followed.handedToHostedBatch && t('ai.assistant.plan.handedOver'),
                ]}
              />
            )}
            <PlanView
              plan={shown}
              lang={language}
              writingId={writingId}
              className="mt-4 max-h-none overflow-visible"
            />
          </>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )

  // With 3 of 5 chapters written, an active plan tells its progress as 3 of 5, and one that isn't
  // active is said to have ended at 3 of 5. With 5 of 5 the latter counts as completed, whereas an
  // active plan goes on showing the numbers.
  function progressOf(chapters: readonly { status: string }[]): string {
    const total = chapters.length
    const written = chapters.filter(({ status }) => status === 'written').length
    if (isActive) return t('ai.assistant.plan.progress', { written, total })
    return written === total
      ? t('ai.assistant.plan.completed')
      : t('ai.assistant.plan.ended', { written, total })
  }
}

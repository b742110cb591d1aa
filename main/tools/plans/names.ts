/*
 * Looks up the names that belong to the ids in a stored plan and builds from them the form that
 * pages show. Names are read at the time of the call, so a renamed chapter or plotline appears
 * under its new name without any change to the stored plan.
 */
import type { PlannedChapter, WritingPlan } from '../../../shared/assistant/index.ts'
import type { ActivePlanSet } from '../../assistant/record/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { findProjectAsset } from '../../story/index.ts'

export const findPlannedChapter = (connection: Connection, projectId: string, chapterId: string) =>
  statement(
    connection,
    `SELECT title, order_index AS orderIndex FROM chapters
     WHERE id = ? AND project_id = ? AND deleted_at IS NULL`,
  ).get(chapterId, projectId) as { title: string; orderIndex: number } | undefined

export const findPlotlineName = (connection: Connection, projectId: string, id: string) =>
  statement(connection, 'SELECT name FROM plotlines WHERE id = ? AND project_id = ? AND deleted_at IS NULL')
    .pluck()
    .get(id, projectId) as string | undefined

/** The plan as its author reads it. Whatever was deleted since is left out. */
export function nameWritingPlan(
  connection: Connection,
  projectId: string,
  { masterArc, selectedDirection, chapters }: ActivePlanSet,
): WritingPlan {
  // An id without a name adds nothing: of two ids whose second is deleted, the result holds one
  // name and no gap.
  const plotlines = (ids: readonly string[]) =>
    ids.flatMap((id) => findPlotlineName(connection, projectId, id) ?? [])
  // Chapters differ from assets and plotlines: one that is not found keeps its entry, with title
  // and orderIndex null.
  return {
    masterArc: masterArc && {
      terminalGoal: masterArc.terminalGoal,
      escalation: masterArc.escalation,
      setupPayoffs: masterArc.setupPayoffs,
      plotlines: plotlines(masterArc.plotlineIds),
    },
    selectedDirection,
    chapters: chapters.map(({ requiredAssetIds, advancesPlotlineIds, ...chapter }): PlannedChapter => ({
      ...(findPlannedChapter(connection, projectId, chapter.chapterId) ?? { title: null, orderIndex: null }),
      ...chapter,
      requiredAssets: requiredAssetIds.flatMap(
        (id) => findProjectAsset(connection, projectId, id)?.name ?? [],
      ),
      advancesPlotlines: plotlines(advancesPlotlineIds),
    })),
  }
}

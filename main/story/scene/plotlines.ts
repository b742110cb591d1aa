/*
 * Reports which plotlines are still running when a chapter begins and which promises to the reader
 * are due, late or left open by a resolved line. Plotline states are taken as of the previous
 * chapter and promises as of the target, then joined by plotline id. Both lists are capped, and
 * the number cut from each is returned beside it.
 */
import type { PlotlineLifecycle } from '../../../shared/story/index.ts'
import { BEGINNING, type ChapterPlace } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { listPlotlinesWithEffectState, selectPromisesAtAnchor } from '../plotlines/index.ts'

export interface ActivePlotline {
  plotlineId: string
  name: string
  lifecycleStatus: PlotlineLifecycle
  currentState: string | null
  intentSummary: string | null
  agentGuidance: string | null
  /** Null before any chapter has touched it. */
  lastEffectChapterOrderIndex: number | null
}

export interface DuePromiseHint {
  promiseRef: string
  plotlineId: string
  plotlineName: string
  description: string
  plantedChapterOrderIndex: number
  dueChapterOrderIndex: number | null
  reason: 'line_resolved_unpaid' | 'horizon_passed' | 'due_this_chapter'
}

const MAX_ACTIVE_PLOTLINES = 20
const MAX_DUE_PROMISES = 15

/** Which plotlines run on as a chapter begins, and what its reader is owed by then. */
export function readPlotlineCriteria(
  connection: Connection,
  projectId: string,
  target: ChapterPlace,
  previous: ChapterPlace | null,
) {
  const order = target.orderIndex
  const plotlines = listPlotlinesWithEffectState(connection, projectId, previous ?? BEGINNING)
  const running = plotlines.filter(
    ({ lifecycleStatus }) => lifecycleStatus === 'planned' || lifecycleStatus === 'active',
  )
  // Built from all plotlines, not just the running ones: a resolved line is no longer running, yet
  // its unpaid promises must still be found.
  const byId = new Map(plotlines.map((plotline) => [plotline.id, plotline]))
  const due = selectPromisesAtAnchor(connection, projectId, target).flatMap((promise): DuePromiseHint[] => {
    const plotline = byId.get(promise.plotlineId)
    if (!plotline || plotline.abandoned || promise.paidOffEffectId !== null) return []
    const { dueChapterOrder } = promise
    const reason = reasonOf(plotline.lifecycleStatus, dueChapterOrder, order)
    if (!reason) return []
    return [
      {
        promiseRef: promise.id,
        plotlineId: plotline.id,
        plotlineName: plotline.name,
        description: promise.description,
        plantedChapterOrderIndex: promise.plantedChapterOrder,
        dueChapterOrderIndex: dueChapterOrder,
        reason,
      },
    ]
  })
  // Nearest due chapter first, whether late or current: at chapter 3, a promise due in 3 (distance
  // 0) precedes one due in 2 (distance 1). Undated ones go last; a finite number is used because
  // Infinity minus Infinity would give the sort NaN.
  const distance = ({ dueChapterOrderIndex }: DuePromiseHint) =>
    dueChapterOrderIndex === null ? Number.MAX_SAFE_INTEGER : Math.abs(order - dueChapterOrderIndex)
  return {
    activePlotlines: running.slice(0, MAX_ACTIVE_PLOTLINES).map((plotline): ActivePlotline => ({
      plotlineId: plotline.id,
      name: plotline.name,
      lifecycleStatus: plotline.lifecycleStatus,
      currentState: plotline.currentState,
      intentSummary: plotline.intentSummary,
      agentGuidance: plotline.agentGuidance,
      lastEffectChapterOrderIndex: plotline.lastEntryChapter?.orderIndex ?? null,
    })),
    moreActivePlotlines: Math.max(0, running.length - MAX_ACTIVE_PLOTLINES),
    duePromises: due.toSorted((one, other) => distance(one) - distance(other)).slice(0, MAX_DUE_PROMISES),
    moreDuePromises: Math.max(0, due.length - MAX_DUE_PROMISES),
  }
}

function reasonOf(
  lifecycleStatus: PlotlineLifecycle,
  dueChapterOrder: number | null,
  order: number,
): DuePromiseHint['reason'] | undefined {
  // Tested before the due chapter, so a promise without a date, or with one still ahead, counts as
  // owed once its line is resolved.
  if (lifecycleStatus === 'resolved') return 'line_resolved_unpaid'
  // At chapter 3, a promise due in 4 is not reported yet, one due in 3 is due now, and one due in
  // 2 has passed its horizon.
  if (dueChapterOrder === null || dueChapterOrder > order) return undefined
  return dueChapterOrder === order ? 'due_this_chapter' : 'horizon_passed'
}

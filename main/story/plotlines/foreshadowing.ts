/*
 * Builds the foreshadowing lens: a row for each plotline that is not abandoned and either carries
 * a foreshadowing tag or has a promise planted by the anchor's chapter. States, promises and
 * effects are read separately and joined in memory by plotline id. From them each row gets a
 * status, and the rows are then sorted by urgency.
 */
import {
  FORESHADOW_STATUSES,
  FORESHADOWING_TAGS,
  type ForeshadowLensRow,
  type ForeshadowStatus,
  type PlotlineWithState,
} from '../../../shared/story/index.ts'
import { type ChapterPlace, placeBehind } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { listDuePromisesForProject, selectPromisesAtAnchor } from './owed-promises.ts'
import { listPlotlinesWithEffectState, selectPlotlineEffects } from './states.ts'

/**
 * Tags are trimmed and lower-cased before the lookup, so ' Foreshadowing ' counts.
 */
const isForeshadowing = ({ tags }: PlotlineWithState): boolean =>
  tags.some((tag) => FORESHADOWING_TAGS.includes(tag.trim().toLowerCase()))

/**
 * Stands in for a missing due chapter, so that undated lines sort behind dated ones.
 */
const AT_SOME_TIME = Number.MAX_SAFE_INTEGER

/** The lines that keep the reader waiting for something, or will, with what is to be written soonest first. */
export function listForeshadowLensFromEffects(
  connection: Connection,
  projectId: string,
  anchor: ChapterPlace,
): ForeshadowLensRow[] {
  const lines = listPlotlinesWithEffectState(connection, projectId, anchor).filter(
    ({ abandoned }) => !abandoned,
  )
  if (lines.length === 0) return []
  // The bound excludes its own place; going just behind the anchor lets the anchor's chapter
  // count.
  const before = placeBehind(anchor)
  const promises = selectPromisesAtAnchor(connection, projectId, before)
  const paid = promises.filter(({ paidOffEffectId }) => paidOffEffectId !== null)
  // An effect that merely touches a line is no advance.
  const moving = selectPlotlineEffects(connection, projectId, { before }).filter(
    ({ lifecycleAction, newCurrentState }) => lifecycleAction !== null || newCurrentState !== null,
  )
  const linesOf = (records: readonly { plotlineId: string }[]) =>
    new Set(records.map(({ plotlineId }) => plotlineId))
  const promising = linesOf(promises)
  const due = linesOf(listDuePromisesForProject(connection, projectId, anchor))
  const moved = linesOf([...moving, ...paid])

  // The order matters: a resolved line with an unpaid promise is overdue, not resolved.
  const statusOf = ({ id, lifecycleStatus }: PlotlineWithState): ForeshadowStatus => {
    if (due.has(id)) return 'overdue'
    if (lifecycleStatus === 'resolved') return 'resolved'
    if (moved.has(id)) return 'advancing'
    return lifecycleStatus === 'planned' ? 'planned' : 'planted'
  }
  const dueChapters = new Map<string, number>()
  // The earliest open date stands for the line: of 8 and 5, 5 remains.
  for (const { plotlineId, paidOffEffectId, dueChapterOrder } of promises) {
    if (paidOffEffectId !== null || dueChapterOrder === null) continue
    dueChapters.set(plotlineId, Math.min(dueChapters.get(plotlineId) ?? AT_SOME_TIME, dueChapterOrder))
  }
  const dueChapter = ({ id }: PlotlineWithState) => dueChapters.get(id) ?? AT_SOME_TIME
  const rank = ({ foreshadowStatus }: ForeshadowLensRow) => FORESHADOW_STATUSES.indexOf(foreshadowStatus)
  return lines
    .filter((line) => isForeshadowing(line) || promising.has(line.id))
    .map((line) => ({ ...line, foreshadowStatus: statusOf(line) }))
    .sort(
      (one, other) =>
        rank(one) - rank(other) ||
        other.priority - one.priority ||
        dueChapter(one) - dueChapter(other) ||
        one.createdAt - other.createdAt ||
        // A template or an answer brings many at once.
        one.name.localeCompare(other.name, undefined, { numeric: true }),
    )
}

/*
 * Works out which promises to the reader exist, are open or are due, as seen from a place in the
 * book. One query selects the promises and hides payments that come later; the open and the due
 * lists both filter its rows. For a whole project, line states are derived first, because a
 * resolved line makes its unpaid promises due.
 */
import { MAX_VISIBLE_OPEN_PROMISES } from '../../../shared/story/index.ts'
import {
  beforePlace,
  type ChapterPlace,
  isBefore,
  placeBehind,
  placeOf,
  requireText,
} from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { listPlotlines } from './plotlines.ts'
import { dueSince, type PlotlinePromise, PROMISE_COLUMNS } from './promises.ts'
import { derivePlotlineEffectStates } from './states.ts'

// What the story owes its reader at a chapter. A promise that a later chapter pays off is still open there.

interface PromiseAtAnchor extends PlotlinePromise {
  /**
   * The present order of the planting chapter, so it shifts when chapters are put in front.
   */
  plantedChapterOrder: number
}

interface PromiseOptions {
  /**
   * Left out, it means all lines; an empty list means none.
   */
  plotlineIds?: readonly string[]
  /** Leaves out what this chapter pays off itself, for whoever settles it again. */
  excludePaidByChapterId?: string
}

/** The promises made before a chapter, in the order in which they were made. */
export function selectPromisesAtAnchor(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  { plotlineIds, excludePaidByChapterId }: PromiseOptions = {},
): PromiseAtAnchor[] {
  if (plotlineIds?.length === 0) return []
  // The inner joins drop a promise whose line, opening effect or planting chapter is deleted. The
  // left joins keep one whose payment is gone, and isPaid is then null. IS NOT also matters: for
  // an unpaid promise paid.id is null, and a plain inequality would yield null and lose the row.
  const rows = statement(
    connection,
    `SELECT ${PROMISE_COLUMNS}, planted.order_index AS plantedChapterOrder,
       ${isBefore('paid')} AS isPaid
     FROM visible_plotline_promises promises
     JOIN plotlines ON plotlines.id = promises.plotline_id AND plotlines.deleted_at IS NULL
     JOIN visible_plotline_effects opening
       ON opening.id = promises.opened_effect_id AND opening.deleted_at IS NULL
     JOIN chapters planted ON planted.id = opening.source_chapter_id AND planted.deleted_at IS NULL
     LEFT JOIN visible_plotline_effects paying
       ON paying.id = promises.paid_off_effect_id AND paying.deleted_at IS NULL
     LEFT JOIN chapters paid ON paid.id = paying.source_chapter_id AND paid.deleted_at IS NULL
     WHERE promises.project_id = @projectId AND promises.deleted_at IS NULL
       AND ${isBefore('planted')}
       AND (@excludedId IS NULL OR paid.id IS NOT @excludedId)
       ${plotlineIds ? 'AND promises.plotline_id IN (SELECT value FROM json_each(@plotlineIds))' : ''}
     ORDER BY ${placeOf('planted')}, promises.created_at, promises.id`,
  ).all({
    projectId,
    ...beforePlace(before),
    excludedId: excludePaidByChapterId ?? null,
    plotlineIds: JSON.stringify(plotlineIds),
  }) as (PromiseAtAnchor & { isPaid: 0 | 1 | null })[]
  // A payment at or behind the bound is blanked out: paid in chapter 5, a promise is still open
  // before 5 and paid before 6. A date that lies before the planting chapter becomes null through
  // dueSince.
  return rows.map(({ isPaid, ...promise }) => ({
    ...promise,
    dueChapterOrder: dueSince(promise.plantedChapterOrder, promise.dueChapterOrder),
    paidOffEffectId: isPaid ? promise.paidOffEffectId : null,
  }))
}

/**
 * Holds only for rows from selectPromisesAtAnchor, where later payments are already null.
 */
const isOpen = ({ paidOffEffectId }: PromiseAtAnchor): boolean => paidOffEffectId === null

interface OpenPromise {
  promiseRef: string
  plotlineId: string
  plotlineName: string
  description: string
  plantedChapterOrder: number
  dueChapterOrder: number | null
  paid: false
}

/**
 * The limit is applied after the filter, so paid promises use up no room and the earliest planted
 * are kept. It is cut to a whole number and raised to at least one: 0 gives 1, 2.7 gives 2.
 */
export function listOpenPromisesAtAnchor(
  connection: Connection,
  givenProjectId: string,
  before: ChapterPlace,
  { limit = MAX_VISIBLE_OPEN_PROMISES, excludePaidByChapterId }: PromiseOptions & { limit?: number } = {},
): OpenPromise[] {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const names = new Map(listPlotlines(connection, projectId).map(({ id, name }) => [id, name]))
  return selectPromisesAtAnchor(connection, projectId, before, { excludePaidByChapterId })
    .filter(isOpen)
    .slice(0, Math.max(1, Math.trunc(limit)))
    .map(({ id, plotlineId, description, plantedChapterOrder, dueChapterOrder }) => ({
      promiseRef: id,
      plotlineId,
      plotlineName: names.get(plotlineId) ?? '',
      description,
      plantedChapterOrder,
      dueChapterOrder,
      paid: false,
    }))
}

interface DuePromise {
  promiseRef: string
  plotlineId: string
  description: string
  plantedChapterOrder: number
  dueChapterOrder: number | null
  reason: 'line_resolved_unpaid' | 'horizon_passed'
}

/** Open promises that should be paid after the anchor's chapter: their line is over, or their chapter is. */
export function listDuePromisesAtAnchor(
  connection: Connection,
  projectId: string,
  anchor: ChapterPlace,
  resolvedPlotlineIds: ReadonlySet<string>,
  options: PromiseOptions = {},
): DuePromise[] {
  return selectPromisesAtAnchor(connection, projectId, placeBehind(anchor), options)
    .filter(isOpen)
    .flatMap(({ id, plotlineId, description, plantedChapterOrder, dueChapterOrder }) => {
      // The due chapter itself counts as passed: a promise due in 7 is late at anchor 7, not at 6.
      const isLate = dueChapterOrder !== null && dueChapterOrder <= anchor.orderIndex
      // When both reasons hold, the resolved line is the one reported.
      const reason = resolvedPlotlineIds.has(plotlineId)
        ? 'line_resolved_unpaid'
        : isLate
          ? 'horizon_passed'
          : undefined
      const promise = { promiseRef: id, plotlineId, description, plantedChapterOrder, dueChapterOrder }
      // A promise without a reason yields an empty array, which flatMap removes.
      return reason ? [{ ...promise, reason }] : []
    })
}

/** What is due after the anchor's chapter; abandoned lines owe nothing. */
export function listDuePromisesForProject(
  connection: Connection,
  projectId: string,
  anchor: ChapterPlace,
): DuePromise[] {
  // The same ids narrow both the states and the promises. If each line is abandoned the list is
  // empty, and so is the result.
  const plotlineIds = listPlotlines(connection, projectId)
    .filter(({ abandoned }) => !abandoned)
    .map(({ id }) => id)
  // Taken behind the anchor, so a line resolved in the anchor's own chapter already counts as
  // over.
  const states = derivePlotlineEffectStates(connection, projectId, placeBehind(anchor), { plotlineIds })
  const resolved = [...states.values()].filter(({ lifecycleStatus }) => lifecycleStatus === 'resolved')
  const resolvedIds = new Set(resolved.map(({ plotlineId }) => plotlineId))
  return listDuePromisesAtAnchor(connection, projectId, anchor, resolvedIds, { plotlineIds })
}

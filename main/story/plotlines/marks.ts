/*
 * Adds to each plotline's state the chapters that moved it, with one kind of mark per effect.
 * Effects are read once and grouped by line, then joined onto the state list, which alone decides
 * which lines appear and in what order.
 */
import { type ListedPlotline, plotlineEffectKind, type PlotlineMark } from '../../../shared/story/index.ts'
import { type ChapterPlace, placeBehind } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { listPlotlinesWithEffectState, selectPlotlineEffects } from './states.ts'

/** All plotlines of the novel, and where in the book each was moved. */
export function listPlotlinesWithMarks(
  connection: Connection,
  projectId: string,
  anchor: ChapterPlace,
): ListedPlotline[] {
  // Both sets span the whole project whatever the anchor; the loop below looks up only effects up
  // to the anchor in them.
  const opening = effectsWith(connection, projectId, 'opened_effect_id')
  const paying = effectsWith(connection, projectId, 'paid_off_effect_id')
  const marks = new Map<string, PlotlineMark[]>()
  for (const effect of selectPlotlineEffects(connection, projectId, { before: placeBehind(anchor) })) {
    const { id, plotlineId, chapterOrder } = effect
    // An effect gets a single kind: one that sets a new state and also pays a promise becomes
    // 'payoff'.
    const kind = plotlineEffectKind({ ...effect, opens: opening.has(id), paysOff: paying.has(id) })
    const known = marks.get(plotlineId)
    if (known) known.push({ chapterOrder, kind })
    else marks.set(plotlineId, [{ chapterOrder, kind }])
  }
  return listPlotlinesWithEffectState(connection, projectId, anchor).map((plotline) => ({
    ...plotline,
    marks: marks.get(plotline.id) ?? [],
  }))
}

/** The effects to which a promise belongs. */
const effectsWith = (
  connection: Connection,
  projectId: string,
  column: 'opened_effect_id' | 'paid_off_effect_id',
): Set<string> =>
  new Set(
    statement(
      connection,
      `SELECT DISTINCT ${column} AS id FROM visible_plotline_promises
       WHERE project_id = ? AND deleted_at IS NULL AND ${column} IS NOT NULL`,
    )
      .all(projectId)
      .map((row) => (row as { id: string }).id),
  )

/*
 * Records, retracts and lists what a chapter does to a plotline. Recording checks its input, saves
 * one row for the plotline and chapter, and reads it back, so the caller gets the effect as
 * stored. Retracting also settles the promises tied to the effect. Event ids lie in the row as
 * JSON text and become a list whenever a row is turned into an effect.
 */
import {
  MAX_EFFECT_EVENT_REFS,
  MAX_PLOTLINE_MEANING_CHARS,
  MAX_PLOTLINE_STATE_CHARS,
  MAX_PLOTLINE_SUPPORTING_QUOTE_CHARS,
} from '../../../shared/story/index.ts'
import { requireText } from '../../novel/index.ts'
import { type Connection, type Env, statement, systemEnv } from '../../runtime/index.ts'
import { plotlineEffectId, requireSourceChapter, retractLedgerRow } from '../facts/index.ts'
import { boundedText, distinctIds, optionalText } from '../given-text.ts'
import { saveRow } from '../synced-row.ts'
import { parseTags as parseTexts } from '../tags.ts'
import { listPromisesOpenedBy, releasePayoffsBy, retractPlotlinePromise } from './promises.ts'

/** What one chapter does to one plotline. */
export interface PlotlineEffect {
  id: string
  projectId: string
  plotlineId: string
  sourceChapterId: string
  meaning: string
  /** Null when the chapter leaves the line's state as it was. */
  newCurrentState: string | null
  /**
   * Null when the chapter neither resolves nor reopens the line.
   */
  lifecycleAction: 'resolve' | 'reopen' | null
  /**
   * Ids of event assets without duplicates. Recording does not check that they exist, so readers
   * have to drop those that lead nowhere.
   */
  eventRefs: string[]
  supportingQuote: string | null
  createdAt: number
  updatedAt: number
}

/**
 * A row as the query yields it, with the event ids still as text, or null when there are none.
 */
export type EffectRow = Omit<PlotlineEffect, 'eventRefs'> & { eventRefsJson: string | null }

/**
 * Ends before any WHERE, so callers add their own conditions on `effects`, including the one that
 * leaves out deleted rows. The column names must match EffectRow, because results are cast to it
 * unchecked.
 */
export const EFFECTS = `
  SELECT effects.id, effects.project_id AS projectId, effects.plotline_id AS plotlineId,
    effects.source_chapter_id AS sourceChapterId, effects.meaning,
    effects.new_current_state AS newCurrentState, effects.lifecycle_action AS lifecycleAction,
    effects.event_refs_json AS eventRefsJson, effects.supporting_quote AS supportingQuote,
    effects.created_at AS createdAt, effects.updated_at AS updatedAt
  FROM visible_plotline_effects effects`

/**
 * Takes the JSON text out of the rest, so it does not end up in the effect.
 */
export const effectFromRow = ({ eventRefsJson, ...row }: EffectRow): PlotlineEffect => ({
  ...row,
  eventRefs: parseTexts(eventRefsJson),
})

/**
 * Null is listed because it is a valid choice: no change to the line's life.
 */
const LIFECYCLE_ACTIONS = ['resolve', 'reopen', null]

export function recordPlotlineEffect(
  connection: Connection,
  givenProjectId: string,
  input: {
    plotlineId: string
    sourceChapterId: string
    meaning: string
    newCurrentState?: string | null
    lifecycleAction?: 'resolve' | 'reopen' | null
    eventRefs?: readonly string[]
    supportingQuote?: string | null
  },
  env: Env = systemEnv,
): PlotlineEffect {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const plotlineId = requireText(input.plotlineId, 'Plotline id is required.')
  const sourceChapterId = requireText(input.sourceChapterId, 'Anchor chapter id is required.')
  // Asks for the project as well as the id, so a plotline of another novel is refused like a
  // deleted one.
  const plotline = statement(
    connection,
    'SELECT 1 FROM plotlines WHERE id = ? AND project_id = ? AND deleted_at IS NULL',
  ).get(plotlineId, projectId)
  if (!plotline) throw new Error(`Plotline does not exist in the project: ${plotlineId}`)
  requireSourceChapter(connection, projectId, sourceChapterId)
  const { lifecycleAction = null } = input
  // The type does not hold at run time, so any other value is stopped before it can be stored.
  if (!LIFECYCLE_ACTIONS.includes(lifecycleAction)) {
    throw new Error(`Unknown plotline lifecycle action: ${String(lifecycleAction)}`)
  }
  // Counted after duplicates are gone, so an id given twice uses up one place of the limit.
  const eventRefs = distinctIds(input.eventRefs ?? [])
  if (eventRefs.length > MAX_EFFECT_EVENT_REFS) {
    throw new Error(`一条情节线效果最多引用 ${MAX_EFFECT_EVENT_REFS} 个事件。`)
  }
  const id = plotlineEffectId(connection, projectId, plotlineId, sourceChapterId)
  // All values are passed each time, and an omitted action or event list goes in as null. Callers
  // must therefore give the whole effect and not just what has changed. Texts are bounded while
  // the arguments are built, so one that throws leaves nothing saved.
  saveRow(
    connection,
    'plotline_effects',
    id,
    {
      identity: { project_id: projectId, plotline_id: plotlineId, source_chapter_id: sourceChapterId },
      values: {
        meaning: boundedText(input.meaning, MAX_PLOTLINE_MEANING_CHARS, '情节线效果的 meaning'),
        new_current_state: optionalText(input.newCurrentState, MAX_PLOTLINE_STATE_CHARS),
        lifecycle_action: lifecycleAction,
        event_refs_json: eventRefs.length ? JSON.stringify(eventRefs) : null,
        supporting_quote: optionalText(input.supportingQuote, MAX_PLOTLINE_SUPPORTING_QUOTE_CHARS),
      },
    },
    env,
  )
  // The cast assumes that the row just saved can be seen through the view.
  const row = statement(connection, `${EFFECTS} WHERE effects.id = ?`).get(id) as EffectRow
  return effectFromRow(row)
}

/** Promises that the effect made go with it; what it paid off is owed again. */
export function retractPlotlineEffect(
  connection: Connection,
  givenProjectId: string,
  effectId: string,
  env: Env = systemEnv,
): void {
  const projectId = requireText(givenProjectId, 'Project id is required.')
  const id = requireText(effectId, 'Effect id is required.')
  // Read while the effect still stands, because the loop below needs the list once it is
  // retracted.
  const promises = listPromisesOpenedBy(connection, projectId, id)
  const message = 'Plotline effect does not exist'
  // Goes before the promises, so they are not touched if the effect turns out to be missing.
  retractLedgerRow(connection, 'plotline_effects', { projectId, id, message }, env)
  for (const promise of promises) retractPlotlinePromise(connection, projectId, promise.id, env)
  releasePayoffsBy(connection, projectId, id, [], env)
}

/** What one chapter itself does to the plotlines. */
export function listChapterPlotlineEffects(
  connection: Connection,
  projectId: string,
  chapterId: string,
): PlotlineEffect[] {
  // Names no order, so callers must not rely on one.
  const rows = statement(
    connection,
    `${EFFECTS} WHERE effects.project_id = ? AND effects.source_chapter_id = ? AND effects.deleted_at IS NULL`,
  ).all(projectId, chapterId) as EffectRow[]
  return rows.map(effectFromRow)
}

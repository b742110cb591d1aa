/*
 * Works out how far each plotline has come at a given point of the book by replaying what chapters
 * did to it. readEffects fetches the rows, finds the place of each chapter and returns them in
 * story order up to a limit. One path hands these effects out with their chapter; the other folds
 * them into one state for each plotline, which is then joined with the plotlines themselves. The
 * fold depends on that order, since a later effect overrides an earlier one.
 */
import type { PlotlineLifecycle, PlotlineWithState, SourceChapter } from '../../../shared/story/index.ts'
import { type ChapterPlace, placeBehind } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { inStoryOrder, readChapterPlaces } from '../facts/index.ts'
import { type EffectRow, EFFECTS, effectFromRow, type PlotlineEffect } from './effects.ts'
import { listPlotlines } from './plotlines.ts'

// Where the plotlines stand at a chapter. Nothing of it is stored: it follows from what the chapters did to them.

interface EffectWithChapter extends PlotlineEffect {
  chapterOrder: number
  chapterTitle: string
}

/**
 * Each absent field means no restriction: without "before" the whole book counts, without
 * "plotlineIds" all lines do.
 */
interface WantedEffects {
  before?: ChapterPlace
  plotlineIds?: readonly string[]
  chapterId?: string
}

/** What chapters did to the plotlines, in the order of the book. A list that names no plotline asks for none. */
export const selectPlotlineEffects = (
  connection: Connection,
  projectId: string,
  wanted: WantedEffects = {},
): EffectWithChapter[] => readEffects<EffectRow>(connection, projectId, EFFECTS, wanted).map(withChapter)

const withChapter = ({ row, place }: PlacedEffect<EffectRow>): EffectWithChapter => ({
  ...effectFromRow(row),
  chapterOrder: place.orderIndex,
  chapterTitle: place.title,
})

interface PlacedEffect<Row> {
  row: Row
  place: { orderIndex: number; title: string }
}

/**
 * The source must be a SELECT that names its table "effects" and has no WHERE yet, because the
 * join and the conditions are appended to it.
 */
function readEffects<Row extends EffectMove>(
  connection: Connection,
  projectId: string,
  source: string,
  { before, plotlineIds, chapterId }: WantedEffects,
): PlacedEffect<Row>[] {
  if (plotlineIds?.length === 0) return []
  // The ids travel as one JSON parameter, so the SQL stays the same for two ids or two hundred.
  // The join drops effects whose plotline was deleted.
  const rows = statement(
    connection,
    `${source}
     JOIN plotlines ON plotlines.id = effects.plotline_id AND plotlines.deleted_at IS NULL
     WHERE effects.project_id = @projectId AND effects.deleted_at IS NULL
       ${plotlineIds ? 'AND effects.plotline_id IN (SELECT value FROM json_each(@plotlineIds))' : ''}
       ${chapterId === undefined ? '' : 'AND effects.source_chapter_id = @chapterId'}`,
  ).all({ projectId, plotlineIds: JSON.stringify(plotlineIds), chapterId }) as Row[]
  const places = readChapterPlaces(connection, projectId, rows)
  // The lookup of a place counts on inStoryOrder returning only rows whose chapter is in the map.
  return inStoryOrder(places, rows, { before }).map((row) => ({
    row,
    place: places.get(row.sourceChapterId)!,
  }))
}

/** As much of an effect as says where it leaves its plotline. */
type EffectMove = Pick<
  EffectRow,
  'id' | 'plotlineId' | 'sourceChapterId' | 'newCurrentState' | 'lifecycleAction' | 'createdAt'
>

/**
 * Fetches just the columns of EffectMove, so that deriving states doesn't load the longer texts of
 * each effect.
 */
const MOVES = `
  SELECT effects.id, effects.plotline_id AS plotlineId, effects.source_chapter_id AS sourceChapterId,
    effects.new_current_state AS newCurrentState, effects.lifecycle_action AS lifecycleAction,
    effects.created_at AS createdAt
  FROM visible_plotline_effects effects`

interface PlotlineState {
  plotlineId: string
  lifecycleStatus: PlotlineLifecycle
  currentState: string | null
  lastEffectChapter: SourceChapter | null
  effectCount: number
}

/** Lines that no chapter has touched yet are left out. */
export function derivePlotlineEffectStates(
  connection: Connection,
  projectId: string,
  before: ChapterPlace,
  { plotlineIds, abandonedIds }: { plotlineIds?: readonly string[]; abandonedIds?: ReadonlySet<string> } = {},
): Map<string, PlotlineState> {
  const states = new Map<string, PlotlineState>()
  const wanted = { before, plotlineIds }
  // Effects arrive in story order, so each one replaces the state that its line had so far.
  for (const { row: effect, place } of readEffects<EffectMove>(connection, projectId, MOVES, wanted)) {
    const { plotlineId } = effect
    // From here on "before" is the state so far, not the chapter limit of the same name.
    const before = states.get(plotlineId)
    // An effect that says nothing of the state keeps the last one that was given. With "hidden" in
    // chapter 1 and nothing in chapter 2, the state stays "hidden", the count is 2 and the last
    // chapter is 2. An abandoned line stays so, whatever its effects do.
    states.set(plotlineId, {
      plotlineId,
      lifecycleStatus: abandonedIds?.has(plotlineId)
        ? 'abandoned'
        : nextStatus(before?.lifecycleStatus, effect.lifecycleAction),
      currentState: effect.newCurrentState || (before?.currentState ?? null),
      lastEffectChapter: {
        id: effect.sourceChapterId,
        title: place.title,
        orderIndex: place.orderIndex,
      },
      effectCount: (before?.effectCount ?? 0) + 1,
    })
  }
  return states
}

/**
 * Without an action the status carries over: resolve, nothing, reopen gives resolved, resolved,
 * active. A first effect without one makes the line active.
 */
function nextStatus(
  before: PlotlineLifecycle | undefined,
  action: PlotlineEffect['lifecycleAction'],
): PlotlineLifecycle {
  if (action === 'resolve') return 'resolved'
  if (action === 'reopen') return 'active'
  return before ?? 'active'
}

/** All plotlines of the novel as they stand after the anchor's chapter, the most important first. */
export function listPlotlinesWithEffectState(
  connection: Connection,
  projectId: string,
  anchor: ChapterPlace,
): PlotlineWithState[] {
  const plotlines = listPlotlines(connection, projectId)
  const abandonedIds = new Set(plotlines.filter(({ abandoned }) => abandoned).map(({ id }) => id))
  // The limit is put behind the anchor so that what the anchor's own chapter did is counted too.
  const states = derivePlotlineEffectStates(connection, projectId, placeBehind(anchor), { abandonedIds })
  return plotlines.map((plotline) => {
    const state = states.get(plotline.id)
    // A line without effects up to the anchor has no entry in the map. One that first moves in
    // chapter 8 is still planned when seen from chapter 5.
    const lifecycleStatus = state?.lifecycleStatus ?? (plotline.abandoned ? 'abandoned' : 'planned')
    const lastEntryChapter = state?.lastEffectChapter ?? null
    // Only an active line can stall. At anchor 7 with its last effect in chapter 4 it has stalled
    // for 3 chapters; with one in the anchor's own chapter, for 0.
    const isActive = lifecycleStatus === 'active' && lastEntryChapter !== null
    return {
      ...plotline,
      lifecycleStatus,
      currentState: state?.currentState ?? null,
      lastEntryChapter,
      entryCount: state?.effectCount ?? 0,
      stalledChapters: isActive ? anchor.orderIndex - lastEntryChapter.orderIndex : 0,
    }
  })
}

/**
 * Planned lines are left out as well, so a line shows up here only once a chapter up to the anchor
 * has touched it.
 */
export const listActivePlotlinesFromEffects = (
  connection: Connection,
  projectId: string,
  anchor: ChapterPlace,
): PlotlineWithState[] =>
  listPlotlinesWithEffectState(connection, projectId, anchor).filter(
    ({ lifecycleStatus }) => lifecycleStatus === 'active',
  )

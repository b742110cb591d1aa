/*
 * Builds the timeline of one plotline as seen from an anchor chapter: each effect up to it, with
 * the promises it opens or pays and the events it names. The effects are selected once, and their
 * chapter orders tell where a promise was planted. Promises and events are then read effect by
 * effect, so the number of queries grows with the timeline.
 */
import type { PlotlineTimelineItem, TimelinePromise } from '../../../shared/story/index.ts'
import { type ChapterPlace, placeBehind } from '../../novel/index.ts'
import { type Connection, statement } from '../../runtime/index.ts'
import { distinctIds } from '../given-text.ts'
import { VISIBLE_IN_PROJECT } from '../membership.ts'
import { dueSince, listPromisesOpenedBy, listPromisesPaidBy, type PlotlinePromise } from './promises.ts'
import { selectPlotlineEffects } from './states.ts'

/** The events among these that the novel still has, in the given order. */
export function readEffectEvents(
  connection: Connection,
  projectId: string,
  eventRefs: readonly string[],
): { eventRef: string; name: string }[] {
  // An effect keeps only ids, and the asset behind one may have gone since. Such an id, or one
  // that is no event, finds no row and is dropped.
  const find = statement(
    connection,
    `SELECT id AS eventRef, name FROM assets WHERE id = @id AND type = 'event' AND ${VISIBLE_IN_PROJECT}`,
  )
  return distinctIds(eventRefs)
    .map((id) => find.get({ id, projectId }) as { eventRef: string; name: string } | undefined)
    .filter((event) => event !== undefined)
}

/** What each chapter up to the anchor did to a plotline. Only here a promise also shows as paid that is paid later. */
export function readPlotlineEffectTimelineAtAnchor(
  connection: Connection,
  projectId: string,
  plotlineId: string,
  anchor: ChapterPlace,
): PlotlineTimelineItem[] {
  // `before` is exclusive, so the place just behind the anchor keeps the anchor's own chapter in.
  const wanted = { before: placeBehind(anchor), plotlineIds: [plotlineId] }
  const effects = selectPlotlineEffects(connection, projectId, wanted)
  const orders = new Map(effects.map(({ id, chapterOrder }) => [id, chapterOrder]))
  // Not bound to the anchor: seen from chapter 5, a payoff in chapter 9 is missing from `orders`
  // but still counts as paid.
  const isLive = statement(
    connection,
    'SELECT 1 FROM visible_plotline_effects WHERE id = ? AND deleted_at IS NULL',
  )
  const toPromise = (promise: PlotlinePromise): TimelinePromise => {
    // A promise whose opening effect is not among those selected gets 0.
    const plantedChapterOrder = orders.get(promise.openedEffectId) ?? 0
    return {
      promiseRef: promise.id,
      description: promise.description,
      plantedChapterOrder,
      dueChapterOrder: dueSince(plantedChapterOrder, promise.dueChapterOrder),
      // The chapter that paid it may have been deleted since.
      paid: promise.paidOffEffectId !== null && isLive.get(promise.paidOffEffectId) !== undefined,
    }
  }
  // Items keep the order in which the effects were selected. A promise opened and paid within the
  // timeline appears under both effects.
  return effects.map((effect) => ({
    effectRef: effect.id,
    plotlineId,
    chapterId: effect.sourceChapterId,
    chapterTitle: effect.chapterTitle,
    chapterOrder: effect.chapterOrder,
    meaning: effect.meaning,
    newCurrentState: effect.newCurrentState,
    lifecycleAction: effect.lifecycleAction,
    opensPromises: listPromisesOpenedBy(connection, projectId, effect.id).map(toPromise),
    paysOffPromises: listPromisesPaidBy(connection, projectId, effect.id).map(toPromise),
    events: readEffectEvents(connection, projectId, effect.eventRefs),
    supportingQuote: effect.supportingQuote,
  }))
}

/*
 * Turns a stored plan into what the model gets to see: ids become handles, and empty fields are
 * dropped. Observing ties the session's plan to a revision computed from its present content,
 * while mentioning yields a handle for a single chapter, asset or plotline.
 */
import {
  type HandleScope,
  mentionObject,
  observeObject,
  resolveAgentProjectId,
} from '../../assistant/calls/index.ts'
import type { ActivePlanSet, ChapterPlan } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { findPlannedChapter } from './names.ts'
import { planRevision } from './revision.ts'

/** From now on the model knows the plan as it is, and can change it. */
export const observePlan = (connection: Connection, scope: HandleScope, plan: ActivePlanSet | null): string =>
  observeObject(connection, scope, 'plan', scope.sessionId, planRevision(scope.sessionId, plan))

/** A chapter's plan in the fields in which the model sends one, without those that say nothing. */
export function chapterPlanView(connection: Connection, scope: HandleScope, plan: ChapterPlan) {
  // The fields holding raw ids are taken out here, so that spreading the rest below cannot carry
  // them into the view.
  const { chapterId, requiredAssetIds, advancesPlotlineIds, ...said } = plan
  const mention = (kind: string) => (id: string) => mentionObject(connection, scope, kind, id)
  return withoutEmpty({
    chapter: mention('chapter')(chapterId),
    chapterTitle:
      findPlannedChapter(connection, resolveAgentProjectId(connection, scope), chapterId)?.title ?? null,
    ...said,
    requiredAssets: requiredAssetIds.map(mention('asset')),
    advancesPlotlines: advancesPlotlineIds.map(mention('plotline')),
  })
}

export const masterArcView = (
  connection: Connection,
  scope: HandleScope,
  masterArc: ActivePlanSet['masterArc'],
) =>
  masterArc &&
  withoutEmpty({
    ...masterArc,
    plotlineIds: masterArc.plotlineIds.map((id) => mentionObject(connection, scope, 'plotline', id)),
  })

/**
 * Drops empty strings and empty arrays but keeps null, so a chapter that is no longer found still
 * shows chapterTitle as null.
 */
const withoutEmpty = (fields: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => (Array.isArray(value) ? value.length > 0 : value !== '')),
  )

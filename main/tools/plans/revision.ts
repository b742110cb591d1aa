import { digestOf } from '../../assistant/calls/index.ts'
import type { ActivePlanSet } from '../../assistant/record/index.ts'

/** Of everything that the author has approved; which chapters are written already is no part of it. */
export const proseAuthorizationHash = ({ chapters, ...plan }: ActivePlanSet): string =>
  digestOf({ ...plan, chapters: chapters.map((chapter) => ({ ...chapter, status: undefined })) })

/** By which a model is known to have seen the plan as it is. */
export const planRevision = (sessionId: string, plan: ActivePlanSet | null): string =>
  digestOf([sessionId, plan && proseAuthorizationHash(plan)])

/** The same chapters one after the other: what was written of them still counts. */
export const keepsOrder = (
  one: ActivePlanSet | null,
  other: Pick<ActivePlanSet, 'chapters'>,
): one is ActivePlanSet =>
  one?.chapters.map(({ chapterId }) => chapterId).join() ===
  other.chapters.map(({ chapterId }) => chapterId).join()

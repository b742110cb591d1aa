/*
 * Builds the plan that a change would lead to, without storing it. Mentions are first resolved to
 * ids and checked against the novel; a patch then overlays the given fields on the active
 * chapters, while a new plan starts from empty defaults. The master arc is merged separately and
 * can outlast the chapters it came with. Last, withProgressOf brings back statuses and batchId if
 * the chapters keep their order.
 */
import {
  DocumentError,
  findMentioned,
  type HandleScope,
  resolveMention,
} from '../../assistant/calls/index.ts'
import type { ActivePlanSet, ChapterPlan } from '../../assistant/record/index.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import { findProjectAsset } from '../../story/index.ts'
import type { ChapterPlanInput, PlanInput } from './input.ts'
import { findPlannedChapter, findPlotlineName } from './names.ts'
import { keepsOrder } from './revision.ts'

/**
 * The arrays are shared by the chapters that leave a field out, so they must not be changed in
 * place.
 */
const EMPTY_PLAN = {
  goal: '',
  coreConflict: '',
  emotionalShift: '',
  forbiddenReveals: [],
  risks: [],
  requiredAssetIds: [],
  advancesPlotlineIds: [],
  status: 'pending',
} as const satisfies Partial<ChapterPlan>

/** The novel that is planned, and the conversation in which that happens: it need not be one of the novel. */
interface PlannedNovel {
  projectId: string
  scope: HandleScope
}

/** The plan that there would be, or null for none. Refuses whatever is not in the novel. */
export function composePlan(
  connection: Connection,
  novel: PlannedNovel,
  { action, chapters, masterArc, selectedDirection }: PlanInput,
  active: ActivePlanSet | null,
): ActivePlanSet | null {
  if (action === 'clear') return null
  const isPatch = action === 'patch'
  if (isPatch && !active) throw new DocumentError('PLAN_UNAVAILABLE', 'There is no active plan to patch.')
  // Keyed by resolved id, so two different mentions of one chapter count as duplicates. For a new
  // plan the insertion order is also the order of its chapters.
  const given = new Map<string, Partial<ChapterPlan>>()
  for (const [index, chapter] of chapters.entries()) {
    const plan = resolveChapterPlan(connection, novel, chapter)
    if (given.has(plan.chapterId)) refuseReference(`chapters.${index}.chapter`, 'Duplicate chapter.')
    if (isPatch && !active!.chapters.some(({ chapterId }) => chapterId === plan.chapterId))
      refuseReference(`chapters.${index}.chapter`, 'Patch only chapters already in the active plan.')
    given.set(plan.chapterId, plan)
  }
  const before = isPatch ? active! : null
  // Fields that a patch leaves out stay. With A and B active and a patch of B's goal, A is
  // untouched, B keeps its beats, and both keep their places.
  const planned = before
    ? before.chapters.map((chapter) => ({ ...chapter, ...given.get(chapter.chapterId) }))
    : [...given].map(([chapterId, plan]) => ({ ...EMPTY_PLAN, beats: [], ...plan, chapterId }))
  // A new plan can do without this, since resolveChapterPlan has just looked up what it names.
  if (before) refuseWhatIsGone(connection, novel, planned)
  // selectedDirection falls back to the old one for a patch alone, whereas the arc is carried over
  // even when the chapters are replaced. The new batchId survives only if the chapters or their
  // order differ.
  return withProgressOf(active, {
    batchId: systemEnv.uuid(),
    masterArc: composeMasterArc(connection, novel, masterArc ?? {}, arcOf(connection, novel, active)),
    selectedDirection: selectedDirection ?? before?.selectedDirection ?? '',
    chapters: planned,
  })
}

const EMPTY_ARC = { terminalGoal: '', escalation: '', setupPayoffs: [], plotlineIds: [] }

/** It spans more than the planned chapters, so it outlives them, but not the novel. */
function arcOf(
  connection: Connection,
  { projectId }: PlannedNovel,
  active: ActivePlanSet | null,
): ActivePlanSet['masterArc'] {
  // One chapter found in this novel is enough. The active plan may be for another novel, whose arc
  // must not slip into this one.
  const isOfNovel = active?.chapters.some(({ chapterId }) =>
    findPlannedChapter(connection, projectId, chapterId),
  )
  if (!isOfNovel || !active?.masterArc) return null
  const { plotlineIds, ...arc } = active.masterArc
  const isThere = (id: string) => findPlotlineName(connection, projectId, id) !== undefined
  return { ...arc, plotlineIds: plotlineIds.filter(isThere) }
}

/** What is said of it joins what was; once nothing is left, there is none. */
function composeMasterArc(
  connection: Connection,
  novel: PlannedNovel,
  { plotlineIds: plotlines, ...said }: NonNullable<PlanInput['masterArc']>,
  before: ActivePlanSet['masterArc'] = null,
): ActivePlanSet['masterArc'] {
  const refusal = 'A master-arc plotline is outside this novel.'
  const plotlineIds = plotlines && resolvePlotlines(connection, novel, plotlines, refusal)
  // Later spreads win: defaults, then the old arc, then what was said. Leaving plotlines out keeps
  // the old ids, while an empty list replaces them with none.
  const arc = { ...EMPTY_ARC, ...before, ...said, ...(plotlineIds && { plotlineIds }) }
  // Strings and arrays both have a length, so an arc with nothing in its fields becomes null. A
  // field of a type without length would count as empty.
  return Object.values(arc).some(({ length }) => length) ? arc : null
}

/** A patch carries the rest of its plan along, and nobody should approve anew what was deleted since. */
function refuseWhatIsGone(
  connection: Connection,
  novel: PlannedNovel,
  planned: readonly ChapterPlan[],
): void {
  const { projectId, scope } = novel
  for (const { chapterId, requiredAssetIds, advancesPlotlineIds } of planned) {
    const field = findMentioned(connection, scope, 'chapter', chapterId) ?? 'chapters'
    if (!findPlannedChapter(connection, projectId, chapterId))
      refuseReference(field, 'This chapter was deleted. Replace the plan by one without it.')
    // This sees the merged chapters, so a patch that sends a new list passes even if the old list
    // held a deleted asset.
    if (!requiredAssetIds.every((id) => findProjectAsset(connection, projectId, id)))
      refuseReference(field, 'An asset that this chapter requires was deleted. Send its requiredAssets anew.')
    if (advancesPlotlineIds.some((id) => findPlotlineName(connection, projectId, id) === undefined))
      refuseReference(field, 'A plotline of this chapter was deleted. Send its advancesPlotlines anew.')
  }
}

/** A plan for the same chapters goes on where the one before it was. */
export function withProgressOf(active: ActivePlanSet | null, next: ActivePlanSet): ActivePlanSet {
  if (!keepsOrder(active, next)) return next
  // Pairing by index relies on the equal order. If A is written and B pending, sending both again
  // as a new plan starts them as pending, and A becomes written again here.
  const chapters = next.chapters.map((chapter, index) => ({
    ...chapter,
    status: active.chapters[index]!.status,
  }))
  return { ...next, batchId: active.batchId, chapters }
}

function resolveChapterPlan(
  connection: Connection,
  novel: PlannedNovel,
  { chapter, requiredAssets, advancesPlotlines, ...said }: ChapterPlanInput,
): Partial<ChapterPlan> & { chapterId: string } {
  const { projectId, scope } = novel
  const chapterId = resolveMention(connection, scope, chapter, 'chapter')
  if (!findPlannedChapter(connection, projectId, chapterId))
    refuseReference(chapter, 'The chapter is unavailable in this novel.')
  // Lists that were not given stay out of the result; as empty lists they would wipe the ids of a
  // patched chapter.
  return {
    chapterId,
    ...said,
    ...(requiredAssets && {
      requiredAssetIds: requiredAssets.map((asset) => {
        const id = resolveMention(connection, scope, asset, 'asset')
        if (!findProjectAsset(connection, projectId, id))
          refuseReference(asset, 'A required asset is outside this novel.')
        return id
      }),
    }),
    ...(advancesPlotlines && {
      advancesPlotlineIds: resolvePlotlines(
        connection,
        novel,
        advancesPlotlines,
        'A plotline is outside this novel.',
      ),
    }),
  }
}

const resolvePlotlines = (
  connection: Connection,
  novel: PlannedNovel,
  plotlines: readonly string[],
  refusal: string,
): string[] =>
  plotlines.map((plotline) => {
    const id = resolveMention(connection, novel.scope, plotline, 'plotline')
    // Compared with undefined, so a plotline with an empty name still counts as found.
    if (findPlotlineName(connection, novel.projectId, id) === undefined) refuseReference(plotline, refusal)
    return id
  })

/** Says which of the things that the model has named is meant. */
function refuseReference(field: string, message: string): never {
  throw new DocumentError('INVALID_REFERENCE', message, { issues: [{ field, code: 'custom', message }] })
}

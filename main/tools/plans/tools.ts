/*
 * Offers the model two tools for the writing plan, one that reads it and one that replaces,
 * patches or clears it. A change is prepared for the approval card and prepared again when the
 * call runs; storing and feedback then share one write. After that the change is announced, and
 * the new plan is observed, so the model can go on from it without reading it again. If the plan
 * has changed in the meantime, the call is refused as a conflict.
 */
import { z } from 'zod'
import {
  DocumentError,
  documentFailure,
  enqueueToolObservation,
  resolveAgentProjectId,
  resolveMention,
  storedToolIntent,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { getActivePlanSet } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { withNovel } from '../catalogue/with-novel.ts'
import { documentPath } from '../documents/paths.ts'
import { announcePlan } from './announce.ts'
import { assertAsPrepared, type PreparedPlan, preparePlan, refuseAsChanged, storePlan } from './change.ts'
import { planSubmissionFeedback } from './feedback.ts'
import { planInput } from './input.ts'
import { chapterPlanView, masterArcView, observePlan } from './model-view.ts'
import { planRevision } from './revision.ts'

/**
 * Cuts goals in the summaries; the uncut goal comes with a request for a single chapter.
 */
const GOAL_LENGTH = 180

const listChapterPlans = (scope: ToolScope) =>
  defineTool({
    description:
      'Read the active writing plan. Pass a chapter handle for its full plan; otherwise returns bounded summaries.',
    input: z.strictObject({
      chapter: z.string().min(2).max(128).optional(),
      offset: z.int().min(0).optional(),
      limit: z.int().min(1).max(8).optional(),
    }),
    run: ({ chapter, offset = 0, limit = 4 }) =>
      enqueueToolObservation(scope, (connection) => {
        const plan = getActivePlanSet(connection, scope.sessionId)
        const all = plan?.chapters ?? []
        // A chapter handle takes precedence: offset and limit then have no effect on what is
        // chosen.
        const wanted = chapter && resolveMention(connection, scope, chapter, 'chapter')
        const chosen = wanted
          ? all.filter(({ chapterId }) => chapterId === wanted)
          : all.slice(offset, offset + limit)
        if (wanted && !chosen.length)
          throw new DocumentError('PLAN_UNAVAILABLE', 'That chapter is not in the active plan.')
        // With five chapters and a limit of 4, offset 0 ends at 4 and names 4 as the next offset;
        // offset 4 finds one more, ends at 5 and gives null.
        const end = offset + chosen.length
        return {
          ref: observePlan(connection, scope, plan),
          masterArc: masterArcView(connection, scope, plan?.masterArc ?? null),
          selectedDirection: plan?.selectedDirection || null,
          chapters: chosen.map((planned) => {
            const view = chapterPlanView(connection, scope, planned)
            if (wanted) return view
            const { chapter: handle, chapterTitle, status } = view
            // The goal is taken from the stored plan, because the view leaves the field out when
            // it is empty, and slicing would then fail.
            return { chapter: handle, chapterTitle, goal: planned.goal.slice(0, GOAL_LENGTH), status }
          }),
          nextOffset: wanted || end >= all.length ? null : end,
        }
      }),
  })

const novelOf = (scope: ToolScope): string =>
  scope.database.read((connection) => resolveAgentProjectId(connection, scope))
const plansPath = (scope: ToolScope): string => documentPath('app', ['projects', novelOf(scope), 'plans'])

const manageChapterPlans = (scope: ToolScope) =>
  defineTool({
    description:
      'Approve 1–8 chapter plans, patch existing plans, or clear them. Only chapter and beats are required. New scope/order requires read_scene_state for the first chapter. Example: {"action":"replace","chapters":[{"chapter":"d1","beats":["A visitor interrupts the meeting"]}]}',
    input: planInput,
    async target(input, call) {
      const { change } = await preparePlan(scope, input, call)
      // Clearing leaves no plan after the change, so the titles come from the plan that is about
      // to go; without any, the fixed title below is used.
      const titles = (change.after ?? change.before)?.chapters.map(({ title }) => title)
      return { path: plansPath(scope), title: titles?.join('、') || 'Writing plan', plan: change }
    },
    async run(input, context) {
      const { sessionId } = scope
      const prepared = await preparePlan(scope, input, context.call)
      // Runs inside the write, so the feedback is computed from the plan that this same write has
      // just stored.
      const store = (connection: Connection) => {
        const stored = storePlan(connection, scope, prepared)
        const projectId = resolveAgentProjectId(connection, scope)
        const chapterIds = stored.plan?.chapters.map(({ chapterId }) => chapterId) ?? []
        return { ...stored, feedback: planSubmissionFeedback(connection, projectId, chapterIds) }
      }
      // Used twice with the same stored data: by context.write, when there is no ref yet, and for
      // the final return, once the new plan has been observed.
      const resultOf = ({ plan, changed, feedback }: ReturnType<typeof store>, ref?: string) => ({
        ok: true,
        status: 'committed',
        kind: 'chapter_plans',
        path: plansPath(scope),
        action: input.action,
        revision: planRevision(sessionId, plan),
        batchId: plan?.batchId ?? null,
        changed,
        ...feedback,
        modelView: { saved: true, ref, chapterCount: plan?.chapters.length ?? 0, ...feedback },
      })
      // Turns just a conflict into a refusal that shows the model the current state; other errors
      // go on unchanged.
      const stored = await context.write(store, resultOf).catch((error: unknown) => {
        const failure = documentFailure(error)
        if (failure?.code !== 'CONFLICT') throw error
        return refuseAsChanged(scope, failure.message)
      })
      const { plan, changed } = stored
      // Comes after the write, so a page that asks for the plan on hearing this finds the new one;
      // a call that changed nothing stays silent.
      if (changed) announcePlan(sessionId, plan)
      const ref = await enqueueToolObservation(scope, (connection) => observePlan(connection, scope, plan))
      return resultOf(stored, ref)
    },
    async review(_input, call) {
      // Read for its check alone: a prepared change that still waits for approval is compared with
      // the present state, and the outcome shows in whether this throws.
      scope.database.read((connection) => {
        const prepared = storedToolIntent<PreparedPlan>(connection, call)
        if (call.lifecycleStatus === 'approval_required' && prepared)
          assertAsPrepared(connection, scope, prepared)
      })
      // The card shows the plan by itself.
      return { status: 'unavailable' }
    },
    // A cleared plan has no batchId and therefore leaves nothing to link to.
    artifacts: ({ batchId }) =>
      batchId === null ? [] : [{ kind: 'plan', id: scope.sessionId, projectId: novelOf(scope), title: '' }],
  })

/**
 * These keys are also the tool names in stored calls; the request for a committed plan compares
 * against manage_chapter_plans, so a renamed key would make it answer null.
 */
export const planTools = withNovel({
  list_chapter_plans: listChapterPlans,
  manage_chapter_plans: manageChapterPlans,
})

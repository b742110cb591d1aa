/*
 * Builds the tool with which a run sends out a helper. The input schema is put together from the
 * registered kinds; `target` finds the chapter that the author may be asked about, and `run`
 * stores the new helper in one write and only then asks for its run to continue. Both steps read
 * the brief for themselves, so a chapter outside the plan doesn't stop the helper: it is sent out
 * with a note instead.
 */
import { z } from 'zod'
import { requestRunContinuation, type ToolScope } from '../../assistant/index.ts'
import { novelOfSession } from '../../assistant/record/index.ts'
import { accessToWords, awaitChapterTexts } from '../../novel/index.ts'
import { defineTool, findPlannedChapter } from '../../tools/index.ts'
import { tellHelpersChanged } from '../changes.ts'
import { helperKinds } from '../kinds.ts'
import { handleOf } from '../news.ts'
import { type Brief, scopedPlanSet, sendOut } from '../send-out.ts'
import { findSubagent } from '../store.ts'

const PLAN_NOT_ATTACHED_NOTE =
  'This chapter is in no plan that the author has approved: the helper reads, and writes nothing. Plan it with manage_chapter_plans, then send out another one.'

export function spawnSubagent(scope: ToolScope) {
  const kinds = helperKinds()
  const profiles = kinds.map(({ profile }) => profile)
  const fields = z.strictObject({
    instructions: z
      .string()
      .trim()
      .min(1)
      .max(20_000)
      .describe(
        'All that it needs to know of its task: it has none of your messages, and sees no plan but its own chapter’s. If the chapter before isn’t written yet, say how that ends.',
      ),
    label: z.string().trim().min(1).max(80).optional().describe('A few words for the author.'),
    chapterId: z
      .string()
      .min(2)
      .max(128)
      .optional()
      .describe('ref of a chapter in the approved plan: the helper writes it.'),
  })
  // `fields` is strict, so where no kind is registered a brief that names a profile is refused.
  const input: z.ZodType<Brief> =
    profiles.length > 0 ? fields.extend({ profile: z.enum(profiles).optional() }) : fields
  return defineTool({
    description: [
      'Send out a helper that works beside you, up to 4 at once. With chapterId it writes that chapter by the plan and records it; without, it looks things up in the novel.',
      ...kinds.map(({ profile, purpose }) => `profile "${profile}": ${purpose}`),
      'Send out all that you need, then wait for them with wait_for_subagents.',
    ].join(' '),
    input,
    handles: { chapterId: 'chapter' },
    async target({ label, profile, chapterId }) {
      // A profile outranks chapterId: with both given, no chapter is looked up and the author
      // isn't asked. The same holds for a chapter that the plan doesn't have.
      const chapter = profile ? undefined : await plannedChapter(scope, chapterId)
      return chapter ? { title: label ?? chapter.title, helper: { chapter } } : { asks: 'never' }
    },
    async run(brief, context) {
      const { call } = context
      const sent = await context.write((connection) => {
        const started = sendOut(connection, scope, call, brief)
        const helper = findSubagent(connection, started.subagentId)!
        // Compares with null on purpose: a helper without any grant gives undefined here and gets
        // no note.
        const isUnplanned =
          brief.chapterId !== undefined && !brief.profile && helper.grant?.childPlanRevision === null
        const planNote = isUnplanned ? { planNote: PLAN_NOT_ATTACHED_NOTE } : {}
        const { subagentId } = started
        // The stored id stays in the full result, while the model sees only the handle of this
        // session.
        return {
          ok: true,
          ...started,
          status: 'running',
          ...planNote,
          artifactRefs: [{ kind: 'subagent', id: subagentId, title: helper.label ?? '' }],
          modelView: {
            subagentId: handleOf(connection, scope.sessionId, helper),
            status: 'running',
            ...planNote,
          },
        }
      })
      // Has to follow the awaited write, which creates the run that is named here.
      requestRunContinuation(scope.database, sent.childRunId)
      tellHelpersChanged()
      return sent
    },
  })
}

/** As the author sees it when they are asked: a chapter whose text is still on its way is not empty. */
async function plannedChapter(scope: ToolScope, chapterId: string | undefined) {
  if (chapterId) await awaitChapterTexts(scope.database, [chapterId], 'writing')
  return accessToWords(() => scope.database).read((connection) => {
    const plan = scopedPlanSet(connection, scope, chapterId)
    const projectId = novelOfSession(connection, scope)
    const found = plan && projectId && findPlannedChapter(connection, projectId, chapterId!)
    if (!found) return undefined
    // A missing row plucks undefined, which becomes NaN; NaN > 0 is false, so the chapter counts
    // as having no text.
    const words = connection.prepare('SELECT word_count FROM chapters WHERE id = ?').pluck().get(chapterId)
    return { title: found.title, number: found.orderIndex, hasText: Number(words) > 0 }
  })
}

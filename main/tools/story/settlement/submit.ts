/*
 * Submits the draft of a settlement to the ledger in two rounds. First the draft is judged and its
 * preview is fixed, together with digests of what it rests on; then, when the call runs, it is
 * judged again against those digests and written. Both rounds store the latest typed words
 * beforehand and go through the same judging function, so what was shown and what is written
 * follow the same rules. Changing the ledger and marking the draft as submitted share one write
 * callback. A draft that already has a result gives that result back and writes nothing.
 */
import { z } from 'zod'
import { asObject, parseToolArgsJson } from '../../../../shared/assistant/tool-input/index.ts'
import { nearestLanguage } from '../../../../shared/text/index.ts'
import {
  digestOf,
  DocumentError,
  frozenToolIntent,
  resolveAgentProjectId,
  storedToolIntent,
} from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import {
  getActivePlanSet,
  getAgentSettings,
  listOpenToolInstances,
  type ToolInstance,
} from '../../../assistant/record/index.ts'
import { getBodyRevision } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import {
  applyChapterStorySync,
  ChapterStorySyncError,
  readChapterStory,
  readPlotlinePromise,
  resolveChapterStorySync,
  withSuggestions,
} from '../../../story/index.ts'
import { assertEntityWriteTarget } from '../../catalogue/chosen.ts'
import { defineTool, type ToolExecutionContext } from '../../catalogue/tool.ts'
import { toolPorts } from '../../ports.ts'
import { reviewOrProposal } from '../../reviews/proposal.ts'
import { namesFor, readNamedObjects } from '../references.ts'
import { checkChangeset, readStaged } from './changeset-text.ts'
import { commitDraft, draftPath, readDraft, storyPath } from './drafts.ts'
import { storeLatestProse } from './latest-prose.ts'
import { revisionOfPreparation } from './prepare.ts'
import { describeWarning, type SettlementLines, settlementLines } from './settlement-lines.ts'

/** What the author decides on. */
interface PreparedSettlement {
  title: string
  path: string
  /**
   * Kept with the preview, so that a later judgement can tell whether what was shown still holds.
   */
  basis: Basis
  /**
   * "always" if the settlement itself needs the author, "never" if the chapter is in the active
   * plan. Undefined takes neither side; when the call runs, the approval mode of the conversation
   * counts.
   */
  asks: 'always' | 'never' | undefined
  preview: SettlementLines
}

/** Another one whenever something has changed that a settlement rests on. */
interface Basis {
  /** The text, and what the ledger has of the chapter. */
  chapter: string
  /** The draft, and all that it names. */
  changes: string
}

export const syncChapterStory = (scope: ToolScope) =>
  defineTool({
    description:
      'Validate and atomically submit the chapter changeset from prepare_chapter_sync. Covers events, states, knowledge, awareness, plotline effects and promises, appearances and sync marker. Reuse the same changeset ref after staging; invalid or stale drafts write nothing.',
    input: z.strictObject({ ref: z.string().min(2).max(32) }),
    async target(input, call) {
      // Comes before preparing, so that no preview is made of a draft that is about to change.
      refuseWhatIsStagedBeside(scope, call, input.ref)
      const prepared = await prepare(scope, call, input)
      if (!prepared) return { asks: 'never' }
      const { title, path, asks, preview } = prepared
      // The preview is handed over uncut: a text after of 120 characters gives offset 0 and a
      // total of 120.
      const whole = { offset: 0, totalChars: preview.after.length, truncated: false }
      return { title, path, preview: { ...preview, ...whole }, asks }
    },
    run: (input, context) => submit(scope, input, context),
    async review(input, call) {
      const prepared = scope.database.read((db) => storedToolIntent<PreparedSettlement | null>(db, call))
      return reviewOrProposal(() => {
        // What the settlement rests on is tested again only while approval is pending. Later the
        // ledger contains the settlement's own changes, and the comparison with the state before
        // them would no longer fit.
        if (prepared && call.lifecycleStatus === 'approval_required')
          scope.database.read((db) => assertAsPrepared(db, scope, input.ref, prepared))
        return prepared ? { status: 'ready', ...prepared.preview, canUndo: false } : undefined
      }, prepared?.preview)
    },
    artifacts: ({ details, title }) => {
      const { chapterId, projectId } = details as { chapterId: string; projectId: string }
      return [{ kind: 'chapter', id: chapterId, projectId, title: title as string }]
    },
  })

/** The author would approve the draft as it was before, and it would then fail. */
function refuseWhatIsStagedBeside({ database }: ToolScope, call: ToolInstance, ref: string): void {
  // Only staging calls that are still open and belong to the same step as this one count; those of
  // earlier steps don't stand in the way.
  const beside = database
    .read((db) => listOpenToolInstances(db, call.runId))
    .filter(
      ({ toolName, stepSequence }) =>
        toolName === 'stage_chapter_story_change' && stepSequence === call.stepSequence,
    )
  // Arguments that don't parse to an object have no ref here and so match no draft.
  if (beside.some(({ args }) => asObject(parseToolArgsJson(args).value)?.ref === ref))
    throw new DocumentError(
      'SUBMIT_IN_NEXT_STEP',
      'The draft is being changed in this same answer. Submit it in your next step.',
    )
}

/** Null when the draft was submitted already. */
const prepare = (
  scope: ToolScope,
  call: ToolInstance,
  input: { ref: string },
): Promise<PreparedSettlement | null> =>
  frozenToolIntent(scope.database, call, input, async () => {
    const { chapterId, result } = scope.database.read((db) => readDraft(db, scope, input.ref))
    if (result) return null
    // The revision answered here is checked again in the judgement below. Words that are stored
    // between the two make it fail, so no preview is fixed for an older text.
    const bodyRevision = await storeLatestProse(chapterId)
    return scope.database.read((db) => {
      const judged = judge(db, scope, input.ref, { bodyRevision })
      const { projectId, chapter, settlement, basis } = judged
      // The chapter is checked as a write target already now, before the author is asked about
      // anything.
      assertEntityWriteTarget(db, scope, projectId, { kind: 'chapter', id: chapterId })
      return {
        title: chapter.title,
        path: storyPath(projectId, chapterId),
        basis,
        asks: settlement.needsAuthor ? 'always' : isPlanned(db, scope, chapterId) ? 'never' : undefined,
        preview: linesOf(db, scope, judged),
      }
    })
  })

/** Refuses what could not be written any longer, whatever its author says. */
function assertAsPrepared(
  connection: Connection,
  scope: ToolScope,
  ref: string,
  { basis }: PreparedSettlement,
) {
  const { chapterId } = readDraft(connection, scope, ref)
  // The body revision is read on the same connection, so that part of the check compares the text
  // with itself. What decides here are the two digests of the approved basis.
  judge(connection, scope, ref, { bodyRevision: getBodyRevision(connection, chapterId), approved: basis })
}

/** Who has approved the plan of a chapter has approved that it is noted down, too. */
const isPlanned = (connection: Connection, { sessionId }: ToolScope, chapterId: string): boolean =>
  getActivePlanSet(connection, sessionId)?.chapters.some((planned) => planned.chapterId === chapterId) ??
  false

/**
 * An id without a promise behind it gives an empty text, so the preview can still be built.
 */
const linesOf = (
  connection: Connection,
  { interfaceLanguage }: ToolScope,
  { projectId, chapter, settlement }: ReturnType<typeof judge>,
) =>
  settlementLines(
    settlement,
    chapter,
    (id) => readPlotlinePromise(connection, projectId, id)?.description ?? '',
    nearestLanguage(interfaceLanguage),
  )

/**
 * Everything that can be wrong with a draft, and what it would do. Once it was judged, only what it rests on is looked at
 * again: a new promise in another chapter does not void what the author has approved.
 */
function judge(
  connection: Connection,
  scope: ToolScope,
  ref: string,
  { bodyRevision, approved }: { bodyRevision: number; approved?: Basis },
) {
  const projectId = resolveAgentProjectId(connection, scope)
  const draft = readDraft(connection, scope, ref)
  const { chapterId, baseRevision, revision, content } = draft
  try {
    const chapter = readChapterStory(connection, projectId, chapterId)
    const nameOf = namesFor(connection, scope)
    const staged = readStaged(content)
    const named = readNamedObjects(connection, staged)
    // The second digest takes in the draft's revision and the objects it names. If one of these
    // objects is changed after the preview, the settlement no longer counts as the one that was
    // seen, although the chapter is the same.
    const basis = { chapter: digestOf([chapter]), changes: digestOf([revision, named]) }
    // Without an approved basis, the chapter is completed with its suggestions and compared with
    // the digest from the draft's creation. This works only as long as withSuggestions yields the
    // same shape as the original preparation; otherwise every draft would look outdated. With a
    // basis, the chapter is compared without suggestions.
    const isAsPrepared = approved
      ? basis.chapter === approved.chapter
      : revisionOfPreparation(withSuggestions(connection, projectId, chapter)) === baseRevision
    // Both tests have to pass: the ledger baseline must match, and the text must still have the
    // revision that the caller obtained.
    if (!isAsPrepared || getBodyRevision(connection, chapterId) !== bodyRevision) {
      // Deleted objects are named in the message because they may be what changed the baseline. If
      // there are none, that sentence is left out.
      const gone = named
        .filter(({ deletedAt }) => deletedAt !== null)
        .map(({ kind, id, name }) => nameOf(kind, id, name))
      throw new DocumentError(
        'BASE_REVISION_CONFLICT',
        `Prose or the chapter ledger baseline changed. Prepare a fresh changeset; the old draft remains available for comparison.${gone.length ? ` It names what was deleted: ${gone.join(', ')}.` : ''}`,
      )
    }
    // Checked after the baseline, since the remedy differs: an outdated chapter calls for a fresh
    // draft, whereas here it is enough to submit the same one again.
    if (approved && basis.changes !== approved.changes)
      throw new DocumentError(
        'CONFLICT',
        'Something that this settlement names has changed since it was reviewed. Submit it again.',
      )
    // Validation waits until the draft is known to be current, so an outdated draft is reported as
    // outdated and not as full of mistakes.
    const changeset = checkChangeset(staged)
    const settlement = resolveChapterStorySync(
      connection,
      { projectId, chapter, language: scope.language },
      changeset,
      nameOf,
    )
    return { draft, projectId, chapter, settlement, basis }
  } catch (error) {
    // Only the ledger's own errors are reworded. The conflicts thrown above leave through the same
    // catch unchanged.
    if (error instanceof ChapterStorySyncError) throw asRefusal(error)
    throw error
  }
}

/**
 * The first pattern that matches wins, so the order counts: a code with both "promise" and "state"
 * in it belongs to plotlines, not to states. The patterns are case-sensitive.
 */
const SECTION_OF_CODE: [RegExp, string][] = [
  [/awareness/, 'awareness'],
  [/claim|knowledge|stance/, 'knowledge'],
  [/plotline|promise/, 'plotlines'],
  [/state|facet/, 'states'],
  [/body/, 'baseline'],
]

function asRefusal({ code, message }: ChapterStorySyncError): DocumentError {
  // Codes that match no pattern are put down to events.
  const field = SECTION_OF_CODE.find(([pattern]) => pattern.test(code))?.[1] ?? 'events'
  const advice =
    field === 'baseline'
      ? 'Prepare a fresh changeset against the current prose.'
      : 'Correct this group using the complete read-only baseline and schema.'
  // The error keeps the ledger's code and message; the advice on what to do next goes into the
  // issue, next to the section it concerns.
  return new DocumentError(code, message, { issues: [{ code, field, message: advice }] })
}

/** How many records of each kind were changed how, without the many that are none. */
const withoutZeros = (changes: Record<string, Record<string, number>>) =>
  Object.fromEntries(
    Object.entries(changes)
      .map(([section, counts]) => [
        section,
        Object.fromEntries(Object.entries(counts).filter(([, count]) => count)),
      ])
      .filter(([, counts]) => Object.keys(counts!).length),
  ) as Record<string, Record<string, number>>

async function submit(scope: ToolScope, input: { ref: string }, context: ToolExecutionContext) {
  const { call } = context
  const prepared = await prepare(scope, call, input)
  // Null means that the draft had a result before this call, and that stored result is the answer.
  // Submitting twice therefore doesn't apply the changes twice.
  if (!prepared) return scope.database.read((db) => readDraft(db, scope, input.ref)).result
  const { chapterId } = scope.database.read((db) => readDraft(db, scope, input.ref))
  // Time may have passed since the preview, so words typed in the meantime are stored first. The
  // judgement below then sees them and can refuse.
  const bodyRevision = await storeLatestProse(chapterId)
  const settled = await context.write((connection) => {
    // Judged again inside the write, with the basis of the preview. An error here comes before
    // anything is applied to the ledger.
    const { draft, projectId, chapter, settlement } = judge(connection, scope, input.ref, {
      bodyRevision,
      approved: prepared.basis,
    })
    // Mode and plan are read anew, as either can have changed since the preview. In manual mode a
    // planned chapter needs no approval, an unplanned one does.
    const isAsked =
      getAgentSettings(connection, call.sessionId).approvalMode === 'manual' &&
      !isPlanned(connection, scope, chapterId)
    // A settlement that needs the author requires approval in every mode, planned or not. A call
    // without any interaction counts as not approved.
    if ((isAsked || settlement.needsAuthor) && call.interaction?.approved !== true)
      throw new DocumentError(
        'APPROVAL_REQUIRED',
        'The author decides on changes again, and has not seen this one. Submit it again.',
      )
    // Warnings are split off because they still have to be worded; the rest of the receipt goes
    // into the details as it is.
    const { warnings, ...receipt } = applyChapterStorySync(connection, { projectId, chapter }, settlement)
    const details = {
      projectId,
      ...receipt,
      warnings: warnings.map((warning) => describeWarning(warning, nearestLanguage(scope.interfaceLanguage))),
      consistencyReview: toolPorts.reviewSettledChapter(connection, {
        projectId,
        chapterId,
        sessionId: call.sessionId,
        runId: call.runId,
      }),
      preview: prepared.preview,
    }
    const { changes, consistencyReview } = details
    // The details hold everything, while the model's view is cut down. Counts such as {events:
    // {created: 2, kept: 0}, states: {created: 0}} shrink to {events: {created: 2}}, and an empty
    // list of warnings is left out.
    const committed = {
      ok: true,
      status: 'committed',
      kind: 'chapter-sync',
      path: prepared.path,
      draftPath: draftPath(draft.id),
      title: chapter.title,
      details,
      modelView: {
        saved: true,
        changes: withoutZeros(changes),
        consistencyReview,
        ...(details.warnings.length && { warnings: details.warnings }),
      },
    }
    // Belongs in the same callback as the ledger changes. If the result were stored apart from
    // them, a failure in between would leave a settled chapter whose draft still looks open.
    commitDraft(connection, scope, draft, committed)
    return committed
  })
  // Runs only after the write has come through; if it throws, no reviews are begun.
  toolPorts.beginReviews()
  return settled
}

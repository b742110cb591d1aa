/*
 * Gives a model the state of the story just before a chapter, together with the last part of the
 * previous chapter's text. It first resolves the chapter and fetches earlier texts, then reads
 * state, plan and record gaps in a second database read, since those depend on the fetched text.
 * The state is narrowed by `fitScene`, measured as the view that the model would get. A last
 * queued step notes what was shown and puts handles in place of ids. `hasReadSceneState` later
 * looks in the stored calls for a completed one on the same chapter.
 */
import { z } from 'zod'
import { splitSentences } from '../../../shared/text/index.ts'
import {
  enqueueToolObservation,
  mentionObject,
  noteShownText,
  resolveAgentProjectId,
  resolveMention,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { getActivePlanSet, sliceToolResultText } from '../../assistant/record/index.ts'
import { estimateTokensFromText } from '../../models/index.ts'
import { fetchTextsBefore } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import {
  type EntrySceneState,
  findChapterAnchorRow,
  type ProseReadHint,
  resolveEntrySceneState,
} from '../../story/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { chapterDocument, chapterProse } from '../documents/kinds/chapters.ts'
import { bindNames } from '../documents/named.ts'
import { chapterPlanView, observePlan } from '../plans/model-view.ts'
import { listRecordsBehind } from '../story/list-chapters.ts'
import { storyContextHandles } from '../story/references.ts'
import { fitScene } from './budget.ts'
import { resolveChapter } from './chapter.ts'
import { sceneView } from './scene-view.ts'

/** As much as tells in which voice and in what situation the story goes on. */
const ENDING_LENGTH = 1500

const ref = z.string().min(2).max(128)
const people = z.array(ref).max(12).nullish()

export const readSceneState = (scope: ToolScope) =>
  defineTool({
    description:
      'Read what the story has established before a chapter begins: who is where, who knows what, plotlines, promises due, and how the chapter before ended. recordBehind names earlier chapters whose text it does not know yet. chapter is required: a ref from list_chapters. Create a missing chapter first. Read this before you plan or write; a new plan needs it for its first chapter in the same turn.',
    input: z.strictObject({
      chapter: ref,
      additionalAssets: people.describe('Who and what else will be in it: refs from list_assets.'),
      povAssets: people.describe('From whose eyes it is told.'),
    }),
    async run({ chapter, additionalAssets, povAssets }, { call }) {
      // The ids are needed before the fetch, and the fetch has to be awaited outside a database
      // read. Hence two reads with the fetch between them.
      const { projectId, chapterId } = scope.database.read((connection) => {
        const id = resolveAgentProjectId(connection, scope)
        return { projectId: id, chapterId: resolveChapter(connection, scope, id, chapter).id }
      })
      // Where it is worth reading on in the chapter before follows from that one's text.
      await fetchTextsBefore(scope.database, { projectId, chapterId })
      const { whole, previous, plan, recordBehind } = scope.database.read((connection) => {
        const activePlan = getActivePlanSet(connection, scope.sessionId)
        // Null and undefined both mean that nobody was named.
        const toIds = (refs: readonly string[] | null | undefined) =>
          (refs ?? []).map((asset) => resolveMention(connection, scope, asset, 'asset'))
        // Assets that the active plan requires for this chapter are passed in as well, so the
        // model needn't name them again. Without a plan, or without this chapter in it, that field
        // is undefined.
        const state = resolveEntrySceneState(connection, projectId, {
          chapterId,
          additionalAssetIds: toIds(additionalAssets),
          povAssetIds: toIds(povAssets),
          planRequiredAssetIds: activePlan?.chapters.find((planned) => planned.chapterId === chapterId)
            ?.requiredAssetIds,
        })
        // The first chapter has none before it; then `previous`, `body` and `ending` all stay
        // empty and `previousEnding` is null.
        const previousId = state.inputSources.previousChapter?.chapterId
        return {
          whole: state,
          previous: previousId ? chapterDocument(connection, projectId, previousId) : null,
          plan: activePlan,
          recordBehind: listRecordsBehind(
            connection,
            projectId,
            findChapterAnchorRow(connection, projectId, chapterId)!,
          ),
        }
      })
      const body = previous && (await chapterProse.read(scope, previous.path))
      const ending = body && endingOf(body.text)
      const viewOf = (state: EntrySceneState) => {
        // Nobody is sent to read what stands below.
        const isShown = (hint: ProseReadHint) => 'offset' in hint && ending && hint.offset >= ending.offset
        const proseReadHints = state.proseReadHints.filter((hint) => !isShown(hint))
        return sceneView({ ...state, proseReadHints }, previous?.locator ?? null, scope.language)
      }
      // The view is measured instead of the state, because the view leaves out and renames much.
      // The ending, the plan and `recordBehind` are added later and don't count towards the limit.
      const { state, budget } = fitScene(whole, (some) => estimateTokensFromText(sizedText(viewOf(some))))
      const modelView = await enqueueToolObservation(scope, (connection) => {
        // The ending is text that the model has now seen, so its range is noted for this call with
        // the revision it was taken from, up to the end of the chapter.
        if (previous && body && ending) {
          const { path, locator } = previous
          bindNames(connection, scope, previous, locator)
          const { revision, text } = body
          noteShownText(connection, call, { path, revision, start: ending.offset, end: text.length })
        }
        const planned = plan?.chapters.find((each) => each.chapterId === chapterId)
        // The view is built again from the narrowed state; the ones made for measuring are thrown
        // away.
        const view = storyContextHandles(connection, scope, viewOf(state)) as Record<string, unknown>
        // The omissions are told to the model also when nothing could be given up but the state is
        // still too long; the list is then empty.
        const { omitted, overBudget } = budget
        const planRef = observePlan(connection, scope, plan)
        return {
          ...view,
          // What stands above is as old as that.
          ...(recordBehind.length > 0 && { recordBehind }),
          target: {
            chapter: mentionObject(connection, scope, 'chapter', chapterId),
            ...(view.target as object),
          },
          previousEnding: ending
            ? {
                bodyRead: previous!.locator,
                content: ending.text,
                offset: ending.offset,
                totalChars: body!.text.length,
              }
            : null,
          ...((omitted.length > 0 || overBudget) && { omittedForLength: omitted }),
          ...(plan && { plan: planRef }),
          ...(planned && { planSummary: chapterPlanView(connection, scope, planned) }),
        }
      })
      // The state is spread so that `target` stands at the top of the result, where
      // `hasReadSceneState` looks for the chapter's id.
      return { ...state, budget, modelView }
    },
  })

/** From the first whole paragraph on, or the first whole sentence of a long one. */
function endingOf(text: string): { offset: number; text: string } {
  // The cut is counted back from the end, so its start can fall inside a sentence.
  const cut = sliceToolResultText(text, text.length - ENDING_LENGTH, ENDING_LENGTH)
  // The start of the text or of a line needs no trimming.
  if (cut.offset === 0 || text[cut.offset - 1] === '\n') return cut
  // One past the first line break, or 0 if there is none.
  const line = cut.text.indexOf('\n') + 1
  // The first sentence of the cut may be a fragment, so the second one is taken.
  const [, sentence] = splitSentences(cut.text)
  // Moving to the next line is fine while it costs less than half of the 1500 characters. With a
  // break at index 40 the text starts at 41; with one at 900 it would lose too much, so it starts
  // at the second sentence. Without a second sentence the cut stays as it is.
  const from = line > 0 && line < ENDING_LENGTH / 2 ? line : (sentence?.start ?? 0)
  return { offset: cut.offset + from, text: cut.text.slice(from) }
}

/** Ids are ten times as long as the handles in their place. */
const sizedText = (view: unknown): string =>
  JSON.stringify(view, (name, member: unknown) =>
    typeof member === 'string' && /(?:Ref|Id)$/.test(name) ? 'd00' : member,
  )

/** Whether the model has looked since the author's last message. A run that goes on after a crash answers the same one. */
export const hasReadSceneState = (connection: Connection, runId: string, chapterId: string): boolean =>
  connection
    .prepare(
      `SELECT 1 FROM ai_assistant_runs AS own
       JOIN ai_assistant_runs AS runs
         ON runs.session_id = own.session_id AND runs.user_message_id = own.user_message_id
       JOIN ai_assistant_message_parts AS parts ON parts.run_id = runs.id
       WHERE own.id = ? AND parts.tool_name = 'read_scene_state' AND parts.lifecycle_status = 'completed'
         AND json_extract(parts.payload_json, '$.result.target.chapterId') = ?`,
    )
    .get(runId, chapterId) !== undefined

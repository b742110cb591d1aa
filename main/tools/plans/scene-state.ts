/*
 * Gives the model what it needs before it plans or writes a chapter: the end of the previous
 * chapter, records that no longer fit the text, and the chapter's own plan. Rows are read first,
 * then the previous chapter's text, and last an observation is recorded that notes what was shown
 * and builds the model's view. The completed call also serves as evidence, since a later query
 * over the stored calls tells whether a chapter was looked at under the current message.
 */
import { z } from 'zod'
import {
  DocumentError,
  enqueueToolObservation,
  mentionObject,
  noteShownText,
  resolveAgentProjectId,
  resolveMention,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { getActivePlanSet, sliceToolResultText } from '../../assistant/record/index.ts'
import { readDanglingLedgerForChapter, storeLatestWords } from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { defineTool } from '../catalogue/tool.ts'
import { chapterDocument, chapterProse } from '../documents/chapters.ts'
import { bindNames } from '../documents/named.ts'
import { chapterPlanView, observePlan } from './model-view.ts'
import { findPlannedChapter } from './names.ts'

/** As much as tells in which voice and in what situation the story goes on. */
const ENDING_LENGTH = 1500

export const readSceneState = (scope: ToolScope) =>
  defineTool({
    description:
      'Read how a chapter begins: the end of the chapter before it, its plan, and the story records that no longer match its text. chapter is required: a ref from list_chapters. Read this before you plan or write; a new plan needs it for its first chapter in the same turn.',
    input: z.strictObject({ chapter: z.string().min(2).max(128) }),
    async run({ chapter: ref }, { call }) {
      const { database, sessionId } = scope
      // What the ledger says of a chapter is compared with the words in its row.
      await storeLatestWords()
      // Collected in one read, so that the chapter, its predecessor and the plan are looked up
      // together before any text is loaded.
      const { target, previous, dangling, plan } = database.read((connection) => {
        const projectId = resolveAgentProjectId(connection, scope)
        const chapterId = resolveMention(connection, scope, ref, 'chapter')
        const chapter = findPlannedChapter(connection, projectId, chapterId)
        if (!chapter)
          throw new DocumentError('INVALID_REFERENCE', 'The chapter is unavailable in this novel.')
        const previousId = findPreviousChapter(connection, projectId, chapter.orderIndex)
        return {
          target: { chapterId, ...chapter },
          previous: previousId && chapterDocument(connection, projectId, previousId),
          dangling: readDanglingLedgerForChapter(connection, projectId, chapterId),
          plan: getActivePlanSet(connection, sessionId),
        }
      })
      // For the first chapter of a novel previous is undefined, and so are body and ending; the
      // view then says previousEnding: null.
      const body = previous && (await chapterProse.read(scope, previous.path))
      // For a text of 3200 units this asks for the part from 1700 on. The slice may begin slightly
      // earlier, at 1699 where 1700 would split a surrogate pair, so the code below relies on the
      // offset it returns.
      const ending = body && sliceToolResultText(body.text, body.text.length - ENDING_LENGTH, ENDING_LENGTH)
      const modelView = await enqueueToolObservation(scope, (connection) => {
        if (previous && body && ending) {
          const { path, locator } = previous
          bindNames(connection, scope, previous, locator)
          const { revision, text } = body
          // Notes exactly the range that was shown, from the real offset to the end. An edit
          // inside it is then accepted, while replacing the whole chapter still requires reading
          // the rest.
          noteShownText(connection, call, { path, revision, start: ending.offset, end: text.length })
        }
        // A chapter outside the plan gets no planSummary, but the plan's handle is given in either
        // case, even when there is no plan yet.
        const planned = plan?.chapters.find(({ chapterId }) => chapterId === target.chapterId)
        const { title, orderIndex: number, chapterId } = target
        // The empty object keeps the destructuring from throwing when nothing dangles; the fields
        // are added to the view just when there is a finding.
        const { recordCount, reason, stateSamples } = dangling ?? {}
        return {
          target: { chapter: mentionObject(connection, scope, 'chapter', chapterId), number, title },
          previousEnding: ending
            ? {
                bodyRead: previous!.locator,
                content: ending.text,
                offset: ending.offset,
                totalChars: body!.text.length,
              }
            : null,
          ...(dangling && { danglingLedger: { reason, recordCount, stateSamples } }),
          plan: observePlan(connection, scope, plan),
          ...(planned && { planSummary: chapterPlanView(connection, scope, planned) }),
        }
      })
      // The stored result must keep target.chapterId at this place: hasReadSceneState looks for it
      // by its JSON path, and moving it would make every look go unnoticed.
      return { target, danglingLedger: dangling, modelView }
    },
  })

/**
 * Takes the nearest lower position rather than the position minus one, so gaps do no harm: with
 * chapters at 1 and 4, the one before 4 is 1.
 */
const findPreviousChapter = (connection: Connection, projectId: string, orderIndex: number) =>
  connection
    .prepare(
      `SELECT id FROM chapters WHERE project_id = ? AND order_index < ? AND deleted_at IS NULL
       ORDER BY order_index DESC LIMIT 1`,
    )
    .pluck()
    .get(projectId, orderIndex) as string | undefined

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

/*
 * Lets a helper search and read the chapters of a novel, read its plan and write the prose of what
 * is planned for it. locatorOf turns an id, a number or nothing into a document locator, which the
 * shared document functions then read or write. The active plan of the helper's own session
 * decides the default chapter and what may be written. readPlan also consults the plan under
 * handleScopeId, to tell which chapters around the helper's own are still pending.
 */
import { z } from 'zod'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import {
  DocumentError,
  enqueueToolObservation,
  handleScopeId,
  resolveAgentProjectId,
} from '../../assistant/calls/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import { getActivePlanSet } from '../../assistant/record/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { defineTool, type ToolFactories } from '../catalogue/tool.ts'
import { withNovel } from '../catalogue/with-novel.ts'
import type { Change, WriteInput } from '../documents/change.ts'
import { documentEdits } from '../documents/edits/edits.ts'
import { findDocuments } from '../documents/find.ts'
import { chapterDocument, chapterProse } from '../documents/kinds/chapters.ts'
import { readDocument } from '../documents/read.ts'
import { reviewWrite, undoWrite } from '../documents/review.ts'
import { writeDocument } from '../documents/write.ts'
import { chapterPlanView, masterArcView } from './model-view.ts'
import { findPlannedChapter } from './names.ts'

// What a helper reads and writes chapters with. It names them by the plan that it was sent out with; everything else is as in
// the tools for documents, whose rules hold here, too.

const MAX_FOUND = 15

/**
 * If both are sent, locatorOf takes chapterId and does not compare it with orderIndex.
 */
const chapterFields = {
  chapterId: z.string().min(2).max(128).optional().describe('ref of the chapter.'),
  orderIndex: z.int().min(1).optional().describe('Or its number; the first is 1.'),
}
interface Wanted {
  chapterId?: string
  orderIndex?: number
}

/** What a chapter is called where documents are named. Without a word on it, the one that the helper writes is meant. */
function locatorOf(connection: Connection, scope: ToolScope, { chapterId, orderIndex }: Wanted) {
  const projectId = resolveAgentProjectId(connection, scope)
  const numbered = connection
    .prepare('SELECT id FROM chapters WHERE project_id = ? AND order_index = ? AND deleted_at IS NULL')
    .pluck()
  // A number that finds no chapter gives undefined and is refused below. It does not fall back to
  // the helper's own chapter, so a wrong number can't end in a write there.
  const id =
    chapterId ??
    (orderIndex === undefined
      ? getActivePlanSet(connection, scope.sessionId)?.chapters[0]?.chapterId
      : (numbered.get(projectId, orderIndex) as string | undefined))
  // An id from the input or the plan has not been looked up yet, so each way of naming a chapter
  // has to pass this check.
  if (!id || !findPlannedChapter(connection, projectId, id))
    throw new DocumentError('DOCUMENT_NOT_FOUND', 'There is no such chapter. Find it with find_documents.')
  return { id, locator: chapterDocument(connection, projectId, id).locator }
}

/**
 * Strict objects refuse fields of another mode, such as edits beside replace. Replace accepts
 * empty text, which empties the chapter, whereas append needs at least one character.
 */
const writeInput = z.discriminatedUnion('mode', [
  z.strictObject({ ...chapterFields, mode: z.literal('replace'), content: z.string().max(50_000) }),
  z.strictObject({ ...chapterFields, mode: z.literal('append'), content: z.string().min(1).max(50_000) }),
  z.strictObject({ ...chapterFields, mode: z.literal('edit'), edits: documentEdits }),
])

type Writing = z.infer<typeof writeInput>

function changeOf(given: Writing): Change {
  if (given.mode === 'edit') return { edits: given.edits }
  return given.mode === 'append' ? { added: given.content } : { content: given.content }
}

const writePlannedChapter = (scope: ToolScope) => {
  const named = (given: Writing): WriteInput =>
    scope.database.read((connection) => {
      const { id, locator } = locatorOf(connection, scope, given)
      // Without a plan the list is empty and nothing can be written. Reading has no such limit:
      // read_chapter_content also takes chapters outside the plan.
      const planned = getActivePlanSet(connection, scope.sessionId)?.chapters ?? []
      if (!planned.some(({ chapterId }) => chapterId === id))
        throw new DocumentError(
          'OUT_OF_PLAN',
          'You write only the chapter of your plan: read_plan shows it. Leave others to the assistant that has sent you out.',
        )
      return { ...locator, ...changeOf(given) }
    })
  return defineTool({
    description:
      'Write the prose of your planned chapter. mode "replace" writes the whole text, "append" goes on behind its end, "edit" changes passages that occur once, or with replaceAll wherever they stand. Read what is there first, with read_chapter_content. Plain prose, a line for each paragraph, a blank line only between scenes, no title.',
    input: writeInput,
    handles: { chapterId: 'chapter' },
    run: (given, context) => writeDocument(scope, named(given), context),
    // The number that it named may be another chapter's by now.
    review: (given, call) => reviewWrite(scope, changeOf(given), call),
    undo: (call) => undoWrite(scope, call),
    artifacts: ({ path, locator }) => [
      chapterProse.artifact!({
        path: path as string,
        locator: locator as ReturnType<typeof locatorOf>['locator'],
      }),
    ],
  })
}

const readChapterContent = (scope: ToolScope) =>
  defineTool({
    description:
      'Read the latest text of a chapter; go on with nextOffset. Without a chapter it is your own.',
    input: z.strictObject({
      ...chapterFields,
      offset: z.int().min(0).optional(),
      maxChars: z.int().min(1).max(16_000).optional(),
    }),
    handles: { chapterId: 'chapter' },
    // What remains in wanted, chapterId and orderIndex, finds the chapter; maxChars goes on to
    // readDocument as limit.
    async run({ offset, maxChars: limit, ...wanted }, context) {
      const { locator } = scope.database.read((connection) => locatorOf(connection, scope, wanted))
      const read = asObject(await readDocument(scope).run({ ...locator, offset, limit }, context))
      // That is said of the tools for documents. What a helper may write stands in its plan.
      return { ...read, modelView: { ...asObject(read?.modelView), editable: undefined } }
    },
  })

const searchNovelContent = (scope: ToolScope) =>
  defineTool({
    description: 'Find words in the text of all chapters, with what stands around them.',
    input: z.strictObject({ keyword: z.string().trim().min(1).max(1000) }),
    // The limit is fixed at MAX_FOUND, as the input has no field to raise it.
    run: ({ keyword: query }, context) =>
      findDocuments(scope).run({ kind: 'chapter', query, in: 'text', limit: MAX_FOUND }, context),
  })

const readPlan = (scope: ToolScope) =>
  defineTool({
    description:
      'Read the plan of the chapter that you write, and the arc that it belongs to. chaptersBefore are planned before it and have no text yet: take what happens there as having happened, and go on from the end of the last. chapterAfter is what the next one is to tell: write nothing that makes it impossible.',
    input: z.strictObject({}),
    run: () =>
      enqueueToolObservation(scope, (connection) => {
        const plan = getActivePlanSet(connection, scope.sessionId)
        // The first chapter counts as the helper's own, as in locatorOf. Without a plan own is
        // undefined: the answer then has a null arc and direction, no chapters, and nothing about
        // neighbours.
        const own = plan?.chapters[0]
        return {
          masterArc: masterArcView(connection, scope, plan?.masterArc ?? null),
          selectedDirection: plan?.selectedDirection || null,
          chapters: plan?.chapters.map((chapter) => chapterPlanView(connection, scope, chapter)) ?? [],
          ...(own && unwrittenBeside(connection, scope, own.chapterId)),
        }
      }),
  })

/** What is planned around this chapter and has no text yet. Perhaps other helpers write it at this moment. */
function unwrittenBeside(connection: Connection, scope: ToolScope, chapterId: string) {
  // Whoever has sent them out has the plans of all.
  const planned = getActivePlanSet(connection, handleScopeId(connection, scope))?.chapters ?? []
  // Chapters that are no longer pending drop out here. The keys serve the query, and the values
  // give goal and beats below.
  const plans = new Map(
    planned.flatMap((plan) => (plan.status === 'pending' ? [[plan.chapterId, plan] as const] : [])),
  )
  // The join pairs the helper's chapter with others of its project. The ids go in as one JSON
  // array, so the statement stays the same however many there are. Number and title come from the
  // chapters table, so a moved chapter is placed where it stands now.
  const rows = connection
    .prepare(
      `SELECT beside.id, beside.title, beside.order_index AS number, beside.order_index > own.order_index AS isAfter
       FROM chapters AS own JOIN chapters AS beside ON beside.project_id = own.project_id AND beside.id <> own.id
       WHERE own.id = ? AND beside.deleted_at IS NULL AND beside.id IN (SELECT value FROM json_each(?))
       ORDER BY beside.order_index`,
    )
    .all(chapterId, JSON.stringify([...plans.keys()])) as {
    id: string
    title: string
    number: number
    isAfter: number
  }[]
  // SQLite gives the comparison as 0 or 1, which is what side is matched against. If chapters 3 to
  // 6 are planned, the helper writes 4, and 3 is already written, then before is empty and after
  // holds 5 and 6.
  const [before, after] = [0, 1].map((side) =>
    rows
      .filter(({ isAfter }) => isAfter === side)
      .map(({ id, title, number }) => {
        // The query selects among the keys of plans, so each row has its plan here.
        const { goal, beats } = plans.get(id)!
        return { number, title, goal: goal || undefined, beats }
      }),
  )
  // All earlier chapters are returned, but just the nearest later one, which comes first because
  // the rows are sorted by number. In the example above that is 5, and chaptersBefore is
  // undefined.
  return { chaptersBefore: before?.length ? before : undefined, chapterAfter: after?.[0] }
}

export const helpersChapterTools: ToolFactories = withNovel({
  search_novel_content: searchNovelContent,
  read_chapter_content: readChapterContent,
  write_planned_chapter: writePlannedChapter,
  read_plan: readPlan,
})

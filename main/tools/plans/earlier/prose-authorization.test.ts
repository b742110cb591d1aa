/*
 * Checks that chapters of the active plan are written without asking, that a plan changed in
 * between stops the write, and how chapter targets are resolved. A write_chapter_content tool is
 * registered once for these tests: its target step builds the authorization, and its run step
 * writes through whilePlanStands. Before each test a new conversation gets a project with three
 * chapters and a plan of the first two, which leaves the third as the unplanned case.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { z } from 'zod'
import { callOf, resultOf } from '../../../../backend/models/index.ts'
import { type ToolRow, TOOLS } from '../../../../shared/assistant/index.ts'
import { documentFeedback } from '../../../assistant/calls/index.ts'
import type { ToolScope } from '../../../assistant/index.ts'
import { type ChapterPlan, getActivePlanSet, setActivePlanSet } from '../../../assistant/record/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../../../novel/index.ts'
import type { Connection } from '../../../runtime/index.ts'
import type { ToolFactories } from '../../catalogue/tool.ts'
import { chapterDocument } from '../../documents/kinds/chapters.ts'
import { writeDocument } from '../../documents/write.ts'
import { defineTool, registerTools } from '../../index.ts'
import { ScriptedConversation } from '../../scripted-conversation.ts'
import { type ChapterTarget, resolveProjectChapterId } from './chapter-target.ts'
import { authorizedByPlan, buildPlanProseAuthorization, whilePlanStands } from './prose-authorization.ts'

let talk: ScriptedConversation
let projectId: string
let chapterIds: string[]

/** With this tool earlier versions wrote the chapters of a plan. */
const writeChapterContent = (scope: ToolScope) => {
  const chapterOf = (connection: Connection, target: ChapterTarget) => {
    const id = resolveProjectChapterId(connection, projectId, target)
    return { id, locator: chapterDocument(connection, projectId, id).locator }
  }
  return defineTool({
    description: 'Write a chapter.',
    input: z.object({
      chapterId: z.string().optional(),
      orderIndex: z.number().optional(),
      content: z.string(),
    }),
    // The authorization is built here, ahead of run, from the plan as it is at that time. Chapter
    // 3 is not planned, so it yields null and the change stays a question.
    target: (target) =>
      scope.database.read((db) => {
        const { locator } = chapterOf(db, target)
        const { sessionId } = scope
        return authorizedByPlan(
          { title: locator.name },
          buildPlanProseAuthorization(db, { sessionId, projectId, target }),
        )
      }),
    run({ content, ...target }, context) {
      // The id found here is what whilePlanStands compares with the authorized chapter inside the
      // write.
      const { id, locator } = scope.database.read((db) => chapterOf(db, target))
      return writeDocument(scope, { ...locator, content }, whilePlanStands(context, id))
    },
  })
}
const row: ToolRow = { agents: ['writing'], effect: 'local_write', access: 'exclusive', approval: 'ordinary' }
Object.assign(TOOLS, { write_chapter_content: row })
registerTools(async () => ({ write_chapter_content: writeChapterContent }) as ToolFactories)

beforeEach(async () => {
  // projectId and chapterIds are filled in while start runs. The plan is set afterwards, because
  // it needs talk.sessionId.
  talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides' })
      chapterIds = ['Ebb', 'Flood', 'Storm'].map((title) => createChapter(db, { projectId: id, title }).id)
      return id
    })
    return { scopeType: 'project', projectId }
  })
  // The batchId must not be empty, as buildPlanProseAuthorization grants nothing without one.
  await talk.database.writeTransaction((db) =>
    setActivePlanSet(db, talk.sessionId, {
      batchId: 'b',
      masterArc: null,
      selectedDirection: '',
      chapters: chapterIds.slice(0, 2).map(planned),
    }),
  )
})
afterEach(() => talk.end())

const planned = (chapterId: string): ChapterPlan => ({
  chapterId,
  goal: '',
  beats: ['The boat leaves.'],
  coreConflict: '',
  emotionalShift: '',
  forbiddenReveals: [],
  risks: [],
  requiredAssetIds: [],
  advancesPlotlineIds: [],
  status: 'pending',
})
const write = (orderIndex: number, content: string) =>
  callOf('write_chapter_content', { orderIndex, content }).calls!
/**
 * Takes an index from 0, whereas write counts from 1: the text of write(2, 'Wind.') is read with
 * prose(1).
 */
const prose = async (index: number) =>
  (await requireChapterDocumentService().readProse(chapterIds[index]!)).text
const progress = () =>
  talk.database.read((db) => getActivePlanSet(db, talk.sessionId)!.chapters.map(({ status }) => status))

test('whoever has approved a plan is not asked again for its chapters, only for others', async () => {
  await talk.call(write(1, 'Rain.'), write(2, 'Wind.'), write(3, 'Hail.'))
  // Chapter 3 is still empty because its write waits for the author, as the proposal below shows.
  expect([await prose(0), await prose(1), await prose(2)]).toEqual(['Rain.', 'Wind.', ''])
  expect(progress()).toEqual(['written', 'written'])
  expect(await talk.proposal()).toEqual({ title: 'Storm' })
})

test('a plan that changes before the text lands allows nothing any longer', async () => {
  const chapter = resultOf('list_chapter_plans.chapters.0.chapter')
  const change = {
    name: 'manage_chapter_plans',
    args: { action: 'patch', chapters: [{ chapter, beats: ['Nobody leaves.'] }] },
  }
  // The patch and the write are sent together, so the write is authorized by the plan from before
  // the patch and runs after it.
  await talk.call([{ name: 'list_chapter_plans', args: {} }], [change, ...write(2, 'Wind.')])
  talk.answers = [{ text: ['Shall I?'] }]
  expect(await talk.decide(true)).toBe('completed')
  // Chapter and batchId still match, since the patch keeps the order of the chapters; the new
  // beats alter the hash. The patch is for chapter 1 and the write for chapter 2, so the plan
  // counts as a whole.
  expect(talk.results().at(-1)).toMatchObject({ code: 'plan_changed', retry: 'list_chapter_plans' })
  expect([await prose(1), progress()]).toEqual(['', ['pending', 'pending']])
})

test('a chapter is named by its id, by its number, or by both where they agree', async () => {
  const [first] = chapterIds
  // documentFeedback turns a refusal into a value, so that ids and refusals can be compared in the
  // same way.
  const found = (target: ChapterTarget) =>
    documentFeedback(() => talk.database.read((db) => resolveProjectChapterId(db, projectId, target)))
  expect(await found({ chapterId: ` ${first} `, orderIndex: 1 })).toBe(first)
  expect(await found({ chapterId: ' ', orderIndex: 1 })).toBe(first)
  // 0 and 2.5 fail the same check for a whole number from 1 on, while 9 passes it and finds
  // nothing among three chapters.
  for (const [target, message] of [
    [{ chapterId: first, orderIndex: 2 }, '指向不同章节'],
    [{ chapterId: 'gone' }, '不在当前作品中'],
    [{ orderIndex: 0 }, '从 1 开始'],
    [{ orderIndex: 2.5 }, '从 1 开始'],
    [{ orderIndex: 9 }, '未找到序号为 9'],
    [{}, '需要提供'],
  ] as const)
    expect(await found(target)).toMatchObject({ message: expect.stringContaining(message) as string })
})

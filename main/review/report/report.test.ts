/*
 * Puts the report and beat requests to their handlers through a scripted conversation, in which
 * the test supplies the model's answers. The start helper sets up a novel of four chapters,
 * registers the handlers and writes text into the first two. It fills the shared talk and
 * chapterIds, so it must have run before any of the other helpers is used. The Chinese tests run
 * it before each test, the English one calls it with its own language, and the conversation is
 * ended after each.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import {
  connectNovelPorts,
  createChapter,
  createProject,
  requireChapterDocumentService,
  updateProjectMetadata,
} from '../../novel/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import { abortBeatAnnotations, registerReportHandlers } from './index.ts'

/**
 * Beat indexes in the answers below count these paragraphs from 0. The middle one has 365
 * characters and the last 9, so the 300 characters of a chapter's tail reach back through the
 * middle one, and the first stays outside.
 */
const PARAGRAPHS = [
  '“你回来了？”老陈问。',
  `潮水退了。${'他沿着堤岸走了很久，没有看见一个人。'.repeat(20)}`,
  '他推开门，灯灭了。',
]

let talk: ScriptedConversation
let chapterIds: string[]

/**
 * Chapters 3 and 4 stay empty: the third still belongs to the opening, the fourth lies beyond it.
 * The helper authorWrites is a const declared further down, which works because start runs only
 * from a hook or a test.
 */
const start = async (language: ProjectLanguage = 'zh-CN') => {
  talk = await ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: '潮汐', language })
      updateProjectMetadata(db, { id, submissionPlatform: 'qidian' })
      chapterIds = [1, 2, 3, 4].map(() => createChapter(db, { projectId: id }).id)
      return id
    })
    return { scopeType: 'project', projectId }
  })
  registerReportHandlers(() => talk.database)
  for (const id of chapterIds.slice(0, 2)) await authorWrites(PARAGRAPHS.join('\n'), id)
}
afterEach(() => talk.end())

/**
 * Text is appended, so each call adds to what the chapter holds and changes the text that beats
 * were marked in.
 */
const authorWrites = (text: string, id = chapterIds[0]!) =>
  requireChapterDocumentService().applyProseEdit(id, { mode: 'append', text, writer: 'author' })
const report = (index = 0) => talk.ask('reviewGetChapterReport', { chapterId: chapterIds[index]! })
const annotate = (index = 0) => talk.ask('reviewAnnotateChapterBeats', { chapterId: chapterIds[index]! })

const beat = (type: string, paragraphIndex: number, quote: string) => ({
  type,
  paragraphIndex,
  quote,
  note: '.',
})
const says = (...beats: object[]) => ({ text: [JSON.stringify({ beats })] })
/**
 * Of these six beats the report keeps two: the turn, whose quote differs from the text only in its
 * punctuation marks, and the first hook. The rest are a 'climax', the same hook again, a hook
 * placed in paragraph 1 though its words stand in paragraph 2, and an index of 9 in a text of
 * three paragraphs.
 */
const HOOKED = says(
  beat('turn', 0, '"你回来了?"'),
  beat('climax', 1, '潮水退了'),
  beat('hook', 2, '灯灭了。'),
  { ...beat('hook', 2, '灯灭了。'), note: 'Again.' },
  beat('hook', 1, '灯灭了。'),
  beat('setup', 9, '潮水'),
)

describe('a Chinese novel', () => {
  beforeEach(() => start())

  test('the report tells of the text as it is now, and of the opening of the book', async () => {
    await authorWrites('他若无其事。')
    const found = await report()
    expect(found).toMatchObject({
      consistencyStatus: 'not_checked',
      wordCountBand: { min: 2000, max: 4000 },
      ending: { hasDialogue: false },
      lint: {
        total: 2,
        byCategory: [
          { category: 'phrasing.cliche', count: 1 },
          { category: 'phrasing.repetition', count: 1 },
        ],
      },
      findings: [],
      beats: null,
      beatAnnotationMeta: { hasStaleAnnotation: false, isTooShort: false },
      openingCheckup: { platform: 'qidian', chapterCount: 3 },
    })
    const keys = found.openingCheckup!.items.map(({ detail }) => detail.key)
    // Items come in chapter order, so the first three belong to chapter 1.
    expect(keys.slice(0, 3)).toEqual([
      expect.stringMatching(/^hookAtChapterEnd.unannotated/),
      'firstTurnPosition.unannotated',
      'densityProfile.tooShort',
    ])
    // Two short chapters and an empty one stay far below 3 × 2000 words.
    expect(keys.at(-1)).toBe('totalLengthBand.outside')
    // Chapter 4 is no part of the opening, so its report carries no checkup at all, not even a
    // null one.
    const planned = await report(3)
    expect(planned).toMatchObject({ wordCount: 0, ending: null, beatAnnotationMeta: { isTooShort: true } })
    expect(planned).not.toHaveProperty('openingCheckup')
  })

  test('the opening counts what was just written in another chapter', async () => {
    const openingWords = async () =>
      Number((await report()).openingCheckup!.items.at(-1)!.detail.params.words)
    // The total length is the last item, and its parameters are strings, hence the conversion.
    const before = await openingWords()
    await authorWrites('天亮了', chapterIds[1])
    // The three characters of '天亮了' count as three words.
    expect(await openingWords()).toBe(before + 3)
  })

  test('an opening is not judged before all of its chapters have come from the cloud, and the rest is told', async () => {
    // With all three columns empty, the chapter has no text in the database, and the port
    // connected below reports that none could be pulled.
    await talk.database.writeTransaction((db) =>
      db
        .prepare('UPDATE chapters SET yjs_state = NULL, content = NULL, plain_text = NULL WHERE id = ?')
        .run(chapterIds[2]),
    )
    // The function that connectNovelPorts returns is called when the test is finished, so the port
    // does not stay connected for later tests.
    onTestFinished(connectNovelPorts({ pullChapterTexts: async () => false }))
    const found = await report()
    expect(found).toMatchObject({ findings: [], ending: { hasDialogue: false } })
    expect(found).not.toHaveProperty('openingCheckup')
  })

  test('beats are asked for once, and belong to the text that the model has read', async () => {
    talk.answers = [HOOKED]
    // Only one answer is scripted for two calls made at once. They must share a single request,
    // and the third call below must do without one.
    const [first, second] = await Promise.all([annotate(), annotate()])
    expect([first, second]).toEqual([
      { status: 'ok', fromCache: false, beatCount: 2, proseHash: expect.any(String) },
      first,
    ])
    expect(await annotate()).toEqual({ ...first, fromCache: true })
    expect(talk.server.requests).toHaveLength(1)
    const { beats, openingCheckup } = await report()
    expect(beats!.beats.map(({ type, quote, note }) => [type, quote, note])).toEqual([
      ['turn', '“你回来了？”', '.'],
      ['hook', '灯灭了。', '.'],
    ])
    expect(beats!.beats[1]!.positionRatio).toBeGreaterThan(0.9)
    expect(openingCheckup!.items.slice(0, 2).map(({ detail }) => detail)).toEqual([
      { key: 'hookAtChapterEnd.present', params: { chars: expect.any(String) } },
      { key: 'firstTurnPosition.found', params: { paragraph: '1', total: '3', percent: '33' } },
    ])
    // One more sentence is enough to part the beats from the text: they are reported as stale and
    // no longer shown.
    await authorWrites('天亮了。')
    expect(await report()).toMatchObject({ beats: null, beatAnnotationMeta: { hasStaleAnnotation: true } })
  })

  test('the author hears why there are no beats, and no answer is waited for by whoever leaves', async () => {
    expect(await annotate(3)).toMatchObject({ reason: 'too_short' })
    // Taken in order, one for each request: prose that is no JSON, a quote that the chapter does
    // not contain, and a good answer that comes a minute late.
    talk.answers = [
      { text: ['A fine chapter.'] },
      says(beat('hook', 2, '天亮了')),
      { ...HOOKED, pauseMs: 60_000 },
    ]
    const unusable = { status: 'refused', reason: 'model_failed', failureReason: 'unusable_answer' }
    expect([await annotate(), await annotate()]).toEqual([unusable, unusable])
    const left = annotate()
    // The abort has to wait until the third request has reached the server, or it could come
    // before there is anything to break off.
    await expect.poll(() => talk.server.requests.length).toBe(3)
    abortBeatAnnotations()
    expect(await left).toMatchObject({ status: 'refused' })
    expect((await report()).beats).toBeNull()
  })
})

// The sentence added here is the one from the first Chinese test, but in a novel marked as English
// it raises no hint.
test('a novel in another language gets no Chinese checks', async () => {
  await start('en-US')
  await authorWrites('他若无其事。')
  const found = await report()
  expect(found).toMatchObject({ wordCountBand: null, ending: { mode: 'structural' }, lint: { total: 0 } })
  expect(found).not.toHaveProperty('openingCheckup')
})

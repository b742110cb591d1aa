/*
 * Runs whole rewrites against a local model server and an in-memory database, and checks both
 * ends: the prompts the server received and the news the page would get. A test adds a provider,
 * creates a novel with one chapter, changes what it needs in the database and then collects the
 * news of one rewrite. The database is new for each test, but the server and its recorded requests
 * are shared, so the prompts are read from the last request.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import type { RewriteRequest } from '../../shared/rewriting/index.ts'
import { askAsPage } from '../ipc/ask-as-page.ts'
import { clearAccountIpcHandlers } from '../ipc/index.ts'
import { modelsSubsystem, sealKeysWith } from '../models/index.ts'
import {
  connectNovelPorts,
  createChapter,
  createProject,
  hashChapterContent,
  upsertProjectInstructions,
} from '../novel/index.ts'
import { accountRuntime, LocalDatabase, SETTING_KEYS, systemEnv } from '../runtime/index.ts'
import { patchAppPreferences } from '../shell/index.ts'
import { activateSkillForProject, createAgentSkill } from '../skills/index.ts'
import { createAgentMemory, createAsset, createUserMemory } from '../story/index.ts'
import { type VersionNews, writeVersion } from './write-version.ts'

let database: LocalDatabase
let server: ModelServer
/**
 * Answers for the next requests, taken from the front. When none is left the server says "She
 * rowed." in two pieces.
 */
let answers: Answer[]
accountRuntime.select('mei')
// Sealing is a plain round trip between text and bytes here, so that the tests need no key store
// of the platform.
sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })
beforeAll(async () => {
  server = await startModelServer({ answers: () => answers.shift() ?? { text: ['She ', 'rowed.'] } })
})
afterAll(() => server.close())
beforeEach(() => {
  answers = []
  database = new LocalDatabase(':memory:')
  modelsSubsystem.registerProviderHandlers!(() => database)
  // Vitest runs a function returned from beforeEach after the test. The handlers go first, as they
  // reach the database through the accessor.
  return () => {
    clearAccountIpcHandlers()
    database.close()
  }
})

const addModel = () =>
  askAsPage('modelProviderCreate', {
    name: 'Mine',
    type: 'custom',
    baseUrl: server.url,
    apiKey: 'k',
    defaultModel: 'm',
  })

/**
 * Asks to shorten the passage, without an instruction; tests spread other values over the result.
 */
function newNovel(language: 'en-US' | 'zh-CN', passage: string): RewriteRequest {
  return database.read((db) => {
    const { id: projectId } = createProject(db, { title: 'Tides', language })
    const { id: chapterId } = createChapter(db, { projectId, title: 'Ebb' })
    const around = { beforeContext: '', afterContext: '' }
    const asked = { operation: 'shorten', userInstruction: '' } as const
    return { sessionId: 'one', projectId, chapterId, selectedText: passage, ...around, ...asked }
  })
}

/**
 * Resolves when writing has ended. Failures arrive as news too, so a test can look at them without
 * catching anything.
 */
async function newsOf(
  request: RewriteRequest,
  signal = new AbortController().signal,
): Promise<VersionNews[]> {
  const news: VersionNews[] = []
  await writeVersion(() => database, request, { signal, tell: (event) => news.push(event) })
  return news
}

/** What the model was told last: how to write, then what. */
const told = () => server.requests.at(-1)!.messages.map(({ content }) => content as string)

test('a model hears how the novel is written and whom the passage names, and the page what it writes', async () => {
  const { id: providerId } = await addModel()
  const request = newNovel('en-US', 'An rowed out to another island.')
  const { projectId, chapterId } = request
  database.read((db) => {
    upsertProjectInstructions(db, { projectId, content: 'No similes.' })
    // As earlier versions have stored it.
    db.prepare('INSERT INTO user_settings (key, value_json, updated_at) VALUES (?, ?, 0)').run(
      SETTING_KEYS.writingPreferences,
      'Short paragraphs.',
    )
    const style = { name: 'dry', description: 'Dry.', category: 'style', targetAgents: ['writing'] } as const
    const { id: skillId } = createAgentSkill(db, {
      ...style,
      targetAgents: ['writing'],
      bodyMarkdown: 'Few adverbs.',
    })
    expect(activateSkillForProject(db, { projectId, skillId })).toMatchObject({ ok: true })
    const taboos = { type: 'character', detail: { taboos: 'beg' } } as const
    createAsset(db, { projectId, type: 'character', name: 'An', typedDetail: taboos })
    // The passage holds these letters inside "another", so this asset would show up if names were
    // matched within words.
    createAsset(db, { projectId, type: 'character', name: 'Not', coreSetting: 'Nobody here.' })
    db.prepare("UPDATE chapters SET outline_summary = 'She leaves.' WHERE id = ?").run(chapterId)
    // Has words of its own, so that it is its place after the passage's chapter that keeps it out
    // of the prompt.
    for (const [title, text] of [['Flood', 'The water rose.']] as const) {
      const { id } = createChapter(db, { projectId, title })
      db.prepare('UPDATE chapters SET plain_text = ?, word_count = 3 WHERE id = ?').run(text, id)
    }
  })
  expect(await newsOf({ ...request, userInstruction: 'Only what she sees.' })).toEqual([
    { type: 'context', model: { providerId, modelId: 'm', providerName: 'Mine' } },
    { type: 'delta', delta: 'She ' },
    { type: 'delta', delta: 'rowed.' },
    { type: 'done', finalText: 'She rowed.' },
  ])
  const [system, user] = told()
  // The passage has 6 words; 60 percent of that is 3.6, which rounds to the 4 of "4 to 6 words".
  for (const part of ['No similes.', 'Short paragraphs.', 'Few adverbs.', 'about 6 words', '4 to 6 words'])
    expect(system).toContain(part)
  for (const part of [
    'tighten',
    'Only what she sees.',
    'An: no notes yet (would never: beg)',
    'Ebb: She leaves.',
  ])
    expect(user).toContain(part)
  // It comes later.
  expect(user).not.toContain('The water rose.')
  expect(user).not.toContain('Nobody here.')
})

test('of two ways of writing for which there is no room together the older one counts', async () => {
  await addModel()
  const request = newNovel('zh-CN', '他划船走了。')
  database.read((db) => {
    // The index serves as the clock at activation: the first style is activated at 0, the second
    // at 1, and neither depends on how fast the test runs.
    for (const [age, letter] of ['潮', '汐'].entries()) {
      // Each body is long enough that the two don't fit into one prompt together.
      const { id: skillId } = createAgentSkill(db, {
        name: `style-${age}`,
        description: 'Long.',
        bodyMarkdown: letter.repeat(24_000),
        category: 'style',
        targetAgents: ['writing'],
      })
      const { projectId } = request
      activateSkillForProject(db, { projectId, skillId }, { ...systemEnv, now: () => age })
    }
  })
  await newsOf(request)
  const [system] = told()
  // Looks for two of the letters in a row, which just the repeated bodies contain. The style left
  // out must not be offered by way of a tool either.
  expect(['潮潮', '汐汐', 'read_skill'].filter((text) => system!.includes(text))).toEqual(['潮潮'])
})

test('the texts before the passage that are still in the cloud are fetched, and no others stand in for them', async () => {
  await addModel()
  const first = newNovel('en-US', 'An rowed.')
  const { projectId } = first
  // Puts a chapter into the state a test needs: with null it has neither text nor hash and counts
  // no words, as one whose text has not arrived.
  const write = (id: string, text: string | null) =>
    database.read((db) =>
      db
        .prepare(
          `UPDATE chapters SET yjs_state = NULL, content = NULL, plain_text = @text, text_hash = @hash, word_count = @words
           WHERE id = @id`,
        )
        .run({ id, text, hash: text && hashChapterContent(text), words: text ? 3 : 0 }),
    )
  // Created in this order after Ebb, so that Calm has three chapters before it and Rain behind it.
  const [flood = '', storm = '', calm = '', rain = ''] = ['Flood', 'Storm', 'Calm', 'Rain'].map(
    (title) => database.read((db) => createChapter(db, { projectId, title })).id,
  )
  write(first.chapterId, 'The water fell.')
  write(flood, null)
  write(storm, null)
  write(rain, 'It rained on.')
  // Brings Storm alone, and does so while the rewrite is under way: its text can reach the prompt
  // only if the prompt is built after the fetch. Flood stays without text.
  const pullChapterTexts = async () => {
    // Longer than what is told of it, which begins with a whole word.
    write(storm, `The lighthouse ${'x '.repeat(290)}The wind rose.`)
    return false
  }
  // Connecting returns the way to undo it, which keeps this port out of the tests that follow.
  onTestFinished(connectNovelPorts({ pullChapterTexts }))
  await newsOf({ ...first, chapterId: calm })
  const [, user] = told()
  for (const part of ['Ebb: The water fell.', 'Storm: lighthouse x x']) expect(user).toContain(part)
  // Flood is missing because its text never came, Rain because it lies after the passage.
  for (const title of ['Flood', 'Rain']) expect(user).not.toContain(title)
})

// Two words through each branch of the length rule: 60 percent is 1.2 and rounds to 1, double is
// 4, and expanding or an instruction raises the upper bound to 30.
test.each([
  ['shorten', '', '1 to 2 words'],
  ['polish', '', '1 to 4 words'],
  ['expand', '', '2 to 30 words'],
  ['custom', 'What does the harbour look like?', '1 to 30 words'],
] as const)('two words that are to “%s” %s become %s', async (operation, userInstruction, length) => {
  await addModel()
  await newsOf({ ...newNovel('en-US', 'She left.'), operation, userInstruction })
  expect(told()[0]).toContain(`write ${length}`)
})

test('what the author keeps from the model stays out of its request', async () => {
  await addModel()
  const request = { ...newNovel('en-US', 'An rowed.'), beforeContext: 'The bell rang.' }
  database.read((db) => {
    createAsset(db, { projectId: request.projectId, type: 'character', name: 'An', coreSetting: 'Rows.' })
    createAgentMemory(db, { projectId: request.projectId, content: 'No adverbs.' }, null)
  })
  // Reads the last request anew at each call, so it must be called after the rewrite it is to
  // judge.
  const secrets = () => ['The bell rang.', 'Rows.', 'No adverbs.'].filter((text) => told()[1]!.includes(text))
  await newsOf(request)
  // Without privacy settings all three are told; otherwise their absence below would prove
  // nothing.
  expect(secrets()).toHaveLength(3)
  await newsOf({ ...request, privacy: { includeSummaries: false, includeRelatedAssets: false } })
  expect(secrets()).toEqual(['No adverbs.'])
  await newsOf({ ...request, privacy: { includeMemory: false } })
  expect(secrets()).toEqual(['The bell rang.', 'Rows.'])
  // An asset that only the kept text names would tell of it.
  const elsewhere = { ...request, selectedText: 'She rowed.', beforeContext: 'An waited.' }
  await newsOf({ ...elsewhere, privacy: { includeSummaries: false } })
  expect(secrets()).toEqual(['No adverbs.'])
})

test('a Chinese passage is measured in characters and asked for in Chinese', async () => {
  await addModel()
  await newsOf({ ...newNovel('zh-CN', '潮水退到第三根桩以下。'), variationHint: 'shorter' })
  const [system, user] = told()
  // The full stop is not counted: 11 characters are written, 10 are told.
  expect(system).toContain('选中的文字约 10 字')
  expect(user).toContain('操作：精简')
  expect(user).toContain('写得更短')
})

test('what holds for all novels is told only while its author wants that', async () => {
  await addModel()
  const request = newNovel('en-US', 'An rowed out to another island.')
  database.read((db) => createUserMemory(db, 'No adverbs.', null))
  // Enabled comes first, to show that the memory does reach the model when it may.
  for (const globalMemoryEnabled of [true, false]) {
    database.read((db) => patchAppPreferences(db, { globalMemoryEnabled }))
    await newsOf(request)
    expect(told().join('').includes('No adverbs.')).toBe(globalMemoryEnabled)
  }
})

test('what a model has thought is no part of a version, also where its server swallows the first tag', async () => {
  await addModel()
  // There is a closing tag but no opening one, so all that stands before it has to count as
  // thought.
  answers = [{ text: ['Shorter, then.', '\n</think>\n\n　　She rowed.'] }]
  const news = await newsOf(newNovel('en-US', 'An rowed out to another island.'))
  // The blank lines after the tag are gone, while the two wide spaces that indent the paragraph
  // stay. A plain trim would remove them as well.
  expect(news.at(-1)).toEqual({ type: 'done', finalText: '　　She rowed.' })
})

test('what goes wrong is the last news, in a form that pages can put into words', async () => {
  const request = newNovel('en-US', 'An rowed.')
  // No provider has been added yet. The lists must match in length too, so the error is the sole
  // news here.
  expect(await newsOf(request)).toMatchObject([{ type: 'error', failure: { code: 'MODEL_REQUIRED' } }])
  await addModel()
  // The server breaks off after the first piece. What was already told remains told, and an error
  // takes the place of the done event.
  answers = [{ text: ['She ', 'rowed.'], cutAfter: 1 }]
  expect(await newsOf(request)).toMatchObject([
    { type: 'context' },
    { type: 'delta', delta: 'She ' },
    { type: 'error', failure: { code: 'MODEL_FAILED', details: { reason: 'provider_stream_incomplete' } } },
  ])
  // The chapter is looked for before the model is announced, so no context event precedes this
  // error.
  expect(await newsOf({ ...request, chapterId: 'gone' })).toMatchObject([
    { type: 'error', failure: { details: { reason: 'gone' } } },
  ])
})

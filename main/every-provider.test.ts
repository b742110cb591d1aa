/*
 * Runs one list of requests against each provider and API mode, with scripted servers in place of
 * real ones. `beforeAll` starts a second model server, a conversation, a project with one chapter
 * and the handlers that the requests go through; the module's variables carry these to the
 * requests. A request sets the answers that the server is to give, asks the program as a page or a
 * run would, and checks the outcome. The requests of one provider share a database and a
 * conversation, so what an earlier one leaves behind is there for the later ones.
 */
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type Answer, callOf, type ModelServer, startModelServer } from '../backend/models/index.ts'
import { PROVIDERS, type ProviderName } from '../backend/models/providers.ts'
import type { RunRole } from '../shared/assistant/index.ts'
import { requestRunContinuation, runSettled } from './assistant/index.ts'
import { authorSays } from './assistant/record/author-says.ts'
import { createAiAssistantSession } from './assistant/record/index.ts'
import type { Page } from './ipc/index.ts'
import {
  generateStructuredNovelOutput,
  getModelProviderCredential,
  modelsSubsystem,
  requireUsableCredential,
} from './models/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from './novel/index.ts'
import { consistencyReviewPayloadSchema } from './review/consistency/answer.ts'
import { reviewSubsystem } from './review/index.ts'
import { startTurnFork } from './rewriting/chapters/batches.ts'
import { rewritingSubsystem } from './rewriting/index.ts'
import { writeVersion } from './rewriting/write-version.ts'
import { assistantImages } from './shell/index.ts'
import { toolsSubsystem } from './tools/index.ts'
import { ScriptedConversation } from './tools/scripted-conversation.ts'

// Whatever the program asks of a model, every provider takes: at once, or asked again as it wants to be.

let talk: ScriptedConversation
let elsewhere: ModelServer
let projectId: string
let chapterId: string

const look = { name: 'search_product_guide', args: { query: 'goal' } }
/**
 * A structured answer arrives as JSON in plain text, which the program has to parse and validate.
 */
const object = (value: object): Answer => ({ text: [JSON.stringify(value)] })
/**
 * A function, since `talk` is set only in `beforeAll` and its model changes on the way.
 */
const credential = () =>
  talk.database.read((db) => requireUsableCredential(getModelProviderCredential(db, talk.model)))

async function talkOf(content: string, ...answers: Answer[]): Promise<void> {
  await talk.send(content, ...answers)
  expect(await talk.settled()).toBe('completed')
}

async function sendOut(role: RunRole, ...answers: Answer[]): Promise<void> {
  // The answers must be in place before the run starts, as it asks the server on its own.
  talk.answers = answers
  // A helper works in a session of its own under the conversation. Session and message are written
  // in one transaction, so there is no session left without its brief if the second write fails.
  const runId = await talk.database.writeTransaction((db) => {
    const parent = { parentSessionId: talk.sessionId }
    const { id } = createAiAssistantSession(db, { scopeType: 'project', projectId }, undefined, parent)
    const brief = { sessionId: id, role, origin: 'agent_delegation', ...talk.model } as const
    return authorSays(db, 'Who keeps the light?', brief)
  })
  // Asked for only after the transaction is done, so that the run is stored by the time it is
  // looked for.
  requestRunContinuation(talk.database, runId)
  expect((await runSettled(talk.database, runId))?.status).toBe('completed')
}

/** In this order: a conversation begins with another model, and whatever follows in it holds what that one has said. */
const REQUESTS: Record<string, () => Promise<void>> = {
  'a test of the connection': async () => {
    talk.answers = [{ text: ['pong'] }, { text: ['pong'] }]
    const { providerId: id } = talk.model
    expect(await talk.ask('modelProviderTestConnection', { id })).toMatchObject({ ok: true })
  },
  'a conversation that another model has begun': async () => {
    const { model } = talk
    const other = { name: 'Other', type: 'custom', apiKey: 'k', defaultModel: 'other' } as const
    const { id: providerId } = await talk.ask('modelProviderCreate', { ...other, baseUrl: elsewhere.url })
    // "Look." goes to the other server, which needs no answers from here: it replies with two
    // calls, and with "Found." once their results are back. The first model then has to take a
    // history with calls that it never made.
    talk.model = { providerId, modelId: 'other' }
    await talkOf('Look.')
    talk.model = model
    await talkOf('And you?', { text: ['So it is.'] })
  },
  'several calls in one answer': async () => {
    // Two calls to the same tool that differ only in their query. The turn after them sends both
    // back to the provider as history, along with whatever is kept of the reasoning.
    const calls = [look, { ...look, args: { query: 'chapter' } }]
    await talkOf('Look twice.', { reasoning: ['Hm.'], text: ['One moment.'], calls }, { text: ['Found.'] })
    await talkOf('And now?', { text: ['Still there.'] })
  },
  'a picture': async () => {
    const tower = sharp({ create: { width: 30, height: 20, channels: 4, background: 'navy' } }).png()
    const { id } = await assistantImages().import('Tower.png', await tower.toBuffer())
    const { sessionId, model } = talk
    talk.answers = [{ text: ['A tower.'] }]
    const message = { userMessageId: crypto.randomUUID(), content: 'What is this?', imageIds: [id] }
    // The message carries a picture, so the run is created by the request itself and not by
    // `talk.send`. Its id is put on `talk` before the end of the run is awaited.
    talk.runId = (await talk.ask('aiAssistantRunCreate', { sessionId, model, ...message })).runId
    expect(await talk.settled()).toBe('completed')
  },
  'a helper that writes': () => sendOut('chapter_helper', callOf('read_plan', {}), { text: ['Done.'] }),
  'a helper that reads': () => sendOut('reading_helper', callOf('list_chapters', {}), { text: ['Odile.'] }),
  'a helper on the web': () => sendOut('web_helper', { text: ['Nobody.'] }),
  async 'a title'() {
    // Read anew at each poll, because the title may come later than the end of the run that it
    // belongs to.
    const titles = async () => JSON.stringify(await talk.ask('aiAssistantListSessionGroups'))
    await expect.poll(titles).toContain('Of tides')
  },
  'a summary': async () => {
    talk.answers = [{ text: [`## Goal\nA novel about the sea. ${'It rains. '.repeat(20)}`] }]
    const { sessionId } = talk
    expect(await talk.ask('aiAssistantSessionCompact', { sessionId })).toMatchObject({ compacted: true })
    // One more turn, to see that the provider also takes a conversation that goes on from a
    // summary.
    await talkOf('Where were we?', { text: ['At sea.'] })
  },
  'a rewritten passage': async () => {
    talk.answers = [{ reasoning: ['Hm.'], text: ['She rowed.'] }]
    const passage = { selectedText: 'She left.', beforeContext: '', afterContext: '' }
    const asked = { operation: 'polish', userInstruction: '' } as const
    const request = { sessionId: 'one', projectId, chapterId, ...passage, ...asked }
    const news: unknown[] = []
    const { signal } = new AbortController()
    await writeVersion(() => talk.database, request, { signal, tell: (piece) => news.push(piece) })
    // The last piece of news holds the whole text, and nothing of the reasoning "Hm." may be in
    // it.
    expect(news.at(-1)).toEqual({ type: 'done', finalText: 'She rowed.' })
  },
  'the beats of a chapter': async () => {
    talk.answers = [object({ beats: [] })]
    expect(await talk.ask('reviewAnnotateChapterBeats', { chapterId })).toMatchObject({ status: 'ok' })
  },
  'a review': async () => {
    talk.answers = [object({ findings: [] })]
    const asked = { credential: credential(), outputSchema: consistencyReviewPayloadSchema }
    const messages = [{ role: 'user', content: 'She rowed.' }] as const
    expect(await generateStructuredNovelOutput({ ...asked, messages })).toEqual({ findings: [] })
  },
  'new assets': async () => {
    talk.answers = [object({ assets: [] })]
    const asked = { prompt: 'A guild', projectId, language: 'en-US' }
    expect(await talk.ask('aiAssetGenerate', asked)).toEqual({ assets: [] })
  },
  'another version of a chapter': async () => {
    await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
    const chapter = { kind: 'chapter', name: 'Ebb' }
    const read = callOf('read_document', chapter)
    const write = (content: string) => callOf('replace_document', { ...chapter, content })
    await talkOf('Write it', read, write('Rain.'), { text: ['Done.'] })
    // No earlier request calls `replace_document`, so the query does without an order. `pluck`
    // gives the bare id instead of a row.
    const written = `SELECT id FROM ai_assistant_message_parts WHERE tool_name = 'replace_document'`
    const toolInstanceId = talk.database.read((db) => db.prepare(written).pluck().get()) as string
    talk.answers = [read, write('Snow.')]
    // Settles in one of two ways: with the first news of type "done" or "error" that is pushed to
    // the page, or with the answer to the start itself if that was refused. Other news is passed
    // over.
    const version = await new Promise((resolve) => {
      const push = (_channel: unknown, news: unknown) =>
        /^(done|error)$/.test((news as { type: string }).type) && resolve(news)
      const page = { id: 'p', windowId: 'w', push, onGone: () => () => {} } as unknown as Page
      const asked = { ...talk.run, toolInstanceId, totalCandidateCount: 2, batchId: 'b' }
      void startTurnFork(talk.database, asked, page).then((started) => started.ok || resolve(started))
    })
    // A body with `input` is of the Responses format, one with `messages` of chat completions.
    // Going by what was really sent, and not by the mode that was set, tells which outcome is due:
    // in the first case the fork is refused, in the second it writes "Snow.".
    const isOwnFormat = 'input' in talk.server.requests.at(-1)!.body
    expect(version).toMatchObject(
      isOwnFormat ? { refusal: 'anchor_protocol_unsupported' } : { type: 'done', content: 'Snow.' },
    )
  },
}

const OFFERED = ['chat_completions', 'responses'] as const
/**
 * Each provider is paired with chat completions, and the two named ones with Responses as well:
 * "OpenAI" gives two pairs, another name just one.
 */
const SERVERS = (Object.keys(PROVIDERS) as ProviderName[]).flatMap((name) =>
  OFFERED.filter((mode) => mode === 'chat_completions' || ['OpenAI', 'Sub2API'].includes(name)).map(
    (apiMode) => [name, apiMode] as const,
  ),
)

describe.each(SERVERS)('%s, asked by %s, takes', (provider, apiMode) => {
  beforeAll(async () => {
    // Decides by the last message alone: after a tool result it ends the turn, otherwise it makes
    // the same call twice. So it can serve any number of conversations without a script.
    elsewhere = await startModelServer({
      answers: (messages) =>
        messages.at(-1)!.role === 'tool' ? { text: ['Found.'] } : { calls: [look, look] },
    })
    // Project and chapter are made before the conversation is, as its scope needs the project's
    // id.
    const prepare: Parameters<typeof ScriptedConversation.start>[0] = async (database) => {
      projectId = await database.writeTransaction((db) => {
        const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
        chapterId = createChapter(db, { projectId: id, title: 'Ebb' }).id
        return id
      })
      return { scopeType: 'project', projectId }
    }
    talk = await ScriptedConversation.start(prepare, { provider, titles: Array(50).fill('Of tides') })
    // The handlers get a function and not the database, so they find the one of the current `talk`
    // whenever they are called.
    rewritingSubsystem.registerAgentHandlers!(() => talk.database)
    reviewSubsystem.registerReviewHandlers!(() => talk.database)
    modelsSubsystem.registerAssetGenerationHandlers!(() => talk.database)
    toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
    const text = 'The tide goes out, and she rows. '.repeat(20)
    await requireChapterDocumentService().applyProseEdit(chapterId, {
      mode: 'append',
      text,
      writer: 'author',
    })
    const { providerId: id } = talk.model
    const limits = { maxTokens: 65_536, reasoningEffort: 'low', supportVisual: true } as const
    // From this one on the program marks what a server is to keep.
    const defaultModel = ['OpenAI', 'Sub2API'].includes(provider) ? 'gpt-5.6' : 'm'
    // The conversation and the provider's own default must name the same model, so both are set
    // from one value.
    talk.model.modelId = defaultModel
    await talk.ask('modelProviderUpdate', { id, apiMode, defaultModel, ...limits })
    await talk.ask('modelProviderSetWorkloadOverride', { profile: 'daily_driver', providerId: id })
  })
  afterAll(async () => {
    await talk.end()
    await elsewhere.close()
  })

  // Entries come in the order in which they are written above, and that order matters: a request
  // run alone would lack what the earlier ones leave in the conversation.
  test.each(Object.entries(REQUESTS))('%s', (_, ask) => ask())
})

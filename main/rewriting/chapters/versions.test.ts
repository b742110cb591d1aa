/*
 * Plays whole conversations against a scripted model server and checks what versions do to
 * chapter, run and stored attempts. Most tests first get a chapter written or proposed, then have
 * versions made through a fake page, and then select one over the same channels that a page uses.
 * The tests about a race call the prose functions directly, with a reading taken before the
 * change, because a selection would read anew and refuse earlier. The scripted answers are used up
 * in order, so a test has to supply one for each request that it causes.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { z } from 'zod'
import { type Answer, callOf, resultOf } from '../../../backend/models/index.ts'
import type { ForkStart, TurnForkStreamEvent } from '../../../shared/rewriting/index.ts'
import { documentFailure } from '../../assistant/calls/index.ts'
import { toolScopeOf } from '../../assistant/index.ts'
import { loadToolGroups, readToolInstance } from '../../assistant/record/index.ts'
import type { Page } from '../../ipc/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../../novel/index.ts'
import { createAsset } from '../../story/index.ts'
import {
  defineTool,
  readProposedProse,
  readStandingProse,
  registerTools,
  replaceStandingProse,
  toolsSubsystem,
} from '../../tools/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import { rewritingSubsystem } from '../index.ts'
import { startTurnFork } from './batches.ts'

let talk: ScriptedConversation
let chapterId: string

beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
      chapterId = createChapter(db, { projectId: id, title: 'Ebb' }).id
      return id
    })
    return { scopeType: 'project', projectId }
  })
  rewritingSubsystem.registerAgentHandlers!(() => talk.database)
  toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
  // With "auto" a write goes straight into the chapter. Tests that need a waiting card switch to
  // "manual".
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

/**
 * The name decides which chapter is written, and it is also one of the arguments by which a
 * version is matched to its original call.
 */
const write = (content: string, name = 'Ebb'): Answer => ({
  calls: [{ name: 'replace_document', args: { kind: 'chapter', name, content } }],
})
const prose = async () => (await requireChapterDocumentService().readProse(chapterId)).text
const authorWrites = (text: string) =>
  requireChapterDocumentService().applyProseEdit(chapterId, { mode: 'append', text, writer: 'author' })
/**
 * In the order of insertion, so that the attempts of an earlier batch stand first.
 */
const attempts = () =>
  talk.database.read((db) =>
    db.prepare('SELECT status, input_tokens AS input FROM ai_generation_attempts ORDER BY rowid').all(),
  )

async function written(content: string) {
  // Two answers for two requests: the first writes the chapter, the second ends the run after the
  // tool has answered.
  await talk.send('Write it', write(content), { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  const toolInstanceId = talk.database.read((db) =>
    db
      .prepare(
        "SELECT id FROM ai_assistant_message_parts WHERE run_id = ? AND tool_name = 'replace_document'",
      )
      .pluck()
      .get(talk.runId),
  ) as string
  return { ...talk.run, toolInstanceId }
}

/** Has versions written, and waits until each of them has come to its end. */
async function versionsOf(request: Omit<ForkStart, 'batchId'>, ...answers: ScriptedConversation['answers']) {
  talk.answers = answers
  const heard: TurnForkStreamEvent[] = []
  // Does nothing until the promise below exists, because events may arrive while startTurnFork is
  // still under way.
  let isOver = () => {}
  const page: Page = {
    id: 'p',
    windowId: 'w',
    push(_channel, event) {
      heard.push(event as TurnForkStreamEvent)
      isOver()
    },
    onGone: () => () => {},
  }
  const started = await startTurnFork(talk.database, { ...request, batchId: 'b' }, page)
  // After a refusal no version is being written, so waiting for an end would never finish.
  if (!started.ok) return { refusal: started.refusal, heard, ids: [] }
  const ids = started.candidates.map(({ sessionId }) => sessionId)
  await new Promise<void>((resolve) => {
    isOver = () => {
      // A version ends with either "done" or "error". A cancelled one sends neither, so this
      // helper does not suit tests that cancel.
      const ended = heard.filter(({ type }) => type === 'done' || type === 'error')
      if (ended.length === ids.length) resolve()
    }
    // Asked once by hand: if all versions have ended already, no further event would come to
    // resolve the promise.
    isOver()
  })
  return { heard, ids, original: started.originalContent }
}

test('a chapter is written once more by the same request, and a version takes its place until it is taken back', async () => {
  const address = await written('Rain.')
  // Of the last two requests the first is the one that wrote the chapter; the second merely closed
  // the run.
  const [asked] = talk.server.requests.slice(-2)
  const read = { calls: [{ name: 'read_document', args: { kind: 'chapter', name: 'Ebb' } }] }
  const { heard, ids, original } = await versionsOf(
    { ...address, totalCandidateCount: 2 },
    read,
    write('Snow fell.'),
  )
  expect(original).toBe('Rain.')
  expect(heard.at(-1)).toMatchObject({ type: 'done', content: 'Snow fell.' })
  const deltas = heard.flatMap((event) => (event.type === 'delta' ? event.delta : []))
  expect(deltas.join('')).toBe('Snow fell.')

  const [first, second] = talk.server.requests.slice(-2)
  // The version repeats the messages of the original request unchanged and adds its own turn
  // behind them.
  expect(first!.messages.slice(0, asked!.messages.length)).toEqual(asked!.messages)
  expect((first!.body as { tools: unknown }).tools).toEqual((asked!.body as { tools: unknown }).tools)
  // The call wrote the whole chapter, so nothing stands before its text and the added turn quotes
  // it. For a continued chapter that part is left out.
  expect(JSON.stringify(first!.messages.at(-1))).toContain('originalContent')
  expect(JSON.stringify(second!.messages.at(-1))).toContain('Rain.')
  // The version took two requests, one to read and one to write, yet has a single row with the
  // input of both.
  expect(attempts()).toEqual([{ status: 'completed', input: 20 }])
  // A finished version is merely held; the chapter changes with the selection.
  expect(await prose()).toBe('Rain.')

  const choice = { ...address, batchId: 'b', candidateId: ids[0]! }
  expect(await talk.ask('agentTurnForkSelect', choice)).toEqual({ ok: true, chapterId })
  expect(await prose()).toBe('Snow fell.')
  // The first selection has dropped the batch, so the same choice finds nothing more.
  expect(await talk.ask('agentTurnForkSelect', choice)).toEqual({ ok: false, refusal: 'candidate_expired' })
  expect(await talk.ask('aiAssistantGetChapterToolPreview', address)).toMatchObject({
    before: 'Rain.',
    after: 'Snow fell.',
    canUndo: true,
  })
  // The next tool call of the model is told that its text was exchanged, so that it does not go on
  // from words that no longer stand there.
  await talk.call([{ name: 'edit_document', args: { kind: 'chapter', name: 'Ebb', edits: [] } }])
  expect(talk.toolAnswers()[0]).toContain('another version')

  // Undo goes back step by step: first from the version to the original text, then to the empty
  // chapter from before the call.
  for (const earlier of ['Rain.', '']) {
    await talk.ask('aiAssistantUndoToolWrite', address)
    expect(await prose()).toBe(earlier)
  }
})

test('whoever has typed a letter hears of it before anything is asked, and after it nothing is written over', async () => {
  const address = await written('Rain.')
  const request = { ...address, totalCandidateCount: 3 }
  const { ids } = await versionsOf(request, write('Snow.'), write('Hail.'))
  await authorWrites('Mine.')
  const drifted = { ok: false, refusal: 'baseline_drifted' }
  // The versions were finished before the author typed, and still none may be taken, because the
  // text they would replace is no longer what the call wrote.
  expect(await talk.ask('agentTurnForkSelect', { ...address, batchId: 'b', candidateId: ids[1]! })).toEqual(
    drifted,
  )
  const before = talk.server.requests.length
  expect(await talk.ask('agentTurnForkPreflight', address)).toEqual(drifted)
  expect(await versionsOf(request)).toMatchObject({ refusal: 'baseline_drifted' })
  // The count of requests is unchanged: the refusal came before any model was asked.
  expect(talk.server.requests).toHaveLength(before)
  expect(await prose()).toBe('Rain.\nMine.')
  // A deleted chapter counts as missing, not as changed, and so gets a refusal of its own.
  await talk.database.writeTransaction((db) =>
    db.prepare('UPDATE chapters SET deleted_at = 1 WHERE id = ?').run(chapterId),
  )
  expect(await talk.ask('agentTurnForkPreflight', address)).toEqual({
    ok: false,
    refusal: 'anchor_not_found',
  })
})

/** Proposes a chapter, and answers the call that waits for its author. */
async function proposed(content: string) {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  await talk.send('Write it', write(content))
  // The run stops at the card and needs no second answer until somebody decides.
  expect(await talk.settled()).toBe('waiting_user')
  // The interaction id of the card is the id of the tool call, which is why it can serve as part
  // of the address.
  const [card] = await talk.cards()
  return { ...talk.run, toolInstanceId: card!.interactionId }
}

test('instead of a chapter that waits for its author they may take another version, and the answer goes on', async () => {
  const address = await proposed('Rain.')
  const { ids, original } = await versionsOf({ ...address, totalCandidateCount: 2 }, write('Snow.'))
  // The original is the proposed text, while the chapter itself is still empty.
  expect([original, await prose()]).toEqual(['Rain.', ''])
  // Taking a version lets the run go on, and that costs one more request.
  talk.answers = [{ text: ['Fine.'] }]
  const choice = { ...address, batchId: 'b', candidateId: ids[0]! }
  expect(await talk.ask('agentTurnForkSelect', choice)).toEqual({ ok: true, chapterId })
  expect(await talk.settled()).toBe('completed')
  expect([await prose(), await talk.cards()]).toEqual(['Snow.', []])
  expect(talk.toolAnswers().at(-1)).toContain('another version')
  expect(await talk.ask('aiAssistantGetChapterToolPreview', address)).toMatchObject({
    before: '',
    after: 'Snow.',
    canUndo: true,
  })
  // One step leads back to the empty chapter, since the proposed text never stood in it.
  await talk.ask('aiAssistantUndoToolWrite', address)
  expect(await prose()).toBe('')
})

test.each([true, false])(
  'once the author has decided on a card (%s), no version takes the place of its text',
  async (approved) => {
    const address = await proposed('Rain.')
    const { ids } = await versionsOf({ ...address, totalCandidateCount: 2 }, write('Snow.'))
    talk.answers = [{ text: ['Fine.'] }]
    // Approved or refused, the call no longer waits. The version was held for a pending write, so
    // the kinds differ and the selection is refused.
    await talk.decide(approved)
    const choice = { ...address, batchId: 'b', candidateId: ids[0]! }
    const settled = { ok: false, refusal: 'anchor_already_settled' }
    expect(await talk.ask('agentTurnForkSelect', choice)).toEqual(settled)
    // The decision stands: an approved card leaves its own text, a refused one leaves the chapter
    // empty.
    expect(await prose()).toBe(approved ? 'Rain.' : '')
  },
)

test('a version can not be taken over what its author has typed since, and their card still waits', async () => {
  const address = await proposed('Rain.')
  const { ids } = await versionsOf({ ...address, totalCandidateCount: 2 }, write('Snow.'))
  await authorWrites('Mine.')
  const choice = { ...address, batchId: 'b', candidateId: ids[0]! }
  const drifted = { ok: false, refusal: 'baseline_drifted' }
  expect(await talk.ask('agentTurnForkSelect', choice)).toEqual(drifted)
  // The refusal touches neither side: the typed words stay, and the author can still decide on the
  // card.
  expect([await prose(), await talk.status()]).toEqual(['Mine.', 'waiting_user'])
})

test('of a text that was to go on behind a chapter, a version takes the place of that part alone', async () => {
  await authorWrites('Mine.')
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  await talk.send('Write on', callOf('read_document', { kind: 'chapter', name: 'Ebb' }), write('Rain.'))
  await talk.settled()
  const [card] = await talk.cards()
  const scope = toolScopeOf(talk.database, talk.runId)
  const whole = talk.database.read((db) => readToolInstance(db, card!.interactionId))!
  // The stored call is kept but for its arguments, which now append a text that begins with a
  // blank line.
  const call = { ...whole, args: JSON.stringify({ mode: 'append', content: '\n\nRain.\nWind.' }) }
  const standing = await readProposedProse(scope, call)
  // The blank line is counted to what stands before, so the text to be replaced begins with its
  // first word.
  expect(standing).toMatchObject({ before: 'Mine.\n\n', text: 'Rain.\nWind.' })
  // The version brings a blank line of its own, and the chapter still ends up with one gap, not
  // two.
  await replaceStandingProse(scope, call, standing!, { text: '\n\nSnow.\nIce.', alsoWrite: () => {} })
  expect(await prose()).toBe('Mine.\n\nSnow.\nIce.')
})

test('a card that is decided on in the moment in which a version is taken keeps its word', async () => {
  const { toolInstanceId: interactionId, ...run } = await proposed('Rain.')
  const scope = toolScopeOf(talk.database, talk.runId)
  const call = talk.database.read((db) => readToolInstance(db, interactionId))!
  // Read while the card still waits, so that it is out of date once the answer below has been
  // given.
  const standing = await readProposedProse(scope, call)
  talk.answers = [{ text: ['Fine.'] }]
  await talk.ask('aiAssistantApprovalRespond', { ...run, interactionId, approved: false })
  // Goes past the check of the anchor on purpose: the replacement itself has to notice that the
  // card is settled.
  const taken = replaceStandingProse(scope, call, standing!, { text: 'Snow.', alsoWrite: () => {} })
  // documentFailure turns the rejection into a value whose code can be compared. Had the
  // replacement succeeded, there would be no such code and the test would fail.
  expect(await taken.catch(documentFailure)).toMatchObject({ code: 'ALREADY_SETTLED' })
  expect(await prose()).toBe('')
  expect(await talk.settled()).toBe('completed')
})

test('a letter that is typed in the moment in which a version is taken stays', async () => {
  const { toolInstanceId } = await written('Rain.')
  const scope = toolScopeOf(talk.database, talk.runId)
  const call = talk.database.read((db) => readToolInstance(db, toolInstanceId))!
  const standing = await readStandingProse(scope, call)
  // Typed after the reading, so the replacement works from a text that is no longer the current
  // one.
  await authorWrites('Mine.')
  const taken = replaceStandingProse(scope, call, standing!, { text: 'Snow.', alsoWrite: () => {} })
  await expect(taken).rejects.toThrow()
  expect(await prose()).toBe('Rain.\nMine.')
})

test('whoever asks for versions again no longer pays for the earlier ones', async () => {
  const address = await written('Rain.')
  const page: Page = { id: 'p', windowId: 'w', push: () => {}, onGone: () => () => {} }
  // The long pause keeps the first version in the middle of its answer when the second batch
  // starts.
  talk.answers = [{ text: ['I', ' think'], pauseMs: 60_000 }, write('Snow.')]
  for (const batchId of ['a', 'b']) {
    const left = talk.answers.length
    await startTurnFork(talk.database, { ...address, batchId, totalCandidateCount: 2 }, page)
    // Waits until the request has really taken its answer. Otherwise the first version could be
    // cancelled before it asked, and the second would get the slow answer.
    await expect.poll(() => talk.answers).toHaveLength(left - 1)
  }
  const stati = () => attempts().map((row) => (row as { status: string }).status)
  // Both batches come from the same page for the same call, which is what makes the second start
  // cancel the first.
  await expect.poll(stati).toEqual(['cancelled', 'completed'])
})

test('a model that only talks has written no version, and one that fails says why', async () => {
  const address = await written('Rain.')
  // A count of 3 gives two versions, which run at the same time. Either may get either answer, so
  // types and states are sorted before they are compared.
  const { heard } = await versionsOf(
    { ...address, totalCandidateCount: 3 },
    { text: ['I would begin with snow.'] },
    { status: 402, body: { error: { message: 'No credit left' } } },
  )
  expect(
    heard
      .filter(({ type }) => type !== 'context')
      .map(({ type }) => type)
      .toSorted(),
  ).toEqual(['done', 'error'])
  expect(
    attempts()
      .map((row) => (row as { status: string }).status)
      .toSorted(),
  ).toEqual(['error', 'no_write'])
})

test('a version may look around first: what it finds it can open, and what can not be read ends nothing', async () => {
  registerTools(async () => ({
    list_rankings: () =>
      defineTool({
        description: 'A tool of this test.',
        input: z.object({}),
        // The failure becomes the answer to the tool call, and the model goes on with its next
        // request.
        run: () => Promise.reject(new Error('The shelf is gone.')),
      }),
  }))
  const address = await written('Rain.')
  await talk.database.writeTransaction((db) => {
    loadToolGroups(db, talk.sessionId, ['research'])
    const { projectId } = db
      .prepare('SELECT project_id AS projectId FROM chapters WHERE id = ?')
      .get(chapterId) as { projectId: string }
    // Made after the chapter was written, so the repeated request can not contain her. The version
    // learns of her through its own tools.
    createAsset(db, { projectId, type: 'character', name: 'Odile', coreSetting: 'She keeps the light.' })
  })
  const { heard } = await versionsOf(
    { ...address, totalCandidateCount: 2 },
    callOf('list_rankings', {}),
    callOf('list_assets', {}),
    callOf('read_assets', { ids: [resultOf('list_assets.items.0.ref')] }),
    write('Odile came.'),
  )
  expect(heard.at(-1)).toMatchObject({ type: 'done', content: 'Odile came.' })
  // The detail is in the last request, so the reference from the list could be opened by the call
  // after it.
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain('She keeps the light.')
})

test('of two chapters that one answer has written, each has versions of its own', async () => {
  await talk.database.writeTransaction((db) => {
    const { projectId } = db
      .prepare('SELECT project_id AS projectId FROM chapters WHERE id = ?')
      .get(chapterId) as { projectId: string }
    createChapter(db, { projectId, title: 'Flood' })
  })
  // Flood is written first in each answer, so the call for Ebb is the second one.
  const both = (ebb: string, flood: string) => ({
    calls: [...write(flood, 'Flood').calls!, ...write(ebb).calls!],
  })
  await talk.send('Write both', both('Rain.', 'Wind.'), { text: ['Done.'] })
  expect(await talk.settled()).toBe('completed')
  const ids = talk.database.read((db) =>
    db
      .prepare(
        "SELECT id FROM ai_assistant_message_parts WHERE run_id = ? AND kind = 'tool' ORDER BY ordinal",
      )
      .pluck()
      .all(talk.runId),
  ) as string[]
  // The second call in order is the one that wrote Ebb.
  const address = { ...talk.run, toolInstanceId: ids[1]! }
  const { heard, original } = await versionsOf(
    { ...address, totalCandidateCount: 2 },
    both('Snow.', 'A gale.'),
  )
  expect(original).toBe('Rain.')
  const deltas = heard.flatMap((event) => (event.type === 'delta' ? event.delta : []))
  // The model has written both chapters again, Flood first. Its text is passed over because the
  // name differs from that of the call, and neither the stream nor the result contains it.
  expect([deltas.join(''), heard.at(-1)]).toMatchObject(['Snow.', { type: 'done', content: 'Snow.' }])
})

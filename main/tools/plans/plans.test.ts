/*
 * Runs the plan tools inside a scripted conversation, with the test supplying the calls that a
 * model would make, and then checks the answers, the events and the plan as pages read it. Before
 * each test a new conversation is started on a project with three chapters and one character, and
 * the shared variables are filled from it. Each array given to talk.call is one answer of the
 * model, and the results come back as one flat list in the order of the calls.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { resultOf } from '../../../backend/models/index.ts'
import { asObject } from '../../../shared/assistant/tool-input/index.ts'
import { mentionObject } from '../../assistant/calls/index.ts'
import { setPushTargets } from '../../ipc/index.ts'
import {
  createChapter,
  createProject,
  requireChapterDocumentService,
  updateChapter,
} from '../../novel/index.ts'
import { insertRows } from '../../runtime/migrations/database-at.ts'
import { createAsset } from '../../story/index.ts'
import { answerReviews } from '../reviews/requests.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'
import { answerPlans } from './requests.ts'

/**
 * 3200 UTF-16 units: 19 for the first line, 1680 for the repeats, 2 for the wave and 1499 for the
 * rest. An ending of 1500 units would therefore start at 1700, between the two halves of the wave.
 */
const TIDE = `The tide went out.\n${'Nobody spoke. '.repeat(120)}🌊${'x'.repeat(1499)}`

let talk: ScriptedConversation
/**
 * Database ids in the order Ebb, Flood, Storm; the index arguments of the helpers below refer to
 * this order.
 */
let chapterIds: string[]
/** By which the model knows them. */
let chapters: string[]
/**
 * The handle of the character, as a plan has to name it, not its database id.
 */
let mei: string
/**
 * Payloads pushed when the active plan changes; pushes on other channels are not kept.
 */
let announced: unknown[]

beforeEach(async () => {
  announced = []
  const push = (channel: string, payload: unknown) =>
    channel === 'aiAssistantActivePlanChanged' && announced.push(payload)
  setPushTargets(() => [{ push } as never])
  talk = await ScriptedConversation.start(async (database) => {
    // The handlers must be registered with this test's database before a test asks for a plan or
    // answers an approval.
    answerPlans(() => database)
    answerReviews(() => database)
    const projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides' })
      chapterIds = ['Ebb', 'Flood', 'Storm'].map((title) => createChapter(db, { projectId: id, title }).id)
      return id
    })
    return { scopeType: 'project', projectId }
  })
  const { sessionId } = talk
  // Handles belong to a conversation's scope, so they can be made only now that the session
  // exists.
  await talk.database.writeTransaction((db) => {
    const projectId = db.prepare('SELECT project_id FROM ai_assistant_sessions').pluck().get() as string
    const scope = { sessionId, scopeType: 'project', projectId } as const
    chapters = chapterIds.map((id) => mentionObject(db, scope, 'chapter', id))
    const asset = createAsset(db, { projectId, type: 'character', name: 'Mei' } as never)
    mei = mentionObject(db, scope, 'asset', asset.id)
  })
  // Ebb alone gets text, which gives Flood a previous ending to show.
  await authorWrites(0, TIDE)
  // In this mode a new plan is stored without waiting for an answer; tests that need the approval
  // card switch to manual.
  await setMode('auto')
})
afterEach(() => talk.end())

const setMode = (approvalMode: 'auto' | 'manual') =>
  talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode })
const authorWrites = (index: number, text: string) =>
  requireChapterDocumentService().applyProseEdit(chapterIds[index]!, {
    mode: 'append',
    text,
    writer: 'author',
  })
const activePlan = () => talk.ask('aiAssistantGetActivePlan', { sessionId: talk.sessionId })

const look = (index: number) => ({ name: 'read_scene_state', args: { chapter: chapters[index] } })
const manage = (action: string, plan: object = {}) => ({
  name: 'manage_chapter_plans',
  args: { action, ...plan },
})
/**
 * planFor([1, 'Mei leaves']) yields one chapter with Flood's handle and that single beat; the
 * order of the pairs becomes the order of the plan.
 */
const planFor = (...planned: [index: number, beat: string][]) => ({
  chapters: planned.map(([index, beat]) => ({ chapter: chapters[index], beats: [beat] })),
})

test('a chapter begins where the one before it ended, and a passage of that ending may change', async () => {
  const passage = { kind: 'chapter', name: 'Ebb', filter: { number: 1 } }
  const [first, second, replaced, edited] = await talk.call(
    [look(0), look(1)],
    [{ name: 'replace_document', args: { ...passage, content: 'Gone.' } }],
    [{ name: 'edit_document', args: { ...passage, edits: [{ oldText: '🌊', newText: '~' }] } }],
  )
  expect(first).toMatchObject({ target: { number: 1, title: 'Ebb' }, previousEnding: null })
  // The content starts with the whole wave, one unit earlier than 1500 from the end, because a cut
  // at 1700 would split the character.
  expect(second).toMatchObject({
    previousEnding: { bodyRead: passage, content: `🌊${'x'.repeat(1499)}`, totalChars: TIDE.length },
  })
  // Just the ending was shown, so replacing the entire chapter is refused, while the edit below
  // changes text within the shown part and is saved.
  expect(replaced).toMatchObject({ code: 'READ_REQUIRED' })
  expect(edited).toMatchObject({ saved: true })
})

test('a plan needs a look at its first chapter since the last message, and the author decides on names', async () => {
  const plan = planFor([1, 'Mei leaves'], [2, 'She returns'])
  const [unseen] = await talk.call([manage('replace', plan)])
  expect(unseen).toMatchObject({ code: 'SCENE_STATE_REQUIRED' })
  // This look does not count for the next line: that talk.call starts with a new message from the
  // author, and the look has to come after it.
  await talk.call([look(1)])
  expect((await talk.call([manage('replace', plan)])).at(-1)).toMatchObject({ code: 'SCENE_STATE_REQUIRED' })

  await setMode('manual')
  const withMei = { chapters: [{ ...plan.chapters[0], requiredAssets: [mei] }, plan.chapters[1]] }
  // Look and plan now go in together, under one message, so the plan gets as far as the approval
  // card.
  await talk.call([look(1)], [manage('replace', withMei)])
  const { payload } = (await talk.events()).findLast(({ eventType }) => eventType === 'approval_requested')!
  const interactionId = payload.interactionId as string
  // The card carries names where the input had handles: titles joined in plan order, and Mei for
  // the asset. The empty object merely demands that a second chapter is there.
  expect(payload.input).toMatchObject({
    target: {
      title: 'Flood、Storm',
      plan: { before: null, after: { chapters: [{ title: 'Flood', requiredAssets: ['Mei'] }, {}] } },
    },
  })
  // The model's next answer has to be queued before the approval, since the run goes on as soon as
  // that arrives.
  talk.answers = [{ text: ['Done.'] }]
  await talk.ask('aiAssistantApprovalRespond', { ...talk.run, interactionId, approved: true })
  expect(await talk.settled()).toBe('completed')
  const stored = await activePlan()
  expect(stored?.chapters.map(({ title, beats }) => [title, ...beats])).toEqual([
    ['Flood', 'Mei leaves'],
    ['Storm', 'She returns'],
  ])
  // The interaction id of the approval is also the id of the tool call, by which the committed
  // plan is found.
  const which = { sessionId: talk.sessionId, toolInstanceId: interactionId }
  expect(await talk.ask('aiAssistantGetCommittedPlan', which)).toEqual(
    expect.objectContaining({ chapters: stored!.chapters }),
  )
  // In an earlier version the plan stood in a draft.
  const committed = {
    ok: true,
    status: 'committed',
    draftPath: 'app://drafts/d1/plan.yaml',
    draftRevision: 'r',
  }
  const draft = { session_id: talk.sessionId, kind: 'plan-set', operation: 'update', status: 'committed' }
  // Rewrites the stored call so that it bears the older tool name and points to a draft, which
  // sends the same request down the other branch of the handler.
  await talk.database.writeTransaction((db) => {
    db.prepare(
      `UPDATE ai_assistant_message_parts SET tool_name = 'write_chapter_plan',
         payload_json = json_set(payload_json, '$.result', json(?)) WHERE id = ?`,
    ).run(JSON.stringify(committed), interactionId)
    // The goal differs from the plan stored above, so the expectation below proves that the draft
    // was read.
    const content = `chapters:\n  - chapterId: ${chapterIds[1]}\n    goal: She leaves.`
    insertRows(db, {
      agent_document_drafts: [
        { ...draft, id: 'd1', target_path: '', format_version: 1, generation: 1, revision: 'r', content },
      ],
    })
  })
  expect(await talk.ask('aiAssistantGetCommittedPlan', which)).toMatchObject({
    chapters: [{ title: 'Flood', goal: 'She leaves.' }],
  })
  // An earlier version had chapters written outside of the conversation.
  const projectId = await talk.database.read((db) => db.prepare('SELECT id FROM projects').pluck().get())
  const batch = {
    project_id: projectId,
    approved_plan_hash: '',
    status: 'paused',
    provider_id: '',
    model_id: '',
  }
  const handOver = (id: string, batchId: string) =>
    talk.database.writeTransaction((db) =>
      insertRows(db, {
        hosted_batches: [
          {
            ...batch,
            id,
            origin_session_id: talk.sessionId,
            plan_snapshot_json: JSON.stringify({ batchId }),
          },
        ],
      }),
    )
  // A batch of the same session with a different plan id must not count; the match needs both
  // session and batchId.
  await handOver('of another plan', 'x')
  expect(await activePlan()).toMatchObject({ handedToHostedBatch: false })
  await handOver('of this plan', stored!.batchId)
  expect(await activePlan()).toMatchObject({ handedToHostedBatch: true })
})

test('what was renamed while the card was open is not planned unseen', async () => {
  await setMode('manual')
  await talk.call([look(1)], [manage('replace', planFor([1, 'Mei leaves']))])
  // Renames the chapter between the card's opening and its approval, so that what the author
  // approves no longer matches what is stored.
  await talk.database.writeTransaction((db) => updateChapter(db, { id: chapterIds[1]!, title: 'High water' }))
  const { payload } = (await talk.events()).findLast(({ eventType }) => eventType === 'approval_requested')!
  talk.answers = [{ text: ['Done.'] }]
  await talk.ask('aiAssistantApprovalRespond', {
    ...talk.run,
    interactionId: payload.interactionId as string,
    approved: true,
  })
  await talk.settled()
  // The approval itself goes through, but the call then ends in a conflict and leaves no plan
  // behind.
  expect(talk.toolAnswers().at(-1)).toContain('CONFLICT')
  expect(await activePlan()).toBeNull()
})

test('of two plans in one answer the second is proposed again, now that there is a first', async () => {
  const plans = [planFor([1, 'Mei leaves']), planFor([1, 'Mei stays'])].map((plan) => manage('replace', plan))
  // The look's own answer is skipped. Both plans stand in one answer of the model, so the second
  // was made without knowledge of the first.
  const [, saved, refused] = await talk.call([look(1)], plans)
  expect(saved).toMatchObject({ saved: true })
  // The refusal hands back the plan that is now in force, so the model can propose again from
  // there.
  expect(refused).toMatchObject({ code: 'CONFLICT', chapters: [{ beats: ['Mei leaves'] }] })
  expect((await activePlan())?.chapters).toMatchObject([{ beats: ['Mei leaves'] }])
})

test('a plan says which chapter is meant, and ends with the message that it was made for', async () => {
  // Flood now has the same title as the third chapter, so the name Storm fits two chapters.
  await talk.database.writeTransaction((db) => updateChapter(db, { id: chapterIds[1]!, title: 'Storm' }))
  const storm = { kind: 'chapter', name: 'Storm', filter: { number: 2 } }
  const write = { name: 'replace_document', args: { ...storm, content: 'It rained.' } }
  // Even with a number in the filter, a write to an ambiguous name is left to the author as long
  // as no plan covers the chapter.
  expect((await talk.call([write]))[0]).toMatchObject({ code: 'AUTHOR_SELECTION_REQUIRED' })
  // The same write is accepted once the plan names chapter 1 by its handle, which settles which
  // Storm is meant.
  const planned = await talk.call([look(1)], [manage('replace', planFor([1, 'It rains']))], [write])
  expect(planned.at(-1)).toMatchObject({ saved: true })

  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The next message takes the place of the one the plan was made for, and the plan goes with it.
  talk.replaceMessageId = messages.findLast(({ role }) => role === 'user')!.id
  await talk.send('Rather not', { text: ['Fine.'] })
  await talk.settled()
  expect(await activePlan()).toBeNull()
})

test('a chapter goes, but not from the plan, which then has to be made without it', async () => {
  await talk.call([look(1)], [manage('replace', planFor([1, 'Mei leaves'], [2, 'She returns']))])
  // Points into the result of list_chapters from the step before; items count from zero, so 1 is
  // Flood.
  const flood = { ref: resultOf('list_chapters.items.1.ref') }
  const remove = { action: 'delete', kind: 'chapter', items: [flood] }
  await talk.call([{ name: 'list_chapters', args: {} }], [{ name: 'manage_outline_nodes', args: remove }])
  const { notes } = (await talk.proposal()).change!
  // The deletion proposal warns that a conversation still has the chapter in its plan.
  expect(notes).toContainEqual({ note: 'stillPlanned', conversations: [expect.any(String)] })
  talk.answers = [{ text: ['Done.'] }]
  await talk.decide(true)
  // The deleted chapter keeps its entry, with null for a title, since name lookups pass over
  // deleted rows.
  expect((await activePlan())?.chapters.map(({ title }) => title)).toEqual([null, 'Storm'])
  // A patch keeps the chapters it doesn't mention, so Flood would stay in the plan; the refusal
  // names Flood's handle, not Storm's.
  const patch = manage('patch', planFor([2, 'She writes']))
  const [refused] = await talk.call([patch])
  expect(refused).toMatchObject({ code: 'INVALID_REFERENCE', issues: [{ field: chapters[1] }] })
  // Replacing drops Flood. Storm is now the first chapter, so it is the one to look at beforehand.
  const [, saved] = await talk.call([look(2)], [manage('replace', planFor([2, 'She writes']))])
  expect(saved).toMatchObject({ saved: true, chapterCount: 1 })
})

test('a chapter that is emptied is to be written again, until that is taken back', async () => {
  const flood = { kind: 'chapter', name: 'Flood' }
  const write = (content: string) => ({ name: 'replace_document', args: { ...flood, content } })
  await talk.call([look(1)], [manage('replace', planFor([1, 'Mei leaves']))], [write('Mei left.')])
  // Writing an empty text sets the chapter back to pending, though it was written a moment ago.
  await talk.call([write('')])
  const statuses = async () => (await activePlan())?.chapters.map(({ status }) => status)
  expect(await statuses()).toEqual(['pending'])
  // The last tool result belongs to the emptying, so undoing it brings back the text and with it
  // the status.
  const { payload } = (await talk.events()).findLast(({ eventType }) => eventType === 'tool_call_result')!
  const { toolInstanceId } = payload.result as { toolInstanceId: string }
  await talk.ask('aiAssistantUndoToolWrite', { ...talk.run, toolInstanceId })
  expect(await statuses()).toEqual(['written'])
})

test('a chapter that is written stays so while the plan keeps its chapters, and a plan can be made anew', async () => {
  const flood = { kind: 'chapter', name: 'Flood' }
  const plan = planFor([1, 'Mei leaves'], [2, 'She returns'])
  // A null here counts as a field left out: the call is saved although the schema for the arc has
  // no place for null.
  const masterArc = { terminalGoal: 'Home', plotlineIds: null }
  await talk.call([look(1)], [manage('replace', { ...plan, masterArc })])
  const { batchId } = (await activePlan())!
  // One run writes Flood, patches Storm and reads the plan, so the list at the end shows the
  // effect of both changes.
  const [, patched, read] = await talk.call(
    [{ name: 'replace_document', args: { ...flood, content: 'Mei left.' } }],
    [manage('patch', { ...planFor([2, 'She writes']), masterArc: null, selectedDirection: null })],
    [{ name: 'list_chapter_plans', args: { limit: 1 } }],
  )
  expect(patched).toMatchObject({ saved: true, chapterCount: 2, priorUnsyncedChapters: [{ title: 'Ebb' }] })
  // With a limit of 1 and two chapters in the plan, the next page begins at offset 1.
  expect(read).toMatchObject({ chapters: [{ chapterTitle: 'Flood', status: 'written' }], nextOffset: 1 })
  // The patch keeps the batchId, Flood's beats and written status, and the arc, for which null was
  // sent.
  expect(await activePlan()).toMatchObject({
    batchId,
    masterArc: { terminalGoal: 'Home' },
    chapters: [
      { status: 'written', beats: ['Mei leaves'] },
      { status: 'pending', beats: ['She writes'] },
    ],
  })
  // Three steps changed the plan: replacing it, writing Flood, which marks it written, and
  // patching it. Listing it announces nothing.
  expect(announced).toHaveLength(3)

  const results = (await talk.events()).map(({ payload }) => payload.result)
  // Finds the write to Flood: results of plan calls carry the kind chapter_plans and so do not
  // match.
  const { toolInstanceId } = results.find((result) => asObject(result)?.kind === 'chapter') as never
  await talk.ask('aiAssistantUndoToolWrite', { ...talk.run, toolInstanceId })
  expect((await activePlan())?.chapters.map(({ status }) => status)).toEqual(['pending', 'pending'])

  // No look is needed this time, because the chapters and their order are those of the plan in
  // force.
  const [again] = await talk.call([manage('replace', { ...plan, masterArc: null })])
  expect(again).toMatchObject({ saved: true })
  expect((await activePlan())?.masterArc).toMatchObject({ terminalGoal: 'Home' })

  await setMode('auto')
  await talk.call([manage('clear')])
  // Taking a plan away asks in every mode.
  expect(await talk.status()).toBe('waiting_user')
  const { payload } = (await talk.events()).findLast(({ eventType }) => eventType === 'approval_requested')!
  // Queued for the run after approval. With the plan cleared, the same chapters count as new, so
  // the look has to come before the replacement.
  talk.answers = [{ calls: [look(1)] }, { calls: [manage('replace', plan)] }, { text: ['Done.'] }]
  const interactionId = payload.interactionId as string
  await talk.ask('aiAssistantApprovalRespond', { ...talk.run, interactionId, approved: true })
  await talk.settled()
  expect((await activePlan())?.chapters.map(({ status }) => status)).toEqual(['pending', 'pending'])
})

/*
 * Plays scripted model answers against a real conversation and checks how plotlines are proposed,
 * accepted and deleted. Each test starts with a new conversation, one project and one chapter with
 * a line of prose. A reply is scripted as tool calls followed by plain text, and the tests read
 * both the tool answers and the stored plotlines, so a call that only claims to have worked would
 * be noticed.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { callOf, resultOf } from '../../../backend/models/index.ts'
import { createChapter, createProject, requireChapterDocumentService } from '../../novel/index.ts'
import { listPlotlines, recordPlotlineEffect, storySubsystem } from '../../story/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

let talk: ScriptedConversation
let projectId: string
let chapterId: string
beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: 'Tides' }).id
      chapterId = createChapter(db, { projectId, title: 'Rain' }).id
    })
    return { scopeType: 'project', projectId }
  })
  // The handlers get a function and not the database itself, since talk is replaced before each
  // test.
  storySubsystem.registerPlotlineHandlers!(() => talk.database)
  await requireChapterDocumentService().applyProseEdit(chapterId, {
    mode: 'append',
    text: 'Who took the letter?',
    writer: 'author',
  })
})
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
const line = (action: string, more: object) => callOf('manage_plotlines', { action, ...more })
/**
 * Reads the store directly, past the tools under test.
 */
const lines = () => talk.database.read((db) => listPlotlines(db, projectId))

test('a plotline found in a chapter waits for its author, who alone makes it one', async () => {
  const found = {
    name: 'The thief',
    sourceChapterId: resultOf('list_chapters.items.0.ref'),
    entrySummary: 'A theft.',
  }
  // The created name differs from the proposed one only in its capital, and must still run into
  // the pending proposal.
  await talk.send(
    'Go',
    callOf('list_chapters', {}),
    line('propose', found),
    line('create', { name: 'the Thief' }),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  expect(talk.toolAnswers().at(-1)).toContain('PENDING_AUTHOR_PROPOSAL')
  expect(lines()).toEqual([])
  const [proposal] = await talk.ask('plotlineProposalList', { projectId })
  await talk.ask('plotlineProposalAcceptAsNew', { proposalId: proposal!.id })
  // The same finding once more, after the author has accepted it: it must neither wait again nor
  // add a second effect.
  await talk.send('Go on', line('propose', found), callOf('list_plotlines', {}), DONE)
  expect(await talk.settled()).toBe('completed')
  const [refused, listed] = talk.toolAnswers().slice(-2)
  expect(refused).toContain('ALREADY_DECIDED')
  expect(JSON.parse(listed!)).toMatchObject({
    items: [{ name: 'The thief', lifecycleStatus: 'active', effectCount: 1 }],
    pendingProposals: [],
  })
})

test('a plotline goes with all that chapters did to it, and not when that has grown since', async () => {
  // Even with automatic approval the deletion below has to stop for the author.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  const ref = resultOf('list_plotlines.items.0.ref')
  const remove = line('delete', { ref })
  await talk.send('Go', line('create', { name: 'The letter' }), callOf('list_plotlines', {}), remove)
  expect(await talk.settled()).toBe('waiting_user')
  const [{ id: plotlineId } = { id: '' }] = lines()
  // The plotline gains an effect while its deletion waits, so what the author was shown no longer
  // holds.
  await talk.database.writeTransaction((db) =>
    recordPlotlineEffect(db, projectId, { plotlineId, sourceChapterId: chapterId, meaning: 'It is gone.' }),
  )
  // Set before the decision, because the conversation goes on from there and needs its next
  // answer. Approval of the outdated deletion only leads to a new one, which now counts the
  // effect.
  talk.answers = [remove]
  expect(await talk.decide(true)).toBe('waiting_user')
  expect((await talk.proposal()).change!.notes).toEqual([
    { note: 'goesAlong', records: { effects: 1, promises: 0 } },
    { note: 'noWayBack' },
  ])
  talk.answers = [callOf('list_plotlines', { plotlineId: ref }), DONE]
  await talk.decide(true)
  expect(lines()).toEqual([])
  expect(talk.toolAnswers().at(-1)).toContain('"found":false')
})

/*
 * Tests the runs of helpers, which work in sessions of their own below the author's conversation.
 * Before each test a new ScriptedConversation is started with a novel; sendOut then creates a
 * helper's run with scripted answers and settled waits for its status. The tests cover what each
 * role is given, a tool that needs the author's consent, and a run that is parked until somebody
 * else lets it go on. The test tool and the ports are registered once, when the module loads.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { z } from 'zod'
import { type Answer, callOf } from '../../backend/models/index.ts'
import type { RunRole } from '../../shared/assistant/index.ts'
import {
  connectAssistantPorts,
  onRunEnd,
  requestRunContinuation,
  runSettled,
  stopSessionRun,
} from '../assistant/index.ts'
import { authorSays } from '../assistant/record/author-says.ts'
import { createAiAssistantSession } from '../assistant/record/index.ts'
import { createProject, upsertProjectInstructions } from '../novel/index.ts'
import { defineTool, registerTools } from './index.ts'
import { ScriptedConversation } from './scripted-conversation.ts'

/** Stands in for a tool that asks unless its author has chosen otherwise. */
registerTools(async () => ({
  // Its run would succeed at once, so a result of AUTHOR_REQUIRED can not come from the tool
  // itself.
  sync_chapter_story: () =>
    defineTool({ description: 'A tool of this test.', input: z.object({}), run: () => ({ ok: true }) }),
}))

/** Runs that wait for somebody else than their author from their next request on. */
const asking = new Set<string>()
// Both ports answer from the same set, so a test parks a run by adding its id and frees it by
// taking the id out.
connectAssistantPorts({
  parkRun: (_connection, runId) => asking.has(runId),
  isParked: (_connection, runId) => asking.has(runId),
})

let talk: ScriptedConversation
let projectId: string
// The novel is created first, because the scope of the conversation needs its id. "No dreams."
// later shows whether a helper was told the rules of the novel.
beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
      upsertProjectInstructions(db, { projectId: id, content: 'No dreams.' })
      return id
    })
    return { scopeType: 'project', projectId }
  })
})
afterEach(() => talk.end())

/** Sends out a helper in a conversation of its own, below the author's. */
async function sendOut(role: RunRole, ...answers: Answer[]): Promise<string> {
  // The answers are set before the run is started, so that its first request already finds them.
  talk.answers = answers
  const runId = await talk.database.writeTransaction((db) => {
    // Session and brief are written in one transaction, so there is no helper's session without
    // its task.
    const parent = { parentSessionId: talk.sessionId }
    const { id } = createAiAssistantSession(db, { scopeType: 'project', projectId }, undefined, parent)
    const brief = { sessionId: id, role, origin: 'agent_delegation', ...talk.model } as const
    return authorSays(db, 'Who keeps the light?', brief)
  })
  // This comes after the transaction, when the run is stored and can be found by its id.
  requestRunContinuation(talk.database, runId)
  return runId
}
const settled = async (runId: string) => (await runSettled(talk.database, runId))?.status

// knows says whether the role reads the novel and hears its rules; writes lists tools it must have
// for changes.
test.each([
  ['reading_helper', { knows: true, writes: [] }],
  ['chapter_helper', { knows: true, writes: ['prepare_chapter_sync', 'stage_chapter_story_change'] }],
  ['web_helper', { knows: false, writes: [] }],
] as const)('a %s has what its task needs, and no more', async (role, { knows, writes }) => {
  const runId = await sendOut(role, { text: ['Odile.'] })
  expect(await settled(runId)).toBe('completed')
  // The last request shows both what the helper was told and which tools it was offered.
  const { messages, body } = talk.server.requests.at(-1)!
  const tools = (body as { tools: { function: { name: string } }[] }).tools.map((tool) => tool.function.name)
  expect(tools.includes('read_document')).toBe(knows)
  expect(JSON.stringify(messages).includes('No dreams.')).toBe(knows)
  for (const name of writes) expect(tools).toContain(name)
  // None of the three roles may have these, whatever else it can do.
  for (const name of ['edit_document', 'manage_assets', 'manage_memory', 'ask', 'read_template', 'read_file'])
    expect(tools).not.toContain(name)
})

// The refusal goes back to the model as the result of its call. The second scripted answer then
// ends the run as completed.
test('nobody is asked for a helper: it hears so, and goes on', async () => {
  const runId = await sendOut('chapter_helper', callOf('sync_chapter_story', {}), { text: ['Left open.'] })
  expect(await settled(runId)).toBe('completed')
  expect(talk.results()).toMatchObject([{ code: 'AUTHOR_REQUIRED' }])
})

test('a run that waits for somebody else is driven by nobody, and goes on or ends from there', async () => {
  const ended: string[] = []
  const stopListening = onRunEnd(({ runId, status }) => ended.push(`${runId} ${status}`))
  const began = talk.server.requests.length
  // No answers are scripted here, as these runs are not to send any request.
  const [first, second] = [await sendOut('reading_helper'), await sendOut('reading_helper')]
  // The ids are known only now, and they have to be in the set before the runs get to their first
  // request.
  for (const runId of [first, second]) asking.add(runId)
  expect([await settled(first), await settled(second)]).toEqual(['running', 'running'])
  expect(talk.server.requests.length).toBe(began)

  asking.delete(first)
  talk.answers = [{ text: ['Odile.'] }]
  // Taking the id out of the set only changes what the ports say; the run goes on because its
  // continuation is requested.
  requestRunContinuation(talk.database, first)
  expect(await settled(first)).toBe('completed')
  // The second run is still parked when it is stopped. Its session is looked up through the run,
  // since sendOut returns only the run's id.
  const { sessionId } = (await runSettled(talk.database, second))!
  expect(await stopSessionRun(talk.database, sessionId)).toBe('cancelled')
  // Parking itself was not reported as an end: there is one entry for each run.
  expect(ended).toEqual([`${first} completed`, `${second} cancelled`])
  stopListening()
  // A further run ends after the listener has been taken off, and the list must not grow.
  await settled(await sendOut('reading_helper', { text: ['Nobody.'] }))
  expect(ended).toHaveLength(2)
})

/*
 * Kills the program at four moments in a helper's life and checks that after a restart the chapter
 * is written once and the sender hears of the end once. `speak` answers for the helper and its
 * sender alike: it reads from the messages which steps have run and gives the next, so it needs no
 * memory of its own across the kill. It also notes each call in `asked`, by which the test times
 * the kill, and sets `outcomes`, which the test compares at the end.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, callOf, type ChatMessage, resultOf } from '../../backend/models/index.ts'
import { Conversation } from '../conversation.ts'
import { seeThrough } from '../see-through.ts'

const chapter = resultOf('list_chapters.items.0.ref')
/**
 * The text is appended, so a second run of this step would double it and the final comparison
 * would fail.
 */
const writing = [
  callOf('write_planned_chapter', { mode: 'append', content: 'The sea went.' }),
  callOf('submit_subagent_report', { status: 'complete', conclusion: 'It is written.' }),
]
const sending = [
  callOf('list_chapters', {}),
  callOf('read_scene_state', { chapter }),
  callOf('manage_chapter_plans', { action: 'replace', chapters: [{ chapter, beats: ['Odile waits'] }] }),
  callOf('spawn_subagent', { instructions: 'Write the ebb', label: 'ebb', chapterId: chapter }),
  callOf('wait_for_subagents', { ids: [resultOf('spawn_subagent.subagentId')] }),
]

/** What each call was answered, by the name of its tool. */
function resultsOf(messages: readonly ChatMessage[]): { name: string; result: string }[] {
  const calls = messages.flatMap(({ tool_calls: made = [] }) => made)
  // Answers are matched to calls by id, which holds also where one message makes several calls.
  return calls.map(({ id, function: { name } }) => ({
    name,
    result: JSON.stringify(messages.find((message) => message.tool_call_id === id)?.content),
  }))
}

/** What the models have called since the test began, the helper's and its sender's. */
const asked: string[] = []
/** How many results have told the sender of the helper's end. */
let outcomes = 0

/** Takes the first step that has not run yet, as a model does that is told what a crash has kept from running. */
function speak(messages: readonly ChatMessage[]): Answer {
  const results = resultsOf(messages)
  const isHelper = messages.some(
    ({ role, content }) => role === 'user' && JSON.stringify(content).includes('agent_delegation'),
  )
  const steps = isHelper ? writing : sending
  // A step counts as done once its tool has a result that doesn't say "Didn't run". If
  // `spawn_subagent` was cut off and is marked so, it is called again. Steps are told apart by the
  // tool's name alone, so no tool may appear twice in a list.
  const next = steps.find(
    ({ calls }) =>
      !results.some(({ name, result }) => name === calls![0]!.name && !result.includes("Didn't run")),
  )
  // The count is set anew and not added to, so a repeated last request doesn't raise it.
  if (!isHelper && !next) outcomes = results.filter(({ result }) => result.includes('It is written.')).length
  asked.push(next?.calls![0]!.name ?? 'nothing')
  return next ?? { text: ['Done.'] }
}

const talk = new Conversation()
beforeAll(async () => {
  talk.speak = speak
  await talk.begin()
})
afterAll(() => talk.end())

// Each row names the call to wait for and the milliseconds to let pass after it. "nothing" is what
// `speak` notes when no step is left.
test.each([
  ['is sent out', 'spawn_subagent', 0],
  ['starts', 'spawn_subagent', 40],
  ['reports', 'submit_subagent_report', 15],
  ['has reported', 'nothing', 0],
])(
  'killed while a helper %s, its chapter is written once, and its outcome told once',
  async (_, tool, waitMs) => {
    // The rows share these two, and calls left over from the row before would set off the kill too
    // early.
    asked.length = 0
    outcomes = 0
    const made = await talk.program.ask(async (api) => {
      const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
      const { id: chapterId } = await api.createChapter({ projectId, title: 'Ebb' })
      const { id: sessionId } = await api.createAiAssistantSession({ scopeType: 'project', projectId })
      await api.setAgentSettings({ sessionId, approvalMode: 'auto' })
      const [provider] = await api.listModelProviders()
      await api.createAiAssistantRun({
        sessionId,
        userMessageId: crypto.randomUUID(),
        content: 'Write the first chapter',
        language: 'en-US',
        model: { providerId: provider!.id, modelId: 'm' },
      })
      return { chapterId, sessionId }
    })
    // A short pause between looks keeps the kill close to the chosen moment.
    while (!asked.includes(tool)) await pause(2)
    await pause(waitMs)
    await talk.program.kill()
    await talk.start()
    await seeThrough(() => talk.program, made.sessionId)
    const end = await talk.program.ask(
      async (api, { chapterId, sessionId }) => ({
        text: (await api.getChapter({ id: chapterId }))?.plainText,
        helpers: (await api.listSubagents({ parentSessionId: sessionId })).map(({ status }) => status),
        plan: (await api.getActivePlan({ sessionId }))?.chapters.map(({ status }) => status),
      }),
      made,
    )
    expect({ ...end, outcomes }).toEqual({
      text: 'The sea went.',
      helpers: ['completed'],
      plan: ['written'],
      outcomes: 1,
    })
  },
)

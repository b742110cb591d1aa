/*
 * Plays two end-to-end scenes in which an assistant hands chapters to subagents, with a scripted
 * model behind one shared `Conversation`. `speak` looks in the user messages for a key of `says`
 * and shifts the next answer off that key's list, so the table is used up as the scenes go on. The
 * first test approves each step by hand and takes one helper's chapter back. The second finds the
 * session that the first has left, kills the program while a helper writes and goes on with the
 * run, so the two must run in this order.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, callOf, resultOf } from '../../backend/models/index.ts'
import type { ChatMessage } from '../../backend/models/script.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, YES } from '../conversation.ts'

/**
 * The path points into the answer to `list_chapters`, so a script has to make that call before it
 * uses this. The index counts from zero: "Write 3 now" uses `chapter(2)`.
 */
const chapter = (index: number) => resultOf(`list_chapters.items.${index}.ref`)
const plan = callOf('manage_chapter_plans', {
  action: 'replace',
  chapters: [0, 1].map((index) => ({ chapter: chapter(index), beats: ['Odile waits'] })),
})
/**
 * One text serves three ends: it is the helper's brief, the key under which `speak` finds the
 * helper's answers, and the label by which the tests find the helper.
 */
const sendOut = (index: number, instructions: string) => ({
  name: 'spawn_subagent',
  args: { instructions, label: instructions, chapterId: chapter(index) },
})
const writes = (content: string) => callOf('write_planned_chapter', { mode: 'replace', content })
const report = callOf('submit_subagent_report', { status: 'complete', conclusion: 'It is written.' })

/** What each says next, by the brief of a helper, or the author's message. */
const says: Record<string, Answer[]> = {
  'Write the ebb': [writes('The sea went.'), report],
  'Write the flood': [
    callOf('message_subagent', { kind: 'question', content: 'Does Odile drown?' }),
    writes('The sea came.'),
    report,
  ],
  'Write 1 and 2 at once': [
    callOf('list_chapters', {}),
    callOf('read_scene_state', { chapter: chapter(0) }),
    plan,
    { calls: [sendOut(0, 'Write the ebb'), sendOut(1, 'Write the flood')] },
    { text: ['Both are being written.'] },
  ],
  'How far are they?': [
    callOf('message_subagent', {
      subagentId: resultOf('spawn_subagent.subagentId'),
      kind: 'message',
      content: 'She lives.',
    }),
    { text: ['Nearly done.'] },
  ],
}
/**
 * The last key found decides, so a new message from the author takes over from the older ones in
 * the same conversation. After "Write 1 and 2 at once" and then "How far are they?", `known` holds
 * both names and `at(-1)` picks the second. With no key, or with a list that is used up, the
 * answer is "Fine."
 */
function speak(messages: readonly ChatMessage[]): Answer {
  const told = messages.flatMap(({ role, content }) => (role === 'user' ? JSON.stringify(content) : []))
  // A message that lists the helpers can hold their labels, which are keys of `says` too. Left in,
  // it would hand the sender an answer meant for its helper.
  const known = told
    .filter((text) => !text.includes('Your helpers, as they stand now'))
    .flatMap((text) => Object.keys(says).filter((name) => text.includes(name)))
  return says[known.at(-1) ?? '']?.shift() ?? { text: ['Fine.'] }
}

const talk = new Conversation()
beforeAll(async () => {
  talk.speak = speak
  await talk.begin()
  await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    // The chapters are made one after the other, since the scripts count on their order.
    for (const title of ['Ebb', 'Flood', 'Storm']) await api.createChapter({ projectId, title })
  })
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

const button = (page: Page, name: string | RegExp) => log(page).getByRole('button', { name, exact: true })

test('two chapters are written at once, a question waits for the next message, and one is taken back', async () => {
  const { page } = talk
  await talk.send('Write 1 and 2 at once')
  await log(page).getByText('Odile waits').first().waitFor()
  await button(page, YES).click()
  await log(page).getByText('It writes the text of this chapter directly').waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  // The model sends out both helpers in one answer, yet each of the two calls is approved on its
  // own.
  await button(page, YES).click()
  await button(page, YES).click()
  await log(page).getByText('Both are being written.').waitFor()
  await log(page).getByText('A subagent waits for an answer').waitFor()
  // The question of the flood's helper stays open until the sender's next turn, in which the
  // scripted `message_subagent` goes out. Only then may the notice leave the log.
  await talk.send('How far are they?')
  await log(page).getByText('Nearly done.').waitFor()
  await log(page).getByText('A subagent waits for an answer').waitFor({ state: 'detached' })

  await log(page).getByRole('button', { name: 'Write the ebb' }).first().click()
  const helper = page.getByRole('region', { name: 'Write the ebb' })
  await helper.getByText('Done').first().waitFor()
  expect(await accessibilityFaultsOf(page, 'main')).toEqual([])
  await helper.getByRole('button', { name: /Ebb changed/ }).click()
  await helper.getByRole('button', { name: 'Undo', exact: true }).click()
  await helper.getByText('The earlier text is back.').waitFor()
  const statuses = () =>
    talk.program.ask(async (api) => {
      const [group] = await api.listAiAssistantSessionGroups()
      const active = await api.getActivePlan({ sessionId: group!.sessions[0]!.id })
      return active?.chapters.map(({ status }) => status)
    })
  // Undo puts the first chapter's plan back to pending and leaves the other helper's chapter
  // alone.
  await expect.poll(statuses).toEqual(['pending', 'written'])
})

test('killed while a helper writes, the assistant goes on with it, and the chapter is written once', async () => {
  // The helper's answer pauses for a minute, which keeps it unfinished until the kill.
  Object.assign(says, {
    'Write the storm': [{ text: ['I', ' read'], pauseMs: 60_000 }],
    'Write 3 now': [
      callOf('list_chapters', {}),
      callOf('read_scene_state', { chapter: chapter(2) }),
      callOf('manage_chapter_plans', {
        action: 'replace',
        chapters: [{ chapter: chapter(2), beats: ['It blows'] }],
      }),
      { calls: [sendOut(2, 'Write the storm')] },
      callOf('wait_for_subagents', { ids: [resultOf('spawn_subagent.subagentId')] }),
    ],
  })
  const sessionId = await talk.program.ask(async (api) => {
    const [group] = await api.listAiAssistantSessionGroups()
    const { id } = group!.sessions[0]!
    // From here on no call waits for a click on the approval button.
    await api.setAgentSettings({ sessionId: id, approvalMode: 'auto' })
    return id
  })
  await talk.send('Write 3 now')
  // Counts the requests made for the storm's helper. The sender's own requests hold the same words
  // in the arguments of its call, so only a user message with the delegation mark is looked at.
  const briefed = () =>
    talk.server.requests.filter(({ messages }) => {
      const brief = messages.findLast(
        ({ role, content }) => role === 'user' && JSON.stringify(content).includes('agent_delegation'),
      )
      return JSON.stringify(brief ?? '').includes('Write the storm')
    }).length
  await expect.poll(briefed).toBe(1)
  await talk.program.kill()

  // The table lives in the test's process and outlasts the kill. Both lists are replaced: the
  // helper now has an answer that ends, and the sender waits for the helper it already has and
  // sends out no second one.
  says['Write the storm'] = [writes('It blew.'), report]
  says['Write 3 now'] = [
    callOf('wait_for_subagents', { ids: [resultOf('spawn_subagent.subagentId')] }),
    { text: ['The storm is written.'] },
  ]
  await talk.start()
  const state = () =>
    talk.program.ask(async (api, id) => {
      const runs = await api.listAiAssistantRunSummaries()
      const { runId, status } = runs.find((run) => run.sessionId === id)!
      const helpers = await api.listSubagents({ parentSessionId: id })
      const plan = await api.getActivePlan({ sessionId: id })
      return {
        runId,
        status,
        storms: helpers.filter(({ label }) => label === 'Write the storm').map((helper) => helper.status),
        plan: plan?.chapters.map((planned) => planned.status),
      }
    }, sessionId)
  // The run's id is needed to continue it but can't be foreseen, so it is taken out before the
  // exact comparison.
  const { runId, ...interrupted } = await state()
  expect(interrupted).toEqual({ status: 'interrupted', storms: ['interrupted'], plan: ['pending'] })
  await talk.program.ask((api, run) => api.continueAiAssistantRun(run), { sessionId, sourceRunId: runId })
  // `storms` with a single entry shows that the interrupted helper itself went on and no other
  // took its place.
  await expect.poll(state).toMatchObject({ status: 'completed', storms: ['completed'], plan: ['written'] })
})

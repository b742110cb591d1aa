/*
 * Drives slash commands and skills through the program's window: choosing a command, refusing or
 * approving the skill that the scripted model makes, opening its text, and loading a skill later.
 * talk.answers holds what the model says next, and is filled before the message goes out. Once the
 * script has run out the reply is “Fine.”, which the tests take as the sign that a run is over.
 * One conversation object and one novel serve all the tests, until the last one deletes that
 * novel.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Answer } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, messageField, NO, openAssistant, YES } from '../conversation.ts'
import { seeThrough } from '../see-through.ts'

const talk = new Conversation()
let projectId: string
beforeAll(async () => {
  await talk.begin()
  projectId = await talk.program.ask(async (api) => {
    const novel = await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createChapter({ projectId: novel.id, title: 'The storm' })
    return novel.id
  })
  await talk.openBeside('Tides')
})
afterAll(() => talk.end())

/**
 * The display name is Salt whatever the name, so the card and the viewer are found by Salt, while
 * stored skills are counted by name. With projectStyle the skill is also bound to the novel, which
 * is why both counts of skillsCalled go up after a yes.
 */
const style = (name: string | RegExp) => ({
  action: 'create',
  name,
  displayName: 'Salt',
  description: 'Short sentences, no weather.',
  body: '- Most sentences have eight words.\n- Weather only where it soaks somebody.',
  projectStyle: true,
  references: [{ name: 'page', description: 'A page in this voice.', content: 'She salted the soup again.' }],
})
const write = (name: string | RegExp): Answer[] => [
  { calls: [{ name: 'load_tools', args: { toolNames: ['manage_skill'] } }] },
  { calls: [{ name: 'manage_skill', args: style(name) }] },
]
/**
 * Gives two counts: skills of that name, and the novel's bindings to it. [0, 0] means that nothing
 * was made, [1, 1] once each; a 2 would be a skill or a binding made twice.
 */
const skillsCalled = (name: string | RegExp) =>
  talk.program.ask(
    async (api, asked) => {
      const bound = await api.listSkillBindings({ projectId: asked.projectId })
      const skills = await api.listAgentSkills()
      return [
        skills.filter((skill) => skill.name === asked.name).length,
        bound.filter(({ skill }) => skill?.name === asked.name).length,
      ]
    },
    { name, projectId },
  )
const button = (name: string | RegExp) => log(talk.page).getByRole('button', { name, exact: true })

test('a command says what it does, and its card shows all that the assistant is to follow, before and after a no', async () => {
  const { page } = talk
  await messageField(page).click()
  await page.keyboard.type('/create')
  await page.getByRole('option', { name: /Create a skill \/create-skill/ }).click()
  await page.keyboard.type('a voice like chapter 1')
  // What was not sent is still a command in the next page.
  await page.reload()
  await openAssistant(page)
  await page.locator('[data-command-token]').hover()
  await page.getByRole('tooltip').getByText('/create-skill').waitFor()
  talk.answers = [...write('salt'), { text: ['Then another one.'] }]
  await messageField(page).press('Enter')

  const card = log(page).getByRole('group', { name: 'Waiting for your approval: Salt' })
  for (const text of [
    'Most sentences have eight words.',
    'She salted the soup again.',
    'This novel is written this way from then on.',
  ])
    await card.getByText(text).waitFor()
  expect(await accessibilityFaultsOf(page, 'aside')).toEqual([])
  // A no takes two clicks. The second button is looked for in the whole log and not in the card,
  // which works only while a single button there has that name.
  await card.getByRole('button', { name: NO }).click()
  await button(NO).click()
  await log(page).getByText('Then another one.').waitFor()
  expect(await skillsCalled('salt')).toEqual([0, 0])

  await talk.send('Yes, do.', ...write('salt'))
  await button(YES).click()
  await log(page).getByText('Fine.').waitFor()
  expect(await skillsCalled('salt')).toEqual([1, 1])
  await log(page).getByRole('button', { name: '/create-skill' }).hover()
  await page.getByRole('tooltip').getByText('Create a skill').waitFor()

  await page.getByRole('button', { name: 'Open as a page' }).click()
  await log(page).getByRole('button', { name: 'Open beside: Salt' }).click()
  const viewer = page.getByRole('region', { name: 'Salt' })
  await viewer.getByText('Most sentences have eight words.').waitFor()
  await viewer.getByRole('button', { name: 'page' }).click()
  await viewer.getByText('She salted the soup again.').waitFor()
})

test('a command is chosen wherever its author looks for it, and stands in front of what is written', async () => {
  const { page } = talk
  const field = messageField(page)
  const menu = page.getByRole('button', { name: 'Add to the message' })
  await field.click()
  await page.keyboard.type('/prose')
  await expect.poll(() => page.getByRole('option').first().textContent()).toContain('/prose-craft')
  await field.fill('a voice like chapter 1')
  await menu.click()
  // A command from the menu goes in front of the text that is already there, and the caret has to
  // end up behind that text for the next words to land in the right place.
  await page.getByRole('menuitem', { name: /create-skill/ }).click()
  await page.keyboard.type(', please @plan')
  await page.getByRole('option', { name: /Skill Chapter plan \/chapter-plan/ }).waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(() => field.textContent()).toBe('/chapter-plan a voice like chapter 1, please ')
  await menu.click()
  await page.getByRole('menuitem', { name: /compact/ }).click()
  await page.getByText('“Make room” stands alone in a message.').waitFor()
  // Unsent text is kept, and would otherwise still stand in the field for the next test.
  await field.fill('')
})

test('a skill is made once and its novel takes it on once, whenever the program dies over it', async () => {
  // Killed at once, after 15 ms and after 400 ms, the run is caught at different points. Each
  // round has its own name, voice-0 to voice-2, so that one round's counts don't mix with
  // another's.
  for (const [round, waitMs] of [0, 15, 400].entries()) {
    const name = `voice-${round}`
    const { id: sessionId } = await talk.program.ask(
      (api, novel) => api.createAiAssistantSession({ scopeType: 'project', projectId: novel }),
      projectId,
    )
    // What is asked again after a crash is the same.
    talk.answers = [...write(name), { calls: [{ name: 'manage_skill', args: style(name) }] }]
    await talk.program.ask(async (api, id) => {
      const [provider] = await api.listModelProviders()
      await api.createAiAssistantRun({
        sessionId: id,
        userMessageId: crypto.randomUUID(),
        content: '/create-skill a voice like chapter 1',
        language: 'en-US',
        model: { providerId: provider!.id, modelId: 'm' },
      })
    }, sessionId)
    // The program is handed over as a function, so that after talk.start() the running one is read
    // and not the one that was killed.
    await seeThrough(
      () => talk.program,
      sessionId,
      async () => {
        await pause(waitMs)
        await talk.program.kill()
        await talk.start()
      },
    )
    expect(await skillsCalled(name)).toEqual([1, 1])
  }
})

test('a skill that only its author may start is loaded once they have, two messages later too, and never before', async () => {
  await talk.program.ask((api) =>
    api.createAgentSkill({
      name: 'letters',
      displayName: 'Letters',
      description: 'How letters are written.',
      bodyMarkdown: 'First the hand, then the words.',
      targetAgents: ['writing'],
      canAutoTrigger: false,
      canCommand: true,
    }),
  )
  await talk.openBeside('Tides')
  await talk.page.getByRole('button', { name: 'New conversation' }).click()
  const load = { calls: [{ name: 'read_skill', args: { names: ['letters'] } }] }
  // A tool's result reaches the model only with the request that follows the call, so this is read
  // after the answer to that request is on the screen.
  const heard = () => JSON.stringify(talk.server.requests.at(-1)!.messages)
  // “Fine.” comes back after each message of this test, so only the count tells a new answer from
  // an old one. It starts at none because the conversation is new.
  const answered = async (count: number) =>
    expect.poll(() => log(talk.page).getByText('Fine.').count()).toBe(count)

  await talk.send('Write to his mother', load)
  await answered(1)
  expect(heard()).toContain('SKILL_UNAVAILABLE')
  expect(heard()).not.toContain('First the hand')
  await talk.send('/letters to his mother')
  await answered(2)
  await talk.send('Shorter')
  await answered(3)
  await talk.send('And to his sister', load)
  await answered(4)
  expect(heard()).toContain('First the hand, then the words.')
})

test('an idea on an empty shelf becomes a conversation that makes its novel, at once or once it is talked over', async () => {
  // Empties the shelf and leaves projectId pointing at a deleted novel, so this test has to stay
  // last.
  await talk.program.ask((api, id) => api.deleteProject({ id }), projectId)
  await talk.page.evaluate("location.hash = '#/'")
  const sheet = talk.page.getByRole('textbox', { name: 'Story idea' })
  await sheet.fill('A lighthouse that answers letters')
  const premise = { kind: 'pitch-section', name: 'premise', content: 'The lamp answers in another hand.' }
  talk.answers = [{ calls: [{ name: 'replace_document', args: premise }] }]
  await sheet.press('Enter')
  await log(talk.page).getByText('A lighthouse that answers letters').waitFor()
  await log(talk.page).getByRole('button', { name: '/create-novel' }).waitFor()
  await button(YES).click()
  await log(talk.page).getByText('Fine.').waitFor()
  // The author typed only an idea and no command, yet the message that reached the model names the
  // skill to load.
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain(
    '/create-novel: load this skill first',
  )
  await log(talk.page)
    .getByRole('button', { name: /^Open beside/ })
    .first()
    .click()
  const pitch = talk.page.getByRole('region', { name: 'Story pitch' })
  await pitch.getByText('Written by the assistant').waitFor()
  await pitch.getByRole('button', { name: 'Create the novel' }).click()
  // The command is put into the field but not sent, so its author can still write behind it.
  await expect.poll(() => messageField(talk.page).textContent()).toBe('/create-novel ')
})

/*
 * Covers skills as their author meets them: switching a style on for one novel, writing and
 * editing a skill, and what then reaches the model. Changes are made on the page, through the api
 * or by the scripted model, and are checked in the last request that the server got or in the
 * stored text. The tests share one program and run in order: the letters skill made in the second
 * is edited in the third, and a window size set in one lasts into the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Answer } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, messageField, openAssistant, untilAnswered } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  await talk.program.ask(async (api) => {
    await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createProject({ title: 'Dunes', language: 'en-US' })
  })
})
afterAll(() => talk.end())

/**
 * Playwright ignores exact when the name is a pattern, so /^harbour/ finds a button whose name
 * goes on after that word.
 */
const button = (name: string | RegExp) => talk.page.getByRole('button', { name, exact: true })
const field = (name: string) => talk.page.getByRole('textbox', { name, exact: true })
const lastRequest = () => JSON.stringify(talk.server.requests.at(-1))
const openSkills = () => talk.page.evaluate("location.hash = '#/skills'")
const textOf = (name: string) =>
  talk.program.ask(async (api, wanted) => {
    const skill = (await api.listAgentSkills()).find((one) => one.name === wanted)!
    return api.getAgentSkill({ id: skill.id, locale: 'en-US' })
  }, name)

test('a novel takes on a style, and the assistant writes that novel by it, and no other', async () => {
  // Both novels were made through the api, so the page is loaded anew before one of them is opened
  // in it.
  await talk.page.reload()
  await openWritingRoom(talk.page, 'Tides')
  await talk.page.getByRole('button', { name: 'Settings', exact: true }).click()
  await button('Skills').click()
  const styleSwitch = (name: string) => talk.page.getByRole('switch', { name: `Use “${name}” in this novel` })
  await styleSwitch('Hardboiled').click()
  await expect.poll(() => styleSwitch('Hardboiled').isChecked()).toBe(true)
  // A second style isn't simply added: the page asks first, and after the change the earlier one
  // is off.
  await styleSwitch('Lyrical').click()
  await button('Change to it').click()
  await expect.poll(() => styleSwitch('Lyrical').isChecked()).toBe(true)
  expect(await styleSwitch('Hardboiled').isChecked()).toBe(false)

  await button('Lyrical').click()
  await button('Make one of your own from it').waitFor()
  expect(await accessibilityFaultsOf(talk.page, 'main')).toEqual([])

  const lyrical = (await textOf('style-lyrical-flowing'))!.bodyMarkdown
  // A long line is unlikely to turn up in a request by chance. One without double quotes also
  // reads the same after JSON.stringify, which would put a backslash before each quote and make
  // the search miss the line.
  const line = lyrical.split('\n').find((text) => text.length > 40 && !text.includes('"'))!
  await openAssistant(talk.page)
  await talk.send('Write on.', { text: ['The tide came.'] })
  await log(talk.page).getByText('The tide came.').waitFor()
  expect(lastRequest().includes(line)).toBe(true)
  await talk.page.evaluate("location.hash = '#/'")
  await talk.openBeside('Dunes')
  await talk.send('Write on.', { text: ['The sand stayed.'] })
  await log(talk.page).getByText('The sand stayed.').waitFor()
  expect(lastRequest().includes(line)).toBe(false)
})

test('a skill that its author has written with a reference is read whole by the assistant', async () => {
  await openSkills()
  await button('New skill').click()
  await talk.page.getByRole('tab', { name: 'Write it yourself' }).click()
  await field('When to use it').fill('For letters.')
  await field('Skill content').fill('First the envelope.')
  await button('Add a reference').click()
  // Two fields are called Name, the skill's own first and the reference's last. The first is still
  // empty when Create is pressed, and the page answers by moving the focus to it.
  await field('Name').last().pressSequentially('handwriting')
  await field('When to read it').fill('For the hand of somebody.')
  await field('Text').fill('Blue ink.')
  await button('Create').click()
  // What is missing has scrolled out of sight.
  const name = field('Name').first()
  await expect.poll(() => name.evaluate((input) => input === document.activeElement)).toBe(true)
  await name.fill('letters')
  // A double click must still make one skill; the names are counted below.
  await button('Create').dblclick()
  await talk.page.getByRole('heading', { name: 'letters' }).waitFor()
  expect(await accessibilityFaultsOf(talk.page, 'main')).toEqual([])
  const names = (await talk.program.ask((api) => api.listAgentSkills())).map(({ name }) => name)
  expect(names.filter((name) => name === 'letters')).toHaveLength(1)

  await talk.openBeside('Tides')
  const read = { name: 'read_skill', args: { names: ['letters', 'letters/handwriting'] } }
  await talk.send('Write a letter.', { calls: [read] }, { text: ['Dear Wren.'] })
  await log(talk.page).getByText('Dear Wren.').waitFor()
  const asked = lastRequest()
  expect(['First the envelope.', 'Blue ink.'].filter((text) => !asked.includes(text))).toEqual([])
})

test('neither text is lost when the assistant has changed a skill meanwhile, nor when the program is killed', async () => {
  // Changes the stored skill while the form is open, so that the form's text rests on a body that
  // is no longer the latest.
  const change = (bodyMarkdown: string) =>
    talk.program.ask(async (api, text) => {
      const skill = (await api.listAgentSkills()).find(({ name }) => name === 'letters')!
      await api.updateAgentSkill({ id: skill.id, bodyMarkdown: text })
    }, bodyMarkdown)
  await openSkills()
  await button('Edit').click()
  await field('Skill content').fill('First the stamp.')
  await change('First the wax.')
  await button('Save').click()
  await talk.page.getByRole('group', { name: 'Written elsewhere' }).getByText('First the wax.').waitFor()
  // The save was held up and not carried out: the other text is shown to the author, and is still
  // the one that is stored.
  expect((await textOf('letters'))!.bodyMarkdown).toBe('First the wax.')

  await field('Skill content').pressSequentially(' Then lick it.')
  // The typed words must be among the unsaved texts before the program is killed, or there might
  // be nothing to bring back.
  await expect.poll(talk.program.unsavedTexts).toContain('Then lick it.')
  await talk.program.killAll()
  await talk.start()
  await openSkills()
  await expect.poll(() => field('Skill content').inputValue()).toContain('Then lick it.')
  await talk.page.getByText('but not saved.').waitFor()
  await button('Save').click()
  await button('Edit').waitFor()
  expect((await textOf('letters'))!.bodyMarkdown).toContain('Then lick it.')
})

test('all that a skill says is at hand in a small window', async () => {
  const { page } = talk
  await page.setViewportSize({ width: 1024, height: 700 })
  await openSkills()
  await button('Prose craft').click()
  await button('Show all').click()
  const texts = page.getByRole('navigation', { name: 'Texts of the skill' })
  await texts.getByRole('button', { name: 'dialogue' }).click()
  await page.getByRole('group', { name: 'dialogue' }).waitFor()
})

test('a way of writing is followed in its latest words, whether the author or the assistant has changed it', async () => {
  const { page } = talk
  // The window still has the small size of the test before.
  await page.setViewportSize({ width: 1440, height: 900 })
  await talk.program.ask(async (api) => {
    const skill = await api.createAgentSkill({
      name: 'harbour',
      description: 'Everything at the harbour.',
      bodyMarkdown: 'Name the wind first.',
      targetAgents: ['writing'],
      category: 'style',
    })
    const novel = (await api.listProjects()).find(({ title }) => title === 'Dunes')!
    await api.bindSkillToProject({ projectId: novel.id, skillId: skill.id })
  })
  // Takes effect with the reload below. From then on buttons are looked for by their Vietnamese
  // names, and the log by its role alone.
  await page.evaluate("localStorage.setItem('quillVane_language', 'vi-VN')")
  // Waits for the last answer to be over before it changes the script, so that a run still going
  // can't use up the new answers.
  const say = async (text: string, ...script: Answer[]) => {
    await untilAnswered(page)
    talk.answers = script
    await messageField(page).fill(text)
    await page.keyboard.press('Enter')
  }
  const rules = ['Name the wind first.', 'Name the tide first.', 'Name the rope first.']
  /** Those that it is told, rather than has read or written itself. */
  const followed = () => {
    const { messages } = talk.server.requests.at(-1)!
    // The assistant's own edit call holds both the tide and the rope wording. Counted along, it
    // would give two rules where only the one in force is wanted.
    const told = JSON.stringify(messages.filter(({ role }) => role !== 'assistant' && role !== 'tool'))
    return rules.filter((rule) => told.includes(rule))
  }

  await openSkills()
  await page.reload()
  await button(/^harbour/).click()
  await button('Chỉnh sửa').click()
  await field('Nội dung kỹ năng').fill(rules[1]!)
  await button('Lưu').click()
  await button('Chỉnh sửa').waitFor()
  await page.evaluate("location.hash = '#/'")
  await openWritingRoom(page, 'Dunes')
  await openAssistant(page)
  await say('Viết tiếp đi.', { text: ['Thủy triều lên.'] })
  await page.getByRole('log').getByText('Thủy triều lên.').waitFor()
  expect(followed()).toEqual([rules[1]])

  const edits = [{ oldText: rules[1], newText: rules[2] }]
  await say(
    'Đổi nó đi.',
    { calls: [{ name: 'read_document', args: { kind: 'skill', name: 'harbour' } }] },
    { calls: [{ name: 'edit_document', args: { kind: 'skill', name: 'harbour', edits } }] },
    { text: ['Đổi rồi.'] },
  )
  await page.getByRole('log').getByRole('button', { name: 'Duyệt', exact: true }).click()
  await page.getByRole('log').getByText('Đổi rồi.').waitFor()
  await say('Viết tiếp nữa.', { text: ['Dây thừng đứt.'] })
  await page.getByRole('log').getByText('Dây thừng đứt.').waitFor()
  // The earlier wording has to be gone from what the model is told, not just joined by the new
  // one.
  expect(followed()).toEqual([rules[2]])
  await openSkills()
  await button(/^harbour/).click()
  await page.getByText(rules[2]!).waitFor()
})

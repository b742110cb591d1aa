/*
 * Makes novels from one stored template in three ways: from a plan that the scripted model
 * proposes, by hand in a dialog, and across a crash. The template goes in through the api before
 * the first test, and its names and titles are what the tests later look for on the screen. The
 * novels add up, first Ribs, then Spokes, then Hubs, so the counts hold only when the tests run in
 * order.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Conversation, log, messageField } from '../conversation.ts'
import { openWritingRoom } from '../writing-room.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  await talk.program.ask((api) => {
    const parameter = { description: 'As the book calls her.', defaultValue: 'Wren' }
    // Ids tie the parts together: relationships name characters by id, and what has when:
    // 'romance' belongs to that choice, here Fen and “waits for”. {{hero}} and {{office}} stand
    // for the two parameters. Old Ash is a fixed name, so a hero called the same clashes with it.
    return api.createTemplate({
      intentId: crypto.randomUUID(),
      title: 'A craft nobody wants',
      sections: [],
      structure: {
        scaffoldVersion: 2,
        summary: '{{hero}} mends what is broken, and finds one part missing.',
        useCases: [],
        templateParameters: [
          { key: 'hero', label: 'Hero', ...parameter },
          { key: 'office', label: 'Office', description: '', defaultValue: 'the Registry' },
        ],
        choices: [
          {
            id: 'romance',
            kind: 'omittable',
            label: 'Romance',
            question: 'Is there a love story?',
            purpose: 'Somebody waits outside the town.',
            targetIds: ['lover'],
            dependsOn: [],
          },
        ],
        assetTemplates: {
          characters: [
            { id: 'hero', type: 'character', name: '{{hero}}' },
            { id: 'master', type: 'character', name: 'Old Ash' },
            { id: 'lover', type: 'character', name: 'Fen', when: 'romance' },
          ],
          locations: [{ id: 'office', type: 'location', name: '{{office}}' }],
        },
        relationshipsTemplate: [
          { id: 'r1', from: 'hero', to: 'master', label: 'learns from' },
          { id: 'r2', when: 'romance', from: 'lover', to: 'hero', label: 'waits for' },
        ],
        plotlinesTemplate: [
          {
            id: 'p',
            name: 'The missing part',
            type: 'main',
            intentSummary: '{{hero}} wants to know where it goes.',
          },
        ],
        volumesOutlineTemplate: [
          {
            id: 'v1',
            volumeNumber: 1,
            title: 'In',
            summary: '{{hero}} begins.',
            chapters: [{ title: 'The first day' }],
          },
          { id: 'v2', volumeNumber: 2, title: 'Out', summary: 'She leaves {{office}}.' },
        ],
        tasksTemplate: [{ id: 't', title: 'Decide who has it', goal: 'Before volume 2.' }],
      },
    })
  })
  await talk.page.reload()
  await talk.page.getByRole('link', { name: 'AI assistant' }).click()
  await messageField(talk.page).waitFor()
})
afterAll(() => talk.end())

const novels = () =>
  talk.program.ask((api) => api.listProjects().then((all) => all.map(({ title }) => title)))

test('a novel is planned from a template that the message points at, and stands once its author agrees', async () => {
  const { page } = talk
  // The plan puts Ashore and Afloat in place of the volume titles In and Out. Afloat in the opened
  // novel shows that the changes went into it and not only onto the card.
  talk.answers = [
    {
      calls: [
        {
          name: 'prepare_template_plan',
          args: {
            title: 'Ribs',
            genre: 'mystery',
            parameterValues: { hero: 'Lin' },
            changes: ['Volume 2 is at sea, because you want her to sail.'],
            templateChanges: {
              products: {
                volumesOutlineTemplate: [
                  { volumeNumber: 1, title: 'Ashore' },
                  { volumeNumber: 2, title: 'Afloat' },
                ],
              },
            },
          },
        },
      ],
    },
    { text: ['Volume 2 is at sea now.'] },
  ]
  await messageField(page).pressSequentially('Write one like @craft')
  await page.getByRole('option', { name: /A craft nobody wants/ }).waitFor()
  // The first Enter takes the template from the list, the second sends the message.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  const card = log(page).getByRole('group', { name: 'Novel plan: Ribs' })
  await card.getByText('Suspense and thriller · English').waitFor()
  await log(page).getByText('Volume 2 is at sea now.').waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  const other = await talk.program.openWindow()
  await other.getByRole('link', { name: 'AI assistant' }).click()
  const button = { name: 'Create this novel' }
  await other.getByRole('button', button).waitFor()
  // Both windows show the same plan and press at the same moment; the one that comes second must
  // not make another novel.
  await Promise.all([card.getByRole('button', button).click(), other.getByRole('button', button).click()])
  await other.getByRole('button', { name: 'Open novel' }).waitFor()
  expect(await novels()).toEqual(['Ribs'])
  await other.close()
  await card.getByRole('button', { name: 'Open novel' }).click()
  await page.getByText('Afloat').first().waitFor()
})

test('a novel is made by hand, without a model, and shows beforehand what it will have', async () => {
  const { page } = talk
  await page.evaluate(() => (location.hash = '#/ai-assistant'))
  await log(page).getByRole('button', { name: 'A craft nobody wants' }).first().click()
  await page.getByRole('button', { name: 'Write a new novel' }).click()
  const dialog = page.getByRole('dialog', { name: 'Write a new novel' })
  // The template has another character of that name, so the form warns and Create makes nothing:
  // Ribs is still the only novel.
  await dialog.getByRole('textbox', { name: 'Hero' }).fill('Old Ash')
  await dialog.getByText('Two of them are called “Old Ash”').first().waitFor()
  await dialog.getByRole('button', { name: 'Create', exact: true }).click()
  expect(await novels()).toHaveLength(1)
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await dialog.getByRole('textbox', { name: 'Hero' }).fill('Mira')
  await dialog.getByRole('switch', { name: /Is there a love story/ }).click()
  // Fen hangs on the love story alone, so the name has to leave the dialog when the switch is
  // turned off.
  await expect.poll(() => dialog.getByText('Fen').count()).toBe(0)
  await dialog.getByRole('textbox', { name: 'Title' }).fill('Spokes')
  await dialog.getByRole('button', { name: 'Create', exact: true }).dblclick()
  await dialog.waitFor({ state: 'detached' })
  expect((await novels()).toSorted()).toEqual(['Ribs', 'Spokes'])
})

test('a novel whose making a crash has caught is there once, and whole, when its author tries again', async () => {
  // Called before and after the crash, and the second call can go three ways. Without Hubs in the
  // list, the novel is made now. With Hubs there and the title still in the form, the same form is
  // sent again and must not make a second one. With Hubs there and another title in the form, the
  // novel is only opened.
  const create = async () => {
    // Read at each call, since the program is started again between the two.
    const { page } = talk
    await page.evaluate(() => (location.hash = '#/references?view=templates'))
    await page.getByRole('link', { name: /A craft nobody wants/ }).click()
    await page.getByRole('button', { name: 'Write a new novel' }).click()
    const dialog = page.getByRole('dialog', { name: 'Write a new novel' })
    const title = dialog.getByRole('textbox', { name: 'Title' })
    if ((await novels()).includes('Hubs') && (await title.inputValue()) !== 'Hubs') {
      // The answer came before the crash and has ended the form: pressed again, it would rightly make another novel.
      await page.reload()
      return openWritingRoom(page, 'Hubs')
    }
    await title.fill('Hubs')
    await dialog.getByRole('button', { name: 'Create', exact: true }).click()
  }
  await create()
  // Nothing is waited for after Create, so the kill may fall before, during or after the making,
  // and the test has to hold for each.
  await talk.program.kill()
  await talk.start()
  await create()
  // A chapter title from the template shows that the contents are there too, and not just a name
  // in the list.
  await talk.page.getByText('The first day').first().waitFor()
  expect((await novels()).filter((title) => title === 'Hubs')).toHaveLength(1)
})

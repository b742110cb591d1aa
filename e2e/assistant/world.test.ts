/*
 * Follows a novel from a bare idea to a world of people, plotlines and twelve chapters, with the
 * author approving or refusing each step, a kill in the middle and changes made in the meantime.
 * The first test makes the novel, and the later ones work on what it leaves behind, so they must
 * run in this order. Scripted calls stand in for the model and use `resultOf` to point at what
 * earlier calls returned. Most steps are driven through the cards in the log, and the result is
 * then read from the program.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { resultOf } from '../../backend/models/index.ts'
import { Conversation, log, NO, openAssistant, YES } from '../conversation.ts'
import { writeChapter } from './written-chapter.ts'

const call = (name: string, args: object) => ({ name, args })
/**
 * The same call is sent before and after the kill, which is how the first test would notice a
 * second novel.
 */
const NOVEL = call('create_project', {
  title: 'Tides',
  genre: 'Mystery',
  description: 'A ferry town waits for a letter.',
})
const person = (name: string, coreSetting: string) =>
  call('manage_assets', { action: 'create', type: 'character', items: [{ name, coreSetting }] })
const outline = (kind: string, items: object[], more = {}) =>
  call('manage_outline_nodes', { action: 'create', kind, items, ...more })

const talk = new Conversation()

beforeAll(() => talk.begin())
afterAll(() => talk.end())

const button = (name: string | RegExp) => log(talk.page).getByRole('button', { name, exact: true })

async function openAssistantPage(): Promise<void> {
  await talk.page.evaluate("location.hash = '#/ai-assistant'")
  await talk.page.reload()
}
/**
 * A plain title is completed to the full name of the card and has to match exactly. A regular
 * expression is used as it is, and finds any card whose name it matches.
 */
const card = (title: string | RegExp) =>
  log(talk.page).getByRole('group', {
    name: typeof title === 'string' ? `Waiting for your approval: ${title}` : title,
    exact: true,
  })
async function approve(title: string | RegExp): Promise<void> {
  await card(title).getByRole('button', { name: YES, exact: true }).click()
}
const novels = () => talk.program.ask((api) => api.listProjects())

test('an idea becomes a novel with its world, once, whatever the author refuses and whenever the program dies', async () => {
  await openAssistantPage()
  // The long pause keeps the second answer from finishing, so the kill below meets a run that is
  // still open.
  await talk.send(
    'A novel about a ferry town',
    { calls: [NOVEL] },
    { text: ['Now the volumes.'], pauseMs: 60_000 },
  )
  await approve('Tides')
  // Waits until the novel is really stored. A kill before that would test something else.
  await expect.poll(novels).toHaveLength(1)
  await talk.program.kill()
  await talk.start()
  await openAssistantPage()
  await talk.page
    .getByRole('button', { name: /A novel about a ferry town/ })
    .first()
    .click()
  // One answer is used for each request, in this order. The repeated novel gets no approval below:
  // the first card expected after it is the one for the volumes. Elara is refused, so the list of
  // assets holds two people, and the relationship can name them as items 0 and 1.
  talk.answers = [
    // It has not heard that the novel was made.
    { calls: [NOVEL] },
    { calls: [outline('volume', [{ title: 'Ebb' }, { title: 'Flood' }])] },
    {
      calls: [
        person('Mei', 'Rows the ferry and counts what she is owed.'),
        person('Wren', 'Keeps the post office.'),
        person('Elara', 'A stranger.'),
      ],
    },
    { calls: [call('list_assets', {})] },
    {
      calls: [
        call('manage_asset_relationship', {
          action: 'create',
          items: [
            {
              sourceAssetId: resultOf('list_assets.items.0.ref'),
              targetAssetId: resultOf('list_assets.items.1.ref'),
              relationType: 'sister of',
            },
          ],
        }),
        call('manage_plotlines', { action: 'create', name: 'The letter', intentSummary: 'Who took it?' }),
      ],
    },
    {
      calls: [
        outline(
          'chapter',
          Array.from({ length: 12 }, (_, index) => ({
            title: `Tide ${index + 1}`,
            summary: 'The water rises, and somebody does not come home.',
          })),
          { parentId: resultOf('manage_outline_nodes.items.0.ref'), completeNovelSetup: true },
        ),
      ],
    },
  ]
  await button('Continue').click()
  await approve('Ebb · Flood')
  await approve('Mei')
  await approve('Wren')
  // Refusing takes two clicks. The second "No" is looked for in the whole log, not in the card.
  await card('Elara').getByRole('button', { name: NO }).click()
  await button(NO).click()
  // The arrow runs from source to target, so item 0 of the listed assets is Wren and item 1 is
  // Mei.
  await approve('Wren → Mei')
  await approve('The letter')
  // The card names many chapters, so only the start of the list is matched.
  await approve(/: Tide 1 · Tide 2/)
  // The novel opens by itself, and the conversation stands beside it.
  await talk.page.waitForURL(/#\/projects\//)
  await talk.page.getByText('Tide 3').first().waitFor()
  await log(talk.page).getByText('Fine.').waitFor()

  await openAssistantPage()
  await talk.page
    .getByRole('button', { name: /A novel about a ferry town/ })
    .first()
    .click()
  // Goes back to the conversation to see that the novel can also be reached from its log, not just
  // when it opens by itself.
  await log(talk.page).getByRole('button', { name: 'Written · Tides' }).last().click()
  await log(talk.page)
    .getByRole('region', { name: 'Tides' })
    .getByRole('button', { name: 'Tides' })
    .first()
    .click()
  await talk.page.getByText('Tide 3').first().waitFor()
  const made = await novels()
  // The array has to match in length too, so a second novel would fail here. The 12 chapters come
  // from the single call that made them all.
  expect(made).toMatchObject([{ title: 'Tides', language: 'en-US', stats: { chapterCount: 12 } }])
  const projectId = made[0]!.id
  const names = await talk.program.ask(
    async (api, id) => [
      ...(await api.listAssets({ projectId: id })).map(({ name }) => name),
      ...(await api.listPlotlines({ projectId: id })).map(({ name }) => name),
    ],
    projectId,
  )
  // Elara is missing because she was refused, and each of the others stands here once.
  expect(names.toSorted()).toEqual(['Mei', 'The letter', 'Wren'])
})

test('the author decides on a found plotline where it is shown, and on a character as it is now', async () => {
  // This is the novel of the test before, and the first one in the list.
  const projectId = (await novels())[0]!.id
  const { page } = talk
  const chapterId = await talk.program.ask(
    async (api, id) => (await api.listChapters({ projectId: id }))[0]!.id,
    projectId,
  )
  await writeChapter(talk.program, chapterId, 'Somebody has opened the mailbag.')
  await page.evaluate(`location.hash = '#/projects/${projectId}'`)
  await page.reload()
  await page.getByText('Written lately').waitFor()
  await openAssistant(page)
  // The first answer looks up the chapter and Wren, because the later calls refer to both by these
  // results. A proposal, an update and a deletion then follow in turn.
  await talk.send(
    'Go on',
    { calls: [call('list_chapters', {}), call('list_assets', { name: 'Wren' })] },
    {
      calls: [
        call('manage_plotlines', {
          action: 'propose',
          name: 'The mailbag',
          sourceChapterId: resultOf('list_chapters.items.0.ref'),
          entrySummary: 'Somebody opens it.',
        }),
      ],
    },
    {
      calls: [
        call('manage_assets', {
          action: 'update',
          type: 'character',
          items: [
            { ref: resultOf('list_assets.items.0.ref'), detailText: 'Never reads the letters of others.' },
          ],
        }),
      ],
    },
    {
      calls: [
        call('manage_assets', {
          action: 'delete',
          type: 'character',
          items: [{ ref: resultOf('list_assets.items.0.ref') }],
        }),
      ],
    },
  )
  await button('Make it a plotline').click()
  // The decision was made on the proposal itself, and the log has to say so instead of asking
  // again.
  await log(talk.page).getByText('The mailbag · This proposal has already been decided.').waitFor()
  await card('Wren').waitFor()
  // A trial click waits until the button can be clicked, but does not click it. The script below
  // presses the button at once and has no such waiting of its own.
  await button(YES).click({ trial: true })
  const [wren] = await talk.program.ask(
    (api, id) => api.listAssets({ projectId: id, query: 'Wren' }),
    projectId,
  )
  // Quicker than the card, which hears of the new name and then looks again at what it would change.
  await talk.page.evaluate(`{
    void quillVane.updateAsset({ id: '${wren!.id}', name: 'Old Wren' })
    const buttons = [...document.querySelectorAll('button')]
    buttons.find(({ textContent }) => ${YES}.test(textContent)).click()
  }`)
  await log(talk.page).getByText('The text has changed since. The assistant reads it again.').waitFor()
  // It has seen the new name by then.
  await card('Old Wren').waitFor()
  // By the order of the script, it is the deletion that is refused here, again with two clicks.
  await button(NO).click()
  await button(NO).click()
  await log(talk.page).getByText('Fine.').waitFor()
  const lines = await talk.program.ask(
    async (api, id) => (await api.listPlotlines({ projectId: id })).map(({ name }) => name),
    projectId,
  )
  // "The letter" comes from the first test, and "The mailbag" from the proposal accepted above.
  expect(lines.toSorted()).toEqual(['The letter', 'The mailbag'])
})

test('an asset library that is open in another window shows whom the assistant creates', async () => {
  const other = await talk.program.openWindow()
  await other.evaluate("location.hash = '#/assets'")
  const row = (name: string | RegExp) => other.getByRole('button', { name, exact: true }).first()
  // The library must be filled before Brann is created, so that he can only appear there by an
  // update of the open window.
  await row('Mei').waitFor()
  await talk.send('A smith', { calls: [person('Brann', 'Shoes the horses of the ferry.')] })
  await approve('Brann')
  await row('Brann').waitFor()
})

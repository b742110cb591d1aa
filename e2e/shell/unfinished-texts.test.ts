/*
 * Kills the main process, the browser or both while texts are unsaved, and checks that the words
 * come back. The tables KILLED and LEFT map the name of a field to the steps that lead to it, and
 * the tests take the same steps before and after the crash. All of them share one conversation and
 * the novel Tides, which is prepared once. A crash is only let loose when unsavedTexts shows that
 * the words have been handed over.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { WorkspaceDestination } from '../../shared/novel/index.ts'
import { writeChapter } from '../assistant/written-chapter.ts'
import { Conversation, log, openAssistant } from '../conversation.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  // The fields further down count on these: a relationship is begun from Wren, and the sentence
  // about the lamp is what gets selected in the prose.
  const chapterId = await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createAsset({ projectId, type: 'character', name: 'Wren' })
    for (const name of ['Ebb', 'Flood']) await api.createAsset({ projectId, type: 'event', name })
    return (await api.createChapter({ projectId, title: 'The lamp' })).id
  })
  await writeChapter(talk.program, chapterId, 'The lamp burns.')
  await talk.openBeside('Tides')
  // Leaves one message of the author in the conversation, without which there would be nothing to
  // edit for the field 'Edited message'.
  await talk.send('Who lights the lamp?', { text: ['Wren.'] })
})
afterAll(() => talk.end())

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

const writingRoom = (page: Page) => openNovel(page, 'writing')
const assets = (page: Page) => openNovel(page, 'reference_library')
async function timeline(page: Page): Promise<void> {
  await assets(page)
  await page.getByRole('radio', { name: /^Event/ }).click()
}
/**
 * Writes the wanted place into the novel's open state, goes to the start page and reloads, so that
 * a click on Tides opens it there. The script takes the first novel of the list, so that Tides has
 * to be the first.
 */
async function openNovel(page: Page, lastDestination: WorkspaceDestination): Promise<void> {
  await page.evaluate(`quillVane.listProjects()
    .then(([{ id: projectId }]) => quillVane.updateProjectOpenState({ projectId, lastDestination: '${lastDestination}' }))
    .then(() => (location.hash = '#/'))`)
  await page.reload()
  await page.getByRole('link', { name: 'Tides' }).click()
  // Once it is open it notes where: that must not overtake the next window, which wants another place.
  await button(page, 'Bookshelf').waitFor()
}
async function openPage(page: Page, path: string): Promise<void> {
  await page.evaluate(`location.hash = '#${path}'`)
  // A changed hash alone does not load the document again. The reload makes the page start afresh
  // at that path.
  await page.reload()
}
async function conversation(page: Page): Promise<void> {
  await writingRoom(page)
  await openAssistant(page)
}

/** Another window that has come back may show the words already, and then no second one does. */
async function shownAnywhere(name: string): Promise<string> {
  const texts = talk.program.windows.map((page) =>
    field(page, name).evaluateAll((nodes) =>
      nodes.map((node) => ('value' in node ? String(node.value) : node.textContent)).join('\n'),
    ),
  )
  return (await Promise.all(texts)).join('\n')
}

/** What is killed, and the fields that are written in until then: their names, and the ways to them. */
const KILLED: Record<
  string,
  [kill: () => Promise<void>, fields: Record<string, (page: Page) => Promise<void>>]
> = {
  'the main process': [
    () => talk.program.kill().then(() => talk.start()),
    {
      'Volume outline': (page) => writingRoom(page).then(() => button(page, 'New volume').click()),
      async 'Core setting'(page) {
        await assets(page)
        await button(page, 'New asset').click()
        await page.getByRole('menuitem', { name: 'Character' }).click()
      },
      async Memory(page) {
        await openPage(page, '/settings?tab=ai')
        await button(page, 'View and edit').click()
        // After the crash the field is open already.
        await button(page, 'Add a memory').or(field(page, 'Memory')).first().click()
      },
    },
  ],
  'the browser': [
    async () => {
      await talk.program.killBrowser()
      // Waits until a call from the page is answered again. A refused call becomes false instead
      // of an error, and waitForFunction goes on asking.
      await talk.page.waitForFunction('quillVane.listProjects().then(() => true, () => false)')
    },
    {
      'Message to the assistant': conversation,
      async Description(page) {
        await assets(page)
        await button(page, 'Wren').click()
        await button(page, 'New relationship').click()
      },
      async 'Describe the characters, places or other assets you want'(page) {
        await assets(page)
        await button(page, 'New asset').click()
        await page.getByRole('menuitem', { name: 'Location' }).click()
        await page.getByRole('radio', { name: 'Draft from a description' }).click()
      },
    },
  ],
  both: [
    () => talk.program.killAll().then(() => talk.start()),
    {
      'Chapter outline': (page) => writingRoom(page).then(() => button(page, 'New chapter').click()),
      async 'Edited message'(page) {
        await conversation(page)
        await log(page).getByRole('button', { name: 'Edit this message' }).press('Enter')
      },
    },
  ],
}

/**
 * For as long as an author would, and as fast: `TYPING_SECONDS=60 npm test -- e2e/shell/unfinished-texts`. Otherwise words come
 * at once, until ten have been handed over.
 */
const TYPING_MS = 1000 * Number(process.env.TYPING_SECONDS ?? 0)
/**
 * Stays 0 without TYPING_SECONDS, so that keys follow each other without a delay. With 60,
 * TYPING_MS is 60,000 and each key is followed by 80 ms.
 */
const KEY_MS = TYPING_MS && 80

test.each(Object.keys(KILLED))(
  'whoever types without a pause loses only the last moments when %s is killed',
  async (killed) => {
    const [kill, fields] = KILLED[killed]!
    const pages: Page[] = []
    for (const [name, open] of Object.entries(fields)) {
      // The first field takes the window that is there and each further one gets its own, so that
      // all can be typed in at the same time.
      const page = pages.length ? await talk.program.openWindow() : talk.page
      await open(page)
      await field(page, name).focus()
      // A field may hold words from the start, as an edited message does. The new ones have to
      // follow them in one unbroken run, or the comparison at the end would fail.
      await page.keyboard.press('Control+End')
      pages.push(page)
    }
    // 'the main process' gives process, 'the browser' gives browser, and 'both' stays as it is.
    const sign = killed.split(' ').at(-1)! // of this round: what was left in the fields of the others is still there
    /** The last word that the program has of every field. */
    const handedOver = async () => {
      const texts = JSON.parse(await talk.program.unsavedTexts()) as { json: string | null }[]
      // Takes the number of the last word in each text: ' both0 both1 both2' gives 2. A text that
      // is null or has no word of this round drops out by way of the empty array.
      const last = texts.flatMap(
        ({ json }) => json?.match(new RegExp(`(?<= ${sign})\\d+`, 'g'))?.at(-1) ?? [],
      )
      // With fewer texts than windows, some field has handed over nothing yet. Otherwise the
      // slowest one decides: 11, 9 and 10 give 9.
      return last.length < pages.length ? -1 : Math.min(...last.map(Number))
    }
    let known = -1
    // Goes on until word 9, the tenth, has arrived from every field and the typing time is over as
    // well. With a time of 0 only the first condition counts.
    for (let word = 0, end = Date.now() + TYPING_MS; known < 9 || Date.now() < end; word++) {
      // Every window types the same word before the next is begun, so that one number can speak
      // for all fields.
      await Promise.all(pages.map((page) => page.keyboard.type(` ${sign}${word}`, { delay: KEY_MS })))
      known = await handedOver()
    }
    await kill()
    // Rebuilds what must have survived: a known of 2 gives ' both0 both1 both2'. Words typed after
    // that may be lost or kept, and toContain accepts both.
    const kept = Array.from({ length: known + 1 }, (_, word) => ` ${sign}${word}`).join('')
    for (const [name, open] of Object.entries(fields)) {
      // All fields are opened in turn in this one window, while shownAnywhere looks through every
      // window there is.
      await open(talk.page)
      await expect.poll(() => shownAnywhere(name)).toContain(kept)
    }
  },
)

/** One after the other, each with words that nobody has saved. */
const LEFT: Record<string, (page: Page) => Promise<void>> = {
  'Where to go on': writingRoom,
  async 'Writing rules'(page) {
    await openNovel(page, 'settings')
    await button(page, 'Write rules').or(field(page, 'Writing rules')).first().click()
  },
  async 'What you want to find out'(page) {
    await openPage(page, '/references')
    await button(page, 'Deconstruct a book').click()
  },
  async 'Name of the era'(page) {
    await timeline(page)
    await button(page, 'Eras').click()
    await button(page, 'Add an era').or(field(page, 'Name of the era')).first().click()
  },
  async 'Novel overview'(page) {
    await openNovel(page, 'work_home')
    await button(page, 'More actions').click()
    await page.getByRole('menuitem', { name: 'Edit details' }).click()
  },
  async 'When to use it'(page) {
    await openPage(page, '/skills')
    await button(page, 'New skill').click()
    await page.getByRole('tab', { name: 'Write it yourself' }).click()
  },
  async 'Author’s note'(page) {
    await writingRoom(page)
    await button(page, 'Chapter notes').click()
  },
  async 'What it is for'(page) {
    await openNovel(page, 'outline')
    await page.getByRole('radio', { name: 'Plotlines' }).click()
    await button(page, 'New plotline').click()
  },
  async 'Note Optional'(page) {
    await timeline(page)
    await button(page, 'Add').click()
  },
  async Title(page) {
    await openPage(page, '/')
    await button(page, 'New novel').click()
    await page.getByRole('tab', { name: 'By yourself' }).click()
  },
  // The last one, since it is given up by whoever leaves the chapter.
  async 'What to change'(page) {
    await writingRoom(page)
    const prose = page.locator('[data-chapter-prose][contenteditable=true]')
    // Turns the wait into true or false, so that five seconds without the field lead to another
    // click instead of a failed test.
    const isShown = () =>
      field(page, 'What to change')
        .waitFor({ timeout: 5000 })
        .then(
          () => true,
          () => false,
        )
    // A chapter that has just come may still put the caret where its author was.
    do await prose.getByText('The lamp burns.').click({ clickCount: 3 })
    while (!(await isShown()))
  },
}

test('forms that were left in the middle have their words again after a crash', async () => {
  // Only inputs and textareas have a value, so each name in LEFT has to lead to one of these.
  const textIn = (name: string) =>
    field(talk.page, name).evaluate((node) => (node as HTMLInputElement | HTMLTextAreaElement).value)
  for (const [name, open] of Object.entries(LEFT)) {
    await open(talk.page)
    // Each text names its own field, such as 'Of Title', so that words that come back in the wrong
    // form are noticed.
    await field(talk.page, name).fill(`Of ${name}`)
  }
  // The last one: the others went before it, or with it.
  await expect.poll(talk.program.unsavedTexts).toContain('Of What to change')
  await talk.program.killAll()
  await talk.start()
  for (const [name, open] of Object.entries(LEFT)) {
    await open(talk.page)
    // The message names the field in a failure, which the loop would otherwise leave open.
    await expect.poll(() => textIn(name), { message: name }).toBe(`Of ${name}`)
  }
})

test('an idea for a first novel outlives the program', async () => {
  // Another author signs in here, since the one before already has the novel Tides.
  await talk.program.signIn('shen')
  await field(talk.page, 'Story idea').fill('A lighthouse that answers letters')
  // The kill has to wait for this: until the idea is handed over, only the page has it, and it
  // would be lost with the page.
  await expect.poll(talk.program.unsavedTexts).toContain('A lighthouse')
  await talk.program.killAll()
  await talk.start()
  await expect.poll(() => field(talk.page, 'Story idea').inputValue()).toContain('A lighthouse')
})

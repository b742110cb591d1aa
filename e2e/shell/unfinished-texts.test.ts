import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Conversation, log, openAssistant } from '../conversation.ts'

const talk = new Conversation()
beforeAll(async () => {
  await talk.begin()
  await talk.program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    await api.createAsset({ projectId, type: 'character', name: 'Wren' })
  })
  await talk.openBeside('Tides')
  await talk.send('Who lights the lamp?', { text: ['Wren.'] })
})
afterAll(() => talk.end())

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

const writingRoom = (page: Page) => openNovel(page, 'writing')
const assets = (page: Page) => openNovel(page, 'reference_library')
async function openNovel(page: Page, lastDestination: 'writing' | 'reference_library'): Promise<void> {
  await page.evaluate(`quillVane.listProjects()
    .then(([{ id: projectId }]) => quillVane.updateProjectOpenState({ projectId, lastDestination: '${lastDestination}' }))
    .then(() => (location.hash = '#/'))`)
  await page.reload()
  await page.getByRole('link', { name: 'Tides' }).click()
}
async function aiSettings(page: Page): Promise<void> {
  await page.evaluate("location.hash = '#/settings?tab=ai'")
  await page.reload()
}
async function conversation(page: Page): Promise<void> {
  await writingRoom(page)
  await openAssistant(page)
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
        await aiSettings(page)
        await button(page, 'View and edit').click()
        // After the crash the field is open already.
        await button(page, 'Add a memory').or(field(page, 'Memory')).first().click()
      },
    },
  ],
  'the browser': [
    async () => {
      await talk.program.killBrowser()
      await talk.page.getByRole('link', { name: 'Tides' }).waitFor()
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

test.each(Object.keys(KILLED))(
  'whoever types without a pause loses only the last moments when %s is killed',
  async (killed) => {
    const [kill, fields] = KILLED[killed]!
    const pages: Page[] = []
    for (const [name, open] of Object.entries(fields)) {
      const page = pages.length ? await talk.program.openWindow() : talk.page
      await open(page)
      await field(page, name).focus()
      await page.keyboard.press('Control+End')
      pages.push(page)
    }
    let text = ''
    const written: { text: string; at: number }[] = []
    for (const end = Date.now() + 6000; Date.now() < end;) {
      const word = ` word${written.length}`
      await Promise.all(pages.map((page) => page.keyboard.type(word)))
      written.push({ text: (text += word), at: Date.now() })
    }
    const killedAt = Date.now()
    await kill()
    // Within a second and a little more, which a busy machine stretches.
    const kept = written.findLast(({ at }) => at < killedAt - 3000)!.text
    for (const [name, open] of Object.entries(fields)) {
      await open(talk.page)
      await expect
        .poll(() =>
          field(talk.page, name).evaluate((node) => ('value' in node ? node.value : node.textContent)),
        )
        .toContain(kept)
    }
  },
)

test('an idea for a first novel outlives the program', async () => {
  await talk.program.signIn('shen')
  await field(talk.page, 'Story idea').fill('A lighthouse that answers letters')
  await talk.page.waitForTimeout(2000)
  await talk.program.killAll()
  await talk.start()
  await expect.poll(() => field(talk.page, 'Story idea').inputValue()).toContain('A lighthouse')
})

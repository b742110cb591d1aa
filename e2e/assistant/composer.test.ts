/*
 * Drives the assistant's message field with real keys, input method events, the clipboard and
 * restarts, and compares what it holds, what was sent and what the model heard. Program, page and
 * server are shared by the tests, so providers, novels and conversations carry over from one to
 * the next; only the field is emptied before each. The helpers look up the current program at
 * every call and so still work after a restart. Some tests halt the main process to hold back its
 * replies while the page goes on.
 */
import sharp from 'sharp'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { openAssistant } from '../conversation.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

let computer: Computer
let program: Program
let server: ModelServer
/** The messages of the last request, as the model got them. */
let heard: string[] = []
let devtools: Awaited<ReturnType<ReturnType<typeof contextOf>['newCDPSession']>>
const contextOf = () => program.page.context()

beforeAll(async () => {
  computer = new Computer({ isSignedIn: true })
  server = await startModelServer({
    answers(messages) {
      // As JSON text, a message can be searched for its words and for picture data alike.
      heard = messages.map((message) => JSON.stringify(message))
      return { text: ['Yes.'] }
    },
  })
  program = await computer.start()
  await program.ask(async (api, baseUrl) => {
    const provider = { name: 'Scripted', apiKey: 'any', defaultModel: 'scripted', baseUrl }
    await api.createModelProvider({ type: 'custom', ...provider })
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    // Two chapters share a title, so only their order tells them apart. Creating them one after
    // another fixes that order.
    for (const title of ['The storm', 'The storm', 'Tickets']) await api.createChapter({ projectId, title })
    for (const name of ['Anna', '林黛玉', '海堤']) {
      // The text of all three characters speaks of Anna, so a search for her finds the other two
      // as well, though not by name.
      const coreSetting = 'Anna knows it.'
      await api.createAsset({ projectId, name, type: 'character', coreSetting })
    }
  }, server.url)
  await program.page.reload()
  await open()
})
afterAll(async () => {
  // The setup may have failed before either was assigned.
  await computer?.dispose()
  await server?.close()
})
beforeEach(async () => {
  await field().click()
  await press('Control+a', 'Delete')
})

/** The assistant beside the novel. */
async function open(): Promise<void> {
  await openWritingRoom(program.page)
  // A devtools session belongs to one page, so a restarted program needs a new one before input
  // methods can be imitated again.
  devtools = await contextOf().newCDPSession(program.page)
  await openAssistant(program.page)
}
const field = () => program.page.getByRole('textbox', { name: 'Message to the assistant' })
const options = () => program.page.getByRole('option')
const log = () => program.page.getByRole('log', { name: 'Conversation' })

/** The browser tells the editor of a moved caret with its next frame; a key that comes sooner finds the old place. */
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) {
    await program.page.keyboard.press(key)
    await program.page.evaluate(() => new Promise(requestAnimationFrame))
  }
}
const type = (text: string) => program.page.keyboard.type(text)
async function choose(name: string): Promise<void> {
  // This matches part of a row's text: 'Anna' fits 'Annabel' too, and the first such row is taken.
  const option = options().filter({ hasText: name }).first()
  // Another row may have been there first, and stays marked.
  while ((await option.getAttribute('aria-selected')) !== 'true') await press('ArrowDown')
  await press('Enter')
}
/** What the field holds, with chips in brackets. */
const content = () =>
  field().evaluate((element) => {
    // The changes below are made to a copy, because the editor watches its own elements.
    const shown = element.cloneNode(true) as HTMLElement
    for (const chip of shown.querySelectorAll('[data-tag-ref]')) chip.textContent = `[${chip.textContent}]`
    for (const end of shown.querySelectorAll('br')) end.replaceWith('\n')
    // The editor ends a line that stops at a chip, and what is composed with a character of no width.
    return shown.textContent.replace(/\n$/, '').replaceAll('\u200b', '')
  })

const mapPicture = async () => ({
  name: 'map.png',
  mimeType: 'image/png',
  buffer: await sharp({ create: { width: 9, height: 9, channels: 3, background: 'navy' } })
    .png()
    .toBuffer(),
})

/** The letters that an input method shows until the author has chosen the characters. */
async function compose(letters: string): Promise<void> {
  // 'lin' is sent as 'l', 'li' and 'lin', with the caret at the end each time, as an input method
  // does while somebody types.
  for (let end = 1; end <= letters.length; end++) {
    const text = letters.slice(0, end)
    await devtools.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end })
  }
}
/**
 * Ends the composition: the characters take the place of the letters shown so far, 'lin' becoming
 * '林'.
 */
const commit = (text: string) => devtools.send('Input.insertText', { text })
/** A key that goes to the input method: the page sees it under this code. */
const pressInMethod = (key: string) =>
  devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code: key, windowsVirtualKeyCode: 229 })

test('undo takes a chip away, redo brings it back', async () => {
  await type('Is it @an')
  await choose('Anna')
  await type(' then')
  const steps = ['Is it @an', 'Is it [Anna]', 'Is it [Anna] then']
  expect(await content()).toBe(steps[2])
  const seen: string[] = []
  // Two steps back and two forward pass through the states 1, 0, 1 and 2. The five characters of '
  // then' go in a single step, and so does the chip.
  for (const key of ['Control+z', 'Control+z', 'Control+Shift+z', 'Control+Shift+z']) {
    await press(key)
    seen.push(await content())
  }
  expect(seen).toEqual([steps[1], steps[0], steps[1], steps[2]])
})

test('an input method writes names and messages, and no key of its own chooses or sends', async () => {
  await type('问@')
  await compose('lin')
  await commit('林')
  await compose('daiyu')
  // The search already counts letters that are still being composed: '林' with 'daiyu' finds the
  // name.
  await expect.poll(() => options().allTextContents()).toEqual(['Character 林黛玉'])
  // This Enter belongs to the input method, so the marked row must not be chosen and the letters
  // have to stay.
  await pressInMethod('Enter')
  expect(await content()).toBe('问@林daiyu')
  await commit('黛玉')
  await choose('林黛玉')
  await compose('hao')
  await pressInMethod('Enter')
  await commit('好')
  // Some methods hand on the key with which they ended.
  await pressInMethod('Enter')
  expect(await content()).toBe('问[林黛玉]好')
})

test('a chip is deleted, copied and pasted as one, and other programs get its name', async () => {
  await type('a @storm')
  await options().nth(1).waitFor()
  // The second of the two equal titles is chosen. ArrowLeft then puts the caret between the chip
  // and 'b', where one Backspace removes the whole chip.
  await press('ArrowDown', 'Enter', 'b', 'ArrowLeft', 'Backspace')
  expect(await content()).toBe('a b')
  // Undo brings the chip back, and ArrowRight drops the selection to its end, so that the paste is
  // added and replaces nothing.
  await press('Control+z', 'Control+a', 'Control+c', 'ArrowRight', 'Control+v')
  expect(await content()).toBe('a [The storm]ba [The storm]b')
  const references = await field()
    .locator('[data-tag-ref]')
    .evaluateAll((chips) => chips.map((chip) => JSON.parse((chip as HTMLElement).dataset.tagRef!).orderIndex))
  // The titles are equal, so only the order number proves that both chips still mean the second
  // chapter.
  expect(references).toEqual([2, 2])
  // A plain text area outside the editor stands for another program: it can take only the text
  // form of the clipboard.
  await program.page.evaluate(() => document.body.appendChild(document.createElement('textarea')).focus())
  await press('Control+v')
  const pasted = await program.page.evaluate(() => {
    const area = document.querySelector<HTMLTextAreaElement>('body > textarea')!
    area.remove()
    return area.value
  })
  expect(pasted).toBe('a @The stormb')
})

test('keys on a focused chip leave the text alone, and the list without rows leaves Enter to the message', async () => {
  await type('a @an')
  await choose('Anna')
  // Tab moves the focus onto the chip, and the other three keys go there: nothing is deleted,
  // written or sent.
  await press('Tab', 'Backspace', 'x', 'Enter')
  expect(await content()).toBe('a [Anna]')
  expect(await accessibilityFaultsOf(program.page, 'aside')).toEqual([])
  await field().click()
  await type(' and @nobody')
  await press('Enter')
  await log().getByText('and @nobody').waitFor()
  expect(await content()).toBe('')
  await log().getByRole('button', { name: 'Anna' }).hover()
  await program.page.getByRole('tooltip').getByText('Anna knows it.').waitFor()
})

test('the keyboard stops at the command that leads a message, and a press on it means its text', async () => {
  await type('/create-skill')
  await choose('/create-skill')
  await type('for letters')
  const command = field().locator('[data-command-token]')
  const card = program.page.getByRole('tooltip').getByText('/create-skill')
  await press('Tab')
  await card.waitFor()
  expect(await command.evaluate((token) => token === document.activeElement)).toBe(true)
  await press('Enter')
  expect(await content()).toBe('/create-skill for letters')
  await command.click()
  // 'x' and Backspace cancel each other out and End goes behind the last word, so only '!' may be
  // new. Had the click selected the command as a whole, 'x' would have replaced it.
  await press('x', 'Backspace', 'End', '!')
  expect(await content()).toBe('/create-skill for letters!')
  // The second press finds the caret where it is already.
  await command.click()
  await command.click()
  await press('Enter')
  await expect.poll(content).toBe('')
})

test('words selected in the chapter are added to the message', async () => {
  await type('Why')
  await program.page.locator('[data-chapter-prose]').click()
  await type('The tide took it.')
  // Shift+Home selects the line just written in the chapter, and the second shortcut carries it
  // over to the message.
  await press('Shift+Home', 'Control+Shift+a')
  await expect.poll(content).toBe('Why\n\nThe tide took it.')
  // The typing goes on behind the added words, so the focus has moved from the chapter to the
  // message field.
  await type(' Who?')
  expect(await content()).toBe('Why\n\nThe tide took it. Who?')
})

test('a name leads before everything that speaks of it, and what was just written can be chosen', async () => {
  await type('@anna')
  // Anna leads because her name fits; the others are found through their descriptions only.
  await expect
    .poll(() => options().allTextContents())
    .toEqual(['Character Anna', 'Character 海堤', 'Character 林黛玉'])
  expect(await accessibilityFaultsOf(program.page, 'aside')).toEqual([])
  // This character is created while the page is open, and has to be found without a reload.
  await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    await api.createAsset({ projectId: novel!.id, name: 'Annabel', type: 'character' })
  })
  await press('Control+a', 'Delete')
  await type('@annab')
  await choose('Annabel')
  expect(await content()).toBe('[Annabel]')
})

test('Enter takes the row that was seen marked, also when a better one has come meanwhile', async () => {
  await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    await api.createAsset({ projectId: novel!.id, name: 'Storm lantern', type: 'item' })
  })
  // While the main process is halted it can't answer a search, so the rows that appear now are
  // those the page finds without it.
  process.kill(program.mainPid, 'SIGSTOP')
  await type('@storm')
  await expect.poll(() => options().first().textContent()).toBe('Chapter 1 The storm')
  process.kill(program.mainPid, 'SIGCONT')
  // The better row has pushed the chapter from first place, but the mark must stay on the chapter.
  await expect.poll(() => options().first().textContent()).toBe('Item Storm lantern')
  // Enter is pressed directly, since choose() would move the mark and hide the very thing that is
  // tested.
  await press('Enter')
  expect(await content()).toBe('[The storm]')
})

test('unsent text stays with its conversation, also when the program ends', async () => {
  const newConversation = program.page.getByRole('button', { name: 'New conversation' })
  await type('Here @anna')
  await choose('Anna')
  await newConversation.click()
  await expect.poll(content).toBe('')
  await type('There')
  // Nothing waits between the last letter and this, so the text has to be kept without any further
  // act of its author.
  await program.kill()
  // The shared variable has to be replaced, because all helpers reach the page through it.
  program = await computer.start()
  await open()
  await expect.poll(content).toBe('Here [Anna]')
  await program.page.getByRole('button', { name: 'New conversation' }).click()
  await expect.poll(content).toBe('There')
})

test('a page that ends while it sends leaves the message in the conversation or in the field, never in both', async () => {
  // The pauses spread the reload over different moments of sending, from at once to 20 ms after
  // Enter.
  for (const pause of [0, 2, 4, 7, 10, 20]) {
    const message = `After ${pause} ms`
    await type(message)
    await press('Enter')
    await new Promise((resolve) => setTimeout(resolve, pause))
    await program.page.reload()
    await field().waitFor()
    const places = async () => [await log().getByText(message).count(), await content()]
    // Exactly one of the two must hold. [1, ''] and [0, 'After 4 ms'] pass; [1, 'After 4 ms']
    // would be a doubled message and [0, ''] a lost one.
    await expect.poll(places).toSatisfy(([sent, typed]) => (sent === 1) !== (typed === message))
    // A late change could still add the second copy or take the only one away, so both places are
    // looked at again.
    await program.page.waitForTimeout(200)
    expect(await places()).toSatisfy(([sent, typed]) => (sent === 1) !== (typed === message))
    // The emptying before each test doesn't run between the rounds of this loop.
    await field().click()
    await press('Control+a', 'Delete')
  }
})

test('what can not be sent is put in front of what was typed meanwhile', async () => {
  // This model can't look at pictures.
  await program.page
    .locator('[data-assistant-composer-area] input[type=file]')
    .setInputFiles(await mapPicture())
  await program.page.getByRole('img', { name: 'map.png' }).waitFor()
  await type('First')
  // The refusal can't arrive until the process goes on, which leaves time to type 'second' into
  // the emptied field.
  process.kill(program.mainPid, 'SIGSTOP')
  await press('Enter')
  await type('second')
  expect(await content()).toBe('second')
  process.kill(program.mainPid, 'SIGCONT')
  await program.page.getByRole('alert').getByText('This model can’t look at pictures.').waitFor()
  await type(' half')
  // The refused text gets a line of its own in front, and the caret keeps its place behind
  // 'second', where ' half' goes on.
  expect(await content()).toBe('First\nsecond half')
})

test('Enter sends what stands there, also when the page has not drawn it yet', async () => {
  await program.page.getByRole('button', { name: 'New conversation' }).click()
  await field().click()
  await field().evaluate(async (element) => {
    const press = () =>
      element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
    document.execCommand('insertText', false, 'At once?')
    // This lets pending promise callbacks run but gives the browser no time to draw. Both key
    // presses then follow in one go, and the message may still be sent only once.
    await Promise.resolve()
    press()
    press()
  })
  await log().getByText('Yes.').waitFor()
  expect(await log().getByText('At once?').count()).toBe(1)
  expect(await content()).toBe('')

  // Escape leaves the editing of the old message, after which typing must reach the message field
  // without a click.
  await log().getByRole('button', { name: 'Edit this message' }).press('Enter')
  await press('Escape')
  await type('After all')
  expect(await content()).toBe('After all')
})

test('a new conversation begins with the picture and the approval mode of its author', async () => {
  const { page } = program
  // The earlier provider can't take pictures, so one that can replaces it, at the same server.
  await program.ask(async (api, baseUrl) => {
    const [old] = await api.listModelProviders()
    await api.deleteModelProvider({ id: old!.id })
    const provider = { name: 'Seeing', apiKey: 'any', defaultModel: 'scripted', baseUrl }
    await api.createModelProvider({ type: 'custom', supportVisual: true, ...provider })
  }, server.url)
  await page.getByRole('button', { name: 'New conversation' }).click()
  await page.getByRole('button', { name: 'Ask first' }).click()
  await page.getByRole('menuitemradio', { name: 'Auto' }).click()
  await page.locator('[data-assistant-composer-area] input[type=file]').setInputFiles(await mapPicture())
  await page.getByRole('img', { name: 'map.png' }).waitFor()
  await field().click()
  await type('Like this?')
  await press('Enter')
  await log().getByText('Yes.').waitFor()
  // Text and picture have to be in the same message, not merely in the same request.
  const message = heard.find((one) => one.includes('Like this?'))
  expect(message).toContain('data:image/')
  expect(await page.locator('[data-assistant-composer-area] img').count()).toBe(0)
  // After a reload, picture and approval mode can only come from what was stored with the
  // conversation.
  await page.reload()
  await log().getByRole('img', { name: 'map.png' }).waitFor()
  await page.getByRole('button', { name: 'Auto' }).waitFor()
})

test('whoever opens the assistant beside another novel and writes at once, writes there', async () => {
  const { page } = program
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Swords', language: 'en-US' })
    await api.createChapter({ projectId, title: 'The duel' })
  })
  await type('About tides')
  // The assistant is put away before the novel changes, so that the second Control+i has to open
  // it anew beside 'Swords'.
  await press('Control+i')
  await page.getByRole('button', { name: 'Bookshelf' }).click()
  await openWritingRoom(page, 'Swords')
  await page.getByRole('button', { name: 'Chapter notes' }).waitFor()
  await press('Control+i')
  await field().waitFor()
  await type('Who wins?')
  // 'About tides' was left unsent beside the other novel and must not turn up here.
  await expect.poll(content).toBe('Who wins?')

  // Back from its own page, the assistant is beside the others again.
  await page.getByRole('button', { name: 'Open as a page' }).click()
  await page.getByRole('link', { name: 'Trash' }).click()
  // For a moment both of them are there.
  await expect.poll(() => page.getByRole('heading', { name: 'What is on your mind?' }).count()).toBe(1)
  await field().waitFor()
})

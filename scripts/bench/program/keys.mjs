// How soon a letter stands on the screen while an author writes in the running program: from the key to the picture that
// shows it, beside a window of the same browser with nothing but the same text to write in.

import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { timeKeys } from '../time-keys.mjs'

const ROUNDS = 6
const PARAGRAPHS = Array(60).fill('The keeper lights the lamp, and rain goes on over the harbour. '.repeat(5))
/** Goes on for longer than anything is measured. */
const ANSWER = {
  pauseMs: 25,
  text: Array(1000)
    .fill([...Array(11).fill('The tide went out. '), 'The tide went out.\n\n'])
    .flat(),
}

const load = async (file) => (await runnerImport(join(root, file), { configFile: false })).module

export async function run() {
  const { Computer } = await load('e2e/program.ts')
  const { messageField, openAssistant } = await load('e2e/conversation.ts')
  const { startModelServer } = await load('backend/models/index.ts')
  const server = await startModelServer({ answers: () => ANSWER })
  const computer = new Computer()
  const other = new Computer()
  try {
    const program = await computer.start()
    await program.signIn('lin')
    await program.ask((api, baseUrl) => {
      const provider = { type: 'custom', name: 'Scripted', apiKey: 'any', defaultModel: 'm' }
      return api.createModelProvider({ ...provider, baseUrl })
    }, server.url)
    const room = await openRoom(program)
    // The program's browser opens no other pages.
    const { page: bare } = await other.start()
    await bare.goto('about:blank')
    await bare.setContent(bareEditor())

    const alone = await compare(room, bare)
    await showPet(room)
    const withPet = await compare(room, bare)
    await openAssistant(room)
    await messageField(room).fill('Tell me a story')
    await room.keyboard.press('Enter')
    await room.getByRole('log').getByText('The tide went out.').first().waitFor()
    await room.locator('[data-chapter-prose] p').last().click()
    return [
      { name: 'keys: from a key to its letter, beside a bare page', ratio: alone, target: 2 },
      { name: 'keys: the same with the pet beside the prose', ratio: withPet, target: 2 },
      { name: 'keys: the same while the assistant answers', ratio: await compare(room, bare), target: 2.5 },
    ]
  } finally {
    await computer.dispose()
    await other.dispose()
    await server.close()
  }
}

async function compare(room, bare) {
  const times = new Map([room, bare].map((page) => [page, []]))
  // In turns, so that whatever else the computer does falls on both; the first of each warms up.
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [page, all] of times) {
      // In a paragraph of its own: a letter draws its whole paragraph anew.
      await page.keyboard.press('Enter')
      const taken = await timeKeys(page)
      if (round > 0) all.push(...taken)
    }
  }
  if (process.env.VERBOSE) console.error(times.get(room), times.get(bare))
  return median(times.get(room)) / median(times.get(bare))
}

/** The chapter in the writing room, with its caret at the end. */
async function openRoom({ page }) {
  await page.evaluate(async () => {
    const { id: projectId } = await window.quillVane.createProject({ title: 'Keys', language: 'en-US' })
    await window.quillVane.createChapter({ projectId, title: 'The lamp' })
    await window.quillVane.updateProjectOpenState({ projectId, lastDestination: 'writing' })
  })
  await page.reload()
  await page.getByRole('link', { name: 'Keys' }).click()
  const prose = page.locator('[data-chapter-prose][contenteditable=true]')
  await prose.click()
  await prose.evaluate((element, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, PARAGRAPHS.join('\n'))
  return page
}

async function showPet(page) {
  await page.evaluate("location.hash = '#/settings?tab=general'")
  await page.getByRole('switch', { name: 'Show the pet' }).click()
  await page.getByRole('link', { name: 'Keys' }).click()
  await page.locator('[data-writing-pet]').waitFor()
  await page.locator('[data-chapter-prose][contenteditable=true] p').last().click()
}

const bareEditor = () => `<!doctype html>
  <div style="height: 100vh; overflow: auto">
    <div contenteditable style="width: 600px; margin: auto">${PARAGRAPHS.map((text) => `<p>${text}</p>`).join('')}</div>
  </div>
  <script>
    const editor = document.querySelector('[contenteditable]')
    editor.focus()
    getSelection().selectAllChildren(editor)
    getSelection().collapseToEnd()
  </script>`

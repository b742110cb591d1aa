/*
 * Puts a small script in the place of the transcriber and checks how the program writes down the
 * sentences it hears from it. The script gets its commands as lines of JSON and answers in the
 * same way. Two novels, one in English and one in Chinese, take the dictation first, then the
 * message to the assistant does.
 */
import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { Computer } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
afterAll(() => computer.dispose())

/** Hears two sentences in the language that it is asked for, and goes on listening. */
const TRANSCRIBER = `#!${process.execPath}
const say = (message) => process.stdout.write(JSON.stringify(message) + '\\n')
const SENTENCES = { 'zh-CN': ['你好。', '怎么样？'], 'en-US': ['Hello.', 'How are you?'] }
require('fs').writeFileSync(__filename + '.pid', String(process.pid))
require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { cmd, locale } = JSON.parse(line)
  if (cmd === 'stop') process.exit(0)
  say({ type: 'ready' })
  for (const text of SENTENCES[locale]) say({ type: 'final', text })
})`

test('what is said lands in a chapter or a message as its language is written, and nobody listens once the page is gone', async () => {
  const transcriber = join(computer.folder, 'transcriber')
  writeFileSync(transcriber, TRANSCRIBER)
  // The script is started by its first line, which names the running Node, and that needs the
  // right to execute.
  chmodSync(transcriber, 0o755)
  const program = await computer.start({ LARKSPINDLE_TRANSCRIBER: transcriber })
  const { page } = program
  await program.ask(async (api) => {
    for (const [title, language] of [
      ['Tides', 'en-US'],
      ['潮汐', 'zh-CN'],
    ] as const) {
      const { id: projectId } = await api.createProject({ title, language })
      await api.createChapter({ projectId, title: 'One' })
    }
  })
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  const mic = page.getByRole('button', { name: 'Dictation', exact: true })
  // The script sends two separate sentences without spaces around them; the space between the
  // English ones is added by the program, and the Chinese ones get none.
  for (const [novel, written] of [
    ['Tides', 'Hello. How are you?'],
    ['潮汐', '你好。怎么样？'],
  ] as const) {
    await page.evaluate("location.hash = '#/'")
    await page.reload()
    await openWritingRoom(page, novel)
    await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
    await prose.click()
    await mic.click()
    await expect.poll(() => prose.textContent()).toBe(written)
  }
  await page.evaluate("location.hash = '#/ai-assistant'")
  const message = page.getByRole('textbox', { name: 'Message to the assistant' })
  await message.click()
  await mic.click()
  await expect.poll(() => message.textContent()).toBe('Hello. How are you?')
  // The script has written its process id beside itself, and Linux keeps a folder under /proc for
  // as long as that process exists.
  const isListening = () => existsSync(`/proc/${readFileSync(`${transcriber}.pid`, 'utf8')}`)
  // Without this check, a script that had ended early would pass the last one too.
  expect(isListening()).toBe(true)
  await page.reload()
  await expect.poll(isListening).toBe(false)
})

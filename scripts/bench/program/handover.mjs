// Whether an author can go on typing while the assistant is handed large files: the longest task of the page from the
// drop on the message field until the files are kept, with everything between the page and the disk.

import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { openDevtools } from '../devtools.mjs'
import { median } from '../figures.mjs'
import { tasksOf } from '../main-thread.mjs'

const ROUNDS = 3
/** A stall that an author feels while typing. */
const STALL_MS = 100
const MIB = 1 << 20
const LINE = Buffer.from('她沿着海堤慢慢地走，数着入春以来熄灭的路灯，心里却想着另一座城里的人。\n')

/**
 * Rounds down to whole lines, so that no character is cut in two. A line has 106 bytes, so 3 MiB
 * become 29,676 lines, 72 bytes short of the full size.
 */
const textOf = (bytes) => Buffer.alloc(Math.floor(bytes / LINE.length) * LINE.length, LINE)

/** Nothing in it repeats, so that it is as large as photos get. */
function photo() {
  // 8000 × 6000 pixels of three bytes each are 144 million random bytes before compression.
  const raw = { width: 8000, height: 6000, channels: 3 }
  return sharp(randomBytes(raw.width * raw.height * raw.channels), { raw })
    .jpeg({ quality: 82 })
    .toBuffer()
}

/**
 * Source text, not an element: it is spliced into the scripts below, which run in the page.
 */
const AREA = "document.querySelector('[data-assistant-composer-area]')"
/**
 * Every handover gets a new conversation, so files kept in an earlier one are not counted again.
 * The address holds its id and thus outlasts the reload.
 */
const CHOOSE_CONVERSATION = `quillVane.createAiAssistantSession({ scopeType: 'global' }).then(({ id }) => {
  location.hash = '#/ai-assistant?session=' + id
})`
/** Of the message field, once it is there. */
const FOCUS_FIELD = `new Promise((resolve) => {
  const look = () => {
    const field = ${AREA}?.querySelector('[role=textbox]')
    if (!field) return requestAnimationFrame(look)
    field.focus()
    resolve(field.getBoundingClientRect().toJSON())
  }
  look()
})`
/** None while one is still on its way. */
const COUNT_KEPT = `${AREA}.querySelector('.velmor-spinner') ? 0 : ${AREA}.querySelectorAll('.velmor-token, img').length`

export async function run() {
  const { Computer } = (await runnerImport(join(root, 'e2e/program.ts'), { configFile: false })).module
  const computer = new Computer()
  const write = (name, bytes) => {
    const path = join(computer.folder, name)
    writeFileSync(path, bytes)
    return path
  }
  try {
    const cases = {
      'a text of 32 MiB': [write('notes.txt', textOf(32 * MIB))],
      'a photo of 30 MiB': [write('beach.jpg', await photo())],
      'ten files of 3 MiB at once': Array.from({ length: 10 }, (_, index) =>
        write(`part ${index}.txt`, textOf(3 * MIB)),
      ),
    }
    const program = await computer.start()
    await program.signIn('lin')
    await program.browser.close()
    const [port] = readFileSync(join(computer.dataFolder, 'data/chromium/DevToolsActivePort'), 'utf8').split(
      '\n',
    )
    const page = await openDevtools(port)
    await page.send('Page.enable')
    const traced = []
    page.events.on('Tracing.dataCollected', ({ value }) => traced.push(...value))

    async function handOver(files) {
      await page.evaluate(CHOOSE_CONVERSATION)
      // The listener is in place before the reload is sent; the other way round, a quick load
      // could pass unheard.
      await Promise.all([once(page.events, 'Page.loadEventFired'), page.send('Page.reload')])
      const { x, y } = await page.evaluate(FOCUS_FIELD)
      // Emptied in place, because the listener above keeps adding to this same array; otherwise
      // tasks of the last handover would count in this one.
      traced.length = 0
      await page.send('Tracing.start', { categories: 'disabled-by-default-devtools.timeline' })
      const data = { items: [], files, dragOperationsMask: 1 }
      // The page sees the steps of a real drag in their order, nine pixels inside the message
      // field.
      for (const type of ['dragEnter', 'dragOver', 'drop'])
        await page.send('Input.dispatchDragEvent', { type, x: x + 9, y: y + 9, data })
      // Typing goes on for as long as the files are on their way, and at least once, so that the
      // trace covers keys and files together. The count stays 0 while a spinner shows, so nine of
      // ten files don't end the loop.
      do {
        for (const text of 'tide ') {
          await page.send('Input.dispatchKeyEvent', { type: 'keyDown', key: text, text })
          await page.send('Input.dispatchKeyEvent', { type: 'keyUp', key: text })
          await wait(30)
        }
      } while ((await page.evaluate(COUNT_KEPT)) !== files.length)
      // Trace data still arrives after the end is asked for; only tracingComplete says that
      // `traced` is whole.
      await Promise.all([once(page.events, 'Tracing.tracingComplete'), page.send('Tracing.end')])
      return tasksOf(traced)
    }

    const lines = []
    for (const [name, files] of Object.entries(cases)) {
      const longest = []
      // Each round gives its single longest task, and the median then ignores one odd round: 30,
      // 45 and 120 ms give 45 ms, a ratio of 0.45. The target of 0.5 stands for 50 ms.
      for (let round = 0; round < ROUNDS; round++) longest.push(Math.max(...(await handOver(files))))
      if (process.env.VERBOSE) console.error(name, longest)
      lines.push({
        name: `handing over ${name}: the page's longest task in units of ${STALL_MS} ms`,
        ratio: median(longest) / STALL_MS,
        target: 0.5,
      })
    }
    page.close()
    return lines
  } finally {
    await computer.dispose()
  }
}

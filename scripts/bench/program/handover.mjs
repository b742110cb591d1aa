// Whether an author can go on typing while the assistant is handed large files: the longest task of the page from the
// drop on the message field until the files are kept, with everything between the page and the disk.

import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { runnerImport } from 'vite'
import { root } from '../../setup.mjs'
import { median } from '../figures.mjs'
import { tasksWhile } from '../main-thread.mjs'

const ROUNDS = 3
/** A stall that an author feels while typing. */
const STALL_MS = 100
const MIB = 1 << 20
const LINE = Buffer.from('她沿着海堤慢慢地走，数着入春以来熄灭的路灯，心里却想着另一座城里的人。\n')

const textOf = (bytes) => Buffer.alloc(Math.floor(bytes / LINE.length) * LINE.length, LINE)

/** Nothing in it repeats, so that it is as large as photos get. */
function photo() {
  const raw = { width: 8000, height: 6000, channels: 3 }
  return sharp(randomBytes(raw.width * raw.height * raw.channels), { raw })
    .jpeg({ quality: 82 })
    .toBuffer()
}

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
    const { page } = program
    const devtools = await page.context().newCDPSession(page)
    const area = page.locator('[data-assistant-composer-area]')

    async function handOver(files) {
      const sessionId = await program.ask(
        async (api) => (await api.createAiAssistantSession({ scopeType: 'global' })).id,
      )
      await page.evaluate((id) => (location.hash = `#/ai-assistant?session=${id}`), sessionId)
      await page.reload()
      const field = area.getByRole('textbox')
      await field.click()
      const { x, y } = await field.boundingBox()
      const data = { items: [], files, dragOperationsMask: 1 }
      return await tasksWhile(page, async () => {
        for (const type of ['dragEnter', 'dragOver', 'drop'])
          await devtools.send('Input.dispatchDragEvent', { type, x: x + 9, y: y + 9, data })
        do await page.keyboard.type('tide ', { delay: 30 })
        while (!(await isKept(files.length)))
      })
    }
    const isKept = (count) =>
      area.evaluate(
        (element, wanted) =>
          element.querySelectorAll('.velmor-token, img').length === wanted &&
          !element.querySelector('.velmor-spinner'),
        count,
      )

    const lines = []
    for (const [name, files] of Object.entries(cases)) {
      const longest = []
      for (let round = 0; round < ROUNDS; round++) longest.push(Math.max(...(await handOver(files))))
      if (process.env.VERBOSE) console.error(name, longest)
      lines.push({
        name: `handing over ${name}: the page's longest task in units of ${STALL_MS} ms`,
        ratio: median(longest) / STALL_MS,
        target: 0.5,
      })
    }
    return lines
  } finally {
    await computer.dispose()
  }
}

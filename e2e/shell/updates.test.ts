/*
 * Follows an update from its download to its installation, with a folder on disk as the source.
 * publish writes an installer and the feed that describes it, and SETTINGS points the program to
 * the folder and to the scripted answers of a model. The one test starts the program again and
 * again on the same computer, so that each start finds what the last one has left in the data
 * folder.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { Computer } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
afterAll(() => computer.dispose())

const published = join(computer.folder, 'published')
const installed = join(computer.folder, 'installed')
const feed = join(published, `latest-${process.platform}.json`)
const models = join(computer.folder, 'models.json')
const SETTINGS = {
  QUILLVANE_FORCE_DEV_UPDATE: '1',
  LARKSPINDLE_BACKEND_UPDATES: published,
  LARKSPINDLE_BACKEND_MODELS: models,
}

function publish() {
  // Running this script only writes a file at the path in installed, and by that file the test
  // knows that the installation has taken place.
  const installer = `#!/bin/sh\nprintf done > '${installed}'\n`
  // Hash and size are taken from the very string that is written to disk. The size counts
  // characters, which equal bytes as long as script and path are plain ASCII.
  const sha512 = createHash('sha512').update(installer).digest('base64')
  mkdirSync(published, { recursive: true })
  writeFileSync(join(published, 'larkspindle-9.0.0.sh'), installer)
  const file = { url: 'larkspindle-9.0.0.sh', sha512, size: installer.length }
  writeFileSync(feed, JSON.stringify({ version: '9.0.0', releaseNotes: '- Tides come in twice.', file }))
}

test('an update is fetched, offered again after a restart while it is whole, and installed once nothing is at work', async () => {
  publish()
  // The pause of 600,000 ms, ten minutes, keeps the answer unfinished until the test presses Stop.
  const answers = [{ text: ['The tide ', 'turns.'], pauseMs: 600_000 }]
  writeFileSync(models, JSON.stringify({ answers, asides: [{ text: ['Tides'] }] }))
  let program = await computer.startWithWindows(SETTINGS)
  const ready = () => program.page.getByRole('button', { name: 'Restart to update' })
  await ready().waitFor()
  await program.quit()

  // Without a feed nothing new can be learnt of the version, so the offer after this start has to
  // come from the file that was fetched before.
  rmSync(feed)
  program = await computer.startWithWindows(SETTINGS)
  await ready().waitFor()
  await program.quit()
  const file = join(computer.dataFolder, 'data', 'updates', 'larkspindle-9.0.0.sh')
  // Four letters replace four others: the size stays the same, and only the checksum can tell the
  // difference.
  writeFileSync(file, readFileSync(file, 'utf8').replace('done', 'dont'))
  program = await computer.startWithWindows(SETTINGS)
  const state = () => program.ask((api) => api.getUpdateState())
  await expect.poll(async () => (await state()).status).toBe('not-available')
  // Counted only now that the state has settled, since a missing button would prove nothing
  // before.
  expect(await ready().count()).toBe(0)

  publish()
  await program.page.evaluate("location.hash = '#/settings?tab=local'")
  await program.page.getByRole('button', { name: 'Check for Updates…' }).click()
  await program.page.getByText('Version 9.0.0 is ready to install').waitFor()
  const { id: projectId } = await program.ask((api) => api.createProject({ title: 'Tides' }))
  await program.ask((api, id) => api.createChapter({ projectId: id, title: 'Ebb' }), projectId)
  const other = await program.openWindow()
  await openWritingRoom(other)
  await program.ask(async (api) => {
    const { id } = await api.createAiAssistantSession({ scopeType: 'global', language: 'en-US' })
    const turn = { userMessageId: crypto.randomUUID(), content: 'And the tide?', language: 'en-US' }
    const model = { providerId: 'gateway:scripted', modelId: 'scripted' }
    await api.createAiAssistantRun({ sessionId: id, ...turn, model })
  })
  // This press meets the unfinished answer and brings up a dialog instead of a restart. The next
  // one goes through, because the answer has been stopped by then.
  await ready().click()
  const card = program.page.getByRole('dialog', { name: 'Software Update' })
  await card.getByText('The AI assistant is at work').waitFor()
  expect(
    await program.ask(async (api) => (await api.listNotifications({ limit: 9 })).items.length),
  ).toBeGreaterThan(0)
  await card.getByRole('button', { name: 'Go to no. 1' }).click()
  await program.page.getByRole('main').getByRole('button', { name: 'Stop', exact: true }).click()

  // Typed in the other window right before the restart. The words have to be in the chapter after
  // the update, though nobody has saved them by hand.
  await other.locator('[data-chapter-prose]').click()
  await other.keyboard.type('The water left the harbour.')
  await ready().click()
  await expect.poll(() => existsSync(installed)).toBe(true)
  // The program ends by itself. Its exitCode is null as long as it runs, hence the poll.
  await expect.poll(() => program.process.exitCode).toBe(0)

  program = await computer.startWithWindows(SETTINGS)
  await openWritingRoom(program.page)
  await program.page.getByText('The water left the harbour.').waitFor()
})

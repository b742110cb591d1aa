import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

let computer: Computer
let program: Program
beforeEach(async () => {
  computer = new Computer()
  program = await computer.start()
  await program.signIn('lin')
})
afterEach(() => computer.dispose())

/** The folder of the account that is signed in. */
async function accountFolder(): Promise<string> {
  const session = await program.ask((api) => api.authGetSession())
  const digest = createHash('sha256').update(session!.user.id, 'utf8').digest('hex')
  return join(computer.dataFolder, 'data', 'accounts', digest)
}

function damage(path: string, at: number): Buffer {
  const bytes = readFileSync(path)
  bytes.writeUInt16LE(bytes.readUInt16LE(at) ^ 0xffff, at)
  writeFileSync(path, bytes)
  return bytes
}

test('an author whose first novel cannot be read hears of it, and its files are kept', async () => {
  const folder = await accountFolder()
  const { id: projectId } = await program.ask((api) => api.createProject({ title: 'Tides' }))
  await program.ask((api, id) => api.createChapter({ projectId: id }), projectId)
  // As with its first word.
  mkdirSync(join(folder, 'projects', projectId), { recursive: true })
  await program.kill()
  const log = damage(join(folder, 'app.sqlite-wal'), 16)

  program = await computer.start()
  const box = program.page.getByRole('alertdialog', { name: 'so the bookshelf is empty' })
  await box.waitFor()
  const [kept = ''] = readdirSync(join(folder, 'set-aside'))
  expect(readFileSync(join(folder, 'set-aside', kept, 'app.sqlite-wal')).equals(log)).toBe(true)
  await box.getByRole('button', { name: 'Got it' }).click()
  await box.waitFor({ state: 'detached' })
  await program.ask((api) => api.listProjects())

  // They know now, also when they have written nothing since.
  await program.quit()
  program = await computer.start()
  await program.ask((api) => api.createProject({ title: 'Tides, once more' }))
  expect(await program.ask((api) => api.listProjects())).toMatchObject([{ title: 'Tides, once more' }])
  expect(readdirSync(join(folder, 'set-aside'))).toEqual([kept])
})

test('an account whose data cannot be opened locks nobody else out', async () => {
  const folder = await accountFolder()
  await program.quit()
  const found = damage(join(folder, 'app.sqlite'), 0)

  program = await computer.start()
  const box = program.page.getByRole('alertdialog', { name: 'is damaged and cannot be opened' })
  await box.getByRole('button', { name: 'Sign out' }).click()
  await program.page.getByRole('button', { name: 'Continue with Google' }).waitFor()
  await program.signIn('mei')
  await program.ask((api) => api.createProject({ title: 'Embers' }))
  expect(readFileSync(join(folder, 'app.sqlite')).equals(found)).toBe(true)
})

test('an author hears of damage that does not keep them from writing, and a copy is made before they write on', async () => {
  const path = join(await accountFolder(), 'app.sqlite')
  await program.ask((api) => api.createProject({ title: 'Tides' }))
  await program.quit()
  const database = new Database(path)
  const page = database.prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'ai_assistant_runs'").pluck()
  const at = ((page.get() as number) - 1) * (database.pragma('page_size', { simple: true }) as number)
  database.close()
  damage(path, at)

  program = await computer.start()
  await program.page.getByRole('alertdialog', { name: 'The data on this computer is damaged' }).waitFor()
  const copy = readFileSync(join(dirname(path), 'set-aside', 'damaged', 'app.sqlite'))
  expect(copy.readUInt16LE(at)).toBe(readFileSync(path).readUInt16LE(at))
  expect(await program.ask((api) => api.listProjects())).toMatchObject([{ title: 'Tides' }])
})

test('an author whose novels are deleted by another program while they write hears of it, and has them still', async () => {
  const folder = await accountFolder()
  await program.ask((api) => api.createProject({ title: 'Tides' }))
  for (const end of ['', '-wal', '-shm']) rmSync(join(folder, `app.sqlite${end}`), { force: true })
  await program.page.getByRole('alertdialog', { name: 'was deleted while the program was running' }).waitFor()
  await program.ask((api) => api.createProject({ title: 'Salt' }))
  await program.kill()
  program = await computer.start()
  const titles = await program.ask(async (api) => (await api.listProjects()).map(({ title }) => title))
  expect(titles.sort()).toEqual(['Salt', 'Tides'])
})

/*
 * Starts accounts on real database files in a temporary folder, with a memory host in place of the
 * desktop. The tests bring an account's files into the state that a crash, a broken-off deletion
 * or older numbering would leave, and start the account again to see what it reports or mends. The
 * database is closed before its files are opened anew. A start does not wait for the repairs it
 * queues, so their results are polled for.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { createMemoryHost } from '../../desktop/index.ts'
import {
  connectNovelPorts,
  createChapter,
  createOutlineNode,
  createProject,
  deleteProject,
  purgeProject,
} from '../novel/index.ts'
import { configureDataProfile, fillSlots, LocalDatabase, selectAccountDataPaths } from '../runtime/index.ts'
import { initializeLocalRuntime } from './local-runtime.ts'

const folder = mkdtempSync(join(tmpdir(), 'local-runtime-'))
configureDataProfile(false, folder)
afterAll(() => rm(folder, { recursive: true, force: true }))

/**
 * The paths are chosen once, so calling `start` again opens the same files, as a restart of the
 * program would.
 */
function openAccount(name: string) {
  const paths = selectAccountDataPaths(name)
  const start = (given: Parameters<typeof fillSlots>[0] = []) =>
    initializeLocalRuntime(paths, {
      slots: fillSlots(given),
      host: createMemoryHost(),
      saveEditors: async () => true,
      quit: () => {},
    })
  return { paths, start }
}

test('a damaged log is told once, and an emptied shelf is no damage', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { paths, start: startWith } = openAccount('lin')
  const files = [paths.databasePath, `${paths.databasePath}-wal`]
  /** Leaves the files as a crash would. */
  const writeAndDie = (database: LocalDatabase, titles: readonly string[]) => {
    database.read((connection) => {
      for (const title of titles)
        connection
          .prepare('INSERT INTO projects (id, title, created_at, updated_at) VALUES (?, ?, 1, 1)')
          .run(title, title)
    })
    // Copied while the database is still open: closing the last connection moves the log into the
    // main file and removes it. Writing both copies back afterwards brings the unmerged log back.
    const left = files.map((path) => readFileSync(path))
    database.close()
    for (const [index, path] of files.entries()) writeFileSync(path, left[index]!)
  }
  const replayChapterSpool = vi.fn(async () => ({ replayed: 0, corrupt: 0, failed: 0 }))
  const start = () => startWith([{ replayChapterSpool }])

  writeAndDie(new LocalDatabase(paths.databasePath), ['Tides', 'Embers', 'Salt', 'Ash', 'Reed', 'Fog'])
  const log = readFileSync(files[1]!)
  // XOR with 0xff flips all eight bits, so the byte differs whatever it was: 0x00 becomes 0xff.
  // The log's checksums then fail from that frame on.
  log.writeUInt8(log.readUInt8(log.length >> 1) ^ 0xff, log.length >> 1)
  writeFileSync(files[1]!, log)

  const first = await start()
  expect(first.lost?.loss).toBe('last-words')
  // The copy must hold the damaged bytes unchanged, which is why the start sets it aside before it
  // opens the database.
  expect(readFileSync(join(first.lost!.folder, 'app.sqlite-wal')).equals(log)).toBe(true)
  // Typed text that had reached only its own files is put back at every start.
  expect(replayChapterSpool).toHaveBeenCalledWith(first.database, paths)
  writeAndDie(first.database, ['Tides, once more'])
  const second = await start()
  expect(second.lost).toBeUndefined()

  // Nor is it a loss when the author removes every novel, and a folder stays.
  mkdirSync(join(paths.projectsPath, 'Tides'), { recursive: true })
  await second.database.enqueueWrite((connection) => connection.exec('DELETE FROM projects'))
  second.database.close()
  const third = await start()
  expect(third.lost).toBeUndefined()
  await third.database.closeGracefully(10_000)
})

test('the next start finishes what a crash has left of deleting a novel forever', async () => {
  const { start } = openAccount('mara')
  const { database } = await start()
  const id = database.read((connection) => createProject(connection, { title: 'Tides' }).id)
  database.read((connection) => deleteProject(connection, id))
  const disconnect = connectNovelPorts({
    listProjectSessionRoots: () => {
      throw new Error('The program was killed.')
    },
  })
  // The ports are disconnected before the rejection is checked, so the next start does not run
  // into the same error.
  await expect(purgeProject(database, id).finally(disconnect)).rejects.toThrow('killed')
  await database.closeGracefully(10_000)

  const next = await start()
  const novels = () => next.database.read((connection) => connection.prepare('SELECT id FROM projects').all())
  // The query has no filter, so a novel merely marked as deleted would still show; empty means
  // that its row is gone.
  await expect.poll(novels).toEqual([])
  await next.database.closeGracefully(10_000)
})

test('the next start numbers chapters by their volumes where an earlier version did not', async () => {
  const { start } = openAccount('wren')
  const { database } = await start()
  await database.writeTransaction((connection) => {
    const projectId = createProject(connection, { title: 'Tides' }).id
    for (const title of ['Ebb', 'Flood']) {
      const { id: volumeId } = createOutlineNode(connection, { projectId, nodeType: 'volume', title })
      createChapter(connection, { projectId, volumeId, title })
    }
    // Turns the order round: 1 becomes 2 and 2 becomes 1, so Flood stands before Ebb although its
    // volume comes second.
    connection.exec('UPDATE chapters SET order_index = 3 - order_index')
  })
  await database.closeGracefully(10_000)

  const next = await start()
  const titles = () =>
    next.database.read((db) => db.prepare('SELECT title FROM chapters ORDER BY order_index').pluck().all())
  // `mendChapterOrder` runs in a queued repair, and only while sync is off.
  await expect.poll(titles).toEqual(['Ebb', 'Flood'])
  await next.database.closeGracefully(10_000)
})

import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createMemoryHost } from '../../desktop/index.ts'
import { configureDataProfile, fillSlots, LocalDatabase, selectAccountDataPaths } from '../runtime/index.ts'
import { initializeLocalRuntime } from './local-runtime.ts'

test('a damaged log is told once, and an emptied shelf is no damage', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = mkdtempSync(join(tmpdir(), 'local-runtime-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  configureDataProfile(false, folder)
  const paths = selectAccountDataPaths('lin')
  const files = [paths.databasePath, `${paths.databasePath}-wal`]
  /** Leaves the files as a crash would. */
  const writeAndDie = (database: LocalDatabase, titles: readonly string[]) => {
    database.read((connection) => {
      for (const title of titles)
        connection
          .prepare('INSERT INTO projects (id, title, created_at, updated_at) VALUES (?, ?, 1, 1)')
          .run(title, title)
    })
    const left = files.map((path) => readFileSync(path))
    database.close()
    for (const [index, path] of files.entries()) writeFileSync(path, left[index]!)
  }
  const replayChapterSpool = vi.fn(async () => ({ replayed: 0, corrupt: 0, failed: 0 }))
  const start = () =>
    initializeLocalRuntime(paths, {
      slots: fillSlots([{ replayChapterSpool }]),
      host: createMemoryHost(),
      saveEditors: async () => true,
      quit: () => {},
    })

  writeAndDie(new LocalDatabase(paths.databasePath), ['Tides', 'Embers', 'Salt', 'Ash', 'Reed', 'Fog'])
  const log = readFileSync(files[1]!)
  log.writeUInt8(log.readUInt8(log.length >> 1) ^ 0xff, log.length >> 1)
  writeFileSync(files[1]!, log)

  const first = await start()
  expect(first.lost?.loss).toBe('last-words')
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

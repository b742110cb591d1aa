/*
 * Runs readResetPreview on real databases in a temporary folder, laid out as one folder per
 * account with an app.sqlite inside. It shows that the counts are sums over all accounts, that one
 * unreadable database makes the whole preview unavailable, and that looking does no damage.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { LocalDatabase } from '../../runtime/index.ts'
import { readResetPreview } from './preview.ts'

test('what a reset takes along is counted in all accounts, or not at all', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'preview-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const fileOf = (account: string) => {
    mkdirSync(join(folder, account))
    return join(folder, account, 'app.sqlite')
  }
  // One novel and two make the three projects expected below. Their ids repeat between accounts,
  // which is fine in separate databases.
  for (const [account, novels] of Object.entries({ lin: 1, mei: 2 })) {
    const database = new LocalDatabase(fileOf(account))
    await database.enqueueWrite((connection) => {
      const add = connection.prepare(
        'INSERT INTO projects (id, title, created_at, updated_at) VALUES (?, ?, 1, 1)',
      )
      for (let novel = 0; novel < novels; novel++) add.run(`${novel}`, 'Tides')
    })
    database.close()
  }
  expect(readResetPreview(folder)).toMatchObject({ status: 'ready', accountCount: 2, projectCount: 3 })
  // The file is not empty, so it passes the size check and fails only when SQLite reads it.
  writeFileSync(fileOf('su'), 'no database')
  expect(readResetPreview(folder)).toEqual({ status: 'unavailable' })
})

test('what is left of a database that was emptied by a crash outlives the question', () => {
  const folder = mkdtempSync(join(tmpdir(), 'preview-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'lin', 'app.sqlite')
  const database = new LocalDatabase(file)
  database.read((connection) => connection.exec("INSERT INTO user_settings VALUES ('any', '1', 0)"))
  // Copied while the database is open, because SQLite normally removes the log when the last
  // connection closes.
  const log = readFileSync(`${file}-wal`)
  database.close()
  // Rebuilds what the crash left: an empty database beside a full log.
  writeFileSync(file, '')
  writeFileSync(`${file}-wal`, log)
  expect(readResetPreview(folder)).toEqual({ status: 'unavailable' })
  // Opening the empty file would have cost the log, so the size has to be checked before that.
  expect(readFileSync(`${file}-wal`).equals(log)).toBe(true)
})

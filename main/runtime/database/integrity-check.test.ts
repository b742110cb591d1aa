/*
 * Tries the full check on a real SQLite file in a temporary folder, and the scheduled one with
 * fake timers. The first test leads one file through three states, each built on the one before,
 * so its steps cannot change places. The second holds the admission gate while the timer fires,
 * and expects silence.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runtimeAdmissionGate } from '../admission/admission-gate.ts'
import { INTEGRITY_CHECK_DELAY_MS } from '../lifecycle/limits.ts'
import { runFullIntegrityCheck, scheduleFullIntegrityCheck } from './integrity-check.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'integrity-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

test('a sound file passes, a damaged one does not, and a missing one says that it could not be looked at', async () => {
  const path = join(folder, 'app.sqlite')
  const connection = new Database(path)
  connection.exec(
    'CREATE TABLE notes (id INTEGER PRIMARY KEY, text TEXT); CREATE INDEX by_text ON notes (text)',
  )
  const insert = connection.prepare('INSERT INTO notes (text) VALUES (?)')
  for (let note = 0; note < 500; note++) insert.run(`note ${note} ${'x'.repeat(50)}`)
  connection.close()
  expect(await runFullIntegrityCheck(path)).toEqual({ ok: true, detail: 'ok' })

  const damaged = new Database(path)
  // SQLite's defensive mode, which better-sqlite3 turns on, would keep writable_schema from having
  // any effect. Without its schema row the index's pages belong to nothing, which integrity_check
  // reports.
  damaged.unsafeMode()
  damaged.exec("PRAGMA writable_schema = ON; DELETE FROM sqlite_schema WHERE name = 'by_text'")
  damaged.close()
  expect(await runFullIntegrityCheck(path)).toMatchObject({ ok: false })

  writeFileSync(path, 'no database at all, but long enough to be read as one')
  expect((await runFullIntegrityCheck(path)).detail).toMatch(/^integrity check failed to run: /)
})

test('while the program ends no check is started, and nobody hears of problems', async () => {
  vi.useFakeTimers()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const onDamage = vi.fn()
  const hold = runtimeAdmissionGate.tryAcquireExclusive()
  scheduleFullIntegrityCheck('any.sqlite', onDamage)
  await vi.advanceTimersByTimeAsync(INTEGRITY_CHECK_DELAY_MS)
  // A refused check has a detail listed in ENDED_EARLY, so `check` returns before it warns or
  // calls back.
  expect([warn, onDamage].flatMap(({ mock }) => mock.calls)).toEqual([])
  vi.useRealTimers()
  hold?.release()
})

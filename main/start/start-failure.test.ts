/*
 * Checks what the author reads when the program cannot start, by the language of the desktop and
 * the kind of error, with a host in memory that records its dialogs. The last test stores a
 * language in the shared profile, which then outranks the desktop's, so it has to stay last.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createMemoryHost } from '../../desktop/index.ts'
import { configureDataProfile, rememberLanguage } from '../runtime/index.ts'
import { LocalDataUnavailableError } from './local-runtime.ts'
import { showStartFailure } from './start-failure.ts'

const folder = mkdtempSync(join(tmpdir(), 'start-failure-'))
beforeAll(() => void configureDataProfile(false, folder))
afterAll(() => rm(folder, { recursive: true, force: true }))

const coded = (code: string) => Object.assign(new Error('refused'), { code })
/**
 * The storage error sits in `cause`, as when opening the database fails; without a cause the
 * general text for closed data is expected.
 */
const closed = (cause?: Error) => new LocalDataUnavailableError('closed', { cause })

async function saidTo(locale: string, error: Error): Promise<string | undefined> {
  const host = createMemoryHost({ locale })
  // Presses the first button, which is to quit, so the answer must be false.
  host.author.messageBox = () => 0
  expect(await showStartFailure(host, error)).toBe(false)
  return host.messages[0]?.message
}

test.each([
  ['en-GB', closed(coded('SQLITE_FULL')), 'The disk is full'],
  ['en-GB', coded('EROFS'), 'The data folder cannot be written to'],
  ['ko-KR', closed(coded('SQLITE_CORRUPT_VTAB')), '손상되어'],
  ['th-TH', closed(), 'ไม่สามารถเปิดข้อมูล'],
  ['vi-VN', new Error('anything'), 'khi khởi động'],
  ['zh-TW', closed(coded('ENOSPC')), '磁盘已满'],
])('on a desktop in %s, %s is explained', async (locale, error, expected) => {
  expect(await saidTo(locale, error)).toContain(expected)
})

test('the language chosen in the program counts more than that of the desktop, also at the next start', async () => {
  await rememberLanguage('ja-JP')
  expect(await saidTo('en-US', closed())).toContain('開けません')
  // Fresh modules have forgotten the language, as a new process would, so what `recallLanguage`
  // finds must come from the folder.
  vi.resetModules()
  const next = await import('../runtime/index.ts')
  next.configureDataProfile(false, folder)
  next.recallLanguage()
  expect(next.authorLanguage('en-US')).toBe('ja-JP')
})

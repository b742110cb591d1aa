import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { LANGUAGES } from '../../../shared/text/index.ts'
import type { ReleaseNotes } from '../../../shared/updates/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { listNotifications } from '../notifications/read.ts'
import { recordInstalledVersion, ReleaseNotesShelf } from './release-notes.ts'

const notesOn = (version: string, markdown = version): ReleaseNotes => ({
  version,
  locales: { 'en-US': { markdown } },
})

let database: LocalDatabase
let online: ReleaseNotes[] | undefined
let shelf: ReleaseNotesShelf
const versions = async (...wanted: Parameters<ReleaseNotesShelf['load']>) =>
  (await shelf.load(...wanted)).map(({ version }) => version)

beforeEach(() => {
  database = new LocalDatabase(':memory:')
  online = [notesOn('1.9.0'), notesOn('1.10.0')]
  shelf = new ReleaseNotesShelf(
    () => database,
    async () => {
      if (!online) throw new Error('offline')
      return online
    },
  )
})

test('a new version is told of once, and read once its notes were seen', async () => {
  const told = () =>
    database.read((db) => listNotifications(db).items.map((item) => [item.sourceKey, item.readAt]))
  for (const version of ['1.9.0', '1.10.0', '1.10.0', '1.9.0'])
    await database.writeTransaction((db) => recordInstalledVersion(db, version))
  expect(told()).toEqual([['release-notes:1.10.0', null]])
  await expect(shelf.markRead('1.10.0')).rejects.toThrow('Release notes unavailable')
  await shelf.load({}, '1.10.0')
  await shelf.markRead('1.10.0')
  expect(told()).not.toContainEqual(['release-notes:1.10.0', null])
})

test('notes are there without a network once they were read, newest first, and never change', async () => {
  expect(await versions({}, '1.10.0')).toEqual(['1.10.0', '1.9.0'])
  online = undefined
  expect(await versions({}, '2.0.0')).toEqual(['1.10.0', '1.9.0'])
  expect(await versions({ version: '1.9.0' }, '2.0.0')).toEqual(['1.9.0'])
  await expect(versions({ refresh: true }, '1.10.0')).rejects.toThrow('offline')
  await expect(versions({ version: '2.0.0' }, '1.10.0')).rejects.toThrow('offline')

  online = [notesOn('2.0.0'), notesOn('1.9.0', 'another text')]
  await expect(versions({ refresh: true }, '2.0.0')).rejects.toThrow('Published release notes changed')
  expect(await versions({}, '1.10.0')).toEqual(['1.10.0', '1.9.0'])
})

test('our own notes speak every language', async () => {
  const file = join(import.meta.dirname, '../../../resources/release-notes.json')
  online = (JSON.parse(readFileSync(file, 'utf8')) as { entries: ReleaseNotes[] }).entries
  for (const { locales } of await shelf.load({}, ''))
    expect(Object.keys(locales).sort()).toEqual([...LANGUAGES].sort())
})

/*
 * Runs one sweep after another under a clock that goes wrong in various ways, and checks that a
 * deleted chapter and a deleted novel outlast day 25 and are gone by day 35. Two numbers carry it:
 * clock is what the computer believes, time is what the cloud answers. Each history sets them
 * apart, makes them equal again, and then the days pass for both alike.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import {
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  deleteProject,
  listChapterRecovery,
  listDeletedProjects,
} from '../novel/index.ts'
import { LocalDatabase, systemEnv } from '../runtime/index.ts'
import { patchAppPreferences } from '../shell/index.ts'
import '../story/index.ts'
import { bindVaultOwner } from './outbox/index.ts'
import { openDataFolder } from './synced-computer.ts'
import { TrashSweeper } from './trash-sweeper.ts'

const DAY_MS = 86_400_000
const TODAY = Date.UTC(2027, 0, 2)
const IN_2002 = Date.UTC(2002, 0, 1)

let clearAway: () => void
beforeAll(() => {
  clearAway = openDataFolder('lin')
})
afterAll(() => clearAway())

/** What this computer's clock says, and what time it is. */
let clock: number
let time: number
let db: LocalDatabase
/**
 * Reads clock at each call, so a history can shift it without building a new env.
 */
const env = { ...systemEnv, now: () => clock }
beforeEach(() => {
  clock = time = TODAY
  db = new LocalDatabase(':memory:')
})

/** As at each start, and every few hours. */
async function sweep(): Promise<void> {
  const sweeper = new TrashSweeper(db, async () => time, env)
  // The first pull starts a sweep itself, so the call below joins that run and awaits it. With
  // sync on, a sweeper without a pull would delete nothing.
  sweeper.notePull()
  await sweeper.sweep()
}

async function live(days: number): Promise<void> {
  for (let day = 0; day < days; day++) {
    time += DAY_MS
    clock += DAY_MS
    await sweep()
  }
}

/** A novel, and a chapter of another one. */
const deleteSome = () =>
  db.writeTransaction((connection) => {
    const create = (title: string) => createProject(connection, { title }, env).id
    const chapter = createChapter(connection, { projectId: create('Tides') }, {}, env)
    deleteChaptersInTransaction(connection, [chapter.id], env)
    deleteProject(connection, create('Ebb'), env)
  })

const inTrash = () =>
  db.read(
    (connection) =>
      listChapterRecovery(connection, 0, 50, env).length + listDeletedProjects(connection).length,
  )

const HISTORIES: Record<string, () => Promise<void>> = {
  'what lies there when the clock is 40 days ahead for one start': async () => {
    await deleteSome()
    await sweep()
    // With sync on, the cloud's time differs by more than a day and stops the sweep; with sync
    // off, countsDays alone must hold it back.
    clock += 40 * DAY_MS
    await sweep()
    clock = time
  },
  'what is deleted while the clock stands in 2002': async () => {
    await sweep()
    clock = IN_2002
    await sweep()
    await deleteSome()
    clock = time
  },
  'what is deleted when the clock falls back to 2002 between two looks': async () => {
    await sweep()
    clock = IN_2002
    await deleteSome()
    await sweep()
    clock = time
  },
  'what is deleted once a clock is right that stood in 2002 at the start': async () => {
    clock = IN_2002
    await sweep()
    clock = time
    await deleteSome()
  },
}

test.each(
  Object.entries(HISTORIES).flatMap(([what, history]) =>
    ['on', 'off'].map((sync) => [sync, what, history] as const),
  ),
)('with sync %s, the trash keeps for 30 days %s', async (sync, _what, history) => {
  if (sync === 'on')
    db.read((connection) => {
      bindVaultOwner(connection, 'lin')
      patchAppPreferences(connection, { cloudSyncEnabled: true })
    })
  await history()
  await sweep()
  // One chapter of Tides and the whole of Ebb.
  expect(inTrash()).toBe(2)
  await live(25)
  expect(inTrash()).toBe(2)
  await live(10)
  expect(inTrash()).toBe(0)
})

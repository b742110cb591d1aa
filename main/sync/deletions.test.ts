/*
 * Deletes novels, chapters, assets, plotlines and skills on one computer while others go on
 * working, and checks what is left on each of them, in the cloud and in the trash. Every test
 * starts with a novel and one written chapter that the desk and the train both have. A full sync
 * sends and fetches rows first and texts second; many tests call just one half, or pull and push
 * by hand, to stop at a point where one computer knows less than the other. The test cloud can
 * lose answers, fall silent, run full, forget its deletions or begin a new dataset, and such
 * switches have to be put back because the cloud is shared by all tests.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { TestCloud } from '../../backend/test-cloud.ts'
import { bodyOf } from '../../shared/document/index.ts'
import { Replica } from '../novel/documents/novel-on-disk.ts'
import {
  captureVolumeRecovery,
  connectNovelPorts,
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  deleteOutlineNode,
  deleteProject,
  listChapterRecovery,
  listChapters,
  listDeletedProjects,
  listProjects,
  listVolumeRecovery,
  previewChapterRecovery,
  purgeExpiredNovels,
  purgeProject,
  restoreChapterRecovery,
  restoreProject,
  updateChapter,
  updateProjectMetadata,
  updateProjectOpenState,
} from '../novel/index.ts'
import { type Connection, systemEnv } from '../runtime/index.ts'
import { patchAppPreferences } from '../shell/index.ts'
import { createAgentSkill, deleteAgentSkill, updateAgentSkill } from '../skills/index.ts'
import {
  createAsset,
  createPlotline,
  deleteAsset,
  deletePlotline,
  findPlotline,
  linkPlotlineAsset,
  openPlotlinePromise,
  recordPlotlineEffect,
  recordStateDelta,
  retractStateDelta,
  setEffectPayoffs,
  updateAsset,
  updatePlotline,
} from '../story/index.ts'
import { readAccountSyncState } from './cloud/dataset.ts'
import { listSyncRecovery, previewSyncRecovery } from './conflicts/recovery-entries.ts'
import {
  getOrCreateDeviceId,
  listLateCloudDeletions,
  METADATA_ENTITY_REGISTRY,
  recordEntityCreate,
  recordEntityUpdate,
} from './outbox/index.ts'
import { openRowSync, restoreRows, runMetadataCycle } from './rows/cycle.ts'
import { keepUnsentWords } from './rows/keep-unsent.ts'
import { pullRows } from './rows/pull.ts'
import { flushMetadataOperations } from './rows/push.ts'
import { reconcileMetadataHistory } from './rows/reconcile.ts'
import { createSyncWorkBudget } from './runs/budget.ts'
import { openDataFolder, SyncedComputer } from './synced-computer.ts'
import { TrashSweeper } from './trash-sweeper.ts'

let cloud: TestCloud
let clearAway: () => void
let desk: SyncedComputer
let train: SyncedComputer
let projectId: string
let chapterId: string

beforeAll(async () => {
  cloud = await TestCloud.start()
  // The folder stays open for the whole run and is cleared away after the cloud has stopped.
  clearAway = openDataFolder(cloud.userId)
  // The novel code reaches sync through a port. It is connected here by hand, as there is no
  // running application to do it.
  connectNovelPorts({ keepUnsentWords })
})
afterAll(async () => {
  await cloud.stop()
  clearAway()
})

/** One novel with a page that both computers have. */
beforeEach(async () => {
  cloud.backend.cloud.beginDataset(cloud.userId)
  // Sync is switched on in the preferences of both computers. Several tests turn it off again, as
  // deletions are treated differently without it.
  desk = SyncedComputer.withSyncOn(cloud)
  train = SyncedComputer.withSyncOn(cloud)
  projectId = await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
  chapterId = await desk.do((db) => createChapter(db, { projectId, title: 'One' }).id)
  // The text is written after the rows exist, and the sync below carries both, so a test may
  // assume that the train has the sentence too.
  await desk.edit(chapterId, (editor) => editor.write('The lamp answered.'))
  await sync(desk, train)
})

/**
 * Rows go before texts. Tests that need a computer to know the rows of a chapter but not its words
 * call syncRows alone, and the other way round.
 */
async function sync(...computers: SyncedComputer[]): Promise<void> {
  for (const computer of computers) {
    await computer.syncRows()
    await computer.syncTexts()
  }
}

/**
 * Two steps, as for an author: into the trash, then out of it for good. Nothing of this reaches
 * the cloud before the computer syncs, which leaves room for something to happen elsewhere in
 * between.
 */
async function deleteForGood(computer: SyncedComputer): Promise<void> {
  await computer.do((db) => deleteProject(db, projectId))
  await purgeProject(computer.db, projectId)
}

/**
 * Where a novel lies on a computer: on the shelf, in the trash, or in neither once it is gone for
 * good.
 */
const titles = (computer: SyncedComputer) => ({
  shelf: computer.db.read(listProjects).map(({ title }) => title),
  bin: computer.db.read(listDeletedProjects).map(({ title }) => title),
})
const DAY_MS = 86_400_000
const createNovel = (computer: SyncedComputer, title: string) =>
  computer.do((db) => createProject(db, { title, language: 'en-US' }).id)
const NOTHING = { shelf: [], bin: [] }
const usage = () => desk.session.rows.usage()

test('a novel that is deleted for good goes everywhere, but not the hero that another one needs', async () => {
  const other = await train.do((db) => createProject(db, { title: 'Ebb', language: 'en-US' }).id)
  await train.do((db) => {
    // Inserted directly so that both people have ids the test can name; the rows then have to be
    // recorded for sync by hand.
    for (const id of ['anna', 'bo']) {
      db.prepare(
        `INSERT INTO assets (id, project_id, type, name, created_at, updated_at) VALUES (?, ?, 'character', ?, 0, 0)`,
      ).run(id, projectId, id)
      db.prepare(
        `INSERT INTO asset_character_details (asset_id, voice_style, created_at, updated_at) VALUES (?, 'Dry.', 0, 0)`,
      ).run(id)
      recordEntityCreate(db, 'assets', id)
      recordEntityCreate(db, 'asset_character_details', id)
    }
  })
  await sync(train, desk)
  // Nobody at the desk has heard of this yet.
  await train.do((db) => {
    db.prepare(
      `INSERT INTO project_assets (project_id, asset_id, created_at, updated_at) VALUES (?, 'anna', 0, 0)`,
    ).run(other)
    // The row has a key of two columns, and the outbox names it by both, joined with a colon.
    recordEntityCreate(db, 'project_assets', `${other}:anna`)
  })
  // The desk does not sync here. It deletes the first novel without knowing that Anna is needed in
  // "Ebb".
  await sync(train)
  const before = (await usage()).storageUsedBytes

  await deleteForGood(desk)
  // Two rounds: the desk sends the deletion, the train applies it and may answer with what it
  // still needs, and the second round carries that back.
  await sync(desk, train, desk, train)
  expect((await usage()).storageUsedBytes).toBeLessThan(before)
  for (const computer of [desk, train]) {
    expect(titles(computer)).toEqual({ shelf: ['Ebb'], bin: [] })
    // Anna has moved to the novel that uses her and kept her details; Bo, whom nobody else uses,
    // is gone with his.
    expect(
      computer.all(
        'SELECT id, project_id AS home, voice_style AS voice FROM assets JOIN asset_character_details ON asset_id = id',
      ),
    ).toEqual([{ id: 'anna', home: other, voice: 'Dry.' }])
  }
})

/** A hero with all that a story may say of one, a plotline and a skill. */
function fillNovel(db: Connection) {
  const { id: bo } = createAsset(db, { projectId, name: 'Bo', type: 'character' })
  const { id: anna } = createAsset(db, {
    projectId,
    name: 'Anna',
    type: 'character',
    typedDetail: { type: 'character', detail: { taboos: 'Never swears.' } },
    initialRelations: [{ targetAssetId: bo, relationType: 'sister' }],
  })
  // Tables of the story hang on one another here: state and relation on Anna, effect and promise
  // on the plotline, and the effect on the chapter too. A deletion that forgets one of them, or a
  // return that does, shows in living.
  const state = { assetId: anna, facet: 'place', action: 'set', value: 'At sea' } as const
  const { id: stateId } = recordStateDelta(db, projectId, state)
  const { id: plotlineId } = createPlotline(db, { projectId, name: 'The lamp' })
  const effect = { plotlineId, sourceChapterId: chapterId, meaning: 'It goes out.' }
  const { id: openedEffectId } = recordPlotlineEffect(db, projectId, effect)
  const promise = { plotlineId, openedEffectId, description: 'Who lit it?' }
  const { id: promiseId } = openPlotlinePromise(db, projectId, promise)
  // Marks the promise as paid off by the effect that opened it, so there is also a reference
  // between two rows to be lost or restored.
  setEffectPayoffs(db, projectId, openedEffectId, [promiseId])
  linkPlotlineAsset(db, plotlineId, anna)
  const { id: skillId } = createAgentSkill(db, {
    name: 'letters',
    description: 'How letters are written.',
    bodyMarkdown: 'First the hand.',
    targetAgents: ['writing'],
    references: [{ name: 'ink', description: 'More.', bodyMarkdown: 'Blue.' }],
  })
  return { anna, stateId, plotlineId, skillId }
}
type Filled = ReturnType<typeof fillNovel>

/** Of every table the rows that are not deleted, and what the story's present says. */
const living = (computer: SyncedComputer) => ({
  ...Object.fromEntries(
    Object.values(METADATA_ENTITY_REGISTRY).map(({ table, pkColumns }) => {
      const keys = pkColumns.join(', ')
      // Just the keys and not the words, so a renamed asset still compares as the same row. That
      // is why a test can expect exactly what stood there before, although a name has changed
      // meanwhile.
      return [table, computer.all(`SELECT ${keys} FROM ${table} WHERE deleted_at IS NULL ORDER BY ${keys}`)]
    }),
  ),
  payoffs: computer.all('SELECT paid_off_effect_id FROM plotline_promises'),
  states: computer.all('SELECT asset_id, value FROM asset_state_current'),
  relations: computer.all('SELECT source_asset_id, target_asset_id FROM asset_relation_current'),
  references: computer.all('SELECT name FROM agent_skill_references ORDER BY name'),
})

/**
 * For each kind of thing a way to delete it and a way to change it, run through the same tests
 * below. What they share is that other rows go along with the deletion and have to return with it.
 */
const DELETED_AND_EDITED = {
  asset: {
    remove: (db, { anna }) => deleteAsset(db, anna),
    edit: (db, { anna }, name) => updateAsset(db, { id: anna, name }),
  },
  novel: {
    // Takes the people along, so the case covers the assets and all that hangs on them as well as
    // the chapters.
    remove: (db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: true }),
    edit: (db, _filled, title) => updateProjectMetadata(db, { id: projectId, title }),
  },
  plotline: {
    // A plotline is changed under an expected version, which is read just before, on the computer
    // where it happens.
    remove: (db, { plotlineId: id }) => deletePlotline(db, id, findPlotline(db, id)!.version),
    edit: (db, { plotlineId: id }, name) =>
      updatePlotline(db, { id, name, expectedVersion: findPlotline(db, id)!.version }),
  },
  skill: {
    remove: (db, { skillId }) => deleteAgentSkill(db, skillId),
    edit: (db, { skillId: id }, bodyMarkdown) => updateAgentSkill(db, { id, bodyMarkdown }),
  },
} satisfies Record<
  string,
  {
    remove(db: Connection, filled: Filled): unknown
    edit(db: Connection, filled: Filled, text: string): unknown
  }
>

describe.each(Object.entries(DELETED_AND_EDITED))('a deleted %s', (_name, { remove, edit }) => {
  test.each([
    ['once', ['New']],
    ['twice', ['New', 'Newer']],
  ])('that was changed %s elsewhere comes back with all that went along', async (_times, texts) => {
    const filled = await desk.do(fillNovel)
    await sync(desk, train)
    const before = living(desk)
    // The train's changes stay unsent while the desk deletes, so neither knows of the other. The
    // train is then first to sync, and the desk's deletion meets a changed row in the cloud.
    for (const text of texts) await train.do((db) => edit(db, filled, text))
    await desk.do((db) => remove(db, filled))
    // Makes sure that the deletion took something away; otherwise the comparison at the end would
    // hold without anything having come back.
    expect(living(desk)).not.toEqual(before)
    await sync(train, desk, train, desk)
    for (const computer of [desk, train]) {
      expect(living(computer)).toEqual(before)
      // Nothing may be left waiting to be sent, or the computers would not be at rest yet. The
      // trash is empty too, as no words were lost.
      expect(computer.all('SELECT 1 FROM sync_operations')).toEqual([])
      expect(computer.db.read((db) => listSyncRecovery(db))).toEqual([])
    }
  })
})

test.each([
  ['still here', false],
  ['in the cloud', true],
])(
  'a reference that was new, and %s, when its skill was deleted elsewhere can be read',
  async (_, isSent) => {
    const { skillId: id } = await desk.do(fillNovel)
    await sync(desk, train)
    const part = (name: string, bodyMarkdown: string) => ({ name, description: 'More.', bodyMarkdown })
    // "ink" stays as both have it and "wax" is new. The red text is the one that exists nowhere
    // else.
    await train.do((db) =>
      updateAgentSkill(db, { id, references: [part('ink', 'Blue.'), part('wax', 'Red.')] }),
    )
    // Either the new reference is already in the cloud when the desk deletes the skill, or it
    // still waits on the train.
    if (isSent) await sync(train)
    // The deletion is newer than what the train has sent.
    for (const targetAgents of [['general'], ['writing']] as const)
      await desk.do((db) => updateAgentSkill(db, { id, targetAgents: [...targetAgents] }))
    await desk.do((db) => deleteAgentSkill(db, id))
    await sync(desk, train, desk)
    const kept = train.db.read((db) => listSyncRecovery(db).map((entry) => previewSyncRecovery(db, entry.id)))
    // The one entry on the train holds the new reference. The skill itself has not changed there,
    // so there is nothing else to keep.
    expect(kept).toMatchObject([
      { texts: expect.arrayContaining([{ column: 'body_markdown', text: 'Red.' }]) as unknown[] },
    ])
    for (const computer of [desk, train])
      expect(living(computer)).toMatchObject({ user_skill_reference_contents: [], references: [] })
  },
)

test('what the cloud has deleted comes back with what it hung on, even if its answer was lost', async () => {
  const { cloud: switches } = cloud.backend
  const filled = await desk.do(fillNovel)
  await sync(desk, train)
  const before = living(desk)
  // Two changes in a row, sent to the cloud before the desk deletes without having seen them.
  for (const name of ['Ann', 'Annie']) await train.do((db) => updateAsset(db, { id: filled.anna, name }))
  await sync(train)
  await desk.do((db) => deleteAsset(db, filled.anna))
  const pushing = await openRowSync(desk.session, desk)
  switches.losesAnswer = (method) => method === 'PushMetadataOperations'
  // Pushes without pulling first, so the desk still knows nothing of the new names. The cloud
  // takes the deletion, but the desk sees a failure.
  await expect(flushMetadataOperations(pushing, createSyncWorkBudget())).rejects.toThrow()
  switches.losesAnswer = () => false
  await sync(train)
  // Shows that the deletion did arrive in the cloud, though its sender was told nothing.
  expect(living(train)).not.toEqual(before)
  await sync(desk, train)
  for (const computer of [desk, train]) expect(living(computer)).toEqual(before)
})

test('what was deleted by itself elsewhere does not come back with what it hung on', async () => {
  const { anna, stateId } = await desk.do(fillNovel)
  await sync(desk, train)
  await train.do((db) => {
    for (const name of ['Ann', 'Annie']) updateAsset(db, { id: anna, name })
    // The state is taken back on its own, as a wish of the train's author, while the desk knows it
    // as something that went along with Anna.
    retractStateDelta(db, projectId, stateId)
  })
  // What has to stand on both in the end: Anna and all the rest, but without the state. If her
  // return revived whatever was deleted at the desk, the state would be back as well.
  const wanted = living(train)
  await desk.do((db) => deleteAsset(db, anna))
  await sync(train, desk, train)
  for (const computer of [desk, train]) expect(living(computer)).toEqual(wanted)
})

test('pages that were written meanwhile on a computer that was away are in its trash', async () => {
  // Neither of the two new chapters is synced before the desk deletes the novel. "Two" has a text
  // and "Planned" has none, and both must be kept.
  const added = await train.do((db) => createChapter(db, { projectId, title: 'Two' }).id)
  await train.edit(added, (editor) => editor.write('Nobody had asked.'))
  await train.do((db) => createChapter(db, { projectId, title: 'Planned' }))
  await deleteForGood(desk)
  await sync(desk, train)
  expect(titles(train)).toEqual(NOTHING)
  const kept = train.db.read((db) => listChapterRecovery(db)).map(({ title }) => title)
  // "One" is missing from the trash, as nothing was written in it here that the others did not
  // have.
  expect(kept.toSorted()).toEqual(['Planned', 'Two'])
  // The text of the chapter that everybody had is gone.
  expect(await desk.session.texts.inspect([chapterId])).toMatchObject({
    bodies: [{ isDeleted: true, exists: false }],
  })
})

test('what was planned for a chapter whose text had yet to come is kept when its novel is deleted elsewhere', async () => {
  const id = await desk.do((db) => createChapter(db, { projectId, title: 'Two' }).id)
  // Rows alone on both sides: the train has the chapter in its list, but its text has yet to come.
  await desk.syncRows()
  await train.syncRows()
  await train.do((db) => updateChapter(db, { id, outlineSummary: 'The lamp goes out.' }))
  await deleteForGood(desk)
  await sync(desk, train)
  expect(titles(train)).toEqual(NOTHING)
  // Looked for among the entries of sync and not among the chapter copies: without its text the
  // chapter could not be kept whole, and its outline is kept as a row.
  const kept = train.db.read((db) => listSyncRecovery(db).map((entry) => previewSyncRecovery(db, entry.id)))
  expect(kept).toMatchObject([
    {
      title: 'Two',
      texts: expect.arrayContaining([{ column: 'outline_summary', text: 'The lamp goes out.' }]),
    },
  ])
})

test('people who went to the trash with their novel are kept when that is deleted for good elsewhere', async () => {
  await train.do((db) => createAsset(db, { projectId, name: 'Odile', type: 'character' }))
  // Odile was made on the train, has not been sent, and lies in the trash with the novel. When the
  // deletion for good arrives, no other computer has her, so an entry is kept.
  await train.do((db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: true }))
  await deleteForGood(desk)
  await sync(desk, train)
  expect(titles(train)).toEqual(NOTHING)
  expect(train.db.read((db) => listSyncRecovery(db))).toMatchObject([{ title: 'Odile' }])
})

test('where its author wanted to go on in a novel that is deleted elsewhere can still be read', async () => {
  const other = await createNovel(train, 'Ebb')
  await sync(train, desk)
  // What the novel is about is new here, too, and is kept by itself.
  await train.do((db) => {
    updateProjectOpenState(db, { projectId, writingResumeNote: 'The lamp goes out.' })
    // A note of a single space is no text. It must not lead to an entry of its own when "Ebb" is
    // deleted, which the count at the end checks.
    updateProjectOpenState(db, { projectId: other, writingResumeNote: ' ' })
    db.prepare("UPDATE projects SET title = 'Tides and lamps', description = 'Who lit it?' WHERE id = ?").run(
      projectId,
    )
    recordEntityUpdate(db, 'projects', projectId)
  })
  await deleteForGood(desk)
  await desk.do((db) => deleteProject(db, other))
  await purgeProject(desk.db, other)
  await sync(desk, train)
  expect(titles(train)).toEqual(NOTHING)
  const kept = train.db.read((db) => listSyncRecovery(db).map(({ id }) => previewSyncRecovery(db, id)))
  // Title and note stand in one entry. The preview adds the note for novels, as it does the plain
  // text for chapters.
  expect(kept).toContainEqual({
    title: 'Tides and lamps',
    texts: [
      { column: 'title', text: 'Tides and lamps' },
      { column: 'writing_resume_note', text: 'The lamp goes out.' },
    ],
  })
  expect(kept.flatMap((entry) => entry!.texts)).toContainEqual({ column: 'description', text: 'Who lit it?' })
  // Counted over all entries together: one note for "Tides", none for the blank one of "Ebb".
  expect(JSON.stringify(kept).match(/writing_resume_note/g)).toHaveLength(1)
})

test('who deletes a novel while another computer writes on in it gets it back, with all that was written', async () => {
  await deleteForGood(desk)
  await train.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  // The train goes first, so its new sentence is in the cloud when the desk asks for the deletion.
  // The desk then finds words it had not known, and the novel returns there.
  await sync(train, desk, desk, train)
  for (const computer of [desk, train]) {
    expect(titles(computer)).toEqual({ shelf: ['Tides'], bin: [] })
    expect(await computer.read(chapterId)).toContain('Nobody had asked.')
  }
})

test.each(['before', 'after'])(
  'a novel that somebody takes out of the trash %s the cloud deletes it lives on everywhere',
  async (when) => {
    await desk.do((db) => deleteProject(db, projectId))
    await sync(desk, train)
    expect(titles(train).bin).toEqual(['Tides'])
    // From here the two disagree: at the desk the novel is gone for good, on the train it is back
    // on the shelf. The parameter decides whose wish the cloud hears first.
    await purgeProject(desk.db, projectId)
    await train.do((db) => restoreProject(db, projectId))
    await sync(...(when === 'before' ? [train, desk] : [desk, train]))
    // A third computer that starts empty. It has nothing of its own to fall back on, so it shows
    // whether the cloud has the novel complete, with its text.
    const late = SyncedComputer.withSyncOn(cloud)
    await sync(train, desk, train, desk, late)
    for (const computer of [desk, train, late]) {
      expect(titles(computer)).toEqual({ shelf: ['Tides'], bin: [] })
      expect((await computer.read(chapterId)).trim()).toBe('The lamp answered.')
    }
  },
)

test('a novel that is deleted for good while its rows are on their way has all of them if it comes back', async () => {
  await desk.do((db) => createChapter(db, { projectId, title: 'Two' }))
  const { rows } = desk.session
  const push = rows.push.bind(rows)
  // Just the first push is replaced. The rows have arrived in the cloud, and before the desk sees
  // the answer the novel is deleted for good on it. So the answer speaks of rows that are no
  // longer there.
  vi.spyOn(rows, 'push').mockImplementationOnce(async (...sent) => {
    const answer = await push(...sent)
    await deleteForGood(desk)
    return answer
  })
  // The desk gets three runs to bring its deletion and the returning novel to an end before the
  // train looks.
  await sync(desk, desk, desk, train)
  for (const computer of [desk, train])
    expect(computer.all('SELECT title FROM chapters ORDER BY title')).toEqual([
      { title: 'One' },
      { title: 'Two' },
    ])
})

test('what is deleted while sync is off comes back with it, and nobody else loses anything', async () => {
  // The deletion falls entirely into the time without sync. It counts for this computer and not as
  // a wish for the others, so switching sync on again brings the novel back.
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: false }))
  await deleteForGood(desk)
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
  await sync(desk, train, desk)
  for (const computer of [desk, train]) {
    expect(titles(computer)).toEqual({ shelf: ['Tides'], bin: [] })
    expect((await computer.read(chapterId)).trim()).toBe('The lamp answered.')
  }
})

test('a chapter that comes back with its whole novel has its words, and the next deletion keeps the later ones', async () => {
  // The order matters: the volume is captured while its chapter still stands in it, then the
  // chapter is deleted, and the emptied volume last.
  const deleteVolume = (volumeId: string) =>
    desk.do((db) => {
      captureVolumeRecovery(db, volumeId)
      deleteChaptersInTransaction(db, [chapterId])
      deleteOutlineNode(db, volumeId)
    })
  const volumeId = desk.db.read((db) => listChapters(db, projectId))[0]!.volumeId!
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: false }))
  // Written while sync is off, so the cloud does not have this sentence. It must still be in the
  // chapter that comes back.
  await desk.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  await deleteVolume(volumeId)
  await deleteForGood(desk)
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
  await sync(desk, desk, train)
  // The pattern is anchored at both ends: both sentences once and in order, and nothing besides.
  for (const computer of [desk, train])
    expect(await computer.read(chapterId)).toMatch(/^\s*The lamp answered\.\s+Nobody had asked\.\s*$/)
  // Nobody waits any longer for the first deletion.
  const late = { ...systemEnv, now: () => Date.now() + 120_000 }
  // The clock is set two minutes ahead, by which time a deletion that still waited would be told.
  expect(desk.db.read((db) => listLateCloudDeletions(db, late))).toEqual([])

  // The second deletion must take a fresh copy. If the one of the first were used again, neither
  // this sentence nor the new title would be in the trash.
  await desk.edit(chapterId, (editor) => editor.write('She stayed.'))
  await desk.do((db) => updateChapter(db, { id: chapterId, title: 'The lamp' }))
  await deleteVolume(volumeId)
  const [copy] = desk.db.read((db) => listChapterRecovery(db))
  expect(copy).toMatchObject({ title: 'The lamp' })
  expect(desk.db.read((db) => previewChapterRecovery(db, copy!.id))?.plainText).toContain('She stayed.')
  expect(desk.db.read((db) => listVolumeRecovery(db))).toMatchObject([{ chapterCount: 1, canRestore: true }])
})

test('who deletes a chapter and then its novel without having read what is in the cloud of it gets it back', async () => {
  await train.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  await train.syncTexts()
  // The rows are pulled to a point behind those words, and the texts are not.
  await desk.syncRows()
  // The chapter goes by itself first and the novel after it, so there are two deletions to undo.
  // The words that the desk has not read belong to the chapter, and the whole novel has to return
  // for them.
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await deleteForGood(desk)
  await sync(desk, desk, train)
  for (const computer of [desk, train]) {
    expect(titles(computer)).toEqual({ shelf: ['Tides'], bin: [] })
    expect(await computer.read(chapterId)).toContain('Nobody had asked.')
  }
})

test('a deletion whose answer is lost is the same one when it is asked for again', async () => {
  const { cloud: switches } = cloud.backend
  await deleteForGood(desk)
  // The cloud takes the request and the desk does not hear of it, so it has to ask again in its
  // next run.
  switches.losesAnswer = (method) => method === 'StartContentDeletion'
  await expect(desk.syncRows()).rejects.toThrow()
  switches.losesAnswer = () => false
  // Somebody who was away has another name for it, which is kept.
  await train.do((db) => {
    db.prepare("UPDATE projects SET title = 'Tides and lamps' WHERE id = ?").run(projectId)
    recordEntityUpdate(db, 'projects', projectId)
  })
  await sync(desk, train, desk)
  expect([titles(desk), titles(train)]).toEqual([NOTHING, NOTHING])
  // A single row for the novel, and it is complete. Asking again has not made a second deletion.
  expect(desk.all("SELECT cloud_stage AS stage FROM cloud_deletion_outbox WHERE kind = 'project'")).toEqual([
    { stage: 'complete' },
  ])
})

test('the text of a deleted chapter goes from the cloud, unless the chapter lives on elsewhere', async () => {
  const other = await desk.do((db) => createChapter(db, { projectId, title: 'Two' }).id)
  await desk.edit(other, (editor) => editor.write('Nobody had asked.'))
  await sync(desk, train)
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId, other]))
  // Two new titles for the first chapter and none for the second. So the first lives on when the
  // deletions of the desk meet the train's changes, and the other stays deleted.
  for (const title of ['The lamp', 'The tide'])
    await train.do((db) => {
      db.prepare('UPDATE chapters SET title = ? WHERE id = ?').run(title, chapterId)
      recordEntityUpdate(db, 'chapters', chapterId)
    })
  await sync(train, desk, desk, train)
  // The answers come in the order in which the chapters were asked for: the first text is still
  // there, the other is gone.
  expect((await desk.session.texts.inspect([chapterId, other])).bodies).toMatchObject([
    { isDeleted: false, exists: true },
    { isDeleted: true, exists: false },
  ])
  for (const computer of [train, desk])
    expect((await computer.read(chapterId)).trim()).toBe('The lamp answered.')
})

test('a deletion that does not go through is told, but not while sync is off', async () => {
  const late = { ...systemEnv, now: () => Date.now() + 120_000 }
  const told = () => desk.db.read((db) => listLateCloudDeletions(db, late)).map(({ title }) => title)
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  // Two minutes after the deletion nothing has reached the cloud, so the chapter is named. With
  // sync off nobody expects it to get there, and the list is empty.
  expect(told()).toEqual(['One'])
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: false }))
  expect(told()).toEqual([])
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
  await sync(desk, desk)
  expect(told()).toEqual([])
})

test('a full cloud still takes deletions, and once there is room the rest follows by itself', async () => {
  const { cloud: switches } = cloud.backend
  const { storageLimitBytes } = switches
  // Put back even if the test fails halfway, since the cloud is shared and a full one would break
  // the tests that follow.
  onTestFinished(() => void (switches.storageLimitBytes = storageLimitBytes))
  switches.storageLimitBytes = 0
  // The new novel cannot be sent without room, while putting the other one in the trash needs
  // none. The run fails because of the first, but the second has to arrive all the same, as the
  // train shows.
  await createNovel(desk, 'Ebb')
  await desk.do((db) => deleteProject(db, projectId))
  await expect(desk.syncRows()).rejects.toThrow()
  await sync(train)
  expect(titles(train)).toEqual({ shelf: [], bin: ['Tides'] })

  switches.storageLimitBytes = storageLimitBytes
  // A failed push is not tried again at once. Five minutes ahead the wait is over, and the cycle
  // is called directly because it takes a clock.
  const env = { ...systemEnv, now: () => Date.now() + 5 * 60_000 }
  await runMetadataCycle(desk.session, { db: desk.db, news: desk.news, env })
  await sync(train)
  expect(titles(train).shelf).toEqual(['Ebb'])
})

test('the room that a deletion makes is used at once', async () => {
  const { cloud: switches } = cloud.backend
  const { storageLimitBytes } = switches
  onTestFinished(() => void (switches.storageLimitBytes = storageLimitBytes))
  switches.storageLimitBytes = 0
  await createNovel(desk, 'Ebb')
  await expect(desk.syncRows()).rejects.toThrow()
  // Nobody waits for the next attempt.
  await desk.do((db) => db.prepare('UPDATE sync_operations SET next_attempt_at = ?').run(Date.now() + 60_000))
  // "Ebb" would have to wait another minute by its own date. With the deletion going through and
  // the limit lifted, the same run has to send it anyway.
  await deleteForGood(desk)
  switches.storageLimitBytes = storageLimitBytes
  await sync(desk, train)
  expect(titles(train)).toEqual({ shelf: ['Ebb'], bin: [] })
})

test('a novel stays in the trash for 30 days from when this computer first sees it there', async () => {
  let now = Date.now()
  const env = { ...systemEnv, now: () => now }
  // Dated 90 days back, as if it had been deleted long ago elsewhere. The first purge below must
  // not take this date but begin to count from now.
  await desk.do((db) => deleteProject(db, projectId, { ...env, now: () => now - 90 * 86_400_000 }))
  await purgeExpiredNovels(desk.db, env)
  // 29 days after the novel was first seen in the trash it is still there.
  now += 29 * 86_400_000
  await purgeExpiredNovels(desk.db, env)
  expect(titles(desk).bin).toEqual(['Tides'])
  // Now 31 days have passed and it would be due, were sync not switched off. Then no date is shown
  // and the purge leaves it alone.
  now += 2 * 86_400_000
  // Without sync nobody knows whether it is still in the trash elsewhere.
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: false }))
  expect(desk.db.read(listDeletedProjects)).toMatchObject([{ expiresAt: null }])
  await purgeExpiredNovels(desk.db, env)
  expect(titles(desk).bin).toEqual(['Tides'])
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
  await purgeExpiredNovels(desk.db, env)
  // Another 31 days with sync on are enough, whatever the pause has done to the count.
  now += 31 * 86_400_000
  await purgeExpiredNovels(desk.db, env)
  expect(titles(desk)).toEqual(NOTHING)
})

test('after the cloud has cleaned up, a computer that was away gives up what was deleted and keeps what is its own', async () => {
  const other = await train.do((db) => createProject(db, { title: 'Ebb', language: 'en-US' }).id)
  // Three chapters that both will have: one is left alone, one gets a new name on the train, and
  // one is deleted without anybody having changed it.
  const [kept, renamed, plain] = await train.do((db) =>
    ['Kept', 'Renamed', 'Plain'].map((title) => createChapter(db, { projectId: other, title }).id),
  )
  await sync(train, desk)
  const unread = await desk.do((db) => createChapter(db, { projectId: other, title: 'Unread' }).id)
  // Rows alone, so that the train knows of "Unread" but does not have its text.
  await desk.syncRows()
  await train.syncRows()
  await train.do((db) => {
    db.prepare("UPDATE chapters SET title = 'The lamp' WHERE id = ?").run(renamed)
    recordEntityUpdate(db, 'chapters', renamed!)
    updateChapter(db, { id: unread, outlineSummary: 'The lamp goes out.' })
    createChapter(db, { projectId: other, title: 'New' })
  })
  await deleteForGood(desk)
  await desk.do((db) => deleteChaptersInTransaction(db, [renamed!, plain!, unread]))
  // Two runs, so that the deletions have gone through before the clean-up makes the cloud forget
  // them. The train was away the whole time and can no longer be told what was deleted.
  await sync(desk, desk)
  cloud.backend.cloud.cleanUp(cloud.userId)

  // The train has to compare its rows with those of the cloud. A row that is missing there was
  // deleted if the train once had it from the cloud; "New" was never sent, so it stays and goes
  // up.
  await sync(train, train, desk)
  for (const computer of [train, desk]) {
    expect(titles(computer)).toEqual({ shelf: ['Ebb'], bin: [] })
    expect(computer.all('SELECT title FROM chapters WHERE deleted_at IS NULL ORDER BY title')).toEqual([
      { title: 'Kept' },
      { title: 'New' },
    ])
  }
  expect(train.db.read((db) => listChapterRecovery(db)).map(({ title }) => title)).toContain('The lamp')
  expect(kept).toBeDefined()
  // "Unread" is kept as an entry of sync and not as a chapter copy, as its text had not come to
  // the train.
  const replaced = train.db.read((db) => listSyncRecovery(db).map(({ title }) => title))
  expect(replaced).toContain('Unread')
})

test('what was written elsewhere in a row that was deleted along comes back as it was written', async () => {
  const { anna } = await desk.do(fillNovel)
  await sync(desk, train)
  const taboos = 'Never lies.'
  const typedDetail = { type: 'character', detail: { taboos } } as const
  // Name and details change together and reach the cloud before the desk has sent its deletions.
  await train.do((db) => updateAsset(db, { id: anna, name: 'Ann', typedDetail }))
  await desk.do((db) => deleteAsset(db, anna))
  await sync(train)
  // Its deletions have yet to go.
  await pullRows(await openRowSync(desk.session, desk), createSyncWorkBudget())
  // This time the name alone. The details are not sent again, so their words can come back only if
  // the desk has not lost them while the row was deleted there.
  await train.do((db) => updateAsset(db, { id: anna, name: 'Annie' }))
  await sync(train, desk, train)
  for (const computer of [desk, train])
    expect(computer.all('SELECT taboos FROM asset_character_details WHERE deleted_at IS NULL')).toEqual([
      { taboos },
    ])
})

test('what is deleted again before it has come back everywhere still comes back whole', async () => {
  const { anna } = await desk.do(fillNovel)
  await sync(desk, train)
  const before = living(desk)
  await train.do((db) => updateAsset(db, { id: anna, name: 'Ann' }))
  await sync(train)
  await desk.do((db) => deleteAsset(db, anna))
  const syncing = await openRowSync(desk.session, desk)
  await pullRows(syncing, createSyncWorkBudget())
  // Pull and push by hand bring the desk to the middle of Anna's return: she is known to live on,
  // but not all that hangs on her has been exchanged. Then she is deleted once more.
  await flushMetadataOperations(syncing, createSyncWorkBudget())
  await desk.do((db) => deleteAsset(db, anna))
  // Two more names outweigh the second deletion. Whatever was deleted along with her in either
  // round has to return.
  for (const name of ['Annie', 'Anne']) await train.do((db) => updateAsset(db, { id: anna, name }))
  await sync(train, desk, train)
  for (const computer of [desk, train]) expect(living(computer)).toEqual(before)
})

test('what was deleted along with a row still comes back with it when the cloud has forgotten all deletions', async () => {
  const { anna } = await desk.do(fillNovel)
  await sync(desk, train)
  const before = living(desk)
  await desk.do((db) => deleteAsset(db, anna))
  for (const name of ['Annie', 'Anne']) await train.do((db) => updateAsset(db, { id: anna, name }))
  await sync(train)
  // Sent without a pull, so the desk does not know yet that Anna lives on. The clean-up follows at
  // once and takes the record of what was deleted with her, and the desk has to bring it back from
  // what it holds itself.
  await flushMetadataOperations(await openRowSync(desk.session, desk), createSyncWorkBudget())
  cloud.backend.cloud.cleanUp(cloud.userId)
  await sync(desk, train)
  for (const computer of [desk, train]) expect(living(computer)).toEqual(before)
})

test('what is new in a novel comes back with it that lay in the trash during a clean-up', async () => {
  await desk.do(fillNovel)
  const before = living(desk)
  // Nothing of what fillNovel made has been sent so far. It goes to the trash before the cloud has
  // seen it, and the clean-up comes in between.
  await desk.do((db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: true }))
  cloud.backend.cloud.cleanUp(cloud.userId)
  await sync(desk, train)
  await desk.do((db) => restoreProject(db, projectId))
  await sync(desk, train)
  for (const computer of [desk, train]) expect(living(computer)).toEqual(before)
})

test('a novel that was taken out of the trash here outlives its deletion for good elsewhere, and a clean-up', async () => {
  // A second novel, so that the cloud does not look empty after the clean-up. One that seems to
  // have lost every novel is not believed, and the train would stop there.
  await createNovel(desk, 'Ebb')
  await desk.do((db) => deleteProject(db, projectId))
  await sync(desk, train)
  await train.do((db) => restoreProject(db, projectId))
  await purgeProject(desk.db, projectId)
  await sync(desk)
  cloud.backend.cloud.cleanUp(cloud.userId)
  // The train goes first, as it alone still has the novel. The desk follows with two runs and gets
  // back what it had deleted for good.
  await sync(train, train, desk, desk)
  for (const computer of [train, desk]) {
    expect(titles(computer).shelf.toSorted()).toEqual(['Ebb', 'Tides'])
    expect(await computer.read(chapterId)).toContain('The lamp answered.')
  }
})

test('after a clean-up the text of a chapter that was deleted elsewhere does not go to the cloud again', async () => {
  const other = await desk.do((db) => createChapter(db, { projectId, title: 'Two' }).id)
  await desk.edit(other, (editor) => editor.write('Nobody had asked.'))
  await sync(desk, train)
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await sync(desk, desk)
  cloud.backend.cloud.cleanUp(cloud.userId)
  // What the cloud has really lost does.
  cloud.backend.cloud.loseText(cloud.userId, other)
  train.checkAllTexts()
  // Texts before rows: the train does not know yet that the chapter was deleted and sees just that
  // its text is missing in the cloud. It must not send it again on that ground.
  await train.syncTexts()
  await train.syncRows()
  train.checkAllTexts()
  await train.syncTexts()
  // The text of the deleted chapter stays away. The other one, which the cloud had lost while its
  // chapter lives, is there again.
  expect((await desk.session.texts.inspect([chapterId, other])).bodies).toMatchObject([
    { exists: false },
    { exists: true },
  ])
})

test('a clean-up that seems to have taken every novel is not believed before the next day', async () => {
  // The row vanishes without a deletion, so after the clean-up the cloud looks as if every novel
  // had been deleted.
  cloud.backend.cloud.loseRow(cloud.userId, 'projects', projectId)
  cloud.backend.cloud.cleanUp(cloud.userId)
  await expect(train.syncRows()).rejects.toThrow('fence')
  // Asked twice, as trying again right away must not wear the doubt down.
  await expect(train.syncRows()).rejects.toThrow('fence')
  expect(titles(train).shelf).toEqual(['Tides'])
  // 90,000,000 ms are 25 hours, so the unfinished comparison now dates from the day before, and
  // the same finding is accepted.
  await train.do((db) =>
    db.exec('UPDATE metadata_reconciliation_runs SET updated_at = updated_at - 90000000'),
  )
  await train.syncRows()
  await train.syncRows()
  expect(titles(train)).toEqual(NOTHING)
})

test('who deletes a novel without having read what is in the cloud of it gets it back', async () => {
  // The words go up with syncTexts alone, and below the desk fetches rows alone. So it deletes the
  // novel although its rows are up to date and its text is not.
  await train.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  await train.syncTexts()
  // The rows are pulled to a point behind those words, and the texts are not.
  await desk.syncRows()
  await deleteForGood(desk)
  await sync(desk, desk, train)
  for (const computer of [desk, train]) {
    expect(titles(computer)).toEqual({ shelf: ['Tides'], bin: [] })
    expect(await computer.read(chapterId)).toContain('Nobody had asked.')
  }
})

test('a copied folder takes nothing away that was written in the other one', async () => {
  // The copy is taken while both folders say the same. What the desk does from here on is unknown
  // to the copy, though both come from one folder.
  const copy = SyncedComputer.fromCopy(cloud, desk.copy())
  onTestFinished(() => copy.db.close())
  const added = await desk.do((db) => createChapter(db, { projectId, title: 'Two' }).id)
  await desk.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  await sync(desk)
  // The copy deletes a novel to which the desk has since added a chapter and a sentence. Neither
  // may be lost.
  await deleteForGood(copy)
  await sync(copy, copy, desk)
  for (const computer of [copy, desk]) {
    expect(titles(computer)).toEqual({ shelf: ['Tides'], bin: [] })
    expect(await computer.read(chapterId)).toContain('Nobody had asked.')
    expect(computer.all('SELECT 1 FROM chapters WHERE id = ? AND deleted_at IS NULL', added)).toHaveLength(1)
  }
})

test('words that their author has sent and never read back keep no novel that they delete', async () => {
  const { cloud: switches } = cloud.backend
  await desk.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  // Lets the push through and cuts the line for the pull that would follow. Once set, the flag
  // stays, so the desk has sent its words and cannot read them back.
  let hasPushed = false
  switches.isOut = (method) => {
    hasPushed ||= method === 'PushChapterYjsUpdate'
    return hasPushed && method === 'PullChapterYjsUpdates'
  }
  onTestFinished(() => void (switches.isOut = () => false))
  await desk.syncTexts().catch(() => {})
  expect(hasPushed).toBe(true)
  await deleteForGood(desk)
  switches.isOut = () => false
  // The words that the desk does not find in its own records came from itself. Unlike words from
  // the train, they must not bring the novel back.
  await sync(desk, train, desk)
  expect([titles(desk), titles(train)]).toEqual([NOTHING, NOTHING])
})

test.each(['its copy', 'the restored chapter'])(
  'what others had written in a chapter that is deleted here unread stands in %s',
  async (place) => {
    await train.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
    await train.syncTexts()
    // The desk deletes the chapter without the train's sentence, so the copy in its trash lacks it
    // at first.
    await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
    const [copy] = desk.db.read((db) => listChapterRecovery(db))
    const restored =
      place === 'its copy' ? undefined : await desk.do((db) => restoreChapterRecovery(db, copy!.id).chapterId)
    // Rows alone: the deletion is sent, but the text must stay in the cloud until the desk has
    // read the words it is missing.
    await desk.syncRows()
    const inCloud = () => desk.session.texts.inspect([chapterId])
    expect(await inCloud()).toMatchObject({ bodies: [{ exists: true }] })
    desk.restart()
    // Now the texts are fetched as well. The sentence goes into the copy or the restored chapter,
    // and after that the text can leave the cloud.
    await sync(desk, desk)
    expect(await inCloud()).toMatchObject({ bodies: [{ exists: false }] })
    const kept = "SELECT package_json ->> '$.chapter.plain_text' AS text FROM chapter_recovery_packages"
    const text = restored ? await desk.read(restored) : JSON.stringify(desk.all(kept))
    // The s flag lets the dot match line breaks, as the two sentences stand in different
    // paragraphs.
    expect(text).toMatch(/The lamp answered\..+Nobody had asked\./s)
  },
)

test.each(['sent', 'unsent'])(
  'what another computer had told of a chapter comes back with it from the trash of who deleted it, also when it was %s',
  async (how) => {
    // Looks the person up by name on the computer where it runs. The facet is the value itself, so
    // "known" and "new" are two states and do not replace each other.
    const tell = (value: string) => (db: Connection) => {
      const assetId = db.prepare("SELECT id FROM assets WHERE name = 'Odile'").pluck().get() as string
      const state = { assetId, facet: value, action: 'set', value, sourceChapterId: chapterId } as const
      return recordStateDelta(db, projectId, state)
    }
    await desk.do((db) => createAsset(db, { projectId, type: 'character', name: 'Odile' }))
    await desk.do(tell('known'))
    await sync(desk, train)
    await train.do(tell('new'))
    // When it is unsent, the train hears of the deletion while its new state still waits in the
    // outbox.
    if (how === 'sent') await sync(train)
    await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
    // The desk's second run fetches what the train had told, so that it lies in the trash with the
    // chapter and returns from there.
    await sync(desk, train, desk)
    await desk.do((db) => restoreChapterRecovery(db, chapterId))
    await sync(desk, train, desk, train)
    const states = 'SELECT facet FROM asset_state_current ORDER BY facet'
    for (const computer of [desk, train])
      expect(computer.all(states)).toEqual([{ facet: 'known' }, { facet: 'new' }])
  },
)

test('an event that another computer has renamed has that name when its chapter comes back from the trash of who deleted it', async () => {
  // Written past the asset functions, hence recorded by hand under the fixed id that is inserted
  // below.
  const rename = (name: string) => (db: Connection) => {
    db.prepare("UPDATE assets SET name = ? WHERE type = 'event'").run(name)
    recordEntityUpdate(db, 'assets', 'event')
  }
  await desk.do((db) => {
    db.prepare(
      `INSERT INTO assets (id, project_id, type, name, created_at, updated_at) VALUES ('event', ?, 'event', 'The storm', 1, 1)`,
    ).run(projectId)
    // This row ties the event to the chapter, so the event goes to the trash with it and returns
    // with it.
    db.prepare(
      `INSERT INTO asset_event_details (asset_id, source_chapter_id, created_at, updated_at) VALUES ('event', ?, 1, 1)`,
    ).run(chapterId)
    recordEntityCreate(db, 'assets', 'event')
    recordEntityCreate(db, 'asset_event_details', 'event')
  })
  await sync(desk, train)
  await train.do(rename('The great storm'))
  await sync(train)
  // The desk deletes the chapter while it still knows the event as "The storm". The new name has
  // to find its way into what lies in the trash.
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await sync(desk, train, desk)
  await desk.do((db) => restoreChapterRecovery(db, chapterId))
  await sync(desk, train)
  for (const computer of [desk, train])
    expect(computer.all('SELECT name FROM assets WHERE deleted_at IS NULL')).toEqual([
      { name: 'The great storm' },
    ])
})

test('who has a restored chapter open sees what others had written in it, and it is none of their day', async () => {
  await train.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  await train.syncTexts()
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  const [copy] = desk.db.read((db) => listChapterRecovery(db))
  const restored = await desk.do((db) => restoreChapterRecovery(db, copy!.id).chapterId)
  desk.restart()
  // Holds the chapter open as an editor would, so what arrives has to reach a living document and
  // not just the database.
  const { live } = await desk.documents.acquire(restored, { kind: 'connection', token: 'editor' })
  const editor = new Replica(live.encodeState())
  // Stands in for the window: whatever the documents broadcast goes straight into the editor's
  // replica.
  vi.spyOn(desk.documents, 'broadcastDocEvent').mockImplementation((_, bytes) => editor.receive(bytes))
  // Flushes first, as the words of the day are read from the database and typed ones may still be
  // held in memory.
  const day = async () => {
    await desk.documents.flushAll()
    return desk.all('SELECT sum(net_word_count) AS words FROM daily_word_goals')
  }
  // Typed here and marked as local, so these two words belong to the day.
  await desk.documents.mutateChapter(restored, {
    source: 'local',
    clientUpdateId: 'typed',
    updateBytes: editor.write('She stayed.'),
  })
  await sync(desk, desk)
  expect(editor.text).toContain('Nobody had asked.')
  // Two for "She stayed." and not five: the three words of "Nobody had asked." came from another
  // computer.
  expect(await day()).toEqual([{ words: 2 }])
})

test.each(['unread', 'unsent', 'sent, and not read back,'])(
  'words that are %s when their chapter is deleted outlive their paragraph, in its copy and where it lives on',
  async (how) => {
    const { cloud: switches } = cloud.backend
    // Two computers work on the same paragraph without knowing of each other: one removes it, the
    // other types into it. When the words are to be unread, the train writes; otherwise the desk
    // does, which also deletes the chapter.
    const [writer, remover] = how === 'unread' ? [train, desk] : [desk, train]
    await remover.edit(chapterId, (editor) => editor.remove(1))
    await writer.edit(chapterId, (editor) => editor.type(' She stayed.'))
    if (how.startsWith('sent')) {
      // Pushes arrive but their answers are lost, so the desk cannot tell whether its words are in
      // the cloud.
      switches.losesAnswer = (method) => method.startsWith('Push')
      onTestFinished(() => void (switches.losesAnswer = () => false))
      await desk.syncTexts().catch(() => {})
      switches.losesAnswer = () => false
    }
    // Two new titles on the train, so that the chapter outlives its deletion at the desk and can
    // be read on both in the end.
    for (const title of ['The lamp', 'The tide'])
      await train.do((db) => updateChapter(db, { id: chapterId, title }))
    await sync(train, train)

    await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
    desk.restart()
    await desk.syncTexts()
    // Cuts line breaks (10) and spaces (32) at both ends, as the words may have got a paragraph of
    // their own.
    const kept = "SELECT trim(package_json ->> '$.chapter.plain_text', char(10, 32)) AS text"
    // Just the typed words. The sentence that somebody meant to remove must not return with them.
    expect(desk.all(`${kept} FROM chapter_recovery_packages`)).toEqual([{ text: 'She stayed.' }])
    await sync(desk, train, desk)
    for (const computer of [desk, train]) expect((await computer.read(chapterId)).trim()).toBe('She stayed.')
  },
)

test('a deleted chapter in which a newer program has written what cannot be read here holds up no other one', async () => {
  const other = await desk.do((db) => createChapter(db, { projectId, title: 'Two' }).id)
  await sync(desk, train)
  // Builds a text with a block of a type that this program does not know, as a newer one might
  // write it.
  const newer = new Y.Doc()
  const block = new Y.XmlText()
  block.setAttribute('__type', 'hologram')
  bodyOf(newer).insertEmbed(0, block)
  const bytes = Y.encodeStateAsUpdate(newer)
  const deviceId = train.db.read(getOrCreateDeviceId)
  const carried = train.db.read((db) => readAccountSyncState(db, cloud.userId, 'yjs'))
  const sent = { deviceId, chapterId, projectId, key: 'newer', createdAt: Date.now(), bytes }
  // Sent past the train's own documents, under its device id, so that the block lies in the cloud
  // without either computer having opened it.
  await train.session.texts.push(sent, carried)

  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await desk.edit(other, (editor) => editor.write('Nobody had asked.'))
  desk.restart()
  await sync(desk, train)
  expect(await train.read(other)).toContain('Nobody had asked.')
  // The desk cannot read what was written there, so the text of the deleted chapter stays in the
  // cloud. The other chapter went through regardless.
  expect(await desk.session.texts.inspect([chapterId])).toMatchObject({ bodies: [{ exists: true }] })
})

test('of novels that are deleted one after the other none comes back', async () => {
  const other = await createNovel(train, 'Ebb')
  await sync(train, desk)
  await deleteForGood(desk)
  // The first deletion is sent and applied before the second novel is deleted. What the desk
  // learns from the first must not make the second look as if others had gone on in it.
  await desk.syncRows()
  await desk.do((db) => deleteProject(db, other))
  await purgeProject(desk.db, other)
  await sync(desk, train, desk)
  for (const computer of [desk, train]) expect(titles(computer)).toEqual(NOTHING)
})

test('who puts a novel in the trash just when it is deleted for good elsewhere keeps no empty one', async () => {
  await train.do((db) => deleteProject(db, projectId))
  // Opened before the novel is deleted elsewhere, and used after it. So the train's push still
  // rests on what it knew before.
  const pushing = await openRowSync(train.session, train)
  await deleteForGood(desk)
  await desk.syncRows()
  // Sends "in the trash" for a novel that no longer exists in the cloud. It must not come into
  // being again as an empty one.
  await flushMetadataOperations(pushing, createSyncWorkBudget())
  await train.syncRows()
  expect(titles(train)).toEqual(NOTHING)
})

test.each(['to its end', 'until the line breaks'])(
  'who brings novels back from the cloud %s loses none that was deleted elsewhere before sync is on',
  async (howFar) => {
    await train.do((db) => patchAppPreferences(db, { cloudSyncEnabled: false }))
    await createNovel(desk, 'Ebb')
    await deleteForGood(desk)
    await sync(desk)
    if (howFar === 'to its end') await restoreRows(train.session, train)
    else {
      const { rows } = train.session
      const pull = rows.pull.bind(rows)
      // The first page claims that there is more, which makes the train ask again, and that second
      // request fails. So the restoring ends halfway.
      vi.spyOn(rows, 'pull')
        .mockImplementationOnce(async (...asked) => ({ ...(await pull(...asked)), hasMore: true }))
        .mockRejectedValueOnce(new Error('the line is broken'))
      await expect(restoreRows(train.session, train)).rejects.toThrow('the line is broken')
    }
    // "Ebb" has come, and "Tides" is still here: without sync a deletion elsewhere takes nothing
    // away.
    expect(titles(train).shelf.toSorted()).toEqual(['Ebb', 'Tides'])
    await train.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
    await train.syncRows()
    // Now the deletion does arrive. Had the restoring moved the point from which rows are pulled
    // past it, "Tides" would stay on the train for good.
    expect(titles(train)).toEqual({ shelf: ['Ebb'], bin: [] })
  },
)

test('who brings novels back from the cloud also gets those whose deletion has not reached it', async () => {
  // The desk has not synced since, so the cloud still has the novel and can give it back.
  await deleteForGood(desk)
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: false }))
  await restoreRows(desk.session, desk)
  await desk.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
  // The old deletion must not be sent after all once sync is on, or the novel just brought back
  // would go everywhere.
  await sync(desk, train)
  for (const computer of [desk, train]) {
    expect(titles(computer)).toEqual({ shelf: ['Tides'], bin: [] })
    expect((await computer.read(chapterId)).trim()).toBe('The lamp answered.')
  }
})

test('who brings novels back from the cloud keeps what lies in the trash here and was deleted for good elsewhere', async () => {
  // Sync off and the novel in the trash, in one step, so the train sends nothing of it.
  await train.do((db) => {
    patchAppPreferences(db, { cloudSyncEnabled: false })
    deleteProject(db, projectId)
  })
  await deleteForGood(desk)
  await sync(desk)
  await restoreRows(train.session, train)
  expect(titles(train)).toEqual({ shelf: [], bin: ['Tides'] })
})

test.each(['a chapter', 'a new chapter'])(
  'a novel stays in the trash for 30 days from when words in %s of it came from elsewhere',
  async (place) => {
    const at = (days: number) => ({ ...systemEnv, now: () => Date.now() + days * DAY_MS })
    await desk.do((db) => deleteProject(db, projectId))
    // Run with a clock 29 days back, so the novel counts as first seen in the trash then.
    await purgeExpiredNovels(desk.db, at(-29))
    // Removes the traces of the setup's own edits, which would count as recent words. The
    // statement returns rows because all is made for reading them.
    desk.all('UPDATE chapter_yjs_sync_state SET last_pushed_at = 0, last_remote_edit_at = 0 RETURNING 1')
    const id = place === 'a chapter' ? chapterId : await train.do((db) => createChapter(db, { projectId }).id)
    await train.edit(id, (editor) => editor.write('Nobody had asked.'))
    await sync(desk, train, desk)
    // They were written long before, as all the rest was.
    for (const table of ['projects', 'chapters'])
      desk.all(`UPDATE ${table} SET created_at = 0, updated_at = 0 RETURNING 1`)
    // 31 days since the novel was first seen in the trash, but just 2 since the train's words
    // came. It has to stay.
    await purgeExpiredNovels(desk.db, at(2))
    expect(titles(desk).bin).toEqual(['Tides'])
    // 31 days after those words it may go.
    await purgeExpiredNovels(desk.db, at(31))
    expect(titles(desk)).toEqual(NOTHING)
  },
)

test('a clock that is 40 days ahead of the cloud empties no trash', async () => {
  let ahead = 0
  const env = { ...systemEnv, now: () => Date.now() + ahead }
  let cloudTime = () => Date.now()
  // Takes the time of the cloud from a function, so the test can let the two clocks part and agree
  // again.
  const sweeper = new TrashSweeper(desk.db, async () => cloudTime(), env)
  await desk.do((db) => deleteProject(db, projectId))
  sweeper.notePull()
  await sweeper.sweep()
  // 40 days are more than the 30 of the trash, so by its own clock the novel is due. The cloud
  // says that no time has passed, and nothing is emptied.
  ahead = 40 * DAY_MS
  await sweeper.sweep()
  expect(titles(desk).bin).toEqual(['Tides'])
  // Now the cloud confirms the 40 days, and the same novel goes.
  cloudTime = env.now
  await sweeper.sweep()
  expect(titles(desk)).toEqual(NOTHING)
})

test('what others make while a computer still looks for what a clean-up has taken stays on it', async () => {
  cloud.backend.cloud.cleanUp(cloud.userId)
  const looking = await openRowSync(train.session, train)
  // The first pull finds that the cloud has begun to count anew and stops; the second starts from
  // the beginning.
  await expect(pullRows(looking, createSyncWorkBudget())).rejects.toThrow('another dataset')
  await pullRows(looking, createSyncWorkBudget())
  // With no time to work in, the comparison is left unfinished, which false says. What the desk
  // makes now arrives in the middle of it and must not be taken for something that was cleaned
  // away.
  expect(await reconcileMetadataHistory(looking, createSyncWorkBudget({ milliseconds: 0 }))).toBe(false)
  await createNovel(desk, 'Ebb')
  await sync(desk, train)
  expect(titles(train).shelf.toSorted()).toEqual(['Ebb', 'Tides'])
})

test('a chapter that was deleted before a clean-up does not go to the cloud again from who is still looking', async () => {
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await sync(desk)
  cloud.backend.cloud.cleanUp(cloud.userId)
  // An unsent change to a chapter that the cloud has deleted and forgotten. It is the train's one
  // reason to send the chapter.
  await train.do((db) => updateChapter(db, { id: chapterId, title: 'The lamp' }))
  const looking = await openRowSync(train.session, train)
  await expect(pullRows(looking, createSyncWorkBudget())).rejects.toThrow('another dataset')
  await pullRows(looking, createSyncWorkBudget())
  expect(await reconcileMetadataHistory(looking, createSyncWorkBudget({ milliseconds: 0 }))).toBe(false)
  // Pushes while the comparison is unfinished, just when the train does not know yet that the
  // chapter is gone.
  await flushMetadataOperations(looking, createSyncWorkBudget())
  await sync(train, desk)
  for (const computer of [train, desk])
    expect(computer.all('SELECT title FROM chapters WHERE deleted_at IS NULL')).toEqual([])
})

test('a new novel that was on its way when the line broke outlives a clean-up', async () => {
  const { cloud: switches } = cloud.backend
  await createNovel(train, 'Ebb')
  // Unlike a lost answer, the line is cut here and the call fails. The novel waits in the outbox
  // with a failed attempt behind it.
  switches.isOut = (method) => method === 'PushMetadataOperations'
  await expect(train.syncRows()).rejects.toThrow()
  switches.isOut = () => false
  switches.cleanUp(cloud.userId)
  // Makes the waiting rows due at once, so the test need not wait for the next attempt.
  train.all('UPDATE sync_operations SET next_attempt_at = 0 RETURNING 1')
  await sync(train, desk)
  for (const computer of [train, desk]) expect(titles(computer).shelf.toSorted()).toEqual(['Ebb', 'Tides'])
})

test('a cloud that begins anew ends all doubt about its last clean-up', async () => {
  cloud.backend.cloud.loseRow(cloud.userId, 'projects', projectId)
  cloud.backend.cloud.cleanUp(cloud.userId)
  // The doubt of the clean-up is there: the train refuses to believe that its one novel was
  // deleted.
  await expect(train.syncRows()).rejects.toThrow('fence')
  cloud.backend.cloud.beginDataset(cloud.userId)
  await train.syncRows()
  expect(titles(train).shelf).toEqual(['Tides'])
  // One run was enough: the train has kept the novel and sent it to the new dataset, which had
  // none.
  expect((await usage()).liveProjectCount).toBe(1)
})

test('a chapter that is out of the trash again stands there once when another dataset hears of the deleted one', async () => {
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  // Restoring makes a new chapter with an id of its own, while the train goes on in the one that
  // was deleted.
  const copyId = await desk.do((db) => restoreChapterRecovery(db, chapterId).chapterId)
  await sync(desk)
  await train.do((db) => updateChapter(db, { id: chapterId, title: 'The lamp' }))
  await train.edit(chapterId, (editor) => editor.write('Nobody had asked.'))
  cloud.backend.cloud.beginDataset(cloud.userId)
  // From here on the train is never heard of again.
  await sync(desk, train)
  desk.checkAllTexts()
  await sync(desk, desk)
  const chapters = desk.db.read((db) => listChapters(db, projectId))
  // One chapter and not two. The title that the train gave to the old one is now on the copy, and
  // so are its words, each once.
  expect(chapters).toMatchObject([{ id: copyId, title: 'The lamp' }])
  expect((await desk.read(copyId)).trim()).toMatch(/^The lamp answered\.\s+Nobody had asked\.$/)
})

test('what was written in a novel just before it was deleted is kept when it lives on in a cloud that begins anew', async () => {
  await desk.do((db) => updateProjectMetadata(db, { id: projectId, title: 'Ebb' }))
  await desk.do((db) => deleteProject(db, { id: projectId }))
  // Three changes on the train against one at the desk and its deletion, so the novel lives on
  // with the train's last title.
  for (const title of ['One', 'Two', 'Three'])
    await train.do((db) => updateProjectMetadata(db, { id: projectId, title }))
  cloud.backend.cloud.beginDataset(cloud.userId)
  await sync(train, desk)
  expect(titles(desk).shelf).toEqual(['Three'])
  // "Ebb" was not sent before the novel was deleted. The train's title has replaced it, so it has
  // to be found in the trash.
  expect(desk.db.read((db) => listSyncRecovery(db))).toMatchObject([{ title: 'Ebb' }])
})

test('words whose paragraph is gone from the restored chapter stand there once, whoever knew of them', async () => {
  await train.edit(chapterId, (editor) => editor.type(' She stayed.'))
  await train.syncTexts()
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  const copyId = await desk.do((db) => restoreChapterRecovery(db, chapterId).chapterId)
  // The restored chapter loses the paragraph into which the train has typed. Its words are left
  // without a place and have to get one.
  await desk.edit(copyId, (editor) => editor.remove(1))
  for (const computer of [desk, train, desk, train]) {
    // Makes the computer look at every text again, not just at those with news. Repeating that in
    // turn must not add the words a second time.
    computer.checkAllTexts()
    await sync(computer)
  }
  for (const computer of [desk, train]) expect((await computer.read(copyId)).trim()).toBe('She stayed.')
})

test('what was told of a plotline that is deleted elsewhere does not come back without it with its novel, after a clean-up', async () => {
  const plotline = await desk.do((db) => createPlotline(db, { projectId, name: 'The letters' }).id)
  await sync(desk, train)
  // The train tells something of the plotline and does not send it, while the desk deletes the
  // plotline.
  await train.do((db) =>
    recordPlotlineEffect(db, projectId, {
      plotlineId: plotline,
      sourceChapterId: chapterId,
      meaning: 'She finds them.',
    }),
  )
  await desk.do((db) => deletePlotline(db, plotline, findPlotline(db, plotline)!.version))
  await sync(desk)
  // Fetches the deletion of the plotline without sending anything, so the effect still waits when
  // the clean-up comes.
  await pullRows(await openRowSync(train.session, train), createSyncWorkBudget())
  cloud.backend.cloud.cleanUp(cloud.userId)
  await train.do((db) => deleteProject(db, { id: projectId }))
  await sync(train)
  await train.do((db) => restoreProject(db, projectId))
  train.all('UPDATE sync_operations SET next_attempt_at = 0 RETURNING 1')
  await sync(train).catch(() => {})
  // An effect without its plotline could not be taken by the cloud and would stay in the outbox.
  // It has to be empty, whether or not the last run failed.
  expect(train.all('SELECT entity_table FROM sync_operations')).toEqual([])
})

test('a skill that lives on elsewhere is back on the computer that had removed a reference and then all of it', async () => {
  const { skillId: id } = await desk.do(fillNovel)
  const part = (name: string, bodyMarkdown: string) => ({ name, description: 'More.', bodyMarkdown })
  await desk.do((db) => updateAgentSkill(db, { id, references: [part('ink', 'Blue.'), part('wax', 'Red.')] }))
  await sync(desk, train)
  // "ink" is deleted on its own and the skill after it, so the reference has two reasons to be
  // gone.
  await desk.do((db) => updateAgentSkill(db, { id, references: [part('wax', 'Red.')] }))
  await desk.do((db) => deleteAgentSkill(db, id))
  // The train changes both the reference and the skill three times over, so both outlive what the
  // desk has deleted.
  for (const text of ['Black.', 'Green.', 'Brown.']) {
    await train.do((db) => updateAgentSkill(db, { id, references: [part('ink', text), part('wax', 'Red.')] }))
    await train.do((db) => updateAgentSkill(db, { id, bodyMarkdown: text }))
  }
  await sync(train, desk, train, desk)
  for (const computer of [desk, train])
    expect(living(computer).references).toEqual([{ name: 'ink' }, { name: 'wax' }])
})

test('people who went to the trash with their novel come back with it when nobody else has them after a clean-up', async () => {
  await desk.do(fillNovel)
  // The train does not sync here, so it has nothing yet of the people, the plotline or the skill.
  await sync(desk)
  const before = living(desk)
  await desk.do((db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: true }))
  await sync(desk)
  cloud.backend.cloud.cleanUp(cloud.userId)
  await sync(desk, train)
  // Taken out of the trash on the train, which knows the people just from what came to it after
  // the clean-up.
  await train.do((db) => restoreProject(db, projectId))
  await sync(train, desk, train)
  for (const computer of [desk, train]) expect(living(computer)).toEqual(before)
})

test('people who went to the trash with their novel come back with it when it lives on in a cloud that begins anew', async () => {
  await desk.do(fillNovel)
  await sync(desk, train)
  const before = living(desk)
  await desk.do((db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: true }))
  await sync(desk)
  cloud.backend.cloud.beginDataset(cloud.userId)
  // The new title is a sign that the novel lives on, and the train still has the people. They have
  // to return to the desk with it, not the novel alone.
  await train.do((db) => updateProjectMetadata(db, { id: projectId, title: 'Ebb' }))
  await sync(train, desk, train)
  for (const computer of [desk, train]) expect(living(computer)).toEqual(before)
})

test('what was told of people holds again when their novel comes back from a cloud that has begun anew', async () => {
  await desk.do(fillNovel)
  await sync(desk, train)
  const before = living(desk)
  await desk.do((db) => deleteProject(db, { id: projectId, deleteAssociatedAssets: true }))
  await sync(desk, train)
  // Both computers have the novel in the trash when the cloud begins anew. The restoring at the
  // desk then reaches the train through a dataset that has no history of it.
  cloud.backend.cloud.beginDataset(cloud.userId)
  await desk.do((db) => restoreProject(db, projectId))
  await sync(desk, train)
  // Compares the projections too, so it is not enough that the rows are back: states and relations
  // have to hold again.
  expect(living(train)).toEqual(before)
})

test('words stand once in a restored chapter, also when their paragraph is gone from the copies of several computers', async () => {
  const boat = SyncedComputer.withSyncOn(cloud)
  await sync(boat)
  for (const [computer, text] of [
    [train, 'She left.'],
    [boat, 'She slept.'],
  ] as const) {
    await computer.edit(chapterId, (editor) => editor.remove(1))
    await computer.edit(chapterId, (editor) => editor.write(text))
    // Each of the three removes or keeps the first paragraph in its own way and deletes the
    // chapter before anybody has synced, so there are three copies that differ.
    await computer.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  }
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  const copyId = await desk.do((db) => restoreChapterRecovery(db, chapterId).chapterId)
  // Typed into the paragraph that the train and the boat have both removed, so these words depend
  // on something that is gone in the other two copies.
  await desk.edit(copyId, (editor) => editor.type(' She stayed.'))
  for (const computer of [desk, train, boat, train, boat, desk]) {
    computer.checkAllTexts()
    await sync(computer)
  }
  for (const computer of [desk, train, boat]) {
    const text = await computer.read(copyId)
    // Each sentence is found exactly once. A computer that added its own rescue of the same words
    // would show up here as a double.
    expect(text.match(/She \w+/g)?.toSorted()).toEqual(['She left', 'She slept', 'She stayed'])
  }
})

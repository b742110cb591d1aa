/*
 * Checks what the program keeps about a novel: facts tied to chapters, names found in the text,
 * asset pictures and the author's notes to the assistant. The tests act through the api of the
 * running program and, where its answers are not enough, read the database file or the data folder
 * directly. All of them share one computer, but each starts a novel of its own, so records left by
 * earlier tests do not count. One test kills the program and puts a new one in the shared
 * variable, which the helpers read at each call.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { writeChapter } from '../assistant/written-chapter.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

/** Asks the file itself, beside the program. */
function inFile<T>(task: (database: Database.Database) => T): T {
  // The program may hold a lock on the file, so a query waits up to ten seconds before it fails.
  const database = new Database(computer.databasePath, { timeout: 10_000 })
  try {
    // The task has to be synchronous and return plain values, because the database is closed as
    // soon as it returns, or throws.
    return task(database)
  } finally {
    database.close()
  }
}

const write = (chapterId: string, text: string) => writeChapter(program, chapterId, text)

async function startNovel(): Promise<{ projectId: string; chapters: string[] }> {
  const novel = await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    const chapters = []
    // Created one after another, so that the ids stand in the order of the chapters.
    for (let count = 0; count < 3; count++) chapters.push((await api.createChapter({ projectId })).id)
    return { projectId, chapters }
  })
  // The third chapter is written last. The test that kills the program relies on this when it
  // expects facts without a named chapter to belong to that one.
  for (const [index, id] of novel.chapters.entries()) await write(id, `The tide came in ${index + 1} times.`)
  return novel
}

const addCharacters = (projectId: string, ...names: string[]): Promise<string[]> =>
  program.ask(
    async (api, given) => {
      // The ids come back in the order of the names, which lets callers destructure them.
      const ids = []
      for (const name of given.names) {
        ids.push((await api.createAsset({ projectId: given.projectId, type: 'character', name })).id)
      }
      return ids
    },
    { projectId, names },
  )

test('with a chapter its facts go, and what held before it holds again', async () => {
  const { projectId, chapters } = await startNovel()
  const [ada, bo] = (await addCharacters(projectId, 'Ada', 'Bo')) as [string, string]
  const given = { projectId, chapters, ada, bo }
  type Given = typeof given
  // Callbacks get their ids through the second argument of ask, not from the scope around them.
  // This one is run before and after the deletion, so both results have the same shape.
  const read = () =>
    program.ask(async (api, { projectId, ada }: Given) => {
      const states = await api.getAssetStateProjection({ projectId, assetId: ada })
      const [plotline] = await api.listPlotlines({ projectId })
      return {
        states: states.entries.map(({ facet, value, sourceChapter }) => [
          facet,
          value,
          sourceChapter?.orderIndex,
        ]),
        knows: (await api.listCharacterKnowledge({ assetId: ada })).map(({ fact }) => fact),
        feud: plotline?.lifecycleStatus,
      }
    }, given)
  const relationRef = await program.ask(async (api, { projectId, chapters, ada, bo }: Given) => {
    const [first, second] = chapters
    const relation = { projectId, action: 'set', sourceAssetId: ada, targetAssetId: bo } as const
    // The reference returned here is passed to the next change, which makes "rival" a later stage
    // of the same relationship and not a second one.
    const { relationRef } = await api.recordAssetRelationChange({
      ...relation,
      relationType: 'friend',
      sourceChapterId: first,
    })
    await api.recordAssetRelationChange({
      ...relation,
      relationRef,
      relationType: 'rival',
      sourceChapterId: second,
    })
    // A record is corrected where it stands, whatever came after it.
    await api.reviseAssetRelation({
      projectId,
      relationRef,
      sourceChapterId: first,
      relationType: 'old friend',
    })
    const states = [
      ['harbour', first],
      ['tower', second],
    ] as const
    // Both values are for the facet "place", so only the one from the later chapter holds: "tower"
    // now, "harbour" once the second chapter is gone.
    for (const [value, sourceChapterId] of states) {
      const entries = [{ facet: 'place', value, verb: 'record' as const, sourceChapterId }]
      await api.applyAssetStateEdits({ projectId, assetId: ada, entries })
    }
    const knowledge = { projectId, knowerAssetId: ada, stance: 'believes' } as const
    await api.createKnowledgeEntry({ ...knowledge, fact: 'Bo lied.', learnedChapterId: second })
    // Names no chapter, so it must outlive the deletion. It is also expected first in the list,
    // although it was created second.
    await api.createKnowledgeEntry({ ...knowledge, fact: 'The sea is near.' })
    await api.createPlotline({ projectId, name: 'The feud' })
    return relationRef
  }, given)
  // pluck() gives the bare column value. Without a row the result is undefined, which fails the
  // comparisons below.
  const relation = () =>
    inFile((database) =>
      database
        .prepare('SELECT relation_type FROM asset_relation_current WHERE relation_ref = ?')
        .pluck()
        .get(relationRef),
    )
  expect(await read()).toEqual({
    states: [['place', 'tower', 2]],
    knows: ['The sea is near.', 'Bo lied.'],
    feud: 'planned',
  })
  // The correction to the first chapter's record must not show yet, since the second chapter's
  // record still decides.
  expect(relation()).toBe('rival')

  // Takes "rival", "tower" and "Bo lied." along, though none of them is deleted by itself.
  await program.ask((api, id) => api.deleteChapter({ id }), chapters[1]!)
  expect(await read()).toEqual({
    states: [['place', 'harbour', 1]],
    knows: ['The sea is near.'],
    feud: 'planned',
  })
  // Plain "friend" here would mean that the correction had been lost.
  expect(relation()).toBe('old friend')

  // The error is reduced to its code and details inside the callback. If the change were accepted,
  // null would come back and the comparison would fail.
  const refusal = await program.ask(
    (api, { projectId, ada }: Given) =>
      api
        .recordAssetRelationChange({
          projectId,
          action: 'set',
          sourceAssetId: ada,
          targetAssetId: ada,
          relationType: 'twin',
        })
        .then(
          () => null,
          (error: { code: string; details: unknown }) => ({ code: error.code, details: error.details }),
        ),
    given,
  )
  expect(refusal).toEqual({
    code: 'VALIDATION_FAILED',
    details: { reason: 'related_to_itself' },
  })
})

test('facts, what they add up to and what the cloud will hear of them agree after the program was killed', async () => {
  const { projectId, chapters } = await startNovel()
  const [ada] = (await addCharacters(projectId, 'Ada')) as [string]
  // Counts only the writes that were answered.
  let saved = 0
  const record = async () => {
    for (;;) {
      // Five facets take turns: write 7 sets f2 to "room 7". Each write waits for the one before,
      // so at most one is under way when the program dies.
      const edit = { projectId, assetId: ada, value: `room ${saved}`, facet: `f${saved % 5}` }
      await program.ask(
        (api, { projectId, assetId, facet, value }) =>
          api.applyAssetStateEdits({ projectId, assetId, entries: [{ facet, value, verb: 'record' }] }),
        edit,
      )
      saved++
    }
  }
  // The loop has no end of its own; it stops when a call fails, as it does after the kill. The
  // catch keeps that failure from surfacing as an unhandled rejection.
  const recording = record().catch(() => {})
  // At 31 writes f0 has been written seven times and the other facets six times each, so every row
  // has been overwritten before the kill.
  await expect.poll(() => saved).toBeGreaterThan(30)
  await program.kill()
  // Lets the loop finish, so that the count no longer changes when it is compared.
  await recording

  // Reads three records of the same writes: the facts, the current values derived from them and
  // the operations queued for sync. A facet may have several queued operations, so its highest
  // version is taken.
  const kept = inFile((database) => ({
    facts: database
      .prepare(
        `SELECT facet, value, version, source_chapter_id AS chapter FROM asset_state_deltas WHERE asset_id = ? AND deleted_at IS NULL ORDER BY facet`,
      )
      .all(ada) as { facet: string; value: string; version: number; chapter: string }[],
    projection: database
      .prepare('SELECT facet, value FROM asset_state_current WHERE asset_id = ? ORDER BY facet')
      .all(ada),
    outbox: database
      .prepare(
        `SELECT json_extract(payload_json, '$.facet') AS facet, max(next_version) AS version FROM sync_operations
         WHERE entity_table = 'asset_state_deltas' AND json_extract(payload_json, '$.asset_id') = ?
         GROUP BY facet ORDER BY facet`,
      )
      .all(ada),
  }))
  expect(kept.facts).toHaveLength(5)
  // Its words were a moment old when the first of them was recorded.
  for (const { chapter } of kept.facts) expect(chapter).toBe(chapters[2])
  // Each write raises one version by one; the last may have been kept without its answer.
  const written = kept.facts.reduce((total, { version }) => total + version, 0)
  // With 31 answered writes the versions are 7, 6, 6, 6 and 6, which add up to 31, or to 32 if one
  // more was stored unanswered.
  expect([saved, saved + 1]).toContain(written)
  // Both queries sort by facet, so the rows can be compared in order.
  expect(kept.projection).toEqual(kept.facts.map(({ facet, value }) => ({ facet, value })))
  expect(kept.outbox).toEqual(kept.facts.map(({ facet, version }) => ({ facet, version })))

  // Replaces the shared program, which the tests after this one use as well.
  program = await computer.start()
  const shown = await program.ask((api, input) => api.getAssetStateProjection(input), {
    projectId,
    assetId: ada,
  })
  expect(shown.entries.map(({ facet, value }) => ({ facet, value }))).toEqual(kept.projection)
})

test('the writing room hears whom a chapter names, and an asset lets go of its picture', async () => {
  const { projectId, chapters } = await startNovel()
  const [chapterId] = chapters as [string]
  // The wide space at the start counts as a character, which puts É at 6 and HAM at 27. "Abraham"
  // contains both "Abra" and "ham" but must match neither name.
  await write(chapterId, '　Then Élodie’s brother met HAM and Abraham.')
  const ids = (await addCharacters(projectId, 'élodie', 'Ham', 'Abra')) as [string, string, string]
  const matches = () =>
    program.ask(
      async (api, input) => {
        const { assetTextMatches, confirmedRelatedAssets } = await api.getWritingWorkspaceSnapshot(input)
        return {
          found: assetTextMatches.map(({ matchedText, textRangeStart }) => [matchedText, textRangeStart]),
          confirmed: confirmedRelatedAssets.map(({ name }) => name),
        }
      },
      { projectId, chapterId },
    )
  // The order matters: Élodie comes second until her mention is confirmed, and first afterwards.
  const found = [
    ['HAM', 27],
    ['Élodie', 6],
  ]
  // What was just typed is read from the next checkpoint on.
  await expect.poll(matches).toEqual({ found, confirmed: [] })
  // The end is exclusive: six letters from position 6 end at 12.
  const mention = {
    projectId,
    chapterId,
    assetId: ids[0],
    mentionText: 'Élodie',
    textRangeStart: 6,
    textRangeEnd: 12,
  }
  await program.ask((api, input) => api.createAssetMention(input), mention)
  expect(await matches()).toEqual({ found: found.toReversed(), confirmed: ['élodie'] })

  const picture = join(computer.folder, 'portrait.png')
  await sharp({ create: { width: 40, height: 60, channels: 3, background: 'navy' } }).toFile(picture)
  // The listener has to be in place before the call below opens the file chooser. Awaiting it here
  // would block, since nothing has opened the chooser yet.
  const chosen = program.page.waitForEvent('filechooser').then((chooser) => chooser.setFiles(picture))
  const width = await program.ask(async (api, assetId) => {
    const staged = await api.stageUploadedImage({ purpose: 'asset-cover' })
    const { coverImage } = await api.commitAssetCover({ assetId, stagedToken: staged!.token })
    const shown = Object.assign(new Image(), { src: coverImage })
    // decode() rejects if the address does not lead to a readable image, so the width also proves
    // that the page can load the stored cover.
    await shown.decode()
    return shown.naturalWidth
  }, ids[0])
  await chosen
  expect(width).toBe(40)
  // Looks through the whole data folder afresh at each call, so a copy left over from staging
  // would be counted too.
  const pictures = () =>
    readdirSync(computer.dataFolder, { recursive: true, encoding: 'utf8' }).filter((name) =>
      name.endsWith('.png'),
    )
  expect(pictures()).toHaveLength(1)
  await program.ask((api, id) => api.updateAsset({ id, removeCover: true }), ids[0])
  // Checked once, without polling: the file must be gone by the time the update has answered.
  expect(pictures()).toEqual([])
})

test('what the author tells the assistant to keep in mind is kept within its limits', async () => {
  const { projectId } = await startNovel()
  const refusal = await program.ask(async (api, id) => {
    await api.createAgentMemory({ projectId: id, content: 'Short sentences.' })
    // One character more than the limit of 1000.
    return api.createUserMemory({ content: 'x'.repeat(1001) }).then(
      () => null,
      (error: { code: string; details: unknown }) => ({ code: error.code, details: error.details }),
    )
  }, projectId)
  expect(refusal).toEqual({
    code: 'VALIDATION_FAILED',
    details: { reason: 'memory_too_long', limit: 1000 },
  })
  // toMatchObject ignores further fields of an entry but not further entries, so the list must
  // hold exactly this one.
  expect(await program.ask((api, id) => api.listAgentMemories({ projectId: id }), projectId)).toMatchObject([
    { content: 'Short sentences.', provenance: { actor: 'author', state: 'available' } },
  ])
})

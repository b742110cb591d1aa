/*
 * Tests how deleted chapters and volumes come back, each test on a fresh account database and with
 * a clock that it can move by hand. Chapters are built with facts that refer to shared assets and
 * to one another, put in the trash, and restored singly or with their volume. The outcome is read
 * from the chapter and outline lists, the captured fact graph and plain SQL. Two property tests
 * run random sequences over many novels in one database, and several refusals compare the
 * serialized database before and after to show that nothing was written.
 */
import fc from 'fast-check'
import { beforeEach, expect, test } from 'vitest'
import {
  type Connection,
  createEmptyAccountDatabase,
  type Env,
  runInTransaction,
  systemEnv,
} from '../../runtime/index.ts'
import {
  createChapter,
  deleteChaptersInTransaction,
  listChapters,
  mendChapterOrder,
  readChapter,
  updateChapter,
} from '../chapters/index.ts'
import {
  createLexicalContentFromPlainText,
  projectYjsState,
  seedYjsStateFromContent,
} from '../documents/index.ts'
import { deriveRelationChangeId, deriveStateDeltaId } from '../ledger-ids.ts'
import {
  createOutlineNode,
  deleteOutlineNode,
  listOutlineNodes,
  updateOutlineNode,
} from '../outline/index.ts'
import { createProject, deleteProject } from '../projects/index.ts'
import {
  captureRecoveryGraph,
  captureVolumeRecovery,
  listChapterRecovery,
  listVolumeRecovery,
  presentAssetId,
  purgeChapterRecovery,
  restoreChapterRecovery,
  restoreVolumePackage,
  reviveChapter,
  sweepExpiredChapterRecovery,
} from './index.ts'

/**
 * As long as RETENTION_MS: a chapter deleted at 1000 can be restored until one millisecond before
 * 1000 + MONTH.
 */
const MONTH = 30 * 86_400_000

let connection: Connection
let projectId: string
let volumeId: string
let now: number
/**
 * The function reads the variable at each call, so assigning to now shifts the time for everything
 * that is given this env afterwards.
 */
const env: Env = { ...systemEnv, now: () => now }

beforeEach(() => {
  connection = createEmptyAccountDatabase()
  now = 1000
  projectId = createProject(connection, { title: 'Tides', language: 'en-US' }, env).id
  volumeId = createOutlineNode(connection, { projectId, nodeType: 'volume', title: 'The sea' }, env).id
  // Fixed ids let the SQL in the helpers and tests name Anna and the storm directly. Both must
  // exist before settled is called, as its rows refer to them.
  connection.exec(`
    INSERT INTO assets (id, project_id, type, name, created_at, updated_at)
      VALUES ('anna', '${projectId}', 'character', 'Anna', 0, 0);
    INSERT INTO plotlines (id, project_id, name, created_at, updated_at)
      VALUES ('storm', '${projectId}', 'The storm', 0, 0);
  `)
})

/** A chapter that says its title, wrecks a ship that Anna is on, and adds to the storm. */
function settled(title: string): string {
  const { id } = createChapter(connection, { projectId, title, volumeId }, {}, env)
  connection
    .prepare('UPDATE chapters SET yjs_state = ? WHERE id = ?')
    .run(seedYjsStateFromContent(createLexicalContentFromPlainText(`${title}.`)), id)
  // Row ids are built from the title, such as 'the-wreck-of-One' or 'e One', so that tests can
  // address them. Titles must therefore differ within a test.
  const event = `the-wreck-of-${title}`
  // Fills project_id, created_at and updated_at, which is why these three stand last in the column
  // lists that use it.
  const row = `'${projectId}', 0, 0`
  // The effect names the event inside JSON text, where no foreign key can see it, while the other
  // rows use plain columns. A restore has to carry the new event id into both kinds of reference.
  connection.exec(`
    INSERT INTO assets (id, type, name, project_id, created_at, updated_at) VALUES ('${event}', 'event', '', ${row});
    INSERT INTO asset_event_details (asset_id, source_chapter_id, created_at, updated_at) VALUES ('${event}', '${id}', 0, 0);
    INSERT INTO asset_relation_changes (id, relation_ref, source_asset_id, target_asset_id, relation_type, action,
      source_chapter_id, project_id, created_at, updated_at)
      VALUES ('r ${title}', 'x', '${event}', 'anna', 'took_part', 'set', '${id}', ${row});
    INSERT INTO asset_state_deltas (id, asset_id, facet, action, value, source_chapter_id, project_id, created_at, updated_at)
      VALUES ('s ${title}', 'anna', 'health', 'set', 'wet', '${id}', ${row});
    INSERT INTO plotline_effects (id, plotline_id, source_chapter_id, meaning, event_refs_json, project_id, created_at, updated_at)
      VALUES ('e ${title}', 'storm', '${id}', '', '["${event}"]', ${row});
  `)
  return id
}

/**
 * Takes chapter titles and turns them into effect ids, so both chapters must have been settled
 * first. A second promise in the same test needs an id of its own.
 */
const promise = (opened: string, paidOff: string, id = 'promise') =>
  connection.exec(`
    INSERT INTO plotline_promises (id, project_id, plotline_id, opened_effect_id, paid_off_effect_id, description,
      created_at, updated_at) VALUES ('${id}', '${projectId}', 'storm', 'e ${opened}', 'e ${paidOff}', '', 0, 0)`)
/**
 * The deleted_at conditions belong to the joins: a promise whose effect is gone is still listed,
 * with null on that side. In the WHERE clause they would drop the whole row.
 */
const promises = () =>
  connection
    .prepare(
      `SELECT opened.source_chapter_id AS opened, paid.source_chapter_id AS paid FROM plotline_promises AS promise
       LEFT JOIN plotline_effects AS opened ON opened.id = opened_effect_id AND opened.deleted_at IS NULL
       LEFT JOIN plotline_effects AS paid ON paid.id = paid_off_effect_id AND paid.deleted_at IS NULL
       WHERE promise.deleted_at IS NULL`,
    )
    .all()
const remove = (...ids: string[]) =>
  runInTransaction(connection, () => deleteChaptersInTransaction(connection, ids, env))
const copies = () => listChapterRecovery(connection, 0, 50, env)
/**
 * Looks only among the copies still waiting in the list and takes the first with this title.
 * Without a match it throws, so a test cannot go on with an undefined id.
 */
const copyOf = (title: string) => copies().find((copy) => copy.title === title)!.id
/**
 * The undefined argument is where a volume restore hands in the chosen chapter id and the shared
 * identity map. Leaving it out restores the chapter on its own.
 */
const restore = (title: string, options = {}) =>
  restoreChapterRecovery(connection, copyOf(title), options, undefined, env)
const refusal = (reason: string) => expect.objectContaining({ details: { reason } })

test('a deleted chapter comes back where it was, with its text and the facts that it had brought', () => {
  const [one, two, three] = ['One', 'Two', 'Three'].map(settled) as [string, string, string]
  promise('One', 'Two')
  // This finding belongs to Three but quotes Two by id, so the restore must also rewrite a
  // reference held by a chapter that was never deleted.
  const evidence = JSON.stringify([{ sourceChapterId: two, quote: 'Two.' }])
  connection
    .prepare(
      `INSERT INTO consistency_findings (id, project_id, chapter_id, chapter_content_hash, type, severity, quote,
         evidence_json, status, created_at, updated_at) VALUES ('f', ?, ?, '', 'state', 'warning', '', ?, 'open', 0, 0)`,
    )
    .run(projectId, three, evidence)
  remove(two)
  const id = copyOf('Two')
  const answer = restore('Two')
  const { chapterId, warnings } = answer
  expect(warnings).toEqual([])
  // The chapter returns under a new id but between its old neighbours, not at the end.
  expect(listChapters(connection, projectId).map(({ id }) => id)).toEqual([one, chapterId, three])
  expect(readChapter(connection, chapterId)).toMatchObject({ plainText: 'Two.', volumeId, version: 1 })
  const found = connection.prepare('SELECT evidence_json FROM consistency_findings').pluck().get()
  expect(found).toBe(evidence.replace(two, chapterId))
  // The Yjs state is projected separately from the plain text read above, as the two could differ
  // if only one of them were restored.
  const state = connection.prepare('SELECT yjs_state FROM chapters WHERE id = ?').pluck().get(chapterId)
  expect(projectYjsState(state as Buffer).plainText).toBe('Two.')

  const { assets, asset_relation_changes, asset_state_deltas, plotline_effects } = captureRecoveryGraph(
    connection,
    chapterId,
  )
  // The wreck was deleted with its chapter and comes back as a new asset. The old id has to lead
  // to the new one, so that whoever still holds it can find the event.
  const event = assets[0]!.id as string
  expect(event).not.toBe('the-wreck-of-Two')
  expect(presentAssetId(connection, 'the-wreck-of-Two')).toBe(event)
  // Settling the chapter anew finds these rows.
  expect(asset_state_deltas[0]!.id).toBe(deriveStateDeltaId(projectId, chapterId, 'anna', 'health'))
  const [relation] = asset_relation_changes
  expect(relation).toMatchObject({ source_asset_id: event, target_asset_id: 'anna' })
  // The reference is taken from the restored row and not assumed to be the 'x' written by settled;
  // the id must be derived from it and from the new chapter id.
  expect(relation!.id).toBe(deriveRelationChangeId(projectId, relation!.relation_ref as string, chapterId))
  expect(plotline_effects[0]!.event_refs_json).toBe(JSON.stringify([event]))
  expect(promises()).toEqual([{ opened: one, paid: chapterId }])

  expect(copies()).toEqual([])
  // Two months on, the sweep has run well past the retention time. Both the id of the copy and the
  // first id of the chapter must still give the earlier answer, and not a second chapter.
  now += 2 * MONTH
  sweepExpiredChapterRecovery(connection, now)
  for (const known of [id, two])
    expect(restoreChapterRecovery(connection, known, {}, undefined, env)).toEqual(answer)
  now = 1000
  remove(chapterId)
  expect(copies()).toHaveLength(1)
})

test('chapters come back in the order of the book, whichever was deleted or is restored first', () => {
  const titles = ['One', 'Two', 'Three', 'Four', 'Five', 'Six']
  // The shuffled subarray says both which chapters go and in what order, with at least two so that
  // the order matters.
  const some = fc.shuffledSubarray(titles, { minLength: 2 })
  // The second shuffle must keep its full length, which makes it a permutation of the first: gone
  // may be Four, Two and back Two, Four. Every deleted chapter is thus restored.
  const order = some.chain((gone) =>
    fc.tuple(fc.constant(gone), fc.shuffledSubarray(gone, { minLength: gone.length })),
  )
  fc.assert(
    fc.property(order, fc.boolean(), ([gone, back], atOnce) => {
      // beforeEach runs once for the test and not for each generated case, so every case gets a
      // novel of its own.
      const novel = createProject(connection, { title: 'Shores' }, env).id
      const [sea, land] = ['Sea', 'Land'].map(
        (title) => createOutlineNode(connection, { projectId: novel, nodeType: 'volume', title }, env).id,
      )
      const ids = new Map(
        titles.map((title, index) => [
          title,
          createChapter(connection, { projectId: novel, title, volumeId: index < 3 ? sea : land }, {}, env)
            .id,
        ]),
      )
      const idsOfGone = gone.map((title) => ids.get(title)!)
      // Deleting in one call and deleting one by one leave different neighbours behind at the
      // moment of each capture, and both must lead back to the same order.
      if (atOnce) remove(...idsOfGone)
      else for (const id of idsOfGone) remove(id)
      for (const title of back) restore(title)
      // The index runs from 1 to 6 across both volumes, so a gap or a duplicate fails as well as a
      // wrong order.
      expect(listChapters(connection, novel).map(({ title, orderIndex }) => [title, orderIndex])).toEqual(
        titles.map((title, index) => [title, index + 1]),
      )
    }),
    { numRuns: 60 },
  )
})

test('chapters that were never moved keep their order while others are moved, deleted, restored and discarded', () => {
  const titles = ['One', 'Two', 'Three', 'Four', 'Five', 'Six']
  const actions = fc.constantFrom('delete', 'restore', 'move', 'discard', 'swap volumes')
  // Steps are drawn without regard to the state they meet: one that does not apply, such as
  // restoring a chapter that is present, does nothing. Swapping volumes ignores the title.
  const happened = fc.array(fc.tuple(actions, fc.constantFrom(...titles)), { maxLength: 14 })
  const order = fc.shuffledSubarray(titles, { minLength: titles.length })
  fc.assert(
    fc.property(happened, order, (steps, back) => {
      const novel = createProject(connection, { title: 'Shores' }, env).id
      const [sea, land] = ['Sea', 'Land'].map(
        (title) => createOutlineNode(connection, { projectId: novel, nodeType: 'volume', title }, env).id,
      )
      for (const [index, title] of titles.entries())
        createChapter(connection, { projectId: novel, title, volumeId: index < 4 ? sea : land }, {}, env)
      const chapters = () => listChapters(connection, novel)
      // Restricted to the novel of this case, because the database is shared and every case uses
      // the same titles. Undefined means that the chapter is present or was discarded.
      const copyNamed = (title: string) =>
        copies().find((copy) => copy.projectId === novel && copy.title === title)?.id
      const restoreCopy = (id: string) => restoreChapterRecovery(connection, id, {}, undefined, env)

      const moved = new Set<string>()
      // The first swap writes -2 and the second 2 again, so the sign decides on which side of Sea
      // the other volume stands.
      let landAt = 2
      for (const [action, title] of steps) {
        // Chapter and copy are both looked up before the step acts, so one step cannot delete a
        // chapter and then use the copy it has just made.
        const chapter = chapters().find((one) => one.title === title)
        const copy = copyNamed(title)
        if (action === 'delete' && chapter) remove(chapter.id)
        if (action === 'restore' && copy) restoreCopy(copy)
        if (action === 'discard' && copy) purgeChapterRecovery(connection, copy)
        if (action === 'move' && chapter) {
          const volumeId = chapter.volumeId === sea ? land : sea
          updateChapter(connection, { id: chapter.id, volumeId }, env)
          // A title stays in this set even if the chapter later moves back, since it then has no
          // original place that could be expected of it.
          moved.add(title)
        }
        if (action === 'swap volumes') {
          landAt = -landAt
          updateOutlineNode(connection, land!, { orderIndex: landAt }, env)
        }
      }
      // Empties the trash in random order before the check. Discarded chapters have no copy left
      // and are passed over.
      for (const title of back) {
        const copy = copyNamed(title)
        if (copy) restoreCopy(copy)
      }
      for (const volume of [sea, land]) {
        const left = chapters().flatMap(({ title, volumeId }) =>
          volumeId === volume && !moved.has(title) ? title : [],
        )
        // Only the relative order is compared: if One was moved and Three discarded, Sea has to
        // read Two, Four. This holds on either side of a volume swap.
        expect(left).toEqual(titles.filter((title) => left.includes(title)))
      }
    }),
    {
      numRuns: 40,
      examples: [
        [
          [
            ['delete', 'Two'],
            ['move', 'One'],
          ],
          titles,
        ],
        [
          [
            ['delete', 'Five'],
            ['swap volumes', 'One'],
          ],
          titles,
        ],
        // Whatever stood beside the third one is gone for good.
        [
          [
            ['delete', 'Three'],
            ['delete', 'Two'],
            ['delete', 'Four'],
            ['discard', 'Two'],
            ['discard', 'Four'],
          ],
          titles,
        ],
        // What stood before the second one when it was deleted belongs to another volume.
        [
          [
            ['delete', 'One'],
            ['swap volumes', 'One'],
            ['delete', 'Four'],
            ['delete', 'Three'],
            ['delete', 'Two'],
          ],
          titles,
        ],
      ],
    },
  )
})

test('a chapter comes back before the next one when another computer has moved the one that it followed', () => {
  const [one, two] = ['One', 'Two', 'Three'].map(settled) as [string, string, string]
  const land = createOutlineNode(connection, { projectId, nodeType: 'volume', title: 'Land' }, env).id
  remove(two)
  // Written with plain SQL to stand for a change that arrives from elsewhere, without the work of
  // updateChapter. mendChapterOrder then puts the numbering right before the restore looks for a
  // place.
  connection.prepare('UPDATE chapters SET volume_id = ?, order_index = 9 WHERE id = ?').run(land, one)
  mendChapterOrder(connection, projectId, env)
  restore('Two')
  // One, which Two used to follow, is now in Land. Two keeps its own volume and takes its place
  // from Three, the neighbour that is still there.
  expect(listChapters(connection, projectId).map(({ title }) => title)).toEqual(['Two', 'Three', 'One'])
})

test('a promise that was changed since the deletion stays as it is, and is named', () => {
  const [, two] = ['One', 'Two'].map(settled) as [string, string]
  promise('One', 'Two')
  remove(two)
  // The higher version marks the promise as edited after the deletion. The restore then leaves its
  // paid-off side null and returns its id as a warning, where the unedited promise in the first
  // test was linked again.
  connection.exec('UPDATE plotline_promises SET version = version + 1')
  expect(restore('Two').warnings).toEqual(['promise'])
  expect(promises()).toMatchObject([{ paid: null }])
})

test('where facts name something that is gone, the text alone still comes back', () => {
  remove(settled('One'))
  // The relation and the state delta of the chapter both name Anna, so its facts can no longer be
  // restored as they were.
  connection.exec(`UPDATE assets SET deleted_at = ${now} WHERE id = 'anna'`)
  const before = connection.serialize()
  expect(() => restore('One')).toThrow(refusal('facts'))
  // Equal bytes show that the refusal left no half-written rows, and the copy is still there for
  // the next attempt.
  expect(connection.serialize().equals(before)).toBe(true)
  const { chapterId, warnings } = restore('One', { bodyOnly: true })
  expect(warnings).toEqual(['body-only'])
  expect(readChapter(connection, chapterId)).toMatchObject({ plainText: 'One.', syncState: 'never_synced' })
  // Flattening all tables of the graph checks that bodyOnly brought no fact of any kind, not just
  // none about Anna.
  expect(Object.values(captureRecoveryGraph(connection, chapterId)).flat()).toEqual([])
})

test.each([['One', 'Two'] as const, ['Two', 'One'] as const])(
  'of two chapters that tell of one event, %s may come back before %s',
  (first, second) => {
    const [one, two] = ['One', 'Two'].map(settled) as [string, string]
    // Two now refers to One's event twice, in JSON and in a column, and has as its point of view a
    // character that is deleted already.
    connection.exec(`
      INSERT INTO assets (id, project_id, type, name, created_at, updated_at, deleted_at)
        VALUES ('double', '${projectId}', 'character', 'Anna', 0, 0, 1);
      UPDATE chapters SET pov_type = 'single', pov_asset_id = 'double' WHERE id = '${two}';
      UPDATE plotline_effects SET event_refs_json = '["the-wreck-of-One"]' WHERE id = 'e Two';
      INSERT INTO event_awareness_changes (id, character_asset_id, event_asset_id, awareness, source_chapter_id, project_id,
        created_at, updated_at) VALUES ('a', 'anna', 'the-wreck-of-One', 'aware', '${two}', '${projectId}', 0, 0)`)
    remove(one, two)
    restore(first)
    restore(second)
    const event = presentAssetId(connection, 'the-wreck-of-One')
    // Asking by the first id of Two returns the chapter restored above, so the same checks work
    // for both orders.
    const { chapterId } = restoreChapterRecovery(connection, two, {}, undefined, env)
    const { event_awareness_changes, plotline_effects } = captureRecoveryGraph(connection, chapterId)
    expect(event).not.toBe('the-wreck-of-One')
    expect(event_awareness_changes).toMatchObject([{ event_asset_id: event }])
    // Restored first, Two has to be linked to an event that comes later; restored second, it has
    // to find the new id of one already there. Either way both references end on the same event.
    expect(plotline_effects).toMatchObject([{ event_refs_json: JSON.stringify([event]) }])
    // The deleted character is dropped from the point of view and not replaced by the living one,
    // though both are called Anna.
    expect(readChapter(connection, chapterId)).toMatchObject({ povType: 'unset', povAssetId: null })
  },
)

test('a chapter whose original lives on elsewhere can be deleted and restored again', () => {
  const one = settled('One')
  remove(one)
  restore('One')
  // The original returns beside its restored copy. After reviveChapter the id of the event leads
  // to the original event again, no longer to the one made by the restore.
  connection.exec(`UPDATE chapters SET deleted_at = NULL WHERE id = '${one}'`)
  reviveChapter(connection, { chapterId: one, projectId }, env)
  expect(presentAssetId(connection, 'the-wreck-of-One')).toBe('the-wreck-of-One')
  // Somebody who still reads that it was deleted gets it as it is.
  expect(restoreChapterRecovery(connection, one)).toEqual({ chapterId: one, warnings: [] })
  remove(one)
  expect(restore('One').warnings).toEqual([])
})

test('whoever knows a chapter by its first id brings it back also when its copy was deleted again', () => {
  const one = settled('One')
  remove(one)
  const again = restore('One').chapterId
  const restoreKnown = () => restoreChapterRecovery(connection, one, {}, undefined, env).chapterId
  // While the restored chapter exists, the first id simply leads to it.
  expect(restoreKnown()).toBe(again)
  remove(again)
  // With that chapter deleted too, the same id has to lead on to its newer copy. The list then
  // holds exactly one chapter, so no earlier one came back as well.
  const chapterId = restoreKnown()
  expect(listChapters(connection, projectId).map(({ id }) => id)).toEqual([chapterId])
})

test('only the text goes into another novel, and only while there is one', () => {
  remove(settled('One'))
  const other = createProject(connection, { title: 'Shores', language: 'en-US' }, env).id
  deleteProject(connection, projectId, env)
  expect(() => restore('One')).toThrow(refusal('novel'))
  // Another novel as the target is not enough by itself, since the facts belong to the old one.
  // The call succeeds below only with bodyOnly added.
  expect(() => restore('One', { targetProjectId: other })).toThrow(refusal('novel'))
  // Taken before the clock moves, so that the refusal comes from the restore and does not depend
  // on expired copies being listed.
  const id = copyOf('One')
  now += MONTH
  const options = { targetProjectId: other, bodyOnly: true }
  expect(() => restoreChapterRecovery(connection, id, options, undefined, env)).toThrow(refusal('gone'))
  now -= 1
  const { chapterId } = restore('One', options)
  expect(listChapters(connection, other).map(({ id }) => id)).toEqual([chapterId])
  // The other novel had no volume of its own, so one has to be made to hold the chapter.
  expect(listOutlineNodes(connection, other)).toMatchObject([{ title: 'Volume One' }])
})

function removeVolume(...ids: string[]): string {
  runInTransaction(connection, () => {
    // The capture comes first, while the chapters still stand in the volume; those deleted
    // beforehand do not become part of its package. The volume itself goes last, after its
    // chapters.
    captureVolumeRecovery(connection, volumeId, env)
    deleteChaptersInTransaction(connection, ids, env)
    deleteOutlineNode(connection, volumeId, env)
  })
  return listVolumeRecovery(connection, 0, 50, env)[0]!.id
}

test('a volume comes back with its chapters and what they promised each other', () => {
  const ids = ['One', 'Two', 'Three'].map(settled)
  // Whichever of two chapters comes back first, the other's facts have their new ids already.
  promise('Three', 'One')
  // One promise points back from the last chapter to the first and the other forward, so neither
  // order of restoring could satisfy both without ids settled in advance.
  promise('One', 'Two', 'other')
  const recoveryId = removeVolume(...ids)
  expect(listVolumeRecovery(connection, 0, 50, env)).toMatchObject([{ chapterCount: 3, canRestore: true }])
  expect(copies().every(({ volumeRecoveryId }) => volumeRecoveryId === recoveryId)).toBe(true)
  // A chapter that went with its volume cannot come back alone with its facts.
  expect(() => restore('One')).toThrow(refusal('volume'))

  const answer = restoreVolumePackage(connection, recoveryId, env)
  const { chapterIds } = answer
  expect(listOutlineNodes(connection, projectId)).toMatchObject([{ id: answer.volumeId, title: 'The sea' }])
  expect(
    listChapters(connection, projectId).map((chapter) => [chapter.id, chapter.title, chapter.volumeId]),
  ).toEqual(['One', 'Two', 'Three'].map((title, index) => [chapterIds[index], title, answer.volumeId]))
  expect(promises()).toHaveLength(2)
  expect(promises()).toContainEqual({ opened: chapterIds[2], paid: chapterIds[0] })
  expect(promises()).toContainEqual({ opened: chapterIds[0], paid: chapterIds[1] })
  // The second call finds all three chapters restored and rebuilds the same answer from the
  // packages.
  expect(restoreVolumePackage(connection, recoveryId, env)).toEqual(answer)
  // One missing chapter is enough for a refusal, as the earlier answer would otherwise name a
  // chapter that is no longer there.
  remove(chapterIds[0]!)
  expect(() => restoreVolumePackage(connection, recoveryId, env)).toThrow(refusal('volume'))
})

test('a volume comes back where it was, and a chapter that was deleted before it belongs to it still', () => {
  const [one, two, three] = ['One', 'Two', 'Three'].map(settled) as [string, string, string]
  const land = createOutlineNode(connection, { projectId, nodeType: 'volume', title: 'Land' }, env).id
  createChapter(connection, { projectId, title: 'Four', volumeId: land }, {}, env)
  remove(two)
  const recoveryId = removeVolume(one, three)
  const wentWith = Object.fromEntries(
    copies().map(({ title, volumeRecoveryId }) => [title, volumeRecoveryId]),
  )
  // Two was in the trash before the volume was captured, so its copy is tied to no volume package
  // and may be restored alone.
  expect(wentWith).toEqual({ One: recoveryId, Two: null, Three: recoveryId })
  // It needs its volume, whose other chapters wait on.
  const { chapterId } = restore('Two')
  expect(listVolumeRecovery(connection, 0, 50, env)).toMatchObject([{ chapterCount: 2, canRestore: true }])
  // Neither of the two packaged chapters has been restored yet, so the volume can still come back
  // as a group. They join the volume that Two already brought back, and no second one appears.
  const { volumeId: restored } = restoreVolumePackage(connection, recoveryId, env)
  expect(listVolumeRecovery(connection, 0, 50, env)).toEqual([])
  expect(listOutlineNodes(connection, projectId).map(({ id }) => id)).toEqual([restored, land])
  expect(listChapters(connection, projectId).map(({ title }) => title)).toEqual([
    'One',
    'Two',
    'Three',
    'Four',
  ])
  expect(readChapter(connection, chapterId)?.volumeId).toBe(restored)
})

test('a volume whose facts name something that is gone comes back with no part of it', () => {
  const recoveryId = removeVolume(...['One', 'Two'].map(settled))
  connection.exec(`UPDATE assets SET deleted_at = ${now} WHERE id = 'anna'`)
  const before = connection.serialize()
  expect(() => restoreVolumePackage(connection, recoveryId, env)).toThrow(refusal('facts'))
  // The refusal comes from the facts of a chapter, yet the volume row must be gone again too,
  // because everything shares one transaction.
  expect(connection.serialize().equals(before)).toBe(true)
})

test.each([
  ['restored alone', () => restore('One', { bodyOnly: true })],
  ['discarded', () => purgeChapterRecovery(connection, copyOf('One'))],
])('a volume of which a chapter was %s no longer comes back as a whole', (_case, part) => {
  // In both cases one of the two chapters can no longer come back with the volume. The list
  // already says so through canRestore, and trying all the same changes nothing in the database.
  const recoveryId = removeVolume(...['One', 'Two'].map(settled))
  part()
  expect(listVolumeRecovery(connection, 0, 50, env)).toMatchObject([{ canRestore: false }])
  const before = connection.serialize()
  expect(() => restoreVolumePackage(connection, recoveryId, env)).toThrow(refusal('volume'))
  expect(connection.serialize().equals(before)).toBe(true)
})

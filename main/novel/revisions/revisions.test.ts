/*
 * Checks that copies of a chapter are thinned out with age, that a restore loses no typed word,
 * and that a large cut is told from a rewrite. The first table drives the copies with a hand-set
 * clock on a bare database. The restore tests go through the document service of a `NovelOnDisk`,
 * which the hooks build anew for each test together with one chapter. In those tests the live text
 * and the chapter's row are two things: `storeLiveBody` brings the row up to date, and a copy
 * taken before that would miss the latest words.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { parseContent } from '../../../shared/document/index.ts'
import { type Connection, createEmptyAccountDatabase, type Env, systemEnv } from '../../runtime/index.ts'
import { createChapter, hashChapterContent, readChapter, updateChapter } from '../chapters/index.ts'
import { NovelOnDisk, Replica } from '../documents/novel-on-disk.ts'
import { createProject } from '../projects/index.ts'
import { listChapterRevisions, type RevisionSource, snapshotChapterRevision } from './copies.ts'
import { isLargeCut } from './own-cuts.ts'
import { refuseRevisionRestore, restoreChapterRevision } from './restore.ts'

const DAY = 86_400_000

// The number left includes the copy that the test itself takes on day `on`. So 14 copies and that
// one make 15, of which 10 stay, and 60 recent ones make 61, of which 50 stay. In the third case
// 72 shrink to 50, yet the oldest of all is still among them because it came from `agent_run`.
test.each([
  {
    case: 'of old copies the newest ten stay',
    copies: Array.from({ length: 14 }, () => ({ source: 'restore', day: 0 })),
    on: 30,
    left: 10,
  },
  {
    case: 'of recent ones fifty',
    copies: Array.from({ length: 60 }, () => ({ source: 'restore', day: 29 })),
    on: 30,
    left: 50,
  },
  {
    case: 'what the author had before a run outlives all that the run wrote',
    copies: [
      { source: 'agent_run', day: 1 },
      ...Array.from({ length: 70 }, () => ({ source: 'agent_write', day: 29 })),
    ],
    on: 30,
    left: 50,
    oldest: 'agent_run',
  },
])('$case', ({ copies, on, left, oldest }) => {
  const connection = createEmptyAccountDatabase()
  let now = 0
  // Each look at the clock moves it on by a millisecond, so that copies taken in a row differ in
  // time and their order is certain.
  const env: Env = { ...systemEnv, now: () => now++ }
  const projectId = createProject(connection, { title: 'Tides' }, env).id
  const { id } = createChapter(connection, { projectId }, {}, env)
  for (const { source, day } of copies) {
    // The clock may only go forward. The first copy of day 29 sets it to 29 * 86,400,000 =
    // 2,505,600,000, and the next ones go on from there instead of sharing that moment.
    now = Math.max(now, day * DAY)
    snapshotChapterRevision(connection, id, source as RevisionSource, env)
  }
  now = on * DAY
  // This copy is the one taken with the clock at day 30, so the earlier ones are now 30 days or
  // one day old.
  const newest = snapshotChapterRevision(connection, id, 'restore', env)
  const kept = listChapterRevisions(connection, id)
  expect(kept).toHaveLength(left)
  expect(kept[0]).toEqual(newest)
  if (oldest) expect(kept.at(-1)?.source).toBe(oldest)
})

let novel: NovelOnDisk
let chapterId: string

beforeEach(() => {
  novel = new NovelOnDisk()
  chapterId = novel.addChapter()
})
afterEach(() => novel.remove())

const heading = (text: string) => ({ type: 'heading', tag: 'h2', children: [{ type: 'text', text }] })
/**
 * An empty line is a paragraph without children, not one that holds an empty text.
 */
const paragraph = (text: string) => ({
  type: 'paragraph',
  children: text === '' ? [] : [{ type: 'text', text }],
})
const write = (...children: object[]) =>
  novel.service.applyProseEdit(chapterId, {
    mode: 'replace',
    content: JSON.stringify({ root: { children } }),
    writer: 'author',
  })
/**
 * Stores the live text first, since the snapshot is taken from the database and `write` has only
 * gone to the service.
 */
const copy = async (source: RevisionSource = 'agent_write') => {
  await novel.service.storeLiveBody(chapterId)
  return novel.database.writeTransaction((connection) =>
    snapshotChapterRevision(connection, chapterId, source),
  )
}
/**
 * Failures pass through `refuseRevisionRestore`, so the tests see the codes that a page gets.
 * Without a hash this is a plain restore, which also brings back title and plan; with one it is an
 * undo, which leaves both alone.
 */
const restore = (revisionId: string, contentHash?: string) =>
  restoreChapterRevision(novel.database, novel.service, { revisionId, contentHash }).catch(
    refuseRevisionRestore,
  )
const read = <T>(question: (connection: Connection) => T) => novel.database.read(question)
const blocksOf = (content: string) => parseContent(content).map(({ type }) => type)

test('a restored text has its headings and empty lines, and an open editor shows it', async () => {
  await write(heading('The storm'), paragraph('Rain.'), paragraph(''), paragraph('Wind.'))
  read((connection) =>
    updateChapter(connection, { id: chapterId, title: 'Storm', outlineSummary: 'It rains' }),
  )
  const { id } = await copy()
  await write(paragraph('Sun.'), paragraph('Wind.'))
  read((connection) => updateChapter(connection, { id: chapterId, title: 'Calm', outlineSummary: null }))
  // The replica starts from the state before the restore and afterwards changes only by what
  // `push` hands it. Its text can match only if the restore reaches open editors as an update.
  const editor = new Replica(await novel.stateOf(chapterId))
  await novel.service.acquire(chapterId, { kind: 'connection', token: 'editor', windowId: 'w' })
  novel.registry.register(chapterId, {
    connectionToken: 'editor',
    windowId: 'w',
    openedAt: new Uint8Array([0]),
    push: (_channel, payload) => editor.receive((payload as { updateBytes: Uint8Array }).updateBytes),
  })
  // The second round restores over a text that is already the restored one, which must neither
  // double its blocks nor lose any.
  for (let time = 0; time < 2; time++) {
    const restored = await restore(id)
    expect(restored).toMatchObject({ title: 'Storm', outlineSummary: 'It rains' })
    // Blocks are joined by two line breaks. The empty paragraph adds no characters but has a joint
    // on either side, hence four breaks between "Rain." and "Wind."
    expect(restored.plainText).toBe('The storm\n\nRain.\n\n\n\nWind.')
    expect(blocksOf(restored.content)).toEqual(['heading', 'paragraph', 'paragraph', 'paragraph'])
    expect(editor.text).toBe(restored.plainText)
  }
})

test('whatever is typed while a restore is on its way stands in the copy that it takes', async () => {
  await write(paragraph('Rain.'))
  const { id } = await copy()
  const editor = new Replica(await novel.stateOf(chapterId))
  // All three updates are made before the restore starts, so none of them knows of it.
  const typed = [' Wind.', ' Hail.', ' Snow.'].map((text) => editor.type(text))
  const [restored] = await Promise.all([
    restore(id),
    ...typed.map((updateBytes, index) =>
      novel.service.mutateChapter(chapterId, {
        source: 'local',
        clientUpdateId: `key-${index}`,
        updateBytes,
      }),
    ),
  ])
  // A key that came after the restore stays in the text instead.
  const [before] = read((connection) => listChapterRevisions(connection, chapterId))
  const { plainText } = await novel.service.getLiveBody(chapterId)
  expect(restored.plainText).toContain('Rain.')
  // Which keys win the race is left open. Each word only has to turn up in the copy or in the live
  // text, so the two are searched as one string.
  for (const word of ['Wind.', 'Hail.', 'Snow.']) expect(before!.plainText + plainText).toContain(word)
})

test('a key that comes just before the text is written over stands in the copy, too', async () => {
  await write(paragraph('Rain.'))
  const { id } = await copy()
  const updateBytes = new Replica(await novel.stateOf(chapterId)).type(' Wind.')
  const store = novel.service.storeLiveBody.bind(novel.service)
  // Only the first call is altered: a key lands after the revision was read, so the number handed
  // back is already out of date. The write that expects it is refused, and `writeOverLatestText`
  // begins another round with the real method, whose copy has the new word.
  vi.spyOn(novel.service, 'storeLiveBody').mockImplementationOnce(async (stored) => {
    const revision = await store(stored)
    await novel.service.mutateChapter(chapterId, { source: 'local', clientUpdateId: 'late', updateBytes })
    return revision
  })
  expect(await restore(id)).toMatchObject({ plainText: 'Rain.' })
  const [before] = read((connection) => listChapterRevisions(connection, chapterId))
  expect(before!.plainText).toContain('Wind.')
})

test('the writes of the assistant are undone one after another, as long as nobody wrote since', async () => {
  const writes: { id: string; left: string }[] = []
  for (const text of ['One.', 'Two.', 'Three.']) {
    const { id } = await copy()
    await novel.service.applyProseEdit(chapterId, { mode: 'append', text })
    // The hash is taken of the text right after the write, which is what an undo later compares
    // with the chapter.
    writes.push({ id, left: hashChapterContent((await novel.service.getLiveBody(chapterId)).plainText) })
  }
  read((connection) => updateChapter(connection, { id: chapterId, title: 'Mine' }))
  const [first, second, third] = writes as [(typeof writes)[0], (typeof writes)[0], (typeof writes)[0]]
  // Undoing the third write puts back its copy, "One." and "Two.", which is just what the second
  // write had left. That is why the second hash fits next, and why undoing works only from the
  // last write backwards. The title was changed after the copies and stays, as an undo touches the
  // text alone.
  expect(await restore(third.id, third.left)).toMatchObject({ plainText: 'One.\n\nTwo.', title: 'Mine' })
  expect(await restore(second.id, second.left)).toMatchObject({ plainText: 'One.' })
  await novel.service.applyProseEdit(chapterId, { mode: 'append', text: 'Mine.' })
  const copies = () => read((connection) => listChapterRevisions(connection, chapterId)).length
  const before = copies()
  await expect(restore(first.id, first.left)).rejects.toMatchObject({
    code: 'CONFLICT',
    details: { chapterId },
  })
  // `prepareRevisionRestore` compares the hash before it takes its copy, so a refused undo leaves
  // no copy behind.
  expect(copies()).toBe(before)
  expect(read((connection) => readChapter(connection, chapterId))?.plainText).toBe('One.\n\nMine.')
  await expect(restore('unknown')).rejects.toMatchObject({ code: 'NOT_FOUND' })
})

test('a write of which only the revision is known is undone until somebody writes again', async () => {
  const { id } = await copy()
  const undo = (bodyRevision: number) =>
    restoreChapterRevision(novel.database, novel.service, { revisionId: id, bodyRevision }).catch(
      refuseRevisionRestore,
    )
  await novel.service.applyProseEdit(chapterId, { mode: 'append', text: 'One.' })
  const { bodyRevision } = await novel.service.getLiveBody(chapterId)
  read((connection) => updateChapter(connection, { id: chapterId, title: 'Mine' }))
  // The numbers must be equal, so one that is too low by one is refused as well.
  await expect(undo(bodyRevision - 1)).rejects.toMatchObject({ code: 'CONFLICT' })
  expect(await undo(bodyRevision)).toMatchObject({ plainText: '', title: 'Mine' })
  // The undo was itself a write and raised the revision, so the same request does not fit a second
  // time. The new title above did not raise it.
  await expect(undo(bodyRevision)).rejects.toMatchObject({ code: 'CONFLICT' })
})

/**
 * 67 characters, so a loss counts as large from 33.5 on. The upper bound of 3000 plays no part
 * here.
 */
const SCENES = 'Rain fell on the pier.\n\nMei lit the lamp, and waited.\n\nNobody came.'
const LONG = Array.from({ length: 400 }, (_, line) => `On day ${line} Mei lit lamp number ${line}.`).join(
  '\n\n',
)
/**
 * With a single paragraph the rule that more than one must be missing can never hold. Only the
 * bound of 3000 characters can make this a cut.
 */
const ONE_PARAGRAPH = LONG.replaceAll('\n\n', ' ')
// The refusals end at different checks. The new name changes 3 characters and fails the first one.
// Scenes that change places lose no clause, so 0 characters are gone. "Mei lit the lamp, and
// waited." loses 16 + 11 = 27 of 36 characters, more than half, but only one paragraph is missing,
// so it counts as rewritten.
test.each([
  ['all of it', SCENES, '', true],
  ['all but the letter that was typed over it', SCENES, 'x', true],
  ['all of it, for other words of the same length', SCENES, SCENES.replaceAll(/[a-z]/g, 'o'), true],
  ['a few scenes of many', LONG, LONG.slice(4000), true],
  ['a long passage of its only paragraph', ONE_PARAGRAPH, ONE_PARAGRAPH.slice(4000), true],
  ['a name, everywhere', SCENES, SCENES.replaceAll('Mei', 'Lin'), false],
  ['a paragraph that is written anew', 'Mei lit the lamp, and waited.\n\nRain.', 'She\n\nRain.', false],
  ['the only paragraph, which is written anew', 'Mei lit the lamp, and waited.', 'She', false],
  ['nothing, since its scenes change places', SCENES, SCENES.split('\n\n').reverse().join('\n\n'), false],
])('an author who takes away %s has made a large cut, or not', (_, before, now, expected) => {
  expect(isLargeCut(before, now)).toBe(expected)
})

test('what an author has cut by mistake is kept once, and the assistant’s writes keep no second copy', async () => {
  await write(paragraph('Rain.'), paragraph('Wind.'), paragraph('Hail.'))
  await novel.service.storeLiveBody(chapterId)
  const keep = () => novel.service.storeLiveBody(chapterId)
  const sources = () =>
    read((connection) => listChapterRevisions(connection, chapterId)).map(({ source }) => source)
  // The row holds 19 characters, so 9.5 are enough. The three words make 12, and three paragraphs
  // are missing: a cut. Going on from "x" to "xy" takes nothing away, so the next store adds no
  // copy.
  await write(paragraph('x'))
  await keep()
  await write(paragraph('xy'))
  await keep()
  expect(sources()).toEqual(['cut'])
  await write(paragraph('Rain.'), paragraph('Wind.'), paragraph('Hail.'))
  await copy('agent_run')
  // This takes away as much as the first cut did, but the newest copy, from `agent_run`, already
  // has the very text that is lost, so `keepLargeCut` adds none.
  await novel.service.applyProseEdit(chapterId, { mode: 'replace', text: 'Sun.' })
  await keep()
  expect(sources()).toEqual(['agent_run', 'cut'])
})

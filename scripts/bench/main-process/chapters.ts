// What a chapter costs its author: opening it, a key in it, the moments when its text is stored, and the start
// after a crash.

import { randomUUID } from 'node:crypto'
import { closeSync, fsyncSync, openSync, readFileSync, renameSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import * as Y from 'yjs'
import { projectOfChapter } from '../../../main/novel/documents/account.ts'
import {
  handleCommitUpdate,
  handleConnect,
  handleDisconnect,
  handleStageUpdate,
} from '../../../main/novel/documents/connections/protocol.ts'
import { NovelOnDisk, Replica } from '../../../main/novel/documents/novel-on-disk.ts'
import { bodyOf } from '../../../shared/document/index.ts'
import { type Line, median, timeOf } from '../figures.mjs'

const SENTENCE = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'
/**
 * Characters in a paragraph. The sentence has 24, so a paragraph is three of them and the first 8
 * characters of a fourth.
 */
const PARAGRAPH = 80
/**
 * The window that connects. Pushes to it go nowhere, so no time is spent on a receiver.
 */
const page = { windowId: 'window', push: () => {} }

/** Each figure is the program's time divided by that of the bare libraries doing the same, in turns. */
export async function run(): Promise<Line[]> {
  // All four measurements share one novel and its folder, each with chapters of its own. The
  // replay has to stay last because it restarts the novel.
  const novel = new NovelOnDisk()
  try {
    return [
      await openChapter(novel),
      ...(await saveEdits(novel)),
      await storeText(novel),
      await replaySpool(novel),
    ]
  } finally {
    novel.remove()
  }
}

/** A chapter that was typed paragraph by paragraph and stored. */
async function writeChapter(novel: NovelOnDisk, characters: number): Promise<string> {
  const chapterId = novel.addChapter()
  const author = new Replica(await novel.stateOf(chapterId))
  const paragraph = SENTENCE.repeat(PARAGRAPH).slice(0, PARAGRAPH)
  // One change for each paragraph, so the document has the history of typing and not of one big
  // paste: 10,000 characters take 125 changes. A length that is no multiple of 80 is rounded up,
  // so 3,000 becomes 38 paragraphs with 3,040 characters.
  for (let written = 0; written < characters; written += PARAGRAPH) author.write(paragraph)
  await commit(novel, chapterId, Y.encodeStateAsUpdate(author.doc))
  // Without this the text might not yet be in the stored state, which openChapter reads straight
  // from the chapter's row.
  await novel.service.flushCheckpoint(chapterId, { accounting: false })
  return chapterId
}

const commit = (novel: NovelOnDisk, chapterId: string, updateBytes: Uint8Array) =>
  novel.service.mutateChapter(chapterId, { source: 'local', clientUpdateId: randomUUID(), updateBytes })

async function openChapter(novel: NovelOnDisk): Promise<Line> {
  const chapterId = await writeChapter(novel, 10_000)
  // The bare side applies the very bytes that are stored for the chapter, so both sides open the
  // same history.
  const state = novel.sql<Buffer>('SELECT yjs_state FROM chapters WHERE id = ?', chapterId)
  const { service, registry, spool } = novel
  const ratio = await compare(60, {
    ours: async () => {
      const { connectionToken } = await handleConnect(service, registry, chapterId, page, spool)
      // Handed back to compare, which calls it once the clock has stopped. It disconnects and
      // discards the chapter, so that the next round does not open one that is still held from
      // this round.
      return () => {
        handleDisconnect(service, registry, chapterId, connectionToken)
        service.discardChapter(chapterId)
      }
    },
    raw: () => {
      const doc = new Y.Doc()
      bodyOf(doc)
      Y.applyUpdate(doc, state)
      Y.encodeStateAsUpdate(doc)
    },
  })
  return { name: 'chapters: open 10,000 characters', ratio, target: 1.5 }
}

async function saveEdits(novel: NovelOnDisk): Promise<Line[]> {
  const { service, registry, spool } = novel
  // A page with an open chapter. key types one letter and packs the change as the page would send
  // it, save takes it through staging and commit. They are apart so that typing into a large
  // document is not timed as saving.
  const editorOf = async (characters: number) => {
    const chapterId = await writeChapter(novel, characters)
    const { connectionToken, stateUpdate } = await handleConnect(service, registry, chapterId, page, spool)
    const replica = new Replica(stateUpdate)
    const projectOf = (id: string) => projectOfChapter(novel.database, id)
    return {
      key: () => ({
        chapterId,
        connectionToken,
        clientUpdateId: randomUUID(),
        updateBytes: replica.write('a'),
      }),
      save: async (update: {
        chapterId: string
        connectionToken: string
        clientUpdateId: string
        updateBytes: Uint8Array
      }) => {
        // Staged first, then committed, which is also the order in BareJournal.save: the file,
        // then the rows.
        await handleStageUpdate(service, spool, projectOf, update)
        await handleCommitUpdate(spool, projectOf, update)
      },
    }
  }
  const [short, long] = [await editorOf(3000), await editorOf(300_000)]
  // In the novel's own folder, so both sides write to the same disk.
  const bare = new BareJournal(novel.folder)
  const times = { short: [] as number[], long: [] as number[], raw: [] as number[] }
  for (let round = 0; round < 300; round++) {
    // Both letters are typed before any clock starts. The bare journal later saves the short
    // chapter's letter, with the same id and bytes.
    const [shortKey, longKey] = [short.key(), long.key()]
    const steps = [
      async () => times.short.push(await timeOf(() => short.save(shortKey))),
      async () => times.long.push(await timeOf(() => long.save(longKey))),
      async () =>
        times.raw.push(await timeOf(() => bare.save(shortKey.clientUpdateId, shortKey.updateBytes))),
    ]
    // Each flush also pays for what was written just before it, so everyone takes every place.
    for (let turn = 0; turn < steps.length; turn++) await steps[(round + turn) % steps.length]?.()
  }
  bare.close()
  return [
    { name: 'chapters: save an edit', ratio: median(times.short) / median(times.raw), target: 1.5 },
    {
      name: 'chapters: save an edit in 300,000 characters, against 3,000',
      ratio: median(times.long) / median(times.short),
      target: 1.2,
    },
  ]
}

async function storeText(novel: NovelOnDisk): Promise<Line> {
  const chapterId = await writeChapter(novel, 100_000)
  const replica = new Replica(await novel.stateOf(chapterId))
  const ratio = await compare(25, {
    // A new sentence for every round, so that there is something to store. The replica has it as
    // well, and the bare side encodes a document with the same text. None of this is timed.
    prepare: () => commit(novel, chapterId, replica.write(SENTENCE)),
    // A checkpoint never gives the event loop back before it is done.
    ours: () => novel.service.flushCheckpoint(chapterId, { accounting: true }),
    raw: () => Y.encodeStateAsUpdate(replica.doc),
  })
  return { name: 'chapters: store 100,000 characters', ratio, target: 5 }
}

async function replaySpool(novel: NovelOnDisk): Promise<Line> {
  const records = 10_000
  // Waits until the files of what was saved before are gone.
  await novel.spool.countPendingRecords()
  const chapterId = novel.addChapter()
  const replica = new Replica(await novel.stateOf(chapterId))
  // The state before any of the edits, from which the bare replay starts.
  const state = Y.encodeStateAsUpdate(replica.doc)
  const names: string[] = []
  for (let record = 0; record < records; record++) {
    const staged = { projectId: novel.projectId, chapterId, clientUpdateId: randomUUID() }
    // Staged but never committed, as a crash between the two steps would leave them. Each letter
    // is an update of its own.
    await novel.spool.stageUpdate({ ...staged, updateBytes: replica.type('a') })
    // Kept in the order of typing, since replay must read the files in that order.
    names.push(`${staged.clientUpdateId}.update`)
  }
  const folder = join(novel.folder, 'projects', novel.projectId, 'recovery', 'yjs')
  const bare = new BareJournal(novel.folder)
  // The bare replay goes first. It reads the files and leaves them where they are, so the
  // program's replay still finds all of them.
  const raw = await timeOf(() => bare.replay(folder, names, state))
  bare.close()
  // What the novel holds in memory from the staging must not help the replay.
  novel.restart()
  const ours = await timeOf(async () => {
    const { replayed } = await novel.spool.replayPendingUpdates()
    // A replay that skipped records would look fast, so a wrong count ends the benchmark instead
    // of giving a figure.
    if (replayed !== records) throw new Error(`${replayed} of ${records} records were replayed`)
  })
  return { name: 'chapters: replay 10,000 edits after a crash', ratio: ours / raw, target: 2 }
}

/** The same files and the same rows, written with the file system and the database alone. */
class BareJournal {
  readonly #folder: string
  readonly #database: Database.Database
  /**
   * Prepared once and kept in the order in which commit runs them.
   */
  readonly #steps: Database.Statement[]
  /**
   * The last number given out. It goes up before each insert, so the first row gets 1. Every
   * instance has a database file of its own, so the numbers can't collide with those of another.
   */
  #localSeq = 0

  constructor(folder: string) {
    this.#folder = folder
    this.#database = new Database(join(folder, `bare-${randomUUID()}.sqlite`))
    this.#database.pragma('journal_mode = WAL')
    // With a write-ahead log, FULL makes SQLite flush the log at every commit. At NORMAL a commit
    // would not wait for the disk, and the comparison would be with something less durable.
    this.#database.pragma('synchronous = FULL')
    // The last two inserts are needed: the updates in a commit have no condition and count on
    // exactly one row in each table.
    this.#database.exec(`
      CREATE TABLE chapters (id TEXT PRIMARY KEY, body_revision INTEGER);
      CREATE TABLE journal (id TEXT PRIMARY KEY, chapter_id TEXT, local_seq INTEGER, bytes BLOB, synced_at INTEGER);
      CREATE UNIQUE INDEX by_number ON journal (chapter_id, local_seq);
      CREATE INDEX owed ON journal (chapter_id) WHERE synced_at IS NULL;
      CREATE TABLE sync_state (chapter_id TEXT PRIMARY KEY, next_local_seq INTEGER);
      INSERT INTO chapters VALUES ('chapter', 1);
      INSERT INTO sync_state VALUES ('chapter', 1);
    `)
    this.#steps = [
      'BEGIN IMMEDIATE',
      "INSERT INTO journal VALUES (@id, 'chapter', @localSeq, @bytes, NULL)",
      'UPDATE sync_state SET next_local_seq = next_local_seq + 1',
      'UPDATE chapters SET body_revision = body_revision + 1',
      'COMMIT',
    ].map((sql) => this.#database.prepare(sql))
  }

  commit(id: string, bytes: Uint8Array): void {
    // The insert is taken out because it is the one step with values to bind. The rest, ending in
    // COMMIT, run as they are.
    const [begin, insert, ...rest] = this.#steps
    begin?.run()
    insert?.run({ id, bytes, localSeq: ++this.#localSeq })
    for (const step of rest) step.run()
  }

  save(id: string, bytes: Uint8Array): void {
    this.write(id, bytes)
    this.commit(id, bytes)
  }

  write(id: string, bytes: Uint8Array): void {
    const path = join(this.#folder, `${id}.bare`)
    // The content goes to a temporary name first, and wx fails if that name is already taken.
    const file = openSync(`${path}.tmp`, 'wx')
    writeSync(file, bytes)
    // Flushed before the rename, so that the final name never stands for content that is not yet
    // on the disk.
    fsyncSync(file)
    closeSync(file)
    renameSync(`${path}.tmp`, path)
    // The rename is an entry in the folder, so the folder has to be flushed as well for the new
    // name to outlast a power cut.
    const folder = openSync(this.#folder, 'r')
    fsyncSync(folder)
    closeSync(folder)
  }

  /** In the order of writing: any other would have the library keep thousands of updates waiting. */
  replay(folder: string, names: readonly string[], state: Uint8Array): void {
    const doc = new Y.Doc()
    bodyOf(doc)
    Y.applyUpdate(doc, state)
    for (const name of names) {
      const bytes = readFileSync(join(folder, name))
      // A big-endian number at byte 8 gives the length of a part that lies between the first 12
      // bytes and the update. If it says 40, the update starts at byte 52. subarray shares the
      // memory, so nothing is copied.
      const updateBytes = bytes.subarray(12 + bytes.readUInt32BE(8))
      // One transaction for each edit and not one for all. The file name serves as the id and is
      // unique, as it contains the edit's own.
      this.commit(name, updateBytes)
      Y.applyUpdate(doc, updateBytes)
    }
  }

  close(): void {
    this.#database.close()
  }
}

type Step = () => unknown

/**
 * Times both sides in every round. prepare runs once before them and is not timed, and neither is
 * the function that ours may return to undo its work. Any other result of ours is ignored. No
 * round is dropped; a slow first one hardly moves the median.
 */
async function compare(
  rounds: number,
  { prepare, ours, raw }: { prepare?: Step; ours: Step; raw: Step },
): Promise<number> {
  const times = { ours: [] as number[], raw: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    await prepare?.()
    let cleanUp: unknown
    times.ours.push(await timeOf(async () => (cleanUp = await ours())))
    if (typeof cleanUp === 'function') cleanUp()
    times.raw.push(await timeOf(raw))
  }
  return median(times.ours) / median(times.raw)
}

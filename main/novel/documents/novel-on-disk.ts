import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as Y from 'yjs'
import { bodyOf, insertNodes, nodesOf, paragraphOf, readBody } from '../../../shared/document/index.ts'
import { createEmptyAccountDatabase, LocalDatabase } from '../../runtime/index.ts'
import { createChapter } from '../chapters/index.ts'
import { applyDailyWordDelta, upsertEditActivity } from '../goals/index.ts'
import { createProject } from '../projects/index.ts'
import {
  disposeChapterDocumentServices,
  getChapterCollabRegistry,
  getChapterDocumentService,
  getChapterDurability,
} from './account.ts'
import { installChapterTombstoneClosure } from './connections/protocol.ts'
import { ChapterDocumentService } from './live/service.ts'

/** A novel with some chapters in a folder of its own, for proofs with real files. */
export class NovelOnDisk {
  readonly folder = newAccountFolder()
  database = new LocalDatabase(this.databasePath)
  readonly projectId = this.database.read(
    (connection) => createProject(connection, { title: 'Tides', language: 'en-US' }).id,
  )

  get databasePath(): string {
    return join(this.folder, 'app.sqlite')
  }

  get service() {
    return getChapterDocumentService(this.database)
  }

  get spool() {
    return getChapterDurability(this.database, this.folder)
  }

  get registry() {
    return getChapterCollabRegistry()
  }

  addChapter(): string {
    return this.database.read((connection) => createChapter(connection, { projectId: this.projectId }).id)
  }

  /** What an editor that opens the chapter gets. */
  async stateOf(chapterId: string): Promise<Uint8Array> {
    const token = randomUUID()
    await this.service.acquire(chapterId, { kind: 'operation', token })
    const state = await this.service.runOnQueue(chapterId, (live) => live.encodeState())
    this.service.release(chapterId, token)
    return state
  }

  /** Everything that was only in memory is gone, as after a crash. */
  restart(): void {
    disposeChapterDocumentServices()
    this.database.close()
    this.database = new LocalDatabase(this.databasePath)
  }

  sql<T>(sql: string, ...values: unknown[]): T {
    return this.database.read((connection) =>
      connection
        .prepare(sql)
        .pluck()
        .get(...values),
    ) as T
  }

  remove(): void {
    disposeChapterDocumentServices()
    this.database.close()
    rmSync(this.folder, { recursive: true, force: true })
  }
}

/** The chapters of one computer among several. */
export const documentsOf = (db: LocalDatabase): ChapterDocumentService =>
  new ChapterDocumentService({
    db,
    accounts: { applyDailyWordDelta, upsertEditActivity },
    editors: { noteTyping: () => {}, broadcast: () => {} },
  })

/** Lets go of deleted chapters, as the program does. Answers what stops that. */
export const closeDeletedChapters = (docService: ChapterDocumentService): (() => void) =>
  installChapterTombstoneClosure({ docService, registry: getChapterCollabRegistry() })

/** A copy of one prepared database: migrating a new one takes a third of a second. */
function newAccountFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'novel-'))
  const empty = createEmptyAccountDatabase()
  writeFileSync(join(folder, 'app.sqlite'), empty.serialize())
  empty.close()
  return folder
}

/** An editor's own copy of a chapter: what it writes comes out as one update each. */
export class Replica {
  readonly doc = new Y.Doc()

  constructor(state?: Uint8Array) {
    bodyOf(this.doc)
    if (state) this.receive(state)
  }

  receive(update: Uint8Array): void {
    Y.applyUpdate(this.doc, update, 'main')
  }

  /** Adds a paragraph at a place of the author's choice, counted in blocks from the start. */
  write(text: string, at = bodyOf(this.doc).length): Uint8Array {
    return this.#updateOf(() => insertNodes(bodyOf(this.doc), at, [paragraphOf(text)]))
  }

  /** Adds characters at the end of the last paragraph, as a key does. */
  type(text: string): Uint8Array {
    const blocks = nodesOf(bodyOf(this.doc))
    const last = blocks.at(-1)
    if (last?.kind !== 'block') return this.write(text)
    const { block } = last
    return this.#updateOf(() => {
      if (block.length === 0) insertNodes(block, 0, [{ type: 'text', text }])
      else block.insert(block.length, text)
    })
  }

  /** Adds characters inside a paragraph, behind one that ends with ">" or at its start. */
  insert(at: number, near: number, text: string): Uint8Array {
    const node = nodesOf(bodyOf(this.doc))[at]
    if (node?.kind !== 'block') return this.write(text, at)
    const { block } = node
    if (block.length === 0) return this.#updateOf(() => insertNodes(block, 0, [{ type: 'text', text }]))
    const ends: number[] = []
    let position = 0
    for (let item = block._start; item !== null; item = item.right) {
      if (item.deleted) continue
      if (item.content instanceof Y.ContentString)
        for (const { index } of item.content.str.matchAll(/>/g)) ends.push(position + index + 1)
      position += item.length
    }
    // In front of the first characters stands what says how they look.
    return this.#updateOf(() => block.insert(ends[near % Math.max(1, ends.length)] ?? 1, text))
  }

  remove(at: number): Uint8Array {
    return this.#updateOf(() => bodyOf(this.doc).delete(at, 1))
  }

  get text(): string {
    return readBody(bodyOf(this.doc)).plainText
  }

  #updateOf(change: () => void): Uint8Array {
    let made: Uint8Array | undefined
    const keep = (update: Uint8Array) => (made = update)
    this.doc.on('update', keep)
    this.doc.transact(change)
    this.doc.off('update', keep)
    if (!made) throw new Error('The replica has nothing to write.')
    return made
  }
}

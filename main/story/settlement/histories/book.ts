/*
 * Runs a novel in an empty account database, with counters for its clock and ids. Chapters are
 * written, deleted and restored through it, and a settlement takes two steps: prepare gives the
 * records that a chapter has, and settle resolves a changeset against that same preparation and
 * applies it. read then puts the outcome into lines of names and values, so that the novel can be
 * compared before and after without its ids. answerAll builds the part of a changeset that answers
 * existing records.
 */
import {
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  hashChapterContent,
  restoreChapterRecovery,
} from '../../../novel/index.ts'
import { createEmptyAccountDatabase, type Env, runInTransaction, systemEnv } from '../../../runtime/index.ts'
import {
  readCharacterClaimsAtOrder,
  readCurrentAssetStates,
  readEventAwarenessAtOrder,
  readRelationsAtOrder,
  rebuildStateProjection,
} from '../../ledger/index.ts'
import { selectPromisesAtAnchor } from '../../plotlines/index.ts'
import { listPlotlinesWithMarks } from '../../plotlines/marks.ts'
import { endOfNumber } from '../../story-on-paper.ts'
import {
  applyChapterStorySync,
  type ChapterStoryPreparation,
  chapterStoryChangeset,
  prepareChapterStorySync,
  resolveChapterStorySync,
} from '../index.ts'

/**
 * One anchor for relations, knowledge, awareness, plotlines and promises, so that read takes them
 * at the same point of the story.
 */
const END = endOfNumber(999)

/** What names a record in the answer of a settlement. */
const RECORD_KEYS = {
  events: ['eventRef'],
  states: ['assetRef', 'facet'],
  knowledge: ['characterRef', 'claimRef'],
  awareness: ['characterRef', 'eventRef'],
  plotlines: ['plotlineRef'],
} as const
type Section = keyof typeof RECORD_KEYS
export type Changeset = Record<Section, Record<string, unknown>[]>

/** A novel whose clock and ids are its own, so that the same history can be lived again. */
export class Book {
  readonly connection = createEmptyAccountDatabase()
  readonly env: Env
  readonly projectId: string
  /** Assets can leave for it, and come back. */
  readonly otherProjectId: string
  #time = 0
  #ids = 0
  #words = 0

  /**
   * The field initialisers have run by now, so the database and the counters exist. env must be
   * set before the two projects are made, as createProject is handed it.
   */
  constructor() {
    this.env = {
      ...systemEnv,
      // The clock moves by one with each call, giving 1, then 2, so no two times are equal. The
      // ids count likewise: the third ends in 000000000003.
      now: () => ++this.#time,
      uuid: () => `00000000-0000-4000-8000-${String(++this.#ids).padStart(12, '0')}`,
    }
    const create = (title: string) => createProject(this.connection, { title }, this.env).id
    this.projectId = create('Tides')
    this.otherProjectId = create('Ebb')
  }

  /** No two are the same. */
  word = (): string => `w${++this.#words}`

  addChapter(): void {
    const { id } = createChapter(
      this.connection,
      { projectId: this.projectId, title: this.word() },
      {},
      this.env,
    )
    this.write(id, this.word())
  }

  /**
   * Hash and word count are written along with the text, because this UPDATE goes straight to the
   * table. An empty text counts 0 words, any other 1.
   */
  write(chapterId: string, text: string): void {
    this.connection
      .prepare('UPDATE chapters SET plain_text = ?, text_hash = ?, word_count = ? WHERE id = ?')
      .run(text, hashChapterContent(text), text ? 1 : 0, chapterId)
    // Only what a chapter with text tells holds.
    rebuildStateProjection(this.connection, this.projectId, [], this.env)
  }

  deleteChapters(ids: readonly string[]): void {
    runInTransaction(this.connection, () => deleteChaptersInTransaction(this.connection, ids, this.env))
  }

  restoreChapter(id: string, { bodyOnly = false } = {}): void {
    restoreChapterRecovery(this.connection, id, { bodyOnly }, undefined, this.env)
  }

  /** The first column of what a query finds. */
  find(query: string, ...given: unknown[]): string[] {
    // A query that finds nothing gives an empty array, so taking [0] of it is undefined.
    return this.connection
      .prepare(query)
      .pluck()
      .all(...given) as string[]
  }

  get chapters(): string[] {
    return this.find(
      'SELECT id FROM chapters WHERE project_id = ? AND deleted_at IS NULL ORDER BY order_index',
      this.projectId,
    )
  }

  get volumes(): string[] {
    return this.find(
      "SELECT id FROM outline_nodes WHERE project_id = ? AND node_type = 'volume' AND deleted_at IS NULL",
      this.projectId,
    )
  }

  /** People, places and things; events only where they are asked for. */
  assets(condition = "type <> 'event'"): string[] {
    // The condition becomes part of the SQL text, so it has to be a whole test with its own
    // quotes, such as type = 'event'.
    return this.find(
      `SELECT id FROM assets WHERE project_id = ? AND deleted_at IS NULL AND ${condition} ORDER BY created_at`,
      this.projectId,
    )
  }

  get people(): string[] {
    return this.assets("type = 'character'")
  }

  get events(): string[] {
    return this.assets("type = 'event'")
  }

  get plotlines(): string[] {
    return this.find('SELECT id FROM plotlines WHERE project_id = ? AND deleted_at IS NULL', this.projectId)
  }

  prepare = (chapterId: string): ChapterStoryPreparation =>
    prepareChapterStorySync(this.connection, this.projectId, chapterId)

  /**
   * The preparation has to be the one that the changeset answers, as both resolve and apply get
   * it. Resolving comes first, so a changeset that it throws on is not applied.
   */
  settle(chapter: ChapterStoryPreparation, changeset: object): void {
    const settled = { projectId: this.projectId, chapter }
    applyChapterStorySync(this.connection, settled, this.resolve(chapter, changeset), this.env)
  }

  resolve(chapter: ChapterStoryPreparation, changeset: object) {
    return resolveChapterStorySync(
      this.connection,
      { projectId: this.projectId, chapter },
      chapterStoryChangeset.parse(changeset),
      (_kind, _id, name) => name,
      this.env,
    )
  }

  /** What the story says in the end, in the words of its author: what came back from the trash has other ids. */
  read(): Record<string, string[]> {
    const { connection, projectId } = this
    // Deleted assets are not filtered out, so a record can be named even when its asset is gone.
    const nameOf = (id: string) => this.find('SELECT name FROM assets WHERE id = ?', id)[0]
    // join writes null as an empty string, so a state without a value ends in a bare separator.
    // Sorting keeps the order of the rows out of the comparison.
    const said = <Row>(rows: readonly Row[], words: (row: Row) => unknown[]) =>
      rows.map((row) => words(row).join(' · ')).toSorted()
    // The chapters stay unsorted, since their order is part of the story. Of a promise it matters
    // whether it was paid, not by which effect, as that id can change.
    return {
      chapters: this.chapters.map((id) => this.find('SELECT title FROM chapters WHERE id = ?', id)[0]!),
      states: said(readCurrentAssetStates(connection, projectId), ({ assetId, facet, value }) => [
        nameOf(assetId),
        facet,
        value,
      ]),
      relations: said(readRelationsAtOrder(connection, projectId, END), (relation) => [
        nameOf(relation.sourceAssetId),
        relation.relationType,
        nameOf(relation.targetAssetId),
        relation.description,
      ]),
      knowledge: said(readCharacterClaimsAtOrder(connection, projectId, END), (known) => [
        nameOf(known.characterAssetId),
        known.claimText,
        known.stance,
      ]),
      awareness: said(readEventAwarenessAtOrder(connection, projectId, END), (known) => [
        nameOf(known.characterAssetId),
        known.eventName,
        known.awareness,
      ]),
      plotlines: said(listPlotlinesWithMarks(connection, projectId, END), (plotline) => [
        plotline.name,
        plotline.lifecycleStatus,
        plotline.currentState,
        JSON.stringify(plotline.marks),
      ]),
      promises: said(selectPromisesAtAnchor(connection, projectId, END), (promise) => [
        promise.description,
        promise.paidOffEffectId !== null,
      ]),
      corrections: this.chapters.flatMap((id) => this.corrections(id)).toSorted(),
    }
  }

  /** What a settlement of the chapter would ask its author about. */
  corrections(chapterId: string): string[] {
    const chapter = this.prepare(chapterId)
    const changed = (Object.keys(RECORD_KEYS) as Section[]).flatMap((section) =>
      (chapter[section] as { changedByAuthor?: true }[]).flatMap((record) =>
        record.changedByAuthor ? `${section} ${namesIn(record).join(' · ')}` : [],
      ),
    )
    return [...changed, ...chapter.removedByAuthor.map(({ section, was }) => `${section} without ${was}`)]
  }
}

/** Answers every record that the chapter has. */
export function answerAll(chapter: ChapterStoryPreparation, disposition: () => string): Changeset {
  // disposition is called anew for each record, so a caller can roll for every one. Besides it an
  // answer has just the key fields: a kept state becomes { disposition: 'keep', assetRef, facet }.
  const answer = (section: Section) =>
    (chapter[section] as object[]).map((record) => ({
      disposition: disposition(),
      ...Object.fromEntries(RECORD_KEYS[section].map((name) => [name, record[name as keyof typeof record]])),
    }))
  return {
    events: answer('events'),
    states: answer('states'),
    knowledge: answer('knowledge'),
    awareness: answer('awareness'),
    plotlines: answer('plotlines'),
  }
}

/** By what a record is known to its author. */
const NAMES = ['name', 'assetName', 'facet', 'characterName', 'claimText', 'eventName', 'plotlineName']

/**
 * The names come in the order of NAMES, and a field that the record lacks is left out: a state
 * with assetName "w3" and facet "Hat" gives ["w3", "Hat"].
 */
const namesIn = (record: object): unknown[] =>
  NAMES.flatMap((field) => (field in record ? [record[field as keyof typeof record]] : []))

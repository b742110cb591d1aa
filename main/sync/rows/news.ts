import {
  addFactsToChapterRecovery,
  CHAPTER_LEDGER_TABLES,
  novelPorts,
  readFactsToldBy,
  retractChapterOwnedGraph,
} from '../../novel/index.ts'
import {
  type Connection,
  type Env,
  type LocalDatabase,
  LocalDatabaseClosedError,
  noteChange,
  statement,
  systemEnv,
  warnErrorMetadata,
} from '../../runtime/index.ts'
import { type EntityTable, noteEntityChange } from '../outbox/index.ts'
import { NEWS_MS } from './limits.ts'
import type { RemoteRow } from './write-row.ts'

interface NovelNews {
  /** One row of each table, from which follows what pages show of it. */
  rows: Map<EntityTable, RemoteRow['payload']>
  chapterIds: string[]
  assetIds: string[]
  relationRefs: string[]
  states: { assetId: string; facet: string }[]
  hasProse?: boolean
}

/**
 * What pulled rows have changed: it is told to every window, and the story's present is folded anew. A first sync brings
 * thousands of rows, so that happens once in a while.
 */
export class PulledNews {
  readonly #db: LocalDatabase
  readonly #env: Env
  /** Novels whose chapters may stand out of order: at first any. */
  readonly toOrder: Set<string>
  /** How many it has heard of. */
  rowCount = 0
  #novels = new Map<unknown, NovelNews>()
  #toldAt = -Infinity
  #telling: Promise<void> | undefined

  constructor(db: LocalDatabase, env: Env = systemEnv) {
    this.#db = db
    this.#env = env
    this.toOrder = new Set(db.read(listProjectIds))
  }

  note({ entityType, payload }: Pick<RemoteRow, 'entityType' | 'payload'>): void {
    this.rowCount += 1
    const news = this.#newsOf(entityType === 'projects' ? payload.id : (payload.project_id ?? null))
    news.rows.set(entityType, payload)
    if (entityType === 'chapters') news.chapterIds.push(payload.id as string)
    if (entityType === 'chapters' || entityType === 'outline_nodes')
      this.toOrder.add(payload.project_id as string)
    if (entityType === 'assets') news.assetIds.push(payload.id as string)
    if (entityType === 'asset_relation_changes') news.relationRefs.push(payload.relation_ref as string)
    if (entityType === 'asset_state_deltas')
      news.states.push({ assetId: payload.asset_id as string, facet: payload.facet as string })
  }

  /** The text of a chapter. What that tells may hold only now: nothing does of a chapter without any. */
  noteProse(projectId: string, chapterId: string): void {
    const news = this.#newsOf(projectId)
    news.hasProse = true
    news.chapterIds.push(chapterId)
  }

  #newsOf(novelId: unknown): NovelNews {
    let news = this.#novels.get(novelId)
    if (!news) {
      news = { rows: new Map(), chapterIds: [], assetIds: [], relationRefs: [], states: [] }
      this.#novels.set(novelId, news)
    }
    return news
  }

  /** Resolves when all that was noted before is told. */
  tell(): Promise<void> {
    this.#telling ??= this.#tellInTime().finally(() => (this.#telling = undefined))
    return this.#telling
  }

  /** For whoever has nothing to wait for. */
  tellSoon(): void {
    this.tell().catch((error: unknown) => {
      // Whoever opens the data again reads all of it.
      if (error instanceof LocalDatabaseClosedError) return
      warnErrorMetadata('[sync] Windows did not hear of what was pulled', error)
    })
  }

  async #tellInTime(): Promise<void> {
    while (this.#novels.size > 0) {
      const wait = this.#toldAt + NEWS_MS - this.#env.monotonic()
      if (wait > 0) await this.#env.sleep(wait)
      this.#toldAt = this.#env.monotonic()
      const novels = this.#novels
      this.#novels = new Map()
      await this.#db.writeTransaction((connection) => this.#write(connection, novels), 'streamed')
    }
  }

  #write(connection: Connection, novels: ReadonlyMap<unknown, NovelNews>): void {
    for (const [novelId, news] of novels) {
      if (typeof novelId === 'string') this.#refold(connection, novelId, news)
      if (news.hasProse) noteChange(connection, novelId as string, 'prose')
      for (const [table, row] of news.rows) noteEntityChange(connection, table, row)
    }
  }

  #refold(connection: Connection, projectId: string, news: NovelNews): void {
    const dead = takeBackLateFacts(connection, projectId, this.#env)
    // Chapters may have come in another order, and any fact holds from its chapter on.
    const told = readFactsToldBy(connection, projectId, [...news.chapterIds, ...dead])
    // Nothing holds of an asset while it is deleted.
    const held = statement(
      connection,
      `SELECT DISTINCT asset_id AS assetId, facet FROM asset_state_deltas
       WHERE asset_id IN (SELECT value FROM json_each(?))`,
    ).all(JSON.stringify(news.assetIds)) as NovelNews['states']
    novelPorts.rebuildStoryProjections(connection, projectId, {
      relationRefs: [...news.relationRefs, ...told.relationRefs],
      states: [...news.states, ...told.states, ...held],
    })
  }
}

/** Those in the trash, too: what comes for them comes once. */
const listProjectIds = (connection: Connection) =>
  connection.prepare('SELECT id FROM projects WHERE permanently_deleted = 0').pluck().all() as string[]

/** The chapters that brought events or promises which are still there, if only in part. */
const TELLERS = `SELECT source_chapter_id FROM asset_event_details AS details JOIN assets ON assets.id = asset_id
  WHERE type = 'event' AND (details.deleted_at IS NULL OR assets.deleted_at IS NULL)
  UNION SELECT source_chapter_id FROM plotline_promises AS promises
  JOIN plotline_effects AS effects ON effects.id = opened_effect_id WHERE promises.deleted_at IS NULL`

/**
 * Whoever deleted a chapter took back its facts, too, and told nobody: every device does that by itself, also with those that come
 * later. In the trash they stay with their chapter. Answers the chapters that had some.
 */
export function takeBackLateFacts(connection: Connection, projectId: string, env: Env): string[] {
  const hasFacts = CHAPTER_LEDGER_TABLES.map(
    (table) => `EXISTS (SELECT 1 FROM ${table} WHERE source_chapter_id = chapters.id AND deleted_at IS NULL)`,
  )
  const dead = connection
    .prepare(
      `SELECT id FROM chapters
       WHERE project_id = ? AND deleted_at IS NOT NULL AND (${hasFacts.join(' OR ')} OR id IN (${TELLERS}))`,
    )
    .pluck()
    .all(projectId) as string[]
  for (const chapterId of dead) {
    addFactsToChapterRecovery(connection, chapterId)
    retractChapterOwnedGraph(connection, chapterId, env)
  }
  return dead
}

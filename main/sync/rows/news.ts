import { CHAPTER_LEDGER_TABLES, novelPorts, retractChapterOwnedGraph } from '../../novel/index.ts'
import { type Connection, type Env, type LocalDatabase, systemEnv } from '../../runtime/index.ts'
import { type EntityTable, noteEntityChange } from '../outbox/index.ts'
import { NEWS_MS } from './limits.ts'
import type { RemoteRow } from './take-in.ts'

interface NovelNews {
  /** One row of each table, from which follows what pages show of it. */
  rows: Map<EntityTable, RemoteRow['payload']>
  relationRefs: string[]
  states: { assetId: string; facet: string }[]
}

/**
 * What pulled rows have changed: it is told to every window, and the story's present is folded anew. A first sync brings
 * thousands of rows, so that happens once in a while.
 */
export class PulledNews {
  readonly #db: LocalDatabase
  readonly #env: Env
  #novels = new Map<unknown, NovelNews>()
  #toldAt = -Infinity
  #telling: Promise<void> | undefined

  constructor(db: LocalDatabase, env: Env = systemEnv) {
    this.#db = db
    this.#env = env
  }

  note({ entityType, payload }: Pick<RemoteRow, 'entityType' | 'payload'>): void {
    const novelId = entityType === 'projects' ? payload.id : (payload.project_id ?? null)
    let news = this.#novels.get(novelId)
    if (!news) this.#novels.set(novelId, (news = { rows: new Map(), relationRefs: [], states: [] }))
    news.rows.set(entityType, payload)
    if (entityType === 'asset_relation_changes') news.relationRefs.push(payload.relation_ref as string)
    if (entityType === 'asset_state_deltas')
      news.states.push({ assetId: payload.asset_id as string, facet: payload.facet as string })
  }

  /** Resolves when all that was noted before is told. */
  tell(): Promise<void> {
    this.#telling ??= this.#tellInTime().finally(() => (this.#telling = undefined))
    return this.#telling
  }

  async #tellInTime(): Promise<void> {
    if (this.#novels.size === 0) return
    const wait = this.#toldAt + NEWS_MS - this.#env.monotonic()
    if (wait > 0) await this.#env.sleep(wait)
    this.#toldAt = this.#env.monotonic()
    const novels = this.#novels
    this.#novels = new Map()
    await this.#db.writeTransaction((connection) => {
      for (const [novelId, news] of novels) {
        if (typeof novelId === 'string') this.#refold(connection, novelId, news)
        for (const [table, row] of news.rows) noteEntityChange(connection, table, row)
      }
    }, 'streamed')
  }

  #refold(connection: Connection, projectId: string, { relationRefs, states }: NovelNews): void {
    for (const chapterId of listDeadChaptersWithFacts(connection, projectId)) {
      const touched = retractChapterOwnedGraph(connection, chapterId, this.#env)
      relationRefs.push(...touched.relationRefs)
      states.push(...touched.states)
    }
    novelPorts.rebuildStoryProjections(connection, projectId, { relationRefs, states })
  }
}

/** Whoever deleted them took back their facts, too, and told nobody: every device does that by itself. */
function listDeadChaptersWithFacts(connection: Connection, projectId: string): string[] {
  const hasFacts = CHAPTER_LEDGER_TABLES.map(
    (table) => `EXISTS (SELECT 1 FROM ${table} WHERE source_chapter_id = chapters.id AND deleted_at IS NULL)`,
  )
  return connection
    .prepare(
      `SELECT id FROM chapters WHERE project_id = ? AND deleted_at IS NOT NULL AND (${hasFacts.join(' OR ')})`,
    )
    .pluck()
    .all(projectId) as string[]
}

import { createHash } from 'node:crypto'
import type { TestCloud } from '../../../backend/test-cloud.ts'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import {
  connectNovelPorts,
  novelPorts,
  restoreProject,
  setChapterTombstoneHandler,
} from '../../novel/index.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import { patchAppPreferences } from '../../shell/index.ts'
import { listSyncConflicts, readSyncConflict, resolveSyncConflict } from '../conflicts/conflicts.ts'
import { METADATA_ENTITY_REGISTRY } from '../outbox/index.ts'
import { keepUnsentWords } from '../rows/keep-unsent.ts'
import { classifySyncFailure } from '../runs/failures.ts'
import { SyncedComputer } from '../synced-computer.ts'

/** Each is written once, so that it can be found again. */
const WORD = /<\d+>/g
const wordsIn = (text: string): string[] => text.match(WORD) ?? []

const IN_TRASH = `SELECT payload_json FROM sync_recovery_entries UNION ALL SELECT package_json FROM chapter_recovery_packages
  UNION ALL SELECT volume_json FROM volume_recovery_packages`

/** What pages never show of a row. */
const HIDDEN =
  /^(version|updated_by_device_id|content_hash|deleted_at|created_at|updated_at|reference_manifest_json)$/

/**
 * What several computers of one author do, in any order and with any line. In the end all say the same, no word is gone that nobody
 * has deleted, and none stands twice.
 */
export class History {
  readonly computers: SyncedComputer[]
  /** Words that somebody replaced or deleted who had them before their eyes. */
  readonly unwanted = new Set<string>()
  readonly cloud: TestCloud
  /** All computers of a history share the ports of one program: whose turn it is, they answer for. */
  #acting: SyncedComputer
  #written = 0

  constructor(cloud: TestCloud, computers: number) {
    // Rows are chosen by the order of their ids, and a seed is to tell the same history again.
    let ids = 0
    systemEnv.uuid = () =>
      createHash('sha1')
        .update(`${ids++}`)
        .digest('hex')
        .replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*/, '$1-$2-4$3-8$4-$5')
    cloud.backend.cloud.beginDataset(cloud.userId)
    this.cloud = cloud
    this.computers = Array.from({ length: computers }, () => this.#newComputer())
    this.#acting = this.computers[0]!
  }

  #newComputer = () => SyncedComputer.withSyncOn(this.cloud).expectPowerCuts()

  /** Lets chapters ask sync for their texts, and tell it that they are gone. Answers what ends that. */
  connect(): () => void {
    const disconnect = connectNovelPorts({
      keepUnsentWords,
      pullChapterTexts: (ids) =>
        this.#acting.texts.pull(this.#acting.session, ids).then(
          () => true,
          () => false,
        ),
    })
    const stopListening = setChapterTombstoneHandler(({ chapterId, isRevived }) => {
      const { documents } = this.#acting
      queueMicrotask(() => {
        if (isRevived || !documents.isLiveChapter(chapterId)) documents.discardChapter(chapterId)
      })
    })
    return () => {
      disconnect()
      stopListening()
    }
  }

  end(): void {
    for (const { documents, db } of this.computers) {
      documents.dispose()
      db.close()
    }
  }

  turnOf(index: number): SyncedComputer {
    return (this.#acting = this.computers[index]!)
  }

  newWord = (): string => `<${this.#written++}>`

  /** An author's deed: what they saw before it and don't see after it they did not want, unless the trash has it. */
  async author(
    computer: SyncedComputer,
    deed: (db: Connection) => unknown,
    keepsCopy = false,
  ): Promise<void> {
    const before = await this.#seenOn(computer)
    const from = this.#written
    try {
      await computer.do(deed)
    } catch {
      // Refused. Its words were never anywhere.
      for (let at = from; at < this.#written; at++) this.unwanted.add(`<${at}>`)
      return
    }
    const after = await this.#seenOn(computer)
    const kept = keepsCopy ? keptOn(computer) : new Set<string>()
    for (const word of before) if (!after.has(word) && !kept.has(word)) this.unwanted.add(word)
  }

  /** Whoever deletes a novel for good has seen all of it, also what lies in the trash. */
  async forgetAllOn(computer: SyncedComputer): Promise<void> {
    const all = [...(await this.#seenOn(computer, 'deleted, too')), ...keptOn(computer)]
    for (const word of all) this.unwanted.add(word)
  }

  /** All that an author can see, rows and prose. */
  async #seenOn(computer: SyncedComputer, deleted?: 'deleted, too'): Promise<Set<string>> {
    const condition = deleted ? '' : 'WHERE deleted_at IS NULL'
    const seen = Object.entries(AUTHOR_WORDS).flatMap(([table, columns]) =>
      columns.length === 0
        ? []
        : wordsIn(JSON.stringify(computer.all(`SELECT ${columns.join(', ')} FROM ${table} ${condition}`))),
    )
    for (const [, text] of await textsOn(computer, condition)) seen.push(...wordsIn(text))
    return new Set(seen)
  }

  async sync(computer: SyncedComputer): Promise<void> {
    this.#acting = computer
    await computer.syncRows()
    await computer.syncTexts()
  }

  /** What was folded of the story is folded anew, as at each start. */
  async cutPower(index: number): Promise<void> {
    this.computers[index] = this.computers[index]!.afterPowerCut(this.cloud)
    await this.turnOf(index).do(foldAnew)
  }

  /** One that has sent all that it has is never seen again, and a new one takes its place. What lay in its trash is gone with it. */
  async replace(index: number): Promise<void> {
    const computer = this.turnOf(index)
    await this.sync(computer).catch(() => {})
    const owed = computer.all(
      `SELECT 1 FROM sync_operations UNION ALL SELECT 1 FROM sync_conflicts WHERE resolved_at IS NULL
       UNION ALL SELECT 1 FROM chapter_unsettled_updates`,
    )
    if (owed.length > 0) return
    for (const word of keptOn(computer)) this.unwanted.add(word)
    computer.documents.dispose()
    computer.db.close()
    this.computers[index] = this.#newComputer()
    await this.sync(this.turnOf(index)).catch(() => {})
  }

  /** Everybody syncs until all is quiet and says the same, and decides for what stands at theirs. */
  async settle(): Promise<void> {
    let unrest: unknown
    for (let round = 0; round < 14; round++) {
      unrest = undefined
      for (const computer of this.computers) unrest = (await this.#settleOn(computer)) ?? unrest
      unrest ??= await this.#difference()
      if (unrest === undefined) return
    }
    throw new Error(`They never come to rest: ${JSON.stringify(unrest)}`)
  }

  async #settleOn(computer: SyncedComputer): Promise<unknown> {
    for (const now of [
      'UPDATE sync_operations SET next_attempt_at = 0',
      'UPDATE cloud_deletion_outbox SET next_attempt_at = 0',
      // A clean-up that has taken every novel is believed a day later.
      'UPDATE metadata_reconciliation_runs SET updated_at = 0',
      'DELETE FROM sync_run_state',
    ])
      computer.all(`${now} RETURNING 1`)
    await computer.do((db) => patchAppPreferences(db, { cloudSyncEnabled: true }))
    computer.checkAllTexts()
    const failure = await this.sync(computer).then(
      () => undefined,
      (error: unknown) => classifySyncFailure(error),
    )
    const open = computer.db.read((db) => listSyncConflicts(db).items)
    for (const { id } of open) await computer.do((db) => decideForMine(db, id))
    const owed = computer.all(`SELECT entity_table, operation_type FROM sync_operations
      UNION ALL SELECT 'text', chapter_id FROM chapter_unsettled_updates JOIN chapters ON chapters.id = chapter_id
      WHERE deleted_at IS NULL`)
    return failure ?? open[0] ?? owed[0]
  }

  async lateComer(): Promise<void> {
    this.computers.push(this.#newComputer())
    await this.settle()
  }

  /** Novels in the trash are not lost, if they come back whole. */
  async emptyTrash(): Promise<void> {
    const [computer] = this.computers as [SyncedComputer]
    const deleted = 'SELECT id FROM projects WHERE deleted_at IS NOT NULL AND permanently_deleted = 0'
    for (const { id } of computer.all(deleted) as { id: string }[]) {
      this.#acting = computer
      await computer.do((db) => restoreProject(db, id))
    }
    await this.settle()
  }

  /** Where two computers show something else. */
  async #difference(): Promise<unknown> {
    const [first, ...others] = await Promise.all(this.computers.map(contentOf))
    for (const other of others)
      for (const [name, said] of Object.entries(first!))
        if (JSON.stringify(said) !== JSON.stringify(other[name])) return [name, said, other[name]]
    return undefined
  }

  /** Where a word stands on each computer, for whoever asks how it got lost. */
  async whereIs(word: string): Promise<string> {
    const places = await Promise.all(
      this.computers.map(async (computer) => {
        const rows = Object.values(METADATA_ENTITY_REGISTRY).flatMap(({ table }) =>
          computer
            .all(`SELECT * FROM ${table}`)
            .filter((row) => JSON.stringify(row).includes(word))
            .map((row) => {
              const { id, version, deleted_at } = row as Record<string, unknown>
              return `${table} ${String(id).slice(0, 4)} v${String(version)}${deleted_at === null ? '' : ' deleted'}`
            }),
        )
        const texts = (await textsOn(computer)).filter(([, text]) => text.includes(word))
        const kept = keptOn(computer).has(word) ? ['kept'] : []
        return [...rows, ...texts.map(([id]) => `text ${id.slice(0, 4)}`), ...kept].join(', ') || '-'
      }),
    )
    return places.join(' | ')
  }

  /** What no author could explain. All computers say the same by now. */
  async faults(): Promise<unknown[]> {
    const known = new Set<string>()
    for (const computer of this.computers)
      for (const word of [...(await this.#seenOn(computer)), ...keptOn(computer)]) known.add(word)
    const lost = Array.from({ length: this.#written }, (_, at) => `<${at}>`).filter(
      (word) => !known.has(word) && !this.unwanted.has(word),
    )
    const [computer] = this.computers as [SyncedComputer]
    const written = (await textsOn(computer)).flatMap(([, text]) => wordsIn(text))
    const twice = written.filter((word, at) => written.indexOf(word) < at)
    const misnumbered = computer.all(
      `SELECT title FROM (
         SELECT title, order_index, row_number() OVER (PARTITION BY project_id ORDER BY order_index) AS number
         FROM chapters WHERE deleted_at IS NULL
       ) WHERE order_index <> number`,
    )
    const homeless = computer.all(
      `SELECT chapters.title FROM chapters JOIN outline_nodes AS volumes ON volumes.id = volume_id
       JOIN projects ON projects.id = chapters.project_id
       WHERE chapters.deleted_at IS NULL AND volumes.deleted_at IS NOT NULL AND projects.deleted_at IS NULL`,
    )
    const faults = { lost, twice, misnumbered, homeless, dangling: computer.all('PRAGMA foreign_key_check') }
    return Object.entries(faults).filter(([, found]) => found.length > 0)
  }
}

const keptOn = (computer: SyncedComputer) => new Set(wordsIn(JSON.stringify(computer.all(IN_TRASH))))

function decideForMine(db: Connection, id: string): void {
  const view = readSyncConflict(db, id)
  if (view) resolveSyncConflict(db, { id, evidenceId: view.evidenceId, choice: 'local' })
}

async function textsOn(
  computer: SyncedComputer,
  condition = 'WHERE deleted_at IS NULL',
): Promise<[id: string, text: string][]> {
  const chapters = computer.all(`SELECT id FROM chapters ${condition} ORDER BY id`) as { id: string }[]
  const texts: [string, string][] = []
  // A deleted chapter has none, and that of another may be on its way.
  for (const { id } of chapters) texts.push([id, await computer.read(id).catch(() => '')])
  return texts
}

const IN_LIVE_NOVELS =
  'WHERE project_id IN (SELECT id FROM projects WHERE deleted_at IS NULL) ORDER BY 1, 2, 3'

function foldAnew(db: Connection): void {
  for (const id of db.prepare('SELECT id FROM projects').pluck().all() as string[])
    novelPorts.rebuildStoryProjections(db, id)
}

/** What pages show. Who was away may never hear of a deleted row. */
async function contentOf(computer: SyncedComputer): Promise<Record<string, unknown>> {
  await computer.documents.flushAll()
  const content: Record<string, unknown> = { texts: await textsOn(computer) }
  for (const { table, columns, pkColumns } of Object.values(METADATA_ENTITY_REGISTRY)) {
    const shown = columns.filter((column) => !HIDDEN.test(column))
    const condition = table === 'projects' ? 'permanently_deleted = 0' : 'deleted_at IS NULL'
    content[table] = computer.all(
      `SELECT ${shown.join(', ')}, deleted_at IS NULL FROM ${table} WHERE ${condition} ORDER BY ${pkColumns.join(', ')}`,
    )
  }
  const relations = 'SELECT source_asset_id, target_asset_id, relation_type FROM asset_relation_current'
  content.relations = computer.all(`${relations} ${IN_LIVE_NOVELS}`)
  // Which chapters have words is known once somebody has looked at them.
  await computer.do(foldAnew)
  content.states = computer.all(`SELECT asset_id, facet, value FROM asset_state_current ${IN_LIVE_NOVELS}`)
  content.skills = computer.all(
    `SELECT skills.id, skills.name, skills.body_markdown, target_agents, parts.name AS part, parts.body_markdown AS text
     FROM agent_skills AS skills LEFT JOIN agent_skill_references AS parts ON skill_id = skills.id
     WHERE source = 'user' ORDER BY skills.id, parts.name`,
  )
  return content
}

/*
 * Plays random histories of author and sync deeds on two or three simulated computers that share
 * one test cloud, then checks that they end alike and that no text vanished. fast-check draws the
 * steps. A `History` starts a novel on the first computer, lives through the steps, settles, lets
 * one more computer join and settles again. Each text carries its own number from a shared
 * counter, and those that somebody knowingly replaced or deleted are set aside. At the end every
 * other number must still be found in a row or a recovery entry on some computer.
 */
import { createHash } from 'node:crypto'
import fc from 'fast-check'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { AUTHOR_WORDS } from '../../../shared/sync/author-words.ts'
import {
  connectNovelPorts,
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  deleteProject,
  listDeletedProjects,
  purgeProject,
  restoreProject,
} from '../../novel/index.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import { deleteAsset } from '../../story/index.ts'
import { listSyncConflicts, readSyncConflict, resolveSyncConflict } from '../conflicts/conflicts.ts'
import {
  type EntityTable,
  METADATA_ENTITY_REGISTRY,
  recordEntityCreate,
  recordEntityRestore,
  recordEntityUpdate,
  tombstoneEntity,
} from '../outbox/index.ts'
import { createSyncWorkBudget } from '../runs/budget.ts'
import { classifySyncFailure } from '../runs/failures.ts'
import { openDataFolder, SyncedComputer } from '../synced-computer.ts'
import { openRowSync } from './cycle.ts'
import { keepUnsentWords } from './keep-unsent.ts'
import { pullRows } from './pull.ts'
import { flushMetadataOperations } from './push.ts'

let cloud: TestCloud
let clearAway: () => void
beforeAll(async () => {
  cloud = await TestCloud.start()
  connectNovelPorts({ keepUnsentWords })
  clearAway = openDataFolder(cloud.userId)
})
afterAll(async () => {
  await cloud.stop()
  clearAway()
})

/**
 * Weights, not counts: they add up to 152, so a step is a write in about 40 of 152 cases and
 * begins a new dataset in one of 152.
 */
const DEEDS = {
  write: 40,
  disagree: 4,
  move: 15,
  create: 6,
  delete: 8,
  restore: 8,
  purge: 5,
  'purge during a push': 5,
  pull: 15,
  push: 15,
  'push unheard': 5,
  sync: 15,
  'cut the power': 8,
  'begin anew': 1,
  'clean up': 2,
}
/**
 * `row` is no id but a number that is taken modulo the rows that fit when the step is played, so a
 * drawn step makes sense in whatever state it meets.
 */
interface Step {
  does: keyof typeof DEEDS
  computer: number
  row: number
}

/** Computers pull and push whenever they like, so also between the pull and the push of another one. */
function histories(computers: number): fc.Arbitrary<Step[]> {
  const deeds = Object.entries(DEEDS).map(([does, weight]) => ({ weight, arbitrary: fc.constant(does) }))
  // Both bounds are inclusive: with three computers the index is 0 to 2, and `row` is 0 to 30.
  const step = fc.record({ does: fc.oneof(...deeds), computer: fc.nat(computers - 1), row: fc.nat(30) })
  // Without the size fast-check would keep most histories near the lower bound. The cast is needed
  // because `Object.entries` forgets the literal names of the deeds.
  return fc.array(step as fc.Arbitrary<Step>, { minLength: 20, maxLength: 60, size: 'max' })
}

/**
 * The one column of each table that holds a numbered text. The order of the tables also counts,
 * since `listEntities` follows it and steps choose rows by position.
 */
const TABLES = {
  projects: 'title',
  chapters: 'title',
  writing_tasks: 'goal',
  user_memories: 'content',
  assets: 'name',
  asset_state_deltas: 'value',
} as const
/** What a chapter tells of the story, and so goes with it. */
const TOLD: readonly string[] = ['assets', 'asset_state_deltas']
type Table = keyof typeof TABLES
interface Entity {
  table: Table
  id: string
  text: string
  isDeleted: boolean
}

/**
 * Lists deleted rows too, by table and then by id, so that a position means the same row whenever
 * a history is repeated. SQLite gives `isDeleted` as 0 or 1, so test it for truth and don't
 * compare it with `true`.
 */
const listEntities = (computer: SyncedComputer) =>
  Object.entries(TABLES).flatMap(
    ([table, column]) =>
      computer.all(
        `SELECT '${table}' AS "table", id, ${column} AS text, deleted_at IS NOT NULL AS isDeleted FROM ${table} ORDER BY id`,
      ) as Entity[],
  )

class History {
  readonly computers: SyncedComputer[]
  /** Texts that somebody replaced or deleted who had them before their eyes. */
  readonly unwanted = new Set<string>()
  /**
   * The number of the next text, and so also how many there are: 0 to `written - 1` have been
   * handed out.
   */
  written = 0

  constructor(computers: number) {
    // Rows are chosen by the order of their ids, and a seed is to tell the same history again.
    let ids = 0
    // Replaces the source of ids for the whole process. Each history counts from 0 again, and the
    // hash scatters the ids, so that their order doesn't follow the order of creation.
    systemEnv.uuid = () => createHash('sha1').update(`${ids++}`).digest('hex')
    // All histories use the same cloud user, so each needs a dataset of its own.
    cloud.backend.cloud.beginDataset(cloud.userId)
    this.computers = Array.from({ length: computers }, () =>
      SyncedComputer.withSyncOn(cloud).expectPowerCuts(),
    )
  }

  /**
   * The full stop matters: `lost` searches for substrings, and "text 1" would be found in "text
   * 12.", while "text 1." is not.
   */
  newText = () => `text ${this.written++}.`

  /** A novel whose first chapter tells something. */
  async begin(): Promise<void> {
    const [computer] = this.computers as [SyncedComputer]
    await computer.do((db) => {
      const { id: projectId } = createProject(db, { title: this.newText(), language: 'en-US' })
      createChapter(db, { projectId, title: this.newText() })
    })
    // The order is needed: the chapter's turn creates the event that the second turn finds among
    // the assets and adds a state to.
    for (const table of ['chapters', 'assets']) {
      const teller = listEntities(computer).find((entity) => entity.table === table)!
      await computer.do((db) => this.tell(db, teller))
    }
  }

  /**
   * Plays one step. A deed that finds no fitting row does nothing, since a number modulo an empty
   * list is NaN and picks undefined.
   */
  async live({ does, computer: index, row }: Step): Promise<void> {
    const computer = this.computers[index]!
    const entities = listEntities(computer)
    const living = entities.filter(({ isDeleted }) => !isDeleted)
    // With 5 living rows, row 13 picks the one at index 3.
    const entity = living[row % living.length]
    if (does === 'create') await computer.do((db) => this.create(db, row, living))
    else if (does === 'write' && entity) await this.change(computer, entity, 'write')
    else if (does === 'disagree' && entity) await this.disagree(entity)
    else if (does === 'move' && entity?.table === 'chapters')
      await computer.do((db) => {
        // Written straight to the table, so the change must be recorded for sync by hand. No text
        // changes, so nothing becomes unwanted.
        db.prepare('UPDATE chapters SET order_index = ? WHERE id = ?').run(row, entity.id)
        recordEntityUpdate(db, 'chapters', entity.id)
      })
    else if (does === 'delete' && entity) await this.change(computer, entity, 'delete')
    else if (does === 'restore') {
      // Leaves projects, tasks and memories.
      const inBin = entities.filter(
        ({ isDeleted, table }) => isDeleted && table !== 'chapters' && !TOLD.includes(table),
      )
      const found = inBin[row % inBin.length]
      if (found) await this.change(computer, found, 'restore')
    } else if (does === 'purge') {
      const inBin = entities.filter(({ isDeleted, table }) => isDeleted && table === 'projects')
      const found = inBin[row % inBin.length]
      if (found) await this.purge(computer, found.id)
    } else if (does === 'purge during a push') {
      const { rows } = computer.session
      const push = rows.push.bind(rows)
      // The purge falls between the cloud's answer and the moment the pushing code hears it, when
      // the cloud already has rows that are just vanishing here.
      rows.push = async (...sent) => {
        const answer = await push(...sent)
        await this.live({ does: 'purge', computer: index, row })
        return answer
      }
      await this.live({ does: 'push', computer: index, row })
      // The session outlives this step, and later pushes must not purge.
      rows.push = push
    } else if (does === 'begin anew') cloud.backend.cloud.beginDataset(cloud.userId)
    else if (does === 'clean up') cloud.backend.cloud.cleanUp(cloud.userId)
    else if (does === 'sync') await this.sync(computer)
    else if (does === 'cut the power') this.computers[index] = computer.afterPowerCut(cloud)
    else if (does === 'pull' || does.startsWith('push')) {
      const sync = await openRowSync(computer.session, computer)
      // With an unheard push the cloud gets the request, but its answer is lost, so this computer
      // can't know what was taken.
      cloud.backend.cloud.losesAnswer = (method) =>
        does === 'push unheard' && method === 'PushMetadataOperations'
      const budget = createSyncWorkBudget()
      // Only one half of a sync runs. Its failure belongs to the history: `settle` has to get over
      // whatever it leaves behind.
      await (does === 'pull' ? pullRows(sync, budget) : flushMetadataOperations(sync, budget)).catch(() => {})
      // The cloud is shared by all computers, so the loss must end with this step.
      cloud.backend.cloud.losesAnswer = () => false
    }
  }

  /** All have the row, and each goes on in its own words. */
  async disagree({ id }: Entity): Promise<void> {
    for (const computer of this.computers) await this.sync(computer)
    // Everybody writes before anybody syncs again. The row is looked up anew on each computer,
    // since the sync may have changed its text or deleted it.
    for (const computer of this.computers) {
      const entity = listEntities(computer).find((known) => known.id === id)
      if (entity && !entity.isDeleted) await this.change(computer, entity, 'write')
    }
    for (const computer of this.computers) await this.sync(computer)
  }

  /** Answers whether all went through. A clean-up that has taken every novel is believed a day later. */
  async sync(computer: SyncedComputer): Promise<boolean> {
    try {
      await computer.syncRows()
      return true
    } catch (error) {
      // Only a fence is an expected refusal; any other error fails the test.
      if (classifySyncFailure(error) !== 'fence') throw error
      return false
    }
  }

  /**
   * Without a living project it creates one, whatever the row. Otherwise `row % 5` decides: 0 a
   * chapter, 1 a task, 2 a memory, 3 or 4 a fact. Row 13 gives 3, so a fact; with nobody to tell
   * it, it becomes a memory.
   */
  create(db: Connection, row: number, living: Entity[]): void {
    const projects = living.filter(({ table }) => table === 'projects')
    const projectId = projects[row % projects.length]?.id
    const told = living.filter(({ table }) => table === 'chapters' || table === 'assets')
    const teller = told[row % told.length]
    if (!projectId) createProject(db, { title: this.newText(), language: 'en-US' })
    else if (row % 5 === 0) createChapter(db, { projectId, title: this.newText() })
    else if (row % 5 > 2 && teller) this.tell(db, teller)
    else if (row % 5 === 1) {
      // Read before `newText` counts on, so "task 7" holds "text 7." and the id is unique across
      // all computers of the history.
      const id = `task ${this.written}`
      db.prepare(
        `INSERT INTO writing_tasks (id, project_id, title, goal, order_index, created_at, updated_at) VALUES (?, ?, '', ?, 1, 1, 1)`,
      ).run(id, projectId, this.newText())
      recordEntityCreate(db, 'writing_tasks', id)
    } else {
      const id = `memory ${this.written}`
      db.prepare('INSERT INTO user_memories (id, content, created_at, updated_at) VALUES (?, ?, 1, 1)').run(
        id,
        this.newText(),
      )
      recordEntityCreate(db, 'user_memories', id)
    }
  }

  /** A chapter tells an event, or what has become of one. */
  tell(db: Connection, { table, id }: Entity): void {
    const fact = `fact ${this.written}`
    if (table === 'chapters') {
      db.prepare(
        `INSERT INTO assets (id, project_id, type, name, created_at, updated_at)
         SELECT ?, project_id, 'event', ?, 1, 1 FROM chapters WHERE id = ?`,
      ).run(fact, this.newText(), id)
      db.prepare(
        'INSERT INTO asset_event_details (asset_id, source_chapter_id, created_at, updated_at) VALUES (?, ?, 1, 1)',
      ).run(fact, id)
      // Event and details share an id but are two rows to sync, so each is recorded.
      recordEntityCreate(db, 'assets', fact)
      recordEntityCreate(db, 'asset_event_details', fact)
      return
    }
    // The left join keeps an asset without event details; its state then has no source chapter.
    db.prepare(
      `INSERT INTO asset_state_deltas (
         id, project_id, asset_id, facet, action, value, source_chapter_id, created_at, updated_at
       ) SELECT ?, project_id, id, 'place', 'set', ?, source_chapter_id, 1, 1
         FROM assets LEFT JOIN asset_event_details ON asset_id = id WHERE id = ?`,
    ).run(fact, this.newText(), id)
    recordEntityCreate(db, 'asset_state_deltas', fact)
  }

  async change(computer: SyncedComputer, { table, id, text }: Entity, does: 'write' | 'delete' | 'restore') {
    if (does === 'delete') {
      // Deleting a novel or chapter may take other rows along. Comparing the living texts before
      // and after finds them all, without repeating here what goes with what.
      const before = listEntities(computer)
      await computer.do((db) => this.delete(db, table, id))
      // Also what has gone along.
      const living = new Set(listEntities(computer).flatMap((row) => (row.isDeleted ? [] : row.text)))
      for (const row of before) if (!row.isDeleted && !living.has(row.text)) this.unwanted.add(row.text)
      return
    }
    await computer.do((db) => {
      if (does === 'restore' && table === 'projects') {
        if (listDeletedProjects(db).some((project) => project.id === id)) restoreProject(db, id)
        return
      }
      // Only the text seen on this computer is given up. If another one holds different words in
      // the same row, those must still survive.
      if (does === 'write') this.unwanted.add(text)
      const column = TABLES[table]
      // A restored row keeps its text, so it uses up no number.
      const next = does === 'write' ? this.newText() : text
      db.prepare(`UPDATE ${table} SET ${column} = ?, deleted_at = NULL WHERE id = ?`).run(next, id)
      if (does === 'write') recordEntityUpdate(db, table, id)
      else recordEntityRestore(db, table, id)
    })
  }

  delete(db: Connection, table: Table, id: string): void {
    if (table === 'projects') deleteProject(db, { id, deleteAssociatedAssets: true })
    else if (table === 'chapters') deleteChaptersInTransaction(db, [id])
    else if (table === 'assets') deleteAsset(db, id)
    else tombstoneEntity(db, table, id)
  }

  /** Its author has all of the novel before their eyes, as it is here. */
  async purge(computer: SyncedComputer, projectId: string): Promise<void> {
    // Must run before the purge, while the texts can still be read. Rows in the trash count too;
    // memories belong to no novel and stay.
    for (const [table, column] of Object.entries(TABLES)) {
      if (table === 'user_memories') continue
      const key = table === 'projects' ? 'id' : 'project_id'
      for (const row of computer.all(`SELECT ${column} AS text FROM ${table} WHERE ${key} = ?`, projectId))
        this.unwanted.add((row as Entity).text)
    }
    await purgeProject(computer.db, projectId)
  }

  /** Everybody syncs until all is quiet, and decides for what stands at theirs. */
  async settle(): Promise<void> {
    // Twelve rounds are the limit, after which the history counts as failed.
    for (let round = 0; round < 12; round++) {
      let isQuiet = true
      for (const computer of this.computers) {
        // Makes delayed operations due at once, so that no round has to wait for real time to
        // pass.
        computer.all('UPDATE sync_operations SET next_attempt_at = 0 RETURNING 1')
        // Makes a doubted clean-up look old enough to be believed.
        computer.all('UPDATE metadata_reconciliation_runs SET updated_at = 0 RETURNING 1')
        if (!(await this.sync(computer))) isQuiet = false
        const open = computer.db.read((db) => listSyncConflicts(db).items)
        for (const { id } of open) await computer.do((db) => decideForMine(db, id))
        const owed = computer.all(
          "SELECT 1 FROM sync_operations UNION ALL SELECT 1 FROM sync_run_state WHERE failure_code = 'conflict'",
        )
        // `open` was read before the decisions, so a round that had to decide anything is never
        // the last.
        if (open.length + owed.length > 0) isQuiet = false
      }
      // Quiet alone is not enough: a computer that synced early in the round may lack what a later
      // one pushed.
      const shown = this.computers.map((computer) => JSON.stringify(contentOf(computer)))
      if (isQuiet && shown.every((content) => content === shown[0])) return
    }
    throw new Error('They never come to rest.')
  }

  /**
   * Looks through all computers together: a text may live on one alone, or only inside a recovery
   * entry, whose JSON holds it unchanged.
   */
  lost(): string[] {
    const found = this.computers
      .flatMap((computer) => [
        ...listEntities(computer).map(({ text }) => text),
        ...(
          computer.all(
            'SELECT payload_json AS kept FROM sync_recovery_entries UNION ALL SELECT package_json FROM chapter_recovery_packages',
          ) as { kept: string }[]
        ).map(({ kept }) => kept),
      ])
      .join('\n')
    return Array.from({ length: this.written }, (_, at) => `text ${at}.`).filter(
      (text) => !found.includes(text) && !this.unwanted.has(text),
    )
  }
}

function decideForMine(db: Connection, id: string): void {
  // The evidence id ties the choice to the state just read. A conflict that can't be read any more
  // is passed over.
  const view = readSyncConflict(db, id)
  if (view) resolveSyncConflict(db, { id, evidenceId: view.evidenceId, choice: 'local' })
}

/** What an author can see of the rows. Who was away may never hear of a deleted one. */
function contentOf(computer: SyncedComputer): unknown[] {
  return Object.values(METADATA_ENTITY_REGISTRY).map(({ table, pkColumns }) => {
    const words = AUTHOR_WORDS[table as EntityTable]
    const keys = pkColumns.join(', ')
    // Deleted projects are compared as well, with their state as a column. Other tables show only
    // living rows.
    const seen = table === 'projects' ? '' : 'WHERE deleted_at IS NULL'
    return computer.all(
      `SELECT ${[keys, 'deleted_at IS NULL', ...words].join(', ')} FROM ${table} ${seen} ORDER BY ${keys}`,
    )
  })
}

test.each([2, 3])(
  'whatever %i computers do to rows, all end equal with one that comes late, and no words are lost',
  async (computers) => {
    await fc.assert(
      fc.asyncProperty(histories(computers), async (steps) => {
        const history = new History(computers)
        await history.begin()
        for (const step of steps) await history.live(step)
        await history.settle()
        // Joins with nothing of its own, so it can only match the others through what the cloud
        // gives it.
        history.computers.push(SyncedComputer.withSyncOn(cloud))
        await history.settle()
        expect(history.lost()).toEqual([])
      }),
      {
        numRuns: Number(process.env.HISTORIES ?? 12),
        seed: Number(process.env.SEED ?? 1),
        endOnFailure: true,
      },
    )
  },
  1_800_000,
)

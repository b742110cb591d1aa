/*
 * Fills an empty account database with a novel of 1000 chapters, 5000 assets and 100,000 state
 * records, then times how long rebuilding the state projection takes. The same records read by
 * plain SQL are the yardstick, so the result is a ratio rather than milliseconds. Writing has to
 * come first, and both measured steps then work on the same connection.
 */
import { createChapter, createProject } from '../../main/novel/index.ts'
import { type Connection, createEmptyAccountDatabase, runInTransaction } from '../../main/runtime/index.ts'
import { rebuildStateProjection } from '../../main/story/index.ts'

interface Line {
  name: string
  ratio: number
  target: number
}

const CHAPTERS = 1000
const ASSETS = 5000
const RECORDS = 100_000
/**
 * 24 characters times 125 make 3000, the `word_count` that each chapter is given.
 */
const TEXT = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'.repeat(125)

/** Each figure is the program's time divided by that of reading the bare rows, in turns. */
export function measureStory(): Line[] {
  const connection = createEmptyAccountDatabase()
  const projectId = createProject(connection, { title: 'Tides' }).id
  runInTransaction(connection, () => writeStates(connection, projectId))
  return [rebuildStates(connection, projectId)]
}

function rebuildStates(connection: Connection, projectId: string): Line {
  const rows = connection.prepare(
    `SELECT id, asset_id, facet, action, value, source_chapter_id, created_at
     FROM asset_state_deltas WHERE project_id = ? AND deleted_at IS NULL`,
  )
  const rebuild = () => rebuildStateProjection(connection, projectId)
  // The first rebuild is not timed, so that its one-time costs stay out of the figures.
  rebuild()
  const ratio = compare(15, rebuild, () => rows.all(projectId))
  return { name: 'rebuild the states of 100,000 records / reading them raw', ratio, target: 2 }
}

function writeStates(connection: Connection, projectId: string): void {
  const chapterIds = Array.from({ length: CHAPTERS }, () => createChapter(connection, { projectId }).id)
  // Without a WHERE this reaches every chapter, which is right only because the database holds
  // this one novel.
  connection
    .prepare('UPDATE chapters SET plain_text = ?, content = ?, word_count = 3000')
    .run(TEXT, TEXT.repeat(4))
  const addAsset = connection.prepare(
    "INSERT INTO assets (id, project_id, type, name, core_setting, created_at, updated_at) VALUES (?, ?, 'character', ?, ?, 0, 0)",
  )
  const ids = Array.from({ length: ASSETS }, () => crypto.randomUUID())
  for (const id of ids) addAsset.run(id, projectId, id, TEXT)
  const add = connection.prepare(
    `INSERT INTO asset_state_deltas (
       id, project_id, asset_id, facet, action, value, source_chapter_id, created_at, updated_at
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0)`,
  )
  // Spreads the records evenly: 100 to a chapter, 20 to an asset, five to each of its four facets.
  // Record 12,345 goes to asset 2695, facet '心情' and chapter 123 by position, and sets a value,
  // since 12,345 % 7 is 4.
  for (let index = 0; index < RECORDS; index++) {
    const clears = index % 7 === 0
    add.run(
      `${index}`.padStart(64, '0'),
      projectId,
      ids[(index * 31) % ASSETS],
      ['位置', '伤势', '持有物', '心情'][(index >> 3) % 4],
      clears ? 'clear' : 'set',
      clears ? null : `在第 ${index} 处`,
      chapterIds[Math.floor((index * CHAPTERS) / RECORDS)],
      index,
    )
  }
}

function compare(rounds: number, ours: () => unknown, raw: () => unknown): number {
  const times = { ours: [] as number[], raw: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    times.ours.push(timeOf(ours))
    times.raw.push(timeOf(raw))
  }
  return median(times.ours) / median(times.raw)
}

function timeOf(step: () => unknown): number {
  const started = performance.now()
  step()
  return performance.now() - started
}

/**
 * Sorts a copy; 15 values give the one at index 7, an even count the upper of the middle two, none
 * NaN.
 */
const median = (values: number[]) => values.toSorted((one, other) => one - other)[values.length >> 1] ?? NaN

// What the story ledger costs a long novel.

import { createChapter, createProject, hashChapterContent } from '../../../main/novel/index.ts'
import { type Connection, createEmptyAccountDatabase, runInTransaction } from '../../../main/runtime/index.ts'
import { listAssets, matchAssetsForText, rebuildStateProjection } from '../../../main/story/index.ts'
import { type Line, median } from '../figures.mjs'

/**
 * These counts serve twice: as the number of rows written and in the arithmetic that picks ids
 * further down. The names of the figures and the numbers of mentions and relations are spelled
 * out, so they do not follow a change here.
 */
const CHAPTERS = 1000
const ASSETS = 5000
const RECORDS = 100_000
const WARM_UP = 8
/**
 * 24 characters taken 125 times make 3,000, the word_count that writeStates gives each chapter.
 */
const TEXT = '夜色渐深，她推开窗，远处灯火如豆。潮水还没有退。'.repeat(125)

/** Each figure is the program's time divided by that of reading the bare rows, in turns. */
export function run(): Line[] {
  const connection = createEmptyAccountDatabase()
  const projectId = createProject(connection, { title: 'Tides' }).id
  runInTransaction(connection, () => writeStates(connection, projectId))
  // Timed before writeTies, so the rebuild runs over assets without tags, mentions or relations.
  // The two later figures are taken with these in place, and writeTies in turn needs the assets
  // and chapters of writeStates.
  const states = rebuildStates(connection, projectId)
  runInTransaction(connection, () => writeTies(connection, projectId))
  return [states, listThem(connection, projectId), findThem(connection, projectId)]
}

function listThem(connection: Connection, projectId: string): Line {
  const rows = connection.prepare(
    `SELECT id, project_id, type, name, tags_json, scope, importance, cover_image, updated_at,
       substr(core_setting, 1, 200) AS core_setting
     FROM assets WHERE project_id = ? AND deleted_at IS NULL`,
  )
  const list = () => listAssets(connection, { projectId })
  const ratio = compare(15, list, () => rows.all(projectId))
  return { name: 'list 5,000 assets, 50,000 mentions, 15,000 relations / the bare rows', ratio, target: 5 }
}

function findThem(connection: Connection, projectId: string): Line {
  const names = connection.prepare('SELECT name FROM assets WHERE project_id = ? AND deleted_at IS NULL')
  // Every hundredth of 5,000 names makes 50. With 3,000 characters before each name of three, they
  // come to 150,150, and the padding with TEXT fills up the 200,000.
  const told = (names.pluck().all(projectId) as string[]).filter((_, index) => index % 100 === 0)
  const text = told
    .map((name) => `${TEXT}${name}`)
    .join('')
    .padEnd(200_000, TEXT)
    .slice(0, 200_000)
  const find = () => matchAssetsForText(connection, { projectId, text, limit: 30 })
  // The read above has left the statement plucking single values, so it is switched back to whole
  // rows.
  const ratio = compare(41, find, () => names.pluck(false).all(projectId))
  return { name: 'find 5,000 assets in 200,000 characters / reading their names', ratio, target: 10 }
}

function rebuildStates(connection: Connection, projectId: string): Line {
  const rows = connection.prepare(
    `SELECT id, asset_id, facet, action, value, source_chapter_id, created_at
     FROM asset_state_deltas WHERE project_id = ? AND deleted_at IS NULL`,
  )
  const rebuild = () => rebuildStateProjection(connection, projectId)
  rebuild()
  const ratio = compare(15, rebuild, () => rows.all(projectId))
  return { name: 'rebuild the states of 100,000 records / reading them raw', ratio, target: 2 }
}

const FAMILIES = '赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨'
const GIVEN = '明月清风山河海天云雨雪花春夏秋冬东南西北金木水火土日星辰光影石玉竹梅兰菊松柏'

/** A different one for each number. */
const nameOf = (index: number): string => {
  // 16 family names times 38 times 38 given characters allow 23,104 names; beyond that the last
  // lookup would find nothing. For 1000: 1000 % 16 = 8 is 冯, given is 62, 62 % 38 = 24 is 土, and
  // 62 / 38 rounds down to 1, which is 月.
  const given = Math.floor(index / FAMILIES.length)
  return `${FAMILIES[index % FAMILIES.length]}${GIVEN[given % GIVEN.length]}${GIVEN[Math.floor(given / GIVEN.length)]}`
}

/** What ties the assets to each other and to the chapters. */
function writeTies(connection: Connection, projectId: string): void {
  const read = (table: string) =>
    connection.prepare(`SELECT id FROM ${table} WHERE project_id = ?`).pluck().all(projectId) as string[]
  const [ids, chapterIds] = [read('assets'), read('chapters')]
  const describe = connection.prepare(
    'UPDATE assets SET tags_json = ?, metadata_json = ?, updated_at = ? WHERE id = ?',
  )
  const join = connection.prepare(
    'INSERT INTO project_assets (project_id, asset_id, created_at, updated_at) VALUES (?, ?, 0, 0)',
  )
  for (const [index, id] of ids.entries()) {
    // Every tenth asset has two aliases in one string, parted by 、. Asset 20 gets 老金 and 20 号.
    const metadata =
      index % 10 ? '{}' : JSON.stringify({ 别名: `老${GIVEN[index % GIVEN.length]}、${index} 号` })
    describe.run(JSON.stringify(['江湖', `第 ${index % 20} 卷`]), metadata, index, id)
    join.run(projectId, id)
  }
  const mention = connection.prepare(
    `INSERT INTO asset_mentions (id, project_id, asset_id, chapter_id, created_at) VALUES (?, ?, ?, ?, ?)`,
  )
  for (let index = 0; index < 50_000; index++) {
    // 7 shares no factor with 1,000, nor 31 with 5,000, so the mentions spread evenly: 50 to a
    // chapter and ten to an asset. An index and the one 5,000 later give the same pair, so the ten
    // of an asset are all in one chapter.
    const chapterId = chapterIds[(index * 7) % CHAPTERS]
    mention.run(crypto.randomUUID(), projectId, ids[(index * 31) % ASSETS], chapterId, index)
  }
  const relate = connection.prepare(
    `INSERT INTO asset_relation_current (
       relation_ref, project_id, source_asset_id, target_asset_id, relation_type, updated_at
     ) VALUES (?, ?, ?, ?, '相识', 0)`,
  )
  for (let index = 0; index < 15_000; index++) {
    // No asset is related to itself: for that, 14 * index - 1 would have to be a multiple of
    // 5,000, and it is odd.
    relate.run(crypto.randomUUID(), projectId, ids[(index * 31) % ASSETS], ids[(index * 17 + 1) % ASSETS])
  }
}

function writeStates(connection: Connection, projectId: string): void {
  const chapterIds = Array.from({ length: CHAPTERS }, () => createChapter(connection, { projectId }).id)
  connection
    .prepare('UPDATE chapters SET plain_text = ?, text_hash = ?, content = ?, word_count = 3000')
    .run(TEXT, hashChapterContent(TEXT), TEXT.repeat(4))
  const addAsset = connection.prepare(
    "INSERT INTO assets (id, project_id, type, name, core_setting, created_at, updated_at) VALUES (?, ?, 'character', ?, ?, 0, 0)",
  )
  const ids = Array.from({ length: ASSETS }, () => crypto.randomUUID())
  for (const [index, id] of ids.entries()) addAsset.run(id, projectId, nameOf(index), TEXT)
  const add = connection.prepare(
    `INSERT INTO asset_state_deltas (
       id, project_id, asset_id, facet, action, value, source_chapter_id, created_at, updated_at
     ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 0)`,
  )
  // An asset comes up again after 5,000 records, 20 times in all. As 5,000 >> 3 is 625, its facet
  // moves on by one each time, so each of the four facets gets five records.
  for (let index = 0; index < RECORDS; index++) {
    const clears = index % 7 === 0
    // Ids padded to one length sort as text in the order of their numbers. A chapter gets 100
    // records in a row: record 250 belongs to the chapter at index 2.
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

/** In turns. The engine compiles what it has run a few times, so the first rounds only warm up both. */
function compare(rounds: number, ours: () => unknown, raw: () => unknown): number {
  const times = { ours: [] as number[], raw: [] as number[] }
  for (let round = 0; round < WARM_UP; round++) {
    ours()
    raw()
  }
  for (let round = 0; round < rounds; round++) {
    times.ours.push(timeOf(ours))
    times.raw.push(timeOf(raw))
  }
  return median(times.ours) / median(times.raw)
}

/**
 * Only for steps that do their work before they return: a promise would be timed until it is
 * handed over, not until it settles.
 */
function timeOf(step: () => unknown): number {
  const started = performance.now()
  step()
  return performance.now() - started
}

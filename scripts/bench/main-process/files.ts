// How a manuscript comes in and a novel goes out: the division that an author sees, the write, and the preview of
// an export.

import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { NovelOnDisk } from '../../../main/novel/documents/novel-on-disk.ts'
import { previewExport } from '../../../main/novel/export/export-novel.ts'
import { formatNovelAsDocx } from '../../../main/novel/export/formats/word.ts'
import { buildImportedChapter } from '../../../main/novel/import/chapter-body.ts'
import { previewImport } from '../../../main/novel/import/manuscript-import.ts'
import { importNovel } from '../../../main/novel/import/write-novel.ts'
import { type Connection, runInTransaction } from '../../../main/runtime/index.ts'
import { type Line, median, timeOf } from '../figures.mjs'

/** Novels for the phone have short paragraphs. */
const PARAGRAPH = '潮水退了，她沿着沙洲走回去，数到了六百四十步。记下了。'.slice(0, 25)
const page = { id: 'page', windowId: 'window', push: () => {}, onGone: () => () => {} }

// The threads are looked for beside the module that starts them.
export const programs = [
  'main/novel/import/import-worker.ts',
  'main/novel/export/export-worker.ts',
  'scripts/bench/main-process/starts/bare-xml.ts',
]

/** Each figure is the program's time divided by that of the bare work, in turns. */
export async function run(_import: string, _export: string, bareXml: string): Promise<Line[]> {
  // The calls are awaited one after the other, in the order of the array, so that no measurement
  // has to share the processor with another.
  return [
    await changePattern(),
    await divideDocx(bareXml),
    await writeNovel(1000),
    await writeNovel(5000),
    await previewLongNovel(),
  ]
}

/**
 * The text has 2,900 chapters of 130 lines, and a line is 25 characters and its break: 2,900 × 130
 * × 26 makes some 9.8 million, and the headings add a little.
 */
async function changePattern(): Promise<Line> {
  const chapter = `${PARAGRAPH}\n`.repeat(130)
  const text = Array.from({ length: 2900 }, (_, at) => `第${at + 1}章 潮\n${chapter}`).join('')
  const language = 'zh-CN'
  // This first preview stands outside the measurement. The measured ones name the text by the
  // `sourceId` that it answers, and so don't hand the 10 million characters over again.
  const { sourceId } = await previewImport(page, { source: { format: 'txt', text }, language })
  // Without the `g` flag `test` keeps no position between calls, so one pattern can serve for line
  // after line. Only its source goes to `previewImport`, without the `m`.
  const pattern = /^第.{1,9}章 潮/m
  const ratio = await compare(8, {
    ours: () => previewImport(page, { sourceId, language, patternSource: pattern.source }),
    raw: () => {
      // It begins with an empty chapter, which would take lines before the first heading. As this
      // text opens with a heading, that chapter stays empty, and 2,901 come out.
      const chapters: string[][] = [[]]
      for (const line of text.split('\n')) {
        if (pattern.test(line)) chapters.push([line])
        else chapters.at(-1)?.push(line)
      }
      return chapters.map((lines) => lines.join('\n').trim())
    },
  })
  return { name: 'import: another heading pattern for 10 million characters', ratio, target: 3 }
}

async function divideDocx(bareXml: string): Promise<Line> {
  const blocks = Array.from({ length: 120 }, () => ({ type: 'paragraph', text: PARAGRAPH }) as const)
  // A thousand chapters of 120 paragraphs with 25 characters each make the 3 million of the name.
  const chapters = Array.from({ length: 1000 }, (_, at) => {
    return { id: `${at}`, title: `第${at + 1}章`, blocks, number: at + 1, authorNote: '' }
  })
  const language = 'zh-CN'
  const document = { title: '潮', author: '', language, chapters } as const
  const bytes = new Uint8Array(await formatNovelAsDocx(document))
  const { sourceId } = await previewImport(page, { source: { format: 'docx', bytes }, language })
  const ratio = await compare(8, {
    ours: () => previewImport(page, { sourceId, language }),
    // In a thread, too, for no window may stand still meanwhile: it learns the work anew each time.
    raw: async () => {
      // `workerData` is cloned for the thread, so the same bytes can be given to it again in the
      // next round. Its start, its work until the first message and its end are all within the
      // time taken.
      const thread = new Worker(bareXml, { workerData: bytes })
      await once(thread, 'message')
      await thread.terminate()
    },
  })
  return { name: 'import: division of a DOCX of 3 million characters', ratio, target: 1.8 }
}

/**
 * The bare side writes the rows of these tables and no others. Whatever else `importNovel` does
 * counts against ours alone.
 */
const WRITTEN_TABLES = [
  'chapters',
  'chapter_yjs_journal',
  'chapter_yjs_sync_state',
  'sync_operations',
  'sync_entity_evidence',
  'activity_logs',
]

/**
 * It measures an import into one new database, reads back the rows that this has left, and
 * measures how long the same rows take to go into a second one. The ratio is thus what the import
 * costs beyond its plain inserts.
 */
async function writeNovel(count: number): Promise<Line> {
  // The length stays the same while the division changes: 1,000 chapters get 120 paragraphs each
  // and 5,000 get 24, which is 3 million characters either way. `count` should divide 120,000, for
  // a fraction of a paragraph is dropped.
  const body = Array.from({ length: 120_000 / count }, () => PARAGRAPH).join('\n')
  const chapters = Array.from({ length: count }, (_, at) =>
    buildImportedChapter({ title: `第${at + 1}章`, body }),
  )
  const novel = { title: '潮', language: 'zh-CN', chapters } as const
  const times = { ours: [] as number[], raw: [] as number[] }
  for (let round = 0; round < 5; round++) {
    // New databases in each round, so that no write finds chapters of the round before.
    const [first, second] = [new NovelOnDisk(), new NovelOnDisk()]
    const rows = first.database.read((connection) => {
      const write = () => runInTransaction(connection, () => importNovel(connection, novel))
      times.ours.push(timeOfNow(write))
      // The rows are read once the clock has stopped, and wholly into memory, so that the second
      // database waits for no reading from the first.
      return WRITTEN_TABLES.map((table) => readRows(connection, table))
    })
    second.database.read((connection) => {
      // The novel itself is not among them.
      connection.pragma('foreign_keys = OFF')
      // Preparing the insert statements is timed too, once for each table. Both sides write in a
      // single transaction, so neither pays for more commits than the other.
      times.raw.push(
        timeOfNow(() => runInTransaction(connection, () => rows.forEach((write) => write(connection)))),
      )
    })
    first.remove()
    second.remove()
  }
  const ratio = median(times.ours) / median(times.raw)
  const name = `import: write 3 million characters in ${count.toLocaleString('en')} chapters, against the same rows`
  return { name, ratio, target: 1.5 }
}

/** Answers how to insert a table's rows elsewhere. */
function readRows(connection: Connection, table: string): (connection: Connection) => void {
  // With `raw()` a row is an array in the order of the table's columns. The insert names no
  // columns and relies on that order, so both databases need the same schema. The placeholders are
  // counted from the first row: three columns give `?,?,?`.
  const rows = connection.prepare(`SELECT * FROM ${table}`).raw().all() as unknown[][]
  const places = rows[0]?.map(() => '?').join()
  return (other) => {
    // `OR REPLACE` lets a row take the place of one with the same key, where a plain insert would
    // fail.
    const insert = other.prepare(`INSERT OR REPLACE INTO ${table} VALUES (${places})`)
    for (const row of rows) insert.run(...row)
  }
}

async function previewLongNovel(): Promise<Line> {
  const novel = new NovelOnDisk()
  const { database, service } = novel
  const body = `${PARAGRAPH}\n`.repeat(120)
  // Both novels lie in the same database, so that its size weighs on both previews alike. One has
  // 3 million characters and the other 9,000; a ratio near 1 therefore means that the length
  // hardly matters.
  const [long, short] = [1000, 3].map((count) => {
    const chapters = Array.from({ length: count }, (_, at) =>
      buildImportedChapter({ title: `${at + 1}`, body }),
    )
    return database.read((connection) =>
      runInTransaction(connection, () =>
        importNovel(connection, { title: '潮', language: 'zh-CN', chapters }),
      ),
    )
  })
  const preview = (projectId = '') => previewExport(database, { projectId, format: 'txt' })
  // Half of it is the start of a thread: on a busy machine, twenty rounds differ by a quarter from themselves.
  const ratio = await compare(60, {
    ours: () => preview(long?.projectId),
    raw: () => preview(short?.projectId),
  })
  await service.flushAll()
  novel.remove()
  return { name: 'export: preview of 1,000 chapters against 3', ratio, target: 1.3 }
}

type Step = () => unknown

/**
 * The two steps take turns, so that a slow spell of the computer falls on both, and the medians
 * leave single outliers aside. Above 1, ours is the slower: 30 ms against 20 give 1.5.
 */
async function compare(rounds: number, { ours, raw }: { ours: Step; raw: Step }): Promise<number> {
  const times = { ours: [] as number[], raw: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    times.ours.push(await timeOf(ours))
    times.raw.push(await timeOf(raw))
  }
  return median(times.ours) / median(times.raw)
}

/**
 * For steps that are done when they return, as within the callbacks of `read` here. It would not
 * wait for a promise.
 */
function timeOfNow(step: () => void): number {
  const started = performance.now()
  step()
  return performance.now() - started
}

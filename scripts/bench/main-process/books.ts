// What a book that is taken apart costs whoever writes meanwhile, and how that grows with the book.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import { readPersonalReports, rememberReadText } from '../../../main/research/index.ts'
import { ReadTexts } from '../../../main/research/material/read-texts.ts'
import { measureReport } from '../../../main/research/measure/measure-in-thread.ts'
import { insertResearchReport } from '../../../main/research/reports/reports.ts'
import { LocalDatabase, writeSetting } from '../../../main/runtime/index.ts'
import { defineTool, registerTools } from '../../../main/tools/index.ts'
import { ScriptedConversation } from '../../../main/tools/scripted-conversation.ts'
import type { ResearchReportSnapshot } from '../../../shared/research/index.ts'
import { type Line, median, quantile, timeOf } from '../figures.mjs'

// The thread is looked for beside the module that starts it.
export const programs = ['main/research/measure/measure-worker.ts']

/**
 * There have to be sixteen of these, because proseOf picks them by remainders of 16.
 */
const CARGO = '盐 灯油 书信 山羊 屋瓦 钢琴 谷种 渡船 码头 海雾 缆绳 船长 更夫 客人 铜钱 潮水'.split(' ')

/** Sentences that hardly repeat. */
function proseOf(length: number, seed: number): string {
  let text = ''
  // The same seed gives the same text. Seed 1 begins with day 1, CARGO[1], CARGO[0] and 1 person,
  // without a line break since 1 is no multiple of 5. A seed of 0 would stay 0 and repeat one
  // sentence for ever. The products stay below 2^53, so no digit is lost.
  for (let at = seed; text.length < length; at = (at * 48271) % 2147483647)
    text += `第${at % 9973}天，${CARGO[at % 16]}和${CARGO[(at >> 4) % 16]}一起上了船，${at % 613}个人谁也没有问。${at % 5 ? '' : '\n'}`
  // The loop stops after a whole sentence, which mostly goes past the wanted length.
  return text.slice(0, length)
}

/** Characters as often as in any prose, some far more than others, but in an order of their own. */
function unlikeProse(length: number, seed: number): string {
  let random = seed
  // A number above 0 and below 1, as long as the seed is not 0. Each call moves the shared state
  // on, so the order of calls decides the text.
  const next = () => (random = (random * 48271) % 2147483647) / 2147483647
  // The third power pulls the numbers towards 0. Half of the draws are below 0.5, and 0.5 cubed is
  // 0.125, so about half of the characters come from the first 375 of the 3,000.
  return Array.from({ length }, () => String.fromCharCode(0x4e00 + Math.floor(3000 * next() ** 3))).join('')
}

/**
 * The four measurements run one after the other, as each is finished before the next entry of the
 * array is worked out. Run side by side they would take time from each other on the same event
 * loop. The folder, which the saves need for their database file, is removed even if a measurement
 * throws.
 */
export async function run(): Promise<Line[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-books-'))
  try {
    return [
      {
        name: 'looking whether an answer copies the book, 3,000,000 characters read / 30,000',
        ratio: compareLooks(),
        target: 1.5,
      },
      {
        name: 'from the answer that calls a tool to the next request, 3,000,000 characters read / 30,000',
        ratio: await compareCalls(),
        target: 1.5,
      },
      {
        name: 'a save (p95) while a report on 3,000,000 characters is measured / alone',
        ratio: await compareSaves(folder),
        target: 1.5,
      },
      {
        name: 'listing 100 reports again, each on 1,000 chapters / on 10',
        ratio: await compareLists(),
        target: 1.5,
      },
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/**
 * The long collection has 100 chapters and the short one a single chapter, the same as the first
 * of the long. If the time of a look does not depend on how much was read, the ratio is near 1.
 */
function compareLooks(): number {
  const [long, short] = [100, 1].map((chapters) => {
    const texts = new ReadTexts()
    for (let chapter = 1; chapter <= chapters; chapter++) texts.add(unlikeProse(30_000, chapter))
    return texts
  }) as [ReadTexts, ReadTexts]
  // Its seed is none of the chapters' seeds, 1 to 100, so the answer is not generated from the
  // start of any chapter.
  const answer = unlikeProse(20_000, 7919)
  const times = { long: [] as number[], short: [] as number[] }
  for (let round = 0; round < 40; round++)
    for (const [name, texts] of [
      ['long', long],
      ['short', short],
    ] as const) {
      const began = performance.now()
      texts.withoutCopies(answer)
      // Ten rounds for warming up, then 30 that count.
      if (round >= 10) times[name].push(performance.now() - began)
    }
  return median(times.long) / median(times.short)
}

async function compareCalls(): Promise<number> {
  const times = { long: [] as number[], short: [] as number[] }
  // The first round is a rehearsal. The other three give 15 times each, so every median is taken
  // from 45.
  for (let round = 0; round < 4; round++) {
    const [long, short] = [await timesOfCalls(100), await timesOfCalls(1)]
    if (round === 0) continue
    times.long.push(...long)
    times.short.push(...short)
  }
  return median(times.long) / median(times.short)
}

/** In a conversation that has read so many chapters of 30,000 characters. */
async function timesOfCalls(chapters: number): Promise<number[]> {
  const talk = await ScriptedConversation.start()
  const { sessionId, server } = talk
  // The step goes into the seed, so each call has arguments of its own and no two in a
  // conversation are alike.
  const look = (step: number) => ({
    calls: [{ name: 'read_file', args: { place: unlikeProse(500, 7919 + step) } }],
  })
  // Given to send without being called, because it needs the id of a run that does not exist
  // before the message is sent. The conversation is new, so the first row is the run in question.
  // All chapters are remembered before the first tool call is answered with.
  const read = () => {
    const runId = talk.database.read((db) =>
      db.prepare('SELECT id FROM ai_assistant_runs').pluck().get(),
    ) as string
    for (let chapter = 1; chapter <= chapters; chapter++)
      rememberReadText({ sessionId, runId }, unlikeProse(30_000, chapter))
    return look(0)
  }
  const looks = Array.from({ length: 20 }, (_, step) => look(step + 1))
  await talk.send('/deconstruct 渡口', read, ...looks, { text: ['好了。'] })
  // A run that stopped early would have fewer requests, and the times below would be read from
  // requests that never came.
  if ((await talk.settled()) !== 'completed') throw new Error('The calls have not all run.')
  const { requests } = server
  // Requests 6 to 20, each against the one before it: at 0 this is the arrival of request 6 minus
  // the end of answer 5. The first five pauses are left out as warm-up, and so is the one before
  // the closing text.
  const times = requests.slice(6, 21).map(({ arrivedAt }, at) => arrivedAt - requests[at + 5]!.answeredAt!)
  await talk.end()
  return times
}

registerTools(async () => ({
  read_file: () =>
    defineTool({
      description: 'Answers a page.',
      input: z.object({ place: z.string() }),
      // The seed comes from the first character of the place, so the same call would get the same
      // 4,000 characters.
      run: ({ place }) => ({ text: unlikeProse(4000, place.charCodeAt(0)) }),
    }),
}))

async function compareSaves(folder: string): Promise<number> {
  const database = new LocalDatabase(join(folder, 'app.sqlite'))
  const words = '雨停了。'.repeat(500)
  // Saves one after the other with 5 ms between them, and asks before each whether to stop. The
  // pause is not in the times.
  const saveOften = async (isOver: () => boolean) => {
    const times: number[] = []
    while (!isOver()) {
      times.push(
        await timeOf(() => database.writeTransaction((db) => writeSetting(db, 'app.preferences', words))),
      )
      await pause(5)
    }
    return times
  }
  // 100 chapters of 30,000 characters. The seed is one more than the ordinal, because proseOf
  // can't start from 0.
  const material = Array.from({ length: 100 }, (_, ordinal) => ({
    ordinal,
    title: `第 ${ordinal + 1} 章`,
    unit: 'chapter' as const,
    complete: true,
    passages: [proseOf(30_000, ordinal + 1)],
  }))
  const analysis = { cast: [{ name: '船长' }], terms: [{ term: '缆绳' }] }
  const ratios: number[] = []
  for (let round = 0; round < 5; round++) {
    let isOver = false
    // The flag is set when the measuring fails, too, so the saves beside it end. The error then
    // comes out where the measurement is awaited.
    const measured = measureReport({ analysis, material, language: 'zh-CN' }).finally(() => (isOver = true))
    const busy = await saveOften(() => isOver)
    await measured
    // As many saves alone as there were beside the measuring, so both quantiles rest on the same
    // number. With 3 the check sees 3, 2 and 1, lets a save through each time, and stops at 0.
    let left = busy.length
    const idle = await saveOften(() => left-- <= 0)
    // Each round by itself: whatever else the computer does for a moment falls on one of them alone.
    ratios.push(quantile(busy, 0.95) / quantile(idle, 0.95))
  }
  // Closed before run removes the folder that holds its file.
  database.close()
  return median(ratios)
}

async function compareLists(): Promise<number> {
  const [long, short] = (await Promise.all([1000, 10].map(fillWithReports))) as [LocalDatabase, LocalDatabase]
  const times = { long: [] as number[], short: [] as number[] }
  for (let round = 0; round < 60; round++)
    for (const [name, database] of [
      ['long', long],
      ['short', short],
    ] as const) {
      const time = await timeOf(() => database.read(readPersonalReports))
      // 50 of the 60 rounds count. In the first ten the reports are already read again and again,
      // so the figure is about a repeated listing and not about the first.
      if (round >= 10) times[name].push(time)
    }
  long.close()
  short.close()
  return median(times.long) / median(times.short)
}

/**
 * The chapter count drives both the list of chapters and the counts of the word, while the number
 * of reports stays at 100. What differs between the two databases is thus the size of each report.
 * All 100 are made from the same snapshot.
 */
async function fillWithReports(chapters: number): Promise<LocalDatabase> {
  const database = new LocalDatabase(':memory:')
  const unit = { unit: 'chapter', complete: true, characters: 3000, sentenceMedian: 20 } as const
  const snapshot: ResearchReportSnapshot = {
    version: 4,
    metadata: { genre: '世情', tags: ['渡船'] },
    plot: '一环扣一环。',
    scope: {
      catalogComplete: true,
      knownChapters: chapters,
      readChapters: chapters,
      fullyReadChapters: chapters,
      charactersRead: 3000 * chapters,
      limitation: '',
    },
    statistics: {
      method: 'word-segments-v2',
      chapters: Array.from({ length: chapters }, (_, ordinal) => ({ ...unit, ordinal, title: `${ordinal}` })),
      words: [{ text: '渡船', count: chapters, chapterCounts: Array<number>(chapters).fill(1) }],
    },
  }
  const book = { bookTitle: '渡口', bookAuthor: '', language: 'zh-CN' as const, requestHash: '', snapshot }
  await database.writeTransaction((db) => {
    for (let report = 0; report < 100; report++) {
      // The task goes in first, since the report that follows refers to it by its id. One named
      // value fills both the id and the intent, so both differ from task to task.
      db.prepare(
        `INSERT INTO deconstruction_tasks (id, create_intent_id, request_hash, config_json, config_hash, status, phase,
           queue_order, created_at, updated_at) VALUES (@id, @id, '', '{}', '', 'completed', 'report', 0, 0, 0)`,
      ).run({ id: `${report}` })
      insertResearchReport(db, { taskId: `${report}`, title: '渡口', ...book })
    }
  })
  return database
}

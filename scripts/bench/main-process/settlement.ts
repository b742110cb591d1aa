// What settling a chapter costs when the ledger of a long novel is full.

import { type Answer, callOf } from '../../../backend/models/index.ts'
import type { Connection } from '../../../main/runtime/index.ts'
import {
  applyChapterStorySync,
  chapterStoryChangeset,
  prepareChapterStorySync,
  resolveChapterStorySync,
} from '../../../main/story/index.ts'
import { ScriptedConversation } from '../../../main/tools/scripted-conversation.ts'
import { median } from '../figures.mjs'
import { CHAPTERS, writeSettledNovel } from '../long-novel.ts'

const ROUNDS = 15
/** Of these; the engine has then compiled what both do. */
const WARM_UP = 3

/** From the model's answer to its next request, against one look at the chapter and the same writes. */
export async function run() {
  // Filled in while the conversation starts and needed again by `settleOnce`, so the start has to
  // be awaited first.
  let projectId = ''
  const talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction(writeSettledNovel)
    return { scopeType: 'project', projectId }
  })
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  const ours: number[] = []
  const bare: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // Two chapters to a round, from the end backwards: round 0 settles the last here and the one
    // before it below. Neither side meets a chapter that has been settled in an earlier round, and
    // both work at about the same depth of the novel.
    ours.push(await submit(talk, CHAPTERS - 2 * round))
    bare.push(talk.database.read((db) => settleOnce(db, projectId, CHAPTERS - 2 * round - 1)))
  }
  await talk.end()
  // Three rounds are dropped on either side, which leaves twelve for the median.
  const ratio = median(ours.slice(WARM_UP)) / median(bare.slice(WARM_UP))
  return [
    {
      name: 'submit a settlement at 100,000 records / one preparation and the same writes',
      ratio,
      target: 3.5,
    },
  ]
}

/**
 * Both sides add these same three records, so that they differ in the way and not in what is
 * written. The keys are the names of the sections, which `submit` also uses for its operations.
 */
const records = (assetId: string) => ({
  events: [
    { disposition: 'create', name: '夜渡', summary: '她过了河。', links: [{ assetId, role: 'involved' }] },
  ],
  states: [{ disposition: 'create', assetRef: assetId, facet: '去向', action: 'set', value: '对岸' }],
  knowledge: [{ disposition: 'create', characterRef: assetId, newClaim: '船夫认得她。', stance: 'suspects' }],
})

/**
 * Joins the fields that the steps read from different tools' results. No single result need have
 * them all, so a step may only touch those of the tool that it looks at.
 */
interface Heard {
  ref: string
  items: { ref: string; number?: number }[]
  baseline: Record<string, unknown[] | undefined>
}

/** Answers how long the program took for `sync_chapter_story`, by the model's clock: what the model does itself is not its. */
async function submit(talk: ScriptedConversation, number: number): Promise<number> {
  // The server's own list and not a copy: it grows as requests arrive, so `at(-1)` within a step
  // is the request being answered.
  const { requests } = talk.server
  let calling: (typeof requests)[number] | undefined
  let took = 0
  // Turns a function of the tool results so far into an answer that is made only when its request
  // arrives. The pattern starts at the first line that begins with a brace and runs to the end, so
  // text ahead of the JSON is passed over, but none may follow it.
  const step =
    (next: (heard: Heard[]) => Answer) => (messages: readonly { role: string; content?: unknown }[]) =>
      next(
        messages
          .filter(({ role }) => role === 'tool')
          .map(({ content }) => JSON.parse(/^\{.*/ms.exec(String(content))![0]) as Heard),
      )
  // Each step counts the results from the end, because those of earlier rounds may still be in the
  // conversation. When the preparation is asked for, `at(-1)` is the list of assets and `at(-2)`
  // that of chapters.
  await talk.send(
    '记下来',
    callOf('list_chapters', { fromOrder: number, toOrder: number }),
    callOf('list_assets', { type: 'character', limit: 1 }),
    step((heard) => callOf('prepare_chapter_sync', { chapter: heard.at(-2)!.items[0]!.ref })),
    step((heard) => {
      const { ref, baseline } = heard.at(-1)!
      const assetRef = heard.at(-2)!.items[0]!.ref
      // Keeps whatever the baseline has, by position: three events give `[0, 1, 2]`, and a section
      // that is absent gives an empty list.
      const keep = Object.fromEntries(
        ['events', 'states', 'knowledge', 'awareness', 'plotlines'].map((section) => [
          section,
          (baseline[section] ?? []).map((_, index) => index),
        ]),
      )
      // One operation for each new record, which makes three.
      const ops = Object.entries(records(assetRef)).flatMap(([section, changes]) =>
        changes.map((change) => ({ section, action: 'append', change })),
      )
      return callOf('stage_chapter_story_change', { ref, keep, ops })
    }),
    step((heard) => {
      // Only remembered here, since this request has no `answeredAt` until the answer has gone
      // out. The next step reads it.
      calling = requests.at(-1)
      return callOf('sync_chapter_story', { ref: heard.at(-2)!.ref })
    }),
    step((heard) => {
      // From the moment that the call was sent to the arrival of the request that brings its
      // result: answered at 1,000 and back at 1,040 makes 40 ms. The steps before it, with their
      // lists and the staging, don't count.
      took = requests.at(-1)!.arrivedAt - calling!.answeredAt!
      if (!(heard.at(-1) as { saved?: true }).saved) throw new Error(JSON.stringify(heard.at(-1)))
      return { text: ['好了。'] }
    }),
  )
  const status = await talk.settled()
  // A time of 0 means that the last step was never reached, and would otherwise pass for a very
  // fast settlement.
  if (status !== 'completed' || !took) throw new Error(`The settlement ended as ${status}.`)
  return took
}

/**
 * Does directly what `submit` does through the tools. Reading the chapter, building the changeset
 * and resolving it happen before the clock starts; one preparation and the writes are timed.
 */
function settleOnce(connection: Connection, projectId: string, number: number): number {
  const chapterId = connection
    .prepare('SELECT id FROM chapters WHERE order_index = ?')
    .pluck()
    .get(number) as string
  const known = prepareChapterStorySync(connection, projectId, chapterId)
  // Of each record only the keys that identify it are kept, next to the `keep`. An event becomes
  // `{ disposition: 'keep', eventRef }`, without its name or summary.
  const kept = (list: readonly object[], ...keys: string[]) =>
    list.map((record) => ({
      disposition: 'keep',
      ...Object.fromEntries(keys.map((key) => [key, (record as Record<string, unknown>)[key]])),
    }))
  // Takes the person from the first known state, so the chapter must have at least one.
  const made = records(known.states[0]!.assetRef)
  const changeset = chapterStoryChangeset.parse({
    events: [...kept(known.events, 'eventRef'), ...made.events],
    states: [...kept(known.states, 'assetRef', 'facet'), ...made.states],
    knowledge: [...kept(known.knowledge, 'characterRef', 'claimRef'), ...made.knowledge],
    awareness: kept(known.awareness, 'characterRef', 'eventRef'),
    plotlines: kept(known.plotlines, 'plotlineRef'),
  })
  const settled = { projectId, chapter: known }
  const settlement = resolveChapterStorySync(connection, settled, changeset, (_kind, _id, name) => name)
  const start = performance.now()
  // Its result isn't used, for `settlement` was resolved from the earlier one. It runs again only
  // so that one look at the chapter is part of the time.
  prepareChapterStorySync(connection, projectId, chapterId)
  applyChapterStorySync(connection, settled, settlement)
  return performance.now() - start
}

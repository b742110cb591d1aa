// What it costs an answer that the chapter which it settles is reviewed, on a server that takes one request at a time.

import { type Answer, callOf, resultOf } from '../../../backend/models/index.ts'
import { consistencySteps } from '../../../main/review/consistency/index.ts'
import { patchAppPreferences } from '../../../main/shell/index.ts'
import { ScriptedConversation } from '../../../main/tools/scripted-conversation.ts'
import { median } from '../figures.mjs'
import { CHAPTERS, writeSettledNovel } from '../long-novel.ts'

const ROUNDS = 12
/** After the settlement the model goes on for so many requests, each of which a review could hold up. */
const REQUESTS_AFTER = 6
const PAUSE_MS = 20

export async function run() {
  const talk = await ScriptedConversation.start(async (database) => {
    const projectId = await database.writeTransaction(writeSettledNovel)
    return { scopeType: 'project', projectId }
  })
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  consistencySteps.initConsistencyReviewWiring(talk.database)
  const times = { on: [] as number[], off: [] as number[] }
  // In turns, so that whatever else the computer does falls on both; the first of each warms up.
  for (let round = 0; round <= 2 * ROUNDS; round++) {
    const isOn = round % 2 === 0
    await talk.database.writeTransaction((db) => patchAppPreferences(db, { consistencyReviewEnabled: isOn }))
    const took = await settle(talk, CHAPTERS - round)
    await reviewed(talk)
    if (round > 1) times[isOn ? 'on' : 'off'].push(took)
  }
  consistencySteps.disposeConsistencyReviewScheduler()
  await talk.end()
  if (process.env.VERBOSE) console.error(times)
  return [
    {
      name: 'an answer that settles a chapter, with its review / without',
      ratio: median(times.on) / median(times.off),
      target: 1.1,
    },
  ]
}

/** Milliseconds from the message to the end of the answer. */
async function settle(talk: ScriptedConversation, number: number): Promise<number> {
  const look = callOf('list_chapters', { fromOrder: number, toOrder: number })
  const answers = [
    look,
    callOf('prepare_chapter_sync', { chapter: resultOf('list_chapters.items.0.ref') }),
    callOf('sync_chapter_story', { ref: resultOf('prepare_chapter_sync.ref') }),
    ...Array.from({ length: REQUESTS_AFTER }, () => look),
    { text: ['好了。'] },
    { text: ['{"findings": []}'] },
  ]
  const start = performance.now()
  await talk.send('记下来', ...answers.map((answer) => oneAtATime(talk, answer)))
  const status = await talk.settled()
  const took = performance.now() - start
  if (status !== 'completed') throw new Error(`The answer ended as ${status}.`)
  return took
}

/** As the backend does, the server refuses whoever asks while it answers. */
const oneAtATime = (talk: ScriptedConversation, answer: Answer) => (): Answer => {
  const isBusy = talk.server.requests.slice(0, -1).some(({ answeredAt }) => answeredAt === undefined)
  if (!isBusy) return { ...answer, pauseMs: PAUSE_MS }
  talk.answers.unshift(oneAtATime(talk, answer))
  return { status: 429 }
}

/** Waits until nothing is left to review, so that each answer begins in silence. */
async function reviewed(talk: ScriptedConversation): Promise<void> {
  const count = () =>
    talk.database.read((db) =>
      db.prepare("SELECT count(*) FROM consistency_review_jobs WHERE status = 'pending'").pluck().get(),
    )
  while (count() !== 0) await new Promise((resolve) => setTimeout(resolve, 20))
}

// What it costs a run that its calls are judged, asked for, and kept in order.

import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import { setPushTargets } from '../../../main/ipc/index.ts'
import { createProject, upsertProjectInstructions } from '../../../main/novel/index.ts'
import { defineTool, registerTools } from '../../../main/tools/index.ts'
import { ScriptedConversation } from '../../../main/tools/scripted-conversation.ts'
import type { PushedEvent } from '../../../shared/assistant/index.ts'
import { median } from '../figures.mjs'

const STEPS = 50

/** Times within one run, or of the same call once and several times in one answer. */
export async function run() {
  return [
    {
      name: "from the author's approval to the start of the tool, at step 50 / at step 5",
      ratio: await compareDecisions(),
      target: 1.5,
    },
    {
      name: 'four look-ups of 100 ms in one answer / one',
      ratio: (await timeOfReads(4)) / (await timeOfReads(1)),
      target: 1.3,
    },
  ]
}

async function compareDecisions(): Promise<number> {
  const early: number[] = []
  const late: number[] = []
  for (let round = 0; round < 5; round++) {
    const times = await decideEachStep()
    // The first round only warms up. The other four give twelve times to each side.
    if (round === 0) continue
    // The fourth to sixth approvals, set against the last three, 48 to 50. All come from the same
    // runs, so only the length of the run differs.
    early.push(...times.slice(3, 6))
    late.push(...times.slice(STEPS - 3))
  }
  return median(late) / median(early)
}

/**
 * Written by the push target below and read by decideEachStep. It holds only the latest start, so
 * runs must not overlap.
 */
let startedAt = 0
setPushTargets(() => [
  {
    push(channel, payload) {
      if (channel !== 'aiAssistantStream') return
      const pushed = payload as PushedEvent
      if (pushed.type === 'journal' && pushed.event.eventType === 'tool_call_execution_started')
        startedAt = performance.now()
    },
  },
])

/** In each step the model changes a line of the writing rules, and the author agrees. */
async function decideEachStep(): Promise<number[]> {
  const talk = await ScriptedConversation.start((database) =>
    database.writeTransaction((db) => {
      const { id: projectId } = createProject(db, { title: '潮', genre: 'fantasy' } as never)
      upsertProjectInstructions(db, { projectId, content: '第0步。' })
      return { scopeType: 'project', projectId } as const
    }),
  )
  const kind = 'project-rules'
  // Each edit replaces what the one before has written: step 0 turns 第0步。 into 第1步。, and step 1
  // looks for just that. If an edit were left out, the next would not find its text.
  const edit = (step: number) => ({ oldText: `第${step}步。`, newText: `第${step + 1}步。` })
  const steps = Array.from({ length: STEPS }, (_, step) => ({
    calls: [{ name: 'edit_document', args: { kind, edits: [edit(step)] } }],
  }))
  // The scripted answers in order: one look at the rules, 50 edits and a closing text.
  await talk.send('改', { calls: [{ name: 'read_document', args: { kind } }] }, ...steps, {
    text: ['好了。'],
  })
  const times: number[] = []
  while ((await talk.settled()) === 'waiting_user') {
    // The events of earlier steps are still in the list, so the last request is the one that is
    // open.
    const { payload } = (await talk.events()).findLast(({ eventType }) => eventType === 'approval_requested')!
    const decision = { interactionId: payload.interactionId as string, approved: true }
    // Taken after the request has been looked up, as reading the events of a long run would
    // otherwise count as well.
    const decidedAt = performance.now()
    await talk.ask('aiAssistantApprovalRespond', { ...talk.run, ...decision })
    // The tool has to have started before startedAt is read; otherwise it would still hold the
    // start of the step before.
    await talk.settled()
    times.push(startedAt - decidedAt)
  }
  await talk.end()
  return times
}

registerTools(async () => ({
  read_file: () =>
    defineTool({
      description: 'Takes its time.',
      input: z.object({ place: z.number() }),
      // Only waits, without keeping the processor busy. Four in turn would take about 400 ms
      // against 100, a ratio near 4; run together they stay near 1.
      run: ({ place }) => pause(100, { place }),
    }),
}))

async function timeOfReads(count: number): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 6; round++) {
    const talk = await ScriptedConversation.start()
    const calls = Array.from({ length: count }, (_, place) => ({ name: 'read_file', args: { place } }))
    await talk.send('查', { calls }, { text: ['好了。'] })
    await talk.settled()
    const events = await talk.events()
    const at = (type: string) => events.filter(({ eventType }) => eventType === type)
    // From the first call whose input is complete to the last result, so the time spans all the
    // calls of the answer. Both ends are the createdAt of events.
    const began = at('tool_call_input_complete')[0]!.createdAt
    // The first of the six rounds is dropped as a warm-up.
    if (round > 0) times.push(at('tool_call_result').at(-1)!.createdAt - began)
    await talk.end()
  }
  return median(times)
}

/*
 * Checks the plan store against a scripted client, and the matching of tool calls to plan chapters
 * against small hand-made items. The builders fill in only the fields that these functions read,
 * hence the casts.
 */
import { expect, test } from 'vitest'
import type { ActivePlan } from '../../../shared/assistant/index.ts'
import type { AssistantTurnItem, ToolItem } from '../../../shared/assistant/turn/index.ts'
import { createActivePlanStore } from './active-plan-store.ts'
import { findPlannedWrite, planProgress } from './planned-write.ts'

/**
 * Chapters count from 0: plan('b', 'written', 'pending') holds c0 "Part 0" and c1 "Part 1".
 * plan('old') has no chapters, which is enough for the store, as it compares batch ids.
 */
const plan = (batchId: string, ...statuses: string[]) =>
  ({
    batchId,
    chapters: statuses.map((status, index) => ({ chapterId: `c${index}`, title: `Part ${index}`, status })),
  }) as unknown as ActivePlan

test('only a plan that is made while somebody watches is news, and an ended one is remembered', async () => {
  // One answer for each read, in order: the first for ensureSession, the other four for the change
  // messages sent in the loop.
  const answers: (ActivePlan | null | Error)[] = [
    plan('old'),
    plan('old'),
    null,
    new Error('busy'),
    plan('new'),
  ]
  let change: (change: { sessionId: string }) => void = () => {}
  const store = createActivePlanStore({
    async get() {
      const answer = answers.shift()!
      if (answer instanceof Error) throw answer
      return answer
    },
    subscribeChanged(listener) {
      change = listener
      return () => {}
    },
  })
  store.ensureSession('s')
  const seen: (string | null | undefined)[][] = []
  while (answers.length) {
    // Lets the pending read settle before the snapshot is taken. The last change is sent when the
    // list runs empty, so its answer needs the wait after the loop.
    await new Promise((resolve) => setTimeout(resolve))
    const { projection, lastKnown, arrival } = store.getSnapshot('s')
    seen.push([projection?.batchId, lastKnown?.batchId, arrival])
    change({ sessionId: 's' })
  }
  await new Promise((resolve) => setTimeout(resolve))
  // The second "old" has the same batch and is no arrival. The null clears the projection but
  // leaves lastKnown, and the failed read leaves the snapshot as it was.
  expect(seen).toEqual([
    ['old', 'old', null],
    ['old', 'old', null],
    [undefined, 'old', null],
    [undefined, 'old', null],
  ])
  expect(store.getSnapshot('s')).toMatchObject({ projection: { batchId: 'new' }, arrival: 'new' })
})

/**
 * The arguments break off in the middle of a string, so kind and name have to be found in JSON
 * that is not complete yet.
 */
const write = (title: string, state = 'completed', toolName = 'replace_document') =>
  ({
    kind: 'tool',
    toolName,
    state,
    argsText: `{"kind":"chapter","name":"${title}","content":"It ra`,
  }) as ToolItem

test('of two chapters with one title the one is being written that the call means', () => {
  // All three chapters are called "Rain" and numbered 1 to 3. Without a number the first pending
  // one is meant, c1; number 3 leads to c2. The match is strict, so documentOf has to turn the "3"
  // into a number.
  const shown = plan('b', 'written', 'pending', 'pending')
  const chapters = shown.chapters.map((chapter, index) => ({
    ...chapter,
    title: 'Rain',
    orderIndex: index + 1,
  }))
  const call = write('Rain', 'running')
  const filtered = {
    ...call,
    argsText: '{"kind":"chapter","name":"Rain","filter":{"number":"3"},"content":"It',
  }
  expect([call, filtered].map((item) => findPlannedWrite([item], { chapters }))).toEqual(['c1', 'c2'])
})

// Progress counts the chapters marked written in the plan, not the finished calls: with one of
// three written it stays at 2 of 3, even while Part 2 awaits approval.
test.each<[string, AssistantTurnItem[], string | undefined, object | undefined]>([
  ['nothing by the plan', [write('Another')], undefined, undefined],
  ['a chapter on its way', [write('Part 1', 'receiving_input')], 'c1', { current: 2, total: 3 }],
  [
    'the next one after it',
    [write('Part 1'), write('Part 2', 'approval_required')],
    'c2',
    { current: 2, total: 3 },
  ],
  ['between two chapters', [write('Part 1')], undefined, { current: 2, total: 3 }],
  ['reading alone', [write('Part 1', 'running', 'read_document')], undefined, undefined],
])('what is written: %s', (_name, items, chapterId, progress) => {
  const shown = plan('b', 'written', 'pending', 'pending')
  expect([findPlannedWrite(items, shown), planProgress(items, shown)]).toEqual([chapterId, progress])
})

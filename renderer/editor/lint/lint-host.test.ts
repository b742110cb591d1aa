import { afterEach, expect, test, vi } from 'vitest'
import type { LintConfigSnapshot } from '../../../shared/lint/index.ts'
import type { LintHostStatus } from '../../shell/index.ts'
import { createLintHost, type LintReply } from './lint-host.ts'

afterEach(() => vi.unstubAllGlobals())

const snapshot = {
  language: 'zh-CN',
  sensitivity: 'medium',
  genre: null,
  suppressions: { categories: [], terms: [] },
  bannedLexicon: { selection: {} },
  customBannedWords: [],
  wordsToAvoid: [],
  configHash: 'one',
} as unknown as LintConfigSnapshot

test('a worker that fails is replaced once, and then the page goes on by itself', async () => {
  const workers: EventTarget[] = []
  const heard: unknown[] = []
  vi.stubGlobal(
    'Worker',
    class extends EventTarget {
      constructor() {
        super()
        workers.push(this)
      }
      postMessage = (message: { type: string }) => heard.push([workers.indexOf(this), message.type])
      terminate = () => {}
    },
  )
  vi.stubGlobal('requestIdleCallback', (task: () => void) => setTimeout(task))
  const [replies, statuses]: [LintReply[], LintHostStatus[]] = [[], []]
  const paragraphs = Array.from({ length: 25 }, (_, index) => ({
    key: String(index),
    text: '他嘴角勾起。',
    isChapterEnd: false,
  }))
  const ask = () => host.post({ kind: 'paragraphs', requestId: 'p1', identity: 'one', paragraphs })
  const host = createLintHost({
    onReply: (reply) => replies.push(reply),
    onStatus: (status) => statuses.push(status),
    onLoss: ask,
  })
  host.setConfig(snapshot)
  ask()
  workers[0]!.dispatchEvent(new Event('error'))
  expect(heard).toEqual([
    [0, 'config'],
    [0, 'lint'],
    [1, 'config'],
    [1, 'lint'],
  ])
  workers[1]!.dispatchEvent(new Event('error'))
  expect(statuses.map(({ kind, chapterStatsDisabled }) => [kind, chapterStatsDisabled])).toEqual([
    ['worker', false],
    ['idle', true],
  ])
  // Ten paragraphs at a time.
  await expect.poll(() => replies.length).toBe(3)
  const found = replies.flatMap((reply) =>
    reply.type === 'result' && reply.response.kind === 'paragraphs' ? reply.response.results : [],
  )
  expect(found.filter(({ violations }) => violations.length === 1)).toHaveLength(25)
  host.dispose()
})

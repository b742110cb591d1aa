/*
 * Checks how prose checking survives failures: a worker that breaks, and a single paragraph that
 * makes the engine throw. The first test drives the host with a fake `Worker` but lets the page's
 * own checks run the real engine. The second calls `answerLintRequest` directly with a runner that
 * throws on purpose.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createLintEngine, runLintRequest } from '../../../shared/lint/engine/index.ts'
import type { LintConfigSnapshot, LintResponse } from '../../../shared/lint/index.ts'
import type { LintHostStatus } from '../../shell/index.ts'
import { answerLintRequest } from './answer-request.ts'
import { createLintHost } from './lint-host.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * The cast switches off type checking for this object, so a field that the engine comes to need
 * shows up as a failing test, not as a type error.
 */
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
  // Kept in order of creation, so that the index in `heard` tells the first worker from its
  // replacement.
  const workers: EventTarget[] = []
  const heard: unknown[] = []
  vi.stubGlobal(
    'Worker',
    class extends EventTarget {
      constructor() {
        super()
        workers.push(this)
      }
      /**
       * Records the message and never answers, so the request stays open and has to be asked again
       * after each loss.
       */
      postMessage = (message: { type: string }) => heard.push([workers.indexOf(this), message.type])
      terminate = () => {}
    },
  )
  vi.stubGlobal('requestIdleCallback', (task: () => void) => setTimeout(task))
  const [responses, statuses]: [LintResponse[], LintHostStatus[]] = [[], []]
  const paragraphs = Array.from({ length: 25 }, (_, index) => ({
    key: String(index),
    text: '他嘴角勾起。',
    isChapterEnd: false,
  }))
  // Names `host` before it is declared, which works because the host calls `onLoss` only after an
  // error event, not while it is created.
  const ask = () => host.post({ kind: 'paragraphs', requestId: 'p1', identity: 'one', paragraphs })
  const host = createLintHost({
    onResponse: (response) => responses.push(response),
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
  // The second failure moves the checks to the page. The replacement worker reported no status of
  // its own, and the idle host's next report waits for the engine to load, so just two statuses
  // are there yet.
  workers[1]!.dispatchEvent(new Event('error'))
  expect(statuses.map(({ kind, chapterStatsDisabled }) => [kind, chapterStatsDisabled])).toEqual([
    ['worker', false],
    ['idle', true],
  ])
  // Ten paragraphs at a time.
  await expect.poll(() => responses.length).toBe(3)
  const found = responses.flatMap((response) => (response.kind === 'paragraphs' ? response.results : []))
  expect(found.filter(({ violations }) => violations.length === 1)).toHaveLength(25)
  host.dispose()
})

test('a paragraph on which the check fails costs the others none of their hints', () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const config = createLintEngine(snapshot).config
  // Throws for a whole batch that holds the bad text, so the other two paragraphs get hints only
  // if they are run without it.
  const run: typeof runLintRequest = (request, by) => {
    if (JSON.stringify(request).includes('坏')) throw new Error('broken')
    return runLintRequest(request, by)
  }
  const paragraphs = ['他嘴角勾起。', '坏', '若无其事。'].map((text) => ({
    key: text,
    text,
    isChapterEnd: false,
  }))
  const asked = { kind: 'paragraphs', requestId: 'p1', identity: 'one', paragraphs } as const
  const answer = answerLintRequest(run, { ...asked, paragraphs }, config)
  const counts = answer.kind === 'paragraphs' && answer.results.map(({ violations }) => violations.length)
  // The failing paragraph keeps its place with an empty result.
  expect(counts).toEqual([1, 0, 1])
  expect(told).toHaveBeenCalled()
})

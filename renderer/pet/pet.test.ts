/*
 * Checks the pet's logic without drawing it: which event it tells of, how stored preferences are
 * repaired, where its bubble goes, how an answer is shortened, and what it says while somebody
 * writes. The first groups call plain functions with small made-up records. The last one drives
 * the real writing store, which outlives a single test, so each test there works with a new visit
 * and chapter.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { normalizePetPreferences } from './preferences.ts'
import { derivePetStatus, type PetRun } from './status.ts'
import { placePetBubble } from './view/place.ts'
import { petReplyPreview } from './view/reply-preview.ts'
import type { PetWritingProgress } from './writing/tracker.ts'
import { usePetWritingStore } from './writing/writing-store.ts'

// The bridge to the backend is replaced by an empty object, so the modules tested here must not
// need any of its methods.
vi.mock('../shell/quill-vane.ts', () => ({ quillVane: {} }))

const run = (runId: string, status: PetRun['status'], updatedAt = 1): PetRun => ({
  runId,
  sessionId: 's',
  status,
  unseen: true,
  networkWaiting: false,
  lastEventSequence: 0,
  updatedAt,
})
/**
 * The id and the revision come back in the expected key "n:1".
 */
const notification = (
  outcome: string,
  attention: 'silent' | 'unread' | 'action',
  readAt: number | null = null,
) => ({
  id: 'n',
  kind: 'consistency' as const,
  attention,
  readAt,
  outcome,
  occurredAt: 5,
  revision: 1,
})

// Each row gives the runs, the notifications and the key of the event to be told. A question from
// time 1 goes before a failure from time 9, so the kind of event outranks its age; between two
// answers the later one wins. Having been read silences an "unread" notification but not an
// "action" one.
test.each([
  ['a question before a newer failure', [run('a', 'waiting_user'), run('b', 'error', 9)], [], 'a:waiting'],
  ['the later of two answers', [run('a', 'completed'), run('b', 'completed', 9)], [], 'b:completed'],
  ['nothing of a notification that was read', [], [notification('findings', 'unread', 3)], 'idle'],
  ['what is to be decided, though it was read', [], [notification('clean', 'action', 3)], 'n:1'],
  ['nothing of what the author has stopped', [run('a', 'cancelled')], [], 'idle'],
])('tells %s', (_, runs, notifications, eventKey) => {
  expect(derivePetStatus(runs, notifications).eventKey).toBe(eventKey)
})

test('what was dismissed makes room for the next event', () => {
  const runs = [run('a', 'waiting_user'), run('b', 'completed')]
  // Dismissed events are named by their keys, so only the question of run a is passed over and the
  // answer of run b comes up.
  expect(derivePetStatus(runs, [], new Set(['a:waiting'])).eventKey).toBe('b:completed')
})

test('stored preferences hold, whatever was stored', () => {
  // Each value is wrong in its own way. "toString" exists on every plain object, so a careless
  // lookup would accept it as a size. The emoji takes two UTF-16 units after 39 letters, and the
  // expected name drops it whole instead of keeping half.
  const stored = {
    character: 'dragon',
    size: 'toString',
    names: { cat: 'x'.repeat(39) + '😀' },
    position: { x: 1.5, y: 0 },
  }
  expect(normalizePetPreferences(stored)).toMatchObject({
    character: 'orange-cat',
    size: 'medium',
    enabled: false,
    names: { cat: 'x'.repeat(39) },
    position: { x: 1, y: 0 },
  })
  // NaN cannot be brought into the range from 0 to 1 as 1.5 can, so the whole position is dropped.
  expect(normalizePetPreferences({ position: { x: Number.NaN, y: 0 } }).position).toBeNull()
})

test('the bubble leaves the line that is being written', () => {
  const bubble = { x: 900, y: 500, size: 96, width: 232, height: 120, viewport: { width: 1024, height: 700 } }
  // The bubble sits above the pet with a gap of 6 (500 - 120 - 6 = 374) and is held 8 from the
  // right edge (1024 - 232 - 8 = 784).
  expect(placePetBubble({ ...bubble, protectedRects: [] })).toEqual({ left: 784, top: 374, clear: true })
  const line = { left: 300, top: 400, right: 940, bottom: 428 }
  // The line crosses that first place, so the bubble moves to the left of the pet (900 - 232 - 8 =
  // 660). Its top at 500 is below the line's end at 428.
  expect(placePetBubble({ ...bubble, protectedRects: [line] })).toEqual({ left: 660, top: 500, clear: true })
})

test.each([
  ['## A *good* start\n\n- See [it](app://x)', 'A good start See it'],
  ['Before\n```js\ncode\n```\nafter', 'Before after'],
  ['x'.repeat(120), 'x'.repeat(120)],
  ['x'.repeat(121), `${'x'.repeat(120)}…`],
])('an answer in short: %j', (markdown, preview) => {
  expect(petReplyPreview(markdown)).toBe(preview)
})

describe('while somebody writes', () => {
  const MINUTE = 60_000
  // Counts up before each test to make new ids, so that notices from one test do not carry over
  // into the next.
  let visits = 0
  let progress: PetWritingProgress
  const store = () => usePetWritingStore.getState()
  // Changes add up: each call is laid over the progress so far, so a test names only what is
  // different. It returns the kind of notice then showing, or undefined.
  const write = (change: Partial<PetWritingProgress>) => {
    progress = { ...progress, ...change }
    store().publish(progress)
    return store().notice?.kind
  }
  const day = (current: number) => ({ date: '2031-04-01', current, target: 100 + visits })
  beforeEach(() => {
    visits += 1
    progress = {
      visitId: `v${visits}`,
      projectId: 'p',
      chapterId: `c${visits}`,
      current: 0,
      target: 50,
      countsWords: true,
    }
  })

  test('a goal is cheered once, when it is reached', () => {
    expect(write({ current: 40 })).toBe('welcome')
    expect(write({ current: 50 })).toBe('chapterCompleted')
    // Falling below the goal of 50 and passing it again at 51 brings no second cheer.
    expect(write({ current: 49 })).toBeUndefined()
    expect(write({ current: 51 })).toBeUndefined()
  })

  test('a chapter that was finished before is not cheered', () => {
    // The first count is already above the goal of 50, so the chapter counts as finished before,
    // and the later way from 40 back to 60 leaves the welcome standing.
    expect(write({ current: 60 })).toBe('welcome')
    write({ current: 40 })
    expect(write({ current: 60 })).toBe('welcome')
  })

  test('both goals at once are one moment', () => {
    write({ current: 40, today: day(90) })
    // One update takes the chapter from 40 to 50 and the day from 90 past its target of just over
    // 100.
    expect(write({ current: 50, today: day(500) })).toBe('bothCompleted')
  })

  test('a break is due after fifty minutes, and again ten later; idle time does not count', () => {
    write({ target: 0 })
    const { visitId } = progress
    let now = Date.now()
    const writeFor = (minutes: number) => {
      // Time goes by in single minutes because one long gap is not counted in full, as the end of
      // this test shows.
      for (let minute = 0; minute < minutes; minute++)
        store().updateSession(visitId, (now += MINUTE), true, true)
      return store().session?.breakDue
    }
    store().startSession(visitId, now, true)
    expect(writeFor(49)).toBe(false)
    expect(writeFor(1)).toBe(true)
    expect(store().notice?.kind).toBe('breakDue')
    store().snoozeBreak()
    expect(store().notice).toBeUndefined()
    // The snooze lasts ten minutes of writing: nine are not enough, the tenth makes the break due
    // again.
    expect(writeFor(9)).toBe(false)
    expect(writeFor(1)).toBe(true)
    store().startBreak()
    expect(store().session).toMatchObject({ resting: true, breakDue: false })
    // Writing again after thirty minutes of rest ends the break and starts the count from zero.
    store().updateSession(visitId, (now += 30 * MINUTE), true, true)
    expect(store().notice?.kind).toBe('resumed')
    expect(store().session).toMatchObject({ elapsedMs: 0, resting: false })
    store().updateSession(visitId, (now += 30 * MINUTE), true, false)
    // Of the thirty minutes since the last update only five are counted.
    expect(store().session).toMatchObject({ elapsedMs: 5 * MINUTE, resting: true })
    store().stopSession(visitId)
  })
})

/*
 * Drives whole reviews against a scripted model server and checks what is left in the database. A
 * test writes text, queues a job with settle, wakes the scheduler with begin and lets ended poll
 * until the chapter's latest job is no longer pending; then it looks at findings, notifications,
 * status and the requests that the server got. Project, chapter and conversation live in module
 * variables that beforeEach fills anew. The scripted answers have to stand in talk.answers before
 * begin, since a review may ask at once.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Answer } from '../../../backend/models/index.ts'
import {
  accessToWords,
  createChapter,
  createProject,
  deleteChaptersInTransaction,
  requireChapterDocumentService,
  restoreChapterRecovery,
} from '../../novel/index.ts'
import { type Connection, localDataPaths, runtimeAdmissionGate } from '../../runtime/index.ts'
import { openAccountServices, patchAppPreferences } from '../../shell/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import { listChapterFindings, updateFindingStatus } from './findings.ts'
import { consistencySteps, signalConsistencyReviewScheduler as begin } from './index.ts'
import { enqueueConsistencyReviewJob, findLatestReviewJob, reviewSettledChapter } from './jobs.ts'
import { readChapterReviewStatus } from './status.ts'

/**
 * At 387 characters it is long enough for a review, while the last test shows an empty chapter
 * being skipped. The curly quotation marks matter too: the first test lets the model quote with
 * straight ones and still expects the chapter's own spelling.
 */
const PROSE = `“Good evening,” said Wren. ${'The tide came in, and nobody spoke. '.repeat(10)}`

/**
 * The helpers take chapterId as a default, which is read at each call. The test about the trash
 * can therefore assign another id and go on using them.
 */
let talk: ScriptedConversation
let projectId: string
let chapterId: string

beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: 'Tides' }).id
      chapterId = createChapter(db, { projectId, title: 'Rain' }).id
    })
    return { scopeType: 'project', projectId }
  })
  await authorWrites(PROSE)
  open()
})
// The scheduler works on talk.database, so it is stopped before the conversation that owns the
// database ends.
afterEach(async () => {
  consistencySteps.disposeConsistencyReviewScheduler()
  await talk.end()
})

/**
 * Appends, so a second call leaves PROSE in place and adds to it. Tests that need the former text
 * back use the replace mode instead.
 */
const authorWrites = (text: string, id = chapterId) =>
  requireChapterDocumentService().applyProseEdit(id, { mode: 'append', text, writer: 'author' })
/** The account is opened, as at each start. */
const open = () => consistencySteps.initConsistencyReviewWiring(talk.database)
const read = <T>(task: (db: Connection) => T): T => talk.database.read(task)

/**
 * Goes straight to the queue and so passes by the preference that reviewSettledChapter checks.
 * That is how the last test gets a job which the scheduler itself has to skip.
 */
const settle = (id = chapterId) =>
  talk.database.writeTransaction((db) =>
    enqueueConsistencyReviewJob(db, {
      projectId,
      chapterId: id,
      model: talk.model,
      planSnapshot: null,
      batchId: null,
    }),
  )
const job = (id = chapterId) => read((db) => findLatestReviewJob(db, id))
/**
 * Looks at the latest job only, so one that was superseded by a second settle does not count as an
 * end. It has to be awaited, or nothing is checked.
 */
const ended = (id = chapterId) => expect.poll(() => job(id)!.status).not.toBe('pending')
const quotes = () => read((db) => listChapterFindings(db, chapterId)).map(({ quote }) => quote)
/**
 * Judges by the live text of the document service and not by the stored row, so that an edit made
 * just before already shows as stale.
 */
const status = async (id = chapterId) => {
  const { plainText } = await requireChapterDocumentService().getLiveBody(id)
  return read((db) => readChapterReviewStatus(db, id, plainText))
}
/**
 * Each row is an array in the order of the columns: ['findings', 'unread', 1, null] is an outcome,
 * its attention, the number of issues and no reason.
 */
const notifications = () =>
  read((db) =>
    db.prepare('SELECT outcome, attention, item_count, reason_code FROM notifications').raw().all(),
  )

const says = (findings: object[]): Answer => ({ text: [JSON.stringify({ findings })] })
/**
 * A well-formed issue in which only the quote varies. Whether it is kept depends on that quote
 * being found in the chapter, as the case with 'Good night' shows.
 */
const named = (quote: string) => ({
  type: 'state_conflict',
  severity: 3,
  quote,
  evidence: { chapter: null, note: 'He is dead.' },
  suggestion: 'Let somebody else speak.',
})

test('a settled chapter is reviewed, and its author hears of it once', async () => {
  // The second entry lacks a quote and has no known type. It is dropped alone, and the good one
  // beside it still counts, hence one issue in the notification.
  talk.answers = [says([named('"Good evening," said Wren.'), { type: 'nonsense' }])]
  await settle()
  // Settling twice supersedes the first job before it has run, so one request and one notification
  // come of it.
  await settle()
  expect(await status()).toEqual({ consistencyStatus: 'pending', failureReason: null })
  begin()
  await ended()
  expect(quotes()).toEqual(['“Good evening,” said Wren.'])
  expect(notifications()).toEqual([['findings', 'unread', 1, null]])
  expect((await status()).consistencyStatus).toBe('completed')
  await authorWrites('She ran.')
  expect((await status()).consistencyStatus).toBe('stale')

  // The same text was read before.
  await requireChapterDocumentService().applyProseEdit(chapterId, { mode: 'replace', text: PROSE })
  await settle()
  begin()
  await ended()
  // Going back to PROSE makes the input the same as that of the first review. The job is completed
  // with a failure detail that says why no model was asked, and the server still has one request.
  expect(job()).toMatchObject({ status: 'completed', failureDetail: 'already_scanned' })
  expect(talk.server.requests).toHaveLength(1)
})

test('an issue is open again when the chapter is what it was before its words were rewritten', async () => {
  talk.answers = [says([named('Good evening'), named('said Wren')])]
  await settle()
  begin()
  await ended()
  // Both are taken by position: the first is 'Good evening', marked as resolved, the second 'said
  // Wren', marked as dismissed.
  const [rewritten, ignored] = read((db) => listChapterFindings(db, chapterId))
  await talk.database.writeTransaction((db) => {
    updateFindingStatus(db, rewritten!.id, 'resolved')
    updateFindingStatus(db, ignored!.id, 'dismissed')
  })
  const write = (text: string) =>
    requireChapterDocumentService().applyProseEdit(chapterId, { mode: 'replace', text })
  await write(PROSE.replace('Good evening', 'Good night'))
  await write(PROSE)
  expect((await status()).consistencyStatus).toBe('stale')
  await settle()
  begin()
  await ended()
  // The resolved issue is open again because its words are back, while the dismissed one stays
  // away. The one request shows that this came from the earlier review and not from the model.
  expect([quotes(), talk.server.requests.length]).toEqual([['Good evening'], 1])
  // Only a completed job without a failure detail is announced as 'findings', so this job must end
  // otherwise than the 'already_scanned' one of the first test.
  expect(notifications().at(-1)).toEqual(['findings', 'unread', 1, null])
  expect((await status()).consistencyStatus).toBe('completed')
})

test('a chapter that comes back from the trash is still reviewed, and its notification leads to it', async () => {
  talk.answers = [says([named('Good evening')])]
  await settle()
  begin()
  await ended()
  const words = accessToWords(() => talk.database)
  await words.write((db) => deleteChaptersInTransaction(db, [chapterId]))
  // From here on the chapter goes by the id that the restoring returns. Findings, status and the
  // target of the notification are all looked up by it.
  chapterId = await talk.database.writeTransaction((db) => restoreChapterRecovery(db, chapterId).chapterId)
  expect(quotes()).toEqual(['Good evening'])
  expect(await status()).toEqual({ consistencyStatus: 'completed', failureReason: null })
  const notified = "SELECT target_json ->> 'chapterId' FROM notifications"
  expect(read((db) => db.prepare(notified).pluck().all())).toEqual([chapterId])
})

test('a chapter that is settled again while the model works has one set of issues', async () => {
  let again: Promise<unknown> | undefined
  talk.answers = [
    () => {
      // Queues the second job while the first request is being answered. Passing the promise as
      // after holds the answer's end back until that write is done, so the first review finds its
      // job superseded and its two issues must not be stored.
      again = settle()
      return { ...says([named('Good evening'), named('said Wren')]), after: again }
    },
    says([named('Good evening')]),
  ]
  await settle()
  begin()
  // The second request proves that the first answer function has run, so again is set by the time
  // it is awaited.
  await expect.poll(() => talk.server.requests).toHaveLength(2)
  await again
  await ended()
  expect(quotes()).toEqual(['Good evening'])
  expect(notifications()).toEqual([['findings', 'unread', 1, null]])
})

test('a review knows how the chapter before ends by now', async () => {
  const next = await talk.database.writeTransaction((db) => createChapter(db, { projectId }).id)
  await authorWrites(PROSE, next)
  // Written to the earlier chapter after the later one has its text. The review of the later
  // chapter must carry these words as the ending before it, although they were appended only a
  // moment ago.
  await authorWrites('Wren drowned.')
  talk.answers = [says([])]
  await settle(next)
  begin()
  await ended(next)
  expect(JSON.stringify(talk.server.requests[0]!.messages)).toContain('Wren drowned.')
})

// Each case gives a title, the model's answer and the reason expected both in the status and in
// the notification. An answer whose only quote is not in the chapter fails as a whole; it does not
// pass for a clean review.
test.each<[string, Answer, string]>([
  ['answers in prose', { text: ['All is well with this chapter.'] }, 'unusable_answer'],
  ['quotes what nobody has written', says([named('Good night')]), 'unusable_answer'],
  ['breaks off', { text: ['{"findings": ['], finish: 'length' }, 'output_limit'],
  ['is unknown', { status: 404 }, 'model_unavailable'],
])('no chapter counts as sound because its model %s', async (_what, answer, reason) => {
  // The same answer stands ready three times, so that a review which asks again gets no better
  // one.
  talk.answers = [answer, answer, answer]
  await settle()
  begin()
  await ended()
  expect(await status()).toEqual({ consistencyStatus: 'failed', failureReason: reason })
  expect(notifications()).toEqual([['review_failed', 'unread', 0, reason]])
})

test('a chapter is settled although the model of the conversation has gone, and its author hears of that', async () => {
  talk.answers = [{ text: ['Good evening.'] }]
  const message = { userMessageId: 'first', content: 'Hello' }
  const run = await talk.ask('aiAssistantRunCreate', { sessionId: talk.sessionId, ...message })
  talk.runId = run.runId
  await talk.settled()
  await talk.ask('modelProviderDelete', { id: talk.model.providerId })
  // The one test that goes through reviewSettledChapter, so the model comes from the run and not
  // from the settle helper. The write succeeds though the provider is deleted, and the failure
  // shows in the review.
  await talk.database.writeTransaction((db) =>
    reviewSettledChapter(db, { projectId, chapterId, ...talk.run }),
  )
  begin()
  await ended()
  expect(await status()).toEqual({ consistencyStatus: 'failed', failureReason: 'model_unavailable' })
})

test('a chapter that is written on under its review is tried again once it rests, and meanwhile others are reviewed', async () => {
  // Only Date is faked. Real timers keep running, which the polling and the scheduler need, while
  // the minutes of rest can be skipped.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const other = await talk.database.writeTransaction(
    (db) => createChapter(db, { projectId, title: 'Fire' }).id,
  )
  await authorWrites(PROSE.repeat(2), other)
  let written: Promise<unknown> | undefined
  talk.answers = [
    () => {
      // The author writes while the first chapter is being read, and the answer ends only after
      // that write. Its issue then belongs to an outdated text and must not be stored.
      written = authorWrites('She ran.')
      return { ...says([named('Good evening')]), after: written }
    },
    says([]),
    says([named('Good evening')]),
  ]
  await settle()
  await settle(other)
  begin()
  await ended(other)
  await written
  expect([job()!.status, quotes(), notifications()]).toEqual(['pending', [], [['clean', 'silent', 0, null]]])
  // The job is still pending in its table, but it only waits for its chapter to rest: it counts as
  // no work in progress and holds no lease.
  expect([consistencySteps.countPendingReviews(), runtimeAdmissionGate.leasedKinds()]).toEqual([0, []])

  // Six minutes exceed the rest of five, so the job is due. The new sentence has changed the text
  // once more, though, so the wait starts again: updatedAt moves up to now and the server still
  // has two requests.
  vi.setSystemTime(Date.now() + 6 * 60_000)
  await authorWrites('She came back.')
  begin()
  await expect.poll(() => job()!.updatedAt).toBeGreaterThan(Date.now() - 60_000)
  expect(talk.server.requests).toHaveLength(2)
  // This time nothing was written during the six minutes. The text is the one waited for, and the
  // third answer is used.
  vi.setSystemTime(Date.now() + 6 * 60_000)
  begin()
  await ended()
  expect([quotes(), talk.server.requests.length]).toEqual([['Good evening'], 3])
})

test('an account can be left in the middle of a review, which is done when it is opened again', async () => {
  // The first answer takes a minute, which keeps the request open while the account is left. The
  // second serves the review after reopening.
  talk.answers = [{ ...says([]), pauseMs: 60_000 }, says([named('Good evening')])]
  await settle()
  begin()
  await expect.poll(() => talk.server.requests).toHaveLength(1)
  expect(consistencySteps.countPendingReviews()).toBe(1)
  consistencySteps.disposeConsistencyReviewScheduler()
  expect(runtimeAdmissionGate.leasedKinds()).toEqual([])
  // Gives the interrupted review time to write something after all. It must neither end its job
  // nor notify anybody.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect([job()!.status, notifications()]).toEqual(['pending', []])
  open()
  begin()
  await ended()
  expect(quotes()).toEqual(['Good evening'])
})

test('a review that could not be stored is done later, without anybody asking for it', async () => {
  // The first two answers are spent while nothing can be stored. The third is the one that counts
  // after the wake.
  talk.answers = [says([]), says([]), says([named('Good evening')])]
  await settle()
  const waiting = vi.spyOn(globalThis, 'setTimeout')
  // Comes after settle, which needs a working writeTransaction to queue the job.
  const writing = vi.spyOn(talk.database, 'writeTransaction').mockRejectedValue(new Error('The disk is full'))
  onTestFinished(() => {
    waiting.mockRestore()
    writing.mockRestore()
  })
  // Finds the timer of ten minutes that the scheduler sets when storing has failed.
  const findWait = () => waiting.mock.calls.find(([, delay]) => delay === 10 * 60_000)
  begin()
  await expect.poll(findWait).toBeDefined()
  expect(job()!.status).toBe('pending')
  writing.mockRestore()
  const [wake] = findWait()!
  // Both spare answers must be gone before the timer's callback is called by hand; otherwise the
  // woken review could get an empty one. Writing was restored before, so this time the result can
  // be stored.
  await expect.poll(() => talk.server.requests).toHaveLength(2)
  wake()
  await ended()
  expect(quotes()).toEqual(['Good evening'])
})

test('on a server that answers one request at a time, a review gives way to an answer', async () => {
  const order: string[] = []
  // Returns a function, so that the order is noted when the request arrives and not when the
  // answers are set up.
  const review = (pauseMs?: number) => () => {
    order.push('review')
    return { ...says([]), pauseMs }
  }
  talk.answers = [review(60_000)]
  await settle()
  begin()
  await expect.poll(() => order).toEqual(['review'])
  await talk.send(
    'Hello',
    () => {
      order.push('answer')
      return { text: ['Good evening.'] }
    },
    review(),
  )
  await ended()
  // The first review is broken off after its request and asked anew from the start once the answer
  // is given, hence its second entry.
  expect(order).toEqual(['review', 'answer', 'review'])
})

test.each<[string, () => Promise<unknown>, string, number]>([
  ['reads what was written meanwhile', () => authorWrites('Wren drowned.'), 'completed', 1],
  [
    'is not asked when its author wants no reviews any longer',
    () =>
      talk.database.writeTransaction((db) => patchAppPreferences(db, { consistencyReviewEnabled: false })),
    'skipped_disabled',
    0,
  ],
  [
    'is not asked for a review whose place another has taken',
    () =>
      talk.database.writeTransaction((db) => {
        // Queueing without a model supersedes the waiting job and ends the new one at once, so the
        // latest status is 'no_model_provider' and no request for a review may follow.
        const intent = { projectId, chapterId, planSnapshot: null, batchId: null }
        enqueueConsistencyReviewJob(db, { ...intent, model: null })
      }),
    'no_model_provider',
    0,
  ],
])('a model that had to wait for the end of an answer %s', async (_what, change, status, reviews) => {
  // The conversation is named in the same silence.
  const reply = (messages: unknown): Answer =>
    JSON.stringify(messages).includes('The tide came in') ? says([]) : { text: ['Evening'] }
  // Holds the resolver of the promise below, so the test decides when the answer ends and the
  // waiting review may go on.
  let endAnswer = () => {}
  const after = new Promise<void>((resolve) => (endAnswer = resolve))
  await talk.send('Hello', { text: ['Good evening.'], after }, reply, reply)
  await expect.poll(() => talk.server.requests).toHaveLength(1)
  await settle()
  begin()
  // The review has looked at its chapter by now, and waits.
  await new Promise((resolve) => setTimeout(resolve, 300))
  // The answer still runs, so the change below falls into the time in which the review waits.
  expect(await talk.status()).toBe('running')
  await change()
  endAnswer()
  await talk.settled()
  await ended()
  await expect.poll(() => runtimeAdmissionGate.leasedKinds()).toEqual([])
  // Requests that carry the chapter's prose are reviews; the rest belong to the conversation and
  // its naming.
  const asked = talk.server.requests
    .map(({ messages }) => JSON.stringify(messages))
    .filter((messages) => messages.includes('The tide came in'))
  expect([job()!.status, asked.length]).toEqual([status, reviews])
  // Holds trivially where no review was asked for. In the first case it proves that the text was
  // read again after the wait.
  expect(asked.every((messages) => messages.includes('Wren drowned.'))).toBe(true)
})

test('a review by a model of the backend waits until somebody is signed in there, and holds up no other', async () => {
  openAccountServices({
    host: {
      secrets: {
        opened: Promise.resolve(),
        keptIn: 'file',
        // The secrets are kept as plain bytes here, as the test needs a host but no real
        // encryption. Nobody is signed in.
        encrypt: (text) => Buffer.from(text),
        decrypt: (bytes) => Buffer.from(bytes).toString(),
      },
      openOutside: async () => {},
      registerLinkScheme: async () => {},
      locale: 'en-US',
      windows: [],
    },
    authFilePath: localDataPaths().authFilePath,
    isPackaged: false,
    environment: {},
  })
  const other = await talk.database.writeTransaction((db) => createChapter(db, { projectId }).id)
  await authorWrites(PROSE, other)
  talk.answers = [says([])]
  await talk.database.writeTransaction((db) => {
    const model = { providerId: 'gateway:quill', modelId: 'quill' }
    // Queued before the job of the other chapter and thus the older of the two, which
    // nextPendingJob would take first. It has to be passed over for the other to be reviewed.
    enqueueConsistencyReviewJob(db, { projectId, chapterId, model, planSnapshot: null, batchId: null })
  })
  await settle(other)
  begin()
  await ended(other)
  expect([job(other)!.status, job()!.status]).toEqual(['completed', 'pending'])
  // Nor does it ask again and again.
  await new Promise((resolve) => setTimeout(resolve, 100))
  // The spy is set after a pause that lets the scheduler come to rest. A read within the next 200
  // ms would mean that it keeps looking at the job that cannot run.
  const reading = vi.spyOn(talk.database, 'read')
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(reading).not.toHaveBeenCalled()
})

test('an issue leads to the chapter that the model has read of, whatever number that has by now', async () => {
  const [, , last] = await talk.database.writeTransaction((db) =>
    ['Fire', 'Ash', 'Snow'].map((title) => createChapter(db, { projectId, title }).id),
  )
  await authorWrites(PROSE, last)
  talk.answers = [
    () => {
      // Swaps the numbers 1 and 2 during the answer, as 3 - 1 = 2 and 3 - 2 = 1. The answer names
      // chapter 1, which was the first chapter when the model read it and is 'Fire' afterwards;
      // the finding must still lead to the first.
      read((db) => db.exec('UPDATE chapters SET order_index = 3 - order_index WHERE order_index IN (1, 2)'))
      return says([{ ...named('Good evening'), evidence: { chapter: 1, note: 'He is dead.' } }])
    },
  ]
  await settle(last)
  begin()
  await ended(last)
  const [finding] = read((db) => listChapterFindings(db, last!))
  expect(finding?.evidence?.chapterId).toBe(chapterId)
})

test('who wants no reviews gets none, and a short chapter needs none', async () => {
  const short = await talk.database.writeTransaction((db) => createChapter(db, { projectId }).id)
  await settle(short)
  begin()
  await ended(short)
  // A chapter without text completes with a detail, so this end is no failure and no model is
  // asked.
  expect(job(short)).toMatchObject({ status: 'completed', failureDetail: 'skipped_empty' })
  const want = (consistencyReviewEnabled: boolean) =>
    talk.database.writeTransaction((db) => patchAppPreferences(db, { consistencyReviewEnabled }))
  await want(false)
  await settle()
  begin()
  await ended()
  const both = async () => [(await status()).consistencyStatus, (await status(short)).consistencyStatus]
  expect(await both()).toEqual(['skipped', 'skipped'])
  expect(talk.server.requests).toEqual([])
  // What was left out then is offered again.
  await want(true)
  // A review skipped for the preference counts as not done once reviews are wanted again. One
  // skipped for lack of text stays skipped until the chapter has some, as the next lines show.
  expect(await both()).toEqual(['not_checked', 'skipped'])
  await authorWrites(PROSE, short)
  expect(await both()).toEqual(['not_checked', 'not_checked'])
})

/*
 * Tests the record of conversations on an in-memory database: what a run says goes into the
 * journal, becomes messages when the run ends, and is read back as the transcript for the model.
 * `submit` starts a run and `complete` ends it; a session takes no new message while a run is
 * going, so the tests alternate the two. Published events are gathered in `published`, to be
 * compared with what was stored. Several tests write rows directly, to set up older or damaged
 * states that the record's own functions would not produce.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AssistantRunEvent } from '../../../shared/assistant/index.ts'
import { projectAssistantJournal } from '../../../shared/assistant/turn/index.ts'
import { createProject } from '../../novel/index.ts'
import { type Connection, LocalDatabase, resetAccountCaches, systemEnv } from '../../runtime/index.ts'
import { authorSays } from './author-says.ts'
import { checkoutMessage } from './checkout.ts'
import { closeRunRows, interruptNonTerminalRuns } from './closure.ts'
import { askAgain } from './decisions.ts'
import { listRunEvents, writeRunEvents } from './journal.ts'
import { keepSpokenTexts } from './messages.ts'
import { createRunPieces } from './pieces.ts'
import { beginAgentCommand, getActiveAgentCommand, setActiveCommandProject } from './pitch/index.ts'
import { connectRecordPorts } from './ports.ts'
import { findRun, markSessionSeen } from './runs/runs.ts'
import { listRunSummaries } from './runs/summaries.ts'
import { deleteSessionTree } from './sessions/session-trees.ts'
import {
  createAiAssistantSession,
  listAiAssistantSessionGroups,
  listAiAssistantSessions,
  setAiAssistantSessionPinned,
} from './sessions/sessions.ts'
import { listMessages } from './shown-messages.ts'
import { recordToolInstance, setInteraction } from './tool-calls/tool-instances.ts'
import {
  compileTranscript,
  createTranscriptReader,
  insertCompactionCheckpoint,
  loadTranscriptSnapshot,
  openTranscript,
} from './transcript/index.ts'

let database: LocalDatabase
let published: AssistantRunEvent[]
let disconnect: () => void
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  published = []
  // The ports belong to the module and not to a database, so this connection has to be undone
  // after each test, or events would go on reaching an old listener.
  disconnect = connectRecordPorts({ publishRunEvent: (event) => published.push(event) })
})
afterEach(() => {
  disconnect()
  database.close()
})

/**
 * Can be called again for the same session, which is then kept as it is. A test passes its own
 * `userMessageId` when it needs to name the message later or to send it twice.
 */
const submit = (sessionId: string, content = 'Hi', userMessageId: string = crypto.randomUUID()) =>
  database.writeTransaction((db) => {
    createAiAssistantSession(db, { scopeType: 'global' }, sessionId)
    return authorSays(db, content, { sessionId, userMessageId })
  })
/**
 * Goes through `writeRunEvents`, which hands in the `append` that closing needs to record the end
 * of the run.
 */
const complete = (runId: string) =>
  writeRunEvents(database, (db, append) => closeRunRows(db, runId, { terminalKind: 'completed' }, append))
const eventsOf = (runId: string) => database.read((db) => listRunEvents(db, runId))

test('streamed pieces are stored in the order in which they were said, each text once', async () => {
  const runId = await submit('s')
  const pieces = createRunPieces(database, runId)
  const say = (text: string, phase: 'provisional' | 'final' = 'provisional') =>
    pieces.push({ kind: 'text', stepSequence: 1, segmentId: 'a', text, phase })
  // What waits of one kind has to be stored before a piece of another kind, or the journal would
  // lose the order of speech. Thus '.' stands before the text, although the text follows at once.
  await pieces.push({ kind: 'reasoning', stepSequence: 1, delta: 'Hm' })
  await pieces.push({ kind: 'reasoning', stepSequence: 1, delta: '.' })
  await say('Rain')
  await say('Rain fell')
  await say('Rain fell.', 'final')
  await pieces.push({ kind: 'args', stepSequence: 1, toolCallId: 'c', toolName: 'find', delta: '{"a"' })
  await pieces.push({ kind: 'args', stepSequence: 1, toolCallId: 'c', toolName: 'find', delta: ':1}' })
  await pieces.flush()
  const stored = eventsOf(runId).map(({ payload }) => payload.text ?? payload.delta)
  expect(stored).toEqual(['Hm', '.', 'Rain fell.', '{"a"', ':1}'])
  const sequences = published.map(({ sequence }) => sequence)
  expect(sequences).toEqual(sequences.toSorted((a, b) => a - b))
  // Six events are published but five are stored: the final text takes the place of its
  // provisional one. `startedSequence` still points to that first event, at index 2, so the text
  // keeps the place where it began.
  expect(published.at(3)?.payload).toMatchObject({ phase: 'final', startedSequence: published[2]?.sequence })
})

test('a text that comes in at full speed is not stored again with every page of it', async () => {
  const runId = await submit('s')
  // The clock stands still, so no passing of time can cause a write between the first push and the
  // flush.
  const pieces = createRunPieces(database, runId, { ...systemEnv, monotonic: () => 0 })
  const page = 'Rain fell. '.repeat(200)
  for (let pages = 1; pages <= 100; pages++)
    await pieces.push({
      kind: 'text',
      stepSequence: 1,
      segmentId: 'a',
      text: page.repeat(pages),
      phase: 'provisional',
    })
  await pieces.flush()
  // One event for the first page and one for the flush. Storing the whole text with each of the
  // 100 pushes would write 5050 pages of 2200 characters, about 11 million, for a text of 220,000.
  expect(published).toHaveLength(2)
  expect(published.at(-1)?.payload.text).toBe(page.repeat(100))
})

test('what waits is stored after a moment, and a failed write loses nothing', async () => {
  const runId = await submit('s')
  const pieces = createRunPieces(database, runId)
  await pieces.push({ kind: 'reasoning', stepSequence: 1, delta: 'one ' })
  const refuse = vi.fn(() => {
    throw new Error('full')
  })
  database.read((db) => {
    db.function('refuse', refuse)
    // The trigger calls the mock before each insert into the journal, so a write fails inside
    // SQLite and the mock counts the attempts.
    db.exec('CREATE TEMP TRIGGER full BEFORE INSERT ON ai_assistant_run_events BEGIN SELECT refuse(); END')
  })
  await pieces.push({ kind: 'reasoning', stepSequence: 1, delta: 'two ' })
  // The push of 'two ' has already resolved, because the piece merely waits. The failure comes
  // with the delayed write, which is why the test polls for it.
  await expect.poll(() => refuse.mock.calls.length).toBe(1)
  await expect(pieces.push({ kind: 'reasoning', stepSequence: 1, delta: 'three' })).rejects.toThrow()
  database.read((db) => db.exec('DROP TRIGGER full'))
  // The rejected push did not take in 'three', so its caller has to send it again. 'two ' had been
  // accepted and is still waiting; the joined text holds both exactly once.
  await pieces.push({ kind: 'reasoning', stepSequence: 1, delta: 'three' })
  await pieces.flush()
  expect(
    eventsOf(runId)
      .map(({ payload }) => payload.text)
      .join(''),
  ).toBe('one two three')
})

test('the first end of a run counts, and keeps what was said', async () => {
  const runId = await submit('s')
  // No flush is needed: the first piece of a text is stored at once, so it is in the journal when
  // the run is interrupted.
  await createRunPieces(database, runId).push({
    kind: 'text',
    stepSequence: 1,
    segmentId: 'a',
    text: 'Half a sen',
    phase: 'provisional',
  })
  expect(
    await database.writeTransaction((db) => interruptNonTerminalRuns(db, 'startup_reconciliation')),
  ).toEqual([runId])
  expect(published.at(-1)).toMatchObject({ runId, eventType: 'interrupted' })
  // The run has already ended, so closing it again answers null and 'All' reaches no message. The
  // half sentence from the journal remains the answer.
  const late = await writeRunEvents(database, (db, append) =>
    closeRunRows(db, runId, { terminalKind: 'completed', finalText: 'All' }, append),
  )
  expect(late).toBeNull()
  const messages = database.read((db) => listMessages(db, 's'))
  expect(messages.map(({ parts }) => parts)).toEqual([
    [{ type: 'text', content: 'Hi' }],
    [{ type: 'text', content: 'Half a sen' }],
  ])
  expect(database.read(listRunSummaries)).toMatchObject([
    { runId, status: 'interrupted', canContinue: true, unseen: true },
  ])
  const attention = database.read((db) =>
    db.prepare('SELECT attention, read_at FROM notifications').raw().all(),
  )
  expect(attention).toEqual([['unread', null]])
  await database.writeTransaction((db) => markSessionSeen(db, 's', runId))
  expect(database.read(listRunSummaries)).toMatchObject([{ unseen: false }])
  // A notice counts as unread while both conditions hold, so marking the session seen may satisfy
  // this by changing either column.
  const unread = "SELECT count(*) FROM notifications WHERE attention = 'unread' AND read_at IS NULL"
  expect(database.read((db) => db.prepare(unread).pluck().get())).toBe(0)
})

// The cases differ in what has been stored as messages by the time the tool call comes. The
// transcript is built from messages and journal together, so a text found in both must not be
// heard twice.
test.each<[string, (db: Connection, runId: string) => void]>([
  ['was kept before the call', keepSpokenTexts],
  ['was to be kept at the end, as in earlier versions', () => {}],
  [
    'was kept in another message of the same answer',
    (db, runId) => {
      keepSpokenTexts(db, runId)
      // This message belongs to the same run but has no parts. Whether a text was kept can
      // therefore not be judged by one message of the run; the others count too.
      db.prepare(
        `INSERT INTO ai_assistant_messages (id, session_id, run_id, sequence, role, status, created_at, updated_at)
         VALUES ('empty', 's', ?, 0, 'assistant', 'completed', 0, 0)`,
      ).run(runId)
    },
  ],
])('the model hears once what %s', async (_what, keep) => {
  const runId = await submit('s')
  await writeRunEvents(database, (db, append) => {
    const say = (stepSequence: number, text: string) => {
      const payload = { segmentId: `${stepSequence}`, text, phase: 'final' as const, stepSequence }
      append({ runId, eventType: 'text_snapshot', payload })
    }
    say(1, 'Let me look.')
    keep(db, runId)
    append({ runId, eventType: 'tool_call_input_complete', payload: { toolCallId: 'c' } })
    say(2, 'She rows.')
  })
  // An item that is not text would appear as false, so the comparison also demands that the bare
  // call adds nothing to what is heard.
  const heard = () =>
    compileTranscript(database.read((db) => loadTranscriptSnapshot(db, 's'))).map(
      (item) => item.kind === 'text' && item.text,
    )
  const whole = ['Hi', 'Let me look.', 'She rows.']
  expect(heard()).toEqual(whole)
  await complete(runId)
  // Closing the run turns what was left in the journal into messages, and the model must hear the
  // same three texts as before.
  expect(heard()).toEqual(whole)
})

test('a text of the first versions stands where it began, before the calls that followed', async () => {
  const runId = await submit('s')
  const journal = [
    ['tool_call_started', { toolCallId: 'c', toolName: 'search' }],
    ['text_snapshot', { segmentId: 'a', text: 'Let me look.', phase: 'final', startedAt: 10 }],
  ] as const
  database.read((db) => {
    // Inserted directly, because such a text has a `startedAt` and no `startedSequence`. It is
    // second by sequence, but its start at 10 lies before the call's time of 20, so it is shown
    // first.
    const insert = db.prepare('INSERT INTO ai_assistant_run_events VALUES (?, ?, ?, ?, ?)')
    for (const [index, [type, payload]] of journal.entries())
      insert.run(runId, index + 1, type, JSON.stringify(payload), 20 + index)
  })
  expect(projectAssistantJournal(runId, eventsOf(runId)).items.map(({ kind }) => kind)).toEqual([
    'text',
    'tool',
  ])
})

test.each([
  ['asked in the way of the first versions is asked again', { question: 'Who leaves?' }, ['Who leaves?']],
  ['without words keeps nobody waiting', {}, []],
])('a question %s when its run goes on', async (_, asked, questions) => {
  const sourceRunId = await submit('s')
  await database.writeTransaction((db) => {
    const call = { runId: sourceRunId, stepSequence: 1, providerCallId: 'c', toolName: 'ask', args: '{}' }
    const id = recordToolInstance(db, { ...call, effectClass: 'read_only' })!
    // The question must be pending before the interruption, since that is the state in which a
    // later run finds it.
    setInteraction(db, id, 'ask_pending', { kind: 'ask', ...asked })
    interruptNonTerminalRuns(db, 'startup_reconciliation')
  })
  await writeRunEvents(database, (db, append) => {
    const runId = authorSays(db, 'Go on')
    askAgain(db, append, { sourceRunId, runId })
    const { items } = projectAssistantJournal(runId, listRunEvents(db, runId))
    const interactions = questions.map((question) => ({ interaction: { questions: [{ question }] } }))
    // `toMatchObject` compares the lengths of arrays, so for the question without words the new
    // run must have no items at all.
    expect(items).toMatchObject(interactions)
  })
})

test('a message sent twice is one run; another text under its id is refused, and so is a second run', async () => {
  const runId = await submit('s', 'Hi', 'message')
  // The message id makes sending repeatable: the same id with the same text gives back the run
  // that exists. The same id with other words is a conflict, as is a new id while the run is still
  // going.
  expect(await submit('s', 'Hi', 'message')).toBe(runId)
  await expect(submit('s', 'Ho', 'message')).rejects.toMatchObject({ cause: { code: 'CONFLICT' } })
  await expect(submit('s', 'And?')).rejects.toMatchObject({ cause: { code: 'CONFLICT' } })
  expect(database.read((db) => findRun(db, runId))).toMatchObject({ turnSequence: 1, status: 'running' })
})

test('conversations are listed by novel, pinned ones first, and never those of others', async () => {
  await database.writeTransaction((db) => {
    db.exec("INSERT INTO projects (id, title, created_at, updated_at) VALUES ('p', 'Tides', 0, 0)")
    let time = 0
    // Each look at this clock moves it on by one, so no two sessions share a time and the order by
    // time is fixed.
    const env = { now: () => ++time, uuid: () => `id-${time}`, monotonic: () => 0, sleep: async () => {} }
    const novel = { scopeType: 'project', projectId: 'p' } as const
    const create = (id: string, options = {}) => createAiAssistantSession(db, novel, id, options, env)
    for (const id of ['a', 'b', 'c']) create(id)
    create('child', { parentSessionId: 'a' })
    create('unit', { hostedBatchId: 'x' })
    createAiAssistantSession(db, { scopeType: 'global' }, 'free', { language: 'zh-CN' }, env)
    setAiAssistantSessionPinned(db, 'a', true, env)
    // The helper's session and the one of a batch are left out. Here the pin does not count and
    // 'a' stays last as the oldest; in the groups below it comes first.
    expect(listAiAssistantSessions(db, novel).map(({ id }) => id)).toEqual(['c', 'b', 'a'])
    expect(
      listAiAssistantSessionGroups(db).map((group) => [
        group.projectTitle,
        group.sessions.map(({ id }) => id).join(),
      ]),
    ).toEqual([
      [null, 'free'],
      ['Tides', 'a,c,b'],
    ])
  })
})

test('what an ended run has left is read once, unless something was taken back', async () => {
  // Makes a new reader for each look, so anything remembered between looks lies outside the
  // reader.
  const heard = () =>
    database.read((db) => createTranscriptReader('s')(db).parts.map(({ payload }) => payload.text))
  for (const [index, words] of ['Rain.', 'Wind.', 'Snow.'].entries()) {
    // The words also serve as the message id, which is how the checkout and the delete below find
    // their message.
    const runId = await submit('s', words, words)
    expect(heard()).toEqual(['Rain.', 'Wind.', 'Snow.'].slice(0, index + 1))
    await complete(runId)
  }
  // Going back to 'Wind.' removes that message and 'Snow.' after it, though both belong to ended
  // runs that were read before.
  await database.writeTransaction((db) => checkoutMessage(db, 's', 'Wind.'))
  await submit('s', 'Hail.', 'Hail.')
  expect(heard()).toEqual(['Rain.', 'Hail.'])
  // This row goes without any function of the record being called, and the next look must still
  // notice that 'Rain.' is gone.
  await database.writeTransaction((db) =>
    db.prepare("DELETE FROM ai_assistant_message_parts WHERE message_id = 'Rain.'").run(),
  )
  expect(heard()).toEqual(['Hail.'])
})

test.each<[string, (db: Connection) => unknown]>([
  ['deleted', (db) => deleteSessionTree(db, 's')],
  ['taken the message back to', (db) => checkoutMessage(db, 's', 'Rain.')],
])('nobody hears of an answer that they have %s', async (_what, end) => {
  await complete(await submit('s', 'Rain.', 'Rain.'))
  const notices = () => database.read((db) => db.prepare('SELECT outcome FROM notifications').pluck().all())
  expect(notices()).toEqual(['completed'])
  // The notice has to go in the same transaction as the answer it tells of, or it would point to
  // nothing.
  await database.writeTransaction(end)
  expect(notices()).toEqual([])
})

test.each([
  ['goes with its message', false, undefined],
  ['stays while it makes a novel', true, 'create-novel'],
])('a command that is taken back %s', async (_what, isBeingMade, left) => {
  const commandInvocation = { slug: 'create-novel', displayName: 'New novel', skillId: 's', description: '' }
  await submit('s', '/create-novel', 'm')
  const followed = await database.writeTransaction((db) => {
    const context = JSON.stringify({ commandInvocation })
    // The run needs the command in its stored context, since the message is sent here as plain
    // text and `submit` passes no command along.
    db.prepare('UPDATE ai_assistant_runs SET turn_context_json = ?').run(context)
    beginAgentCommand(db, 's', 'create-novel')
    // A project on the active command is what tells a novel in the making from a command that was
    // merely begun, and it decides whether the checkout ends the command.
    if (isBeingMade) setActiveCommandProject(db, 's', createProject(db, { title: 'Tides' }).id)
    checkoutMessage(db, 's', 'm')
    return getActiveAgentCommand(db, 's')?.name
  })
  expect(followed).toBe(left)
})

test('the summary that was made last counts, also when the clock was set back since', async () => {
  await complete(await submit('s', 'Rain.'))
  await complete(await submit('s', 'Wind.'))
  await database.writeTransaction((db) => {
    for (const [index, summary] of ['It rains.', 'It rains, and there is wind.'].entries()) {
      // The second summary is stored later but stamped 999 against 1000, so an order by time would
      // pick the wrong one. Both the transcript and the list of sessions have to go by the order
      // of insertion.
      const env = { ...systemEnv, now: () => 1000 - index }
      const told = { summary, sourceHash: '', executionFacts: [], retainedPartIds: [] }
      insertCompactionCheckpoint(db, { sessionId: 's', coversThroughOrdinal: index + 1, ...told }, env)
    }
  })
  const summary = 'It rains, and there is wind.'
  expect(database.read((db) => loadTranscriptSnapshot(db, 's'))).toMatchObject({ checkpoint: { summary } })
  expect(database.read((db) => listAiAssistantSessions(db, { scopeType: 'global' }))).toMatchObject([
    { latestSummary: summary },
  ])
})

test('what stays beside a summary made in mid-answer is still there for the next message', async () => {
  const rain = await submit('s', 'Rain.')
  await complete(rain)
  const wind = await submit('s', 'Wind.')
  const heard = () =>
    database.read((db) => createTranscriptReader('s')(db).parts.map(({ payload }) => payload.text))
  await database.writeTransaction((db) => {
    // The ids are taken before the checkpoint exists. It covers both messages, so they would drop
    // out of the transcript if they were not named as retained.
    const retainedPartIds = loadTranscriptSnapshot(db, 's').parts.map(({ id }) => id)
    const summary = { summary: 'It rains.', sourceHash: '', executionFacts: [], retainedPartIds }
    insertCompactionCheckpoint(db, { sessionId: 's', coversThroughOrdinal: 2, ...summary })
  })
  expect(heard()).toEqual(['Rain.', 'Wind.'])
  await complete(wind)
  await submit('s', 'Snow.')
  // The retained parts must outlast the end of the run in which the summary was made, and stand
  // before the new message.
  expect(heard()).toEqual(['Rain.', 'Wind.', 'Snow.'])
})

test('a long past is read in pieces, and nothing of it is missing', async () => {
  const ids: string[] = []
  for (let turn = 0; turn < 230; turn++) {
    // The bulk lies in the message id: 2000 characters of three bytes each in UTF-8 make about 6
    // KB a turn, or some 1.4 MB for 230 turns.
    const runId = await submit('s', `${turn}`, `${turn} ${'潮'.repeat(2000)}`)
    await complete(runId)
  }
  for (const coversThroughOrdinal of [0, 40]) {
    if (coversThroughOrdinal)
      await database.writeTransaction((db) => {
        // Both parts lie among the first 40, which the summary covers, so they are in the
        // transcript solely because they are retained.
        ids.push(...[1, 30].map((index) => loadTranscriptSnapshot(db, 's').parts[index]!.id))
        const summary = { summary: 'Rain.', sourceHash: '', executionFacts: [], retainedPartIds: ids }
        insertCompactionCheckpoint(db, { sessionId: 's', coversThroughOrdinal, ...summary })
      })
    // Without this the reader could answer from what is remembered, and reading in pieces would
    // not be tested.
    resetAccountCaches()
    const read = await openTranscript(database, 's')
    // Both are read in one go, so that they see the same state: the reader that was prepared in
    // pieces against a snapshot loaded whole.
    const { heard, whole } = database.read((db) => ({
      heard: read(db),
      whole: loadTranscriptSnapshot(db, 's'),
    }))
    expect(heard).toEqual(whole)
    // With the summary, 230 less the 40 covered leaves 190, and the 2 retained parts make 192.
    expect(whole.parts).toHaveLength(coversThroughOrdinal ? 192 : 230)
  }
})

/*
 * Runs the guards around tool calls against a real in-memory database: handles, shown texts,
 * frozen intents, receipts, the check before execution and the run budget. Each test begins with a
 * root conversation, a child session below it and one run of the root. Tests write through
 * transactions, so a step sees what the earlier ones stored. Where no public function sets up a
 * state, SQL puts it into the tables directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LocalDatabase } from '../../runtime/index.ts'
import { authorSays } from '../record/author-says.ts'
import {
  closeRunRows,
  createAiAssistantSession,
  mergeServerFields,
  recordToolInstance,
  type ToolInstance,
  readToolInstance,
  writeRunEvents,
} from '../record/index.ts'
import { beginToolExecution } from './begin.ts'
import { claimRunBudget, readRunExecutionDeadline, readRunResourceBudget } from './budget.ts'
import {
  type HandleScope,
  observedNamedDocumentPath,
  observeNamedDocument,
  observeObject,
  resolveHandle,
} from './handles.ts'
import { frozenToolIntent } from './intents.ts'
import { withDomainOperationReceipt, writeWithReceipt } from './receipts.ts'
import { DocumentError, documentFailure } from './refusals.ts'
import { noteShownText, readShownText } from './shown-texts.ts'

let database: LocalDatabase
let runId: string
const scope: HandleScope = { sessionId: 's', scopeType: 'global', projectId: null }
/**
 * Differs from the root's scope only in its session, whose parent is 's'; handles noted through
 * either one are stored under 's'.
 */
const child: HandleScope = { ...scope, sessionId: 'child' }

// A new database restarts the row ids, which is why the first handle of a test can be expected as
// d1.
beforeEach(async () => {
  database = new LocalDatabase(':memory:')
  runId = await database.writeTransaction((db) => {
    createAiAssistantSession(db, { scopeType: 'global' }, 's')
    createAiAssistantSession(db, { scopeType: 'global' }, 'child', { parentSessionId: 's' })
    return authorSays(db, 'Hi')
  })
})
afterEach(() => database.close())

const write = <T>(task: Parameters<typeof database.writeTransaction<T>>[0]) => database.writeTransaction(task)
/**
 * Hands back the task's result when nothing is thrown, so a missing refusal fails the comparison
 * with the expected code.
 */
const refusalOf = (task: () => unknown) => {
  try {
    return task()
  } catch (error) {
    return documentFailure(error)?.code
  }
}
const declare = async (toolName: string): Promise<ToolInstance> => {
  // The random provider id keeps two calls declared in one test apart, although both stand in step
  // 1.
  const call = { runId, stepSequence: 1, providerCallId: crypto.randomUUID(), toolName, args: '{}' }
  return write((db) =>
    readToolInstance(db, recordToolInstance(db, { ...call, effectClass: 'local_write' })!)!,
  )
}

test('an object is changed only in the version that the conversation was shown', async () => {
  await write((db) => {
    // The helper's version is dropped and the row is created without one, so the handle exists but
    // resolving it for a change asks for a read first.
    expect(observeObject(db, child, 'chapter', 'c1', null)).toBe('d1')
    expect(refusalOf(() => resolveHandle(db, scope, 'd1', 'chapter'))).toBe('READ_REQUIRED')
    // The root's reading finds the same row and fills in its version: the handle stays d1, and 7
    // comes back as the string '7', for the helper too.
    expect(observeObject(db, scope, 'chapter', 'c1', 7)).toBe('d1')
    for (const name of ['d1', 'c1'])
      expect(resolveHandle(db, child, name, 'chapter')).toEqual({ id: 'c1', version: '7', ref: 'd1' })
    // In order: handles are lower case, the kind has to match, digits must follow the d, and
    // twenty z's exceed the safe integers. An unparsable handle becomes -1, which no row has.
    for (const [name, kind] of [
      ['D1', 'chapter'],
      ['d1', 'asset'],
      ['d', 'chapter'],
      [`d${'z'.repeat(20)}`, 'chapter'],
    ])
      expect(refusalOf(() => resolveHandle(db, scope, name, kind!))).toBe('UNKNOWN_HANDLE')
    expect(refusalOf(() => resolveHandle(db, { ...scope, projectId: 'p' }, 'd1', 'chapter'))).toBe(
      'SCOPE_DENIED',
    )
    // Only the root is revoked, yet the child is refused as well, because looking up the owner of
    // handles walks through each parent.
    db.exec("UPDATE ai_assistant_sessions SET revoked_at = 1 WHERE id = 's'")
    expect(refusalOf(() => resolveHandle(db, child, 'd1', 'chapter'))).toBe('SCOPE_DENIED')
  })
})

test('a name stays with the document that bore it first', async () => {
  await write((db) => {
    observeNamedDocument(db, scope, { key: 'rules', path: 'app://a' })
    observeNamedDocument(db, scope, { key: 'rules', path: 'app://b' })
    expect(observedNamedDocumentPath(db, child, 'rules')).toBe('app://a')
    observeNamedDocument(db, scope, { key: 'rules', path: 'app://b' }, true)
    expect(observedNamedDocumentPath(db, child, 'rules')).toBe('app://b')
  })
})

test('of a text that was shown page by page, the program knows how far there is no gap', async () => {
  await write((db) => {
    const show = (revision: string, start: number, end: number) => {
      noteShownText(db, { id: `call ${start}`, sessionId: 's' }, { path: 'app://a', revision, start, end })
      return readShownText(db, 's', 'app://a')
    }
    // Nothing before 50 was shown, so the gapless part still ends at 0, though the call is noted.
    expect(show('r1', 50, 90)).toEqual({ revision: 'r1', until: 0, calls: ['call 50'] })
    expect(show('r1', 0, 40)).toMatchObject({ until: 40 })
    expect(show('r1', 50, 90)).toMatchObject({ until: 40 })
    // 30 to 80 overlaps the known 0 to 40 and extends it to 80, not to 90: the earlier piece from
    // 50 to 90 is not joined on afterwards. Its call, shown twice, is listed once.
    expect(show('r1', 30, 80)).toEqual({ revision: 'r1', until: 80, calls: ['call 50', 'call 0', 'call 30'] })
    // A new revision starts over. The piece from 80 would have continued the old text, but of r2
    // nothing before it is known.
    expect(show('r2', 80, 90)).toEqual({ revision: 'r2', until: 0, calls: ['call 80'] })
    expect(readShownText(db, 'child', 'app://a')).toBeUndefined()
  })
})

test('what a call means is worked out once, a refusal included', async () => {
  const call = await declare('edit_document')
  const prepare = vi.fn(() => ({ path: 'app://a' }))
  // The same arguments in another key order count as the same input, so the second round gets the
  // stored intent.
  for (const input of [
    { a: 1, b: 2 },
    { b: 2, a: 1 },
  ])
    expect(await frozenToolIntent(database, call, input, prepare)).toEqual({ path: 'app://a' })
  expect(prepare).toHaveBeenCalledTimes(1)
  await expect(frozenToolIntent(database, call, { a: 2 }, prepare)).rejects.toMatchObject({
    code: 'CALL_ID_CONFLICT',
  })
  const refused = await declare('edit_document')
  const refuse = () => {
    throw new DocumentError('GONE', 'It is gone.', { modelView: { ref: 'd1' } })
  }
  // The second body would succeed, but the stored refusal is answered again, with its code and its
  // view for the model.
  for (const body of [refuse, prepare])
    await expect(frozenToolIntent(database, refused, {}, body)).rejects.toMatchObject({
      code: 'GONE',
      modelView: { ref: 'd1' },
    })
})

test('an operation is done once, and its write and receipt stand or fall together', async () => {
  const call = await declare('manage_assets')
  const operation = { sessionId: 's', toolName: 'manage_assets', operationId: 'o', request: { name: 'Mei' } }
  const create = vi.fn(() => ({ id: 'a' }))
  const run = (request: object, body: () => unknown = create) =>
    writeWithReceipt(
      database,
      call,
      () => {},
      (db) => withDomainOperationReceipt(db, { ...operation, request }, body),
    )
  const fail = () => {
    throw new Error('No room')
  }
  const receipt = () =>
    database.read((db) =>
      db.prepare("SELECT json_extract(receipt_json, '$.writes') FROM tool_write_receipts").pluck().get(),
    )
  // The failed attempt leaves no receipt and does not use up the operation id, so the next run
  // with that id does the work.
  await expect(run({ name: 'Mei' }, fail)).rejects.toThrow()
  expect(receipt()).toBeUndefined()
  expect([await run({ name: 'Mei' }), await run({ name: 'Mei' })]).toEqual([{ id: 'a' }, { id: 'a' }])
  expect(create).toHaveBeenCalledTimes(1)
  // The receipt counts both successful passes of this call, also the one that was answered without
  // creating anything.
  expect(receipt()).toBe(2)
  // The same operation id with another request is a conflict, not a repetition.
  const other = await run({ name: 'Wren' }).catch(documentFailure)
  expect(other).toMatchObject({ code: 'OPERATION_ID_CONFLICT' })
})

// The columns are the end of the title, the gate's verdict, the author's decision and whether the
// call runs. A missing verdict holds a call back just as an open one does.
test.each([
  ['nobody has judged', undefined, undefined, false],
  ['its author has not decided on', { needed: true }, undefined, false],
  ['its author has refused', { needed: true }, false, false],
  ['its author has approved', { needed: true }, true, true],
  ['needs no author', { needed: false }, undefined, true],
])(
  'an open call that %s is held back by the last guard, or runs',
  async (_which, approval, approved, runs) => {
    const call = await declare('edit_document')
    await write((db) => {
      if (approval) mergeServerFields(db, call.id, { approval })
      // JSON leaves out an undefined decision, so the undecided rows store an approval without any
      // answer.
      db.prepare('UPDATE ai_assistant_message_parts SET interaction_json = ? WHERE id = ?').run(
        JSON.stringify({ kind: 'approval', approved }),
        call.id,
      )
    })
    expect(await beginToolExecution(database, call)).toBe(runs)
    const { lifecycleStatus } = database.read((db) => readToolInstance(db, call.id)!)
    expect(lifecycleStatus).toBe(runs ? 'running' : 'cancelled')
  },
)

test('a write that waited until its call was stopped, or its run had ended, never lands', async () => {
  const call = await declare('edit_document')
  const body = vi.fn()
  const stopped = () => {
    throw new Error('Stopped')
  }
  // Here the check handed in throws; below it passes, and the closed run alone has to stop the
  // write.
  await expect(writeWithReceipt(database, call, stopped, body)).rejects.toThrow()
  await writeRunEvents(database, (db, append) =>
    closeRunRows(db, runId, { terminalKind: 'cancelled' }, append),
  )
  await expect(writeWithReceipt(database, call, () => {}, body)).rejects.toThrow()
  expect(body).not.toHaveBeenCalled()
})

test('agents that a run sends out share its time, which stands still while the author is asked', async () => {
  const [childRun] = await write((db) => {
    // The helper's run starts five seconds after its sender's, so equal deadlines show that the
    // sender's start counts. The two questions overlap: the first opens at 1000, the last closes
    // at 61000, which makes one pause of 60000 ms, not the sum of both.
    db.exec(`INSERT INTO ai_assistant_subagents (id, parent_session_id, parent_run_id, parent_tool_call_id,
      child_session_id, child_run_id, instructions, created_at) VALUES ('a', 's', '${runId}', 'c', 'child', 'x', '', 0);
      INSERT INTO ai_assistant_runs SELECT 'x', 'child', 1, 'running', provider_id, model_id, api_mode, NULL, NULL, NULL,
        0, 0, NULL, NULL, NULL, NULL, NULL, NULL, NULL, started_at + 5000, updated_at, NULL, 'reading_helper',
        0, 0, 0
      FROM ai_assistant_runs WHERE id = '${runId}';
      INSERT INTO ai_assistant_subagent_activations VALUES ('x', 'a', '${runId}', 1, NULL);
      INSERT INTO ai_assistant_run_events VALUES
        ('${runId}', 101, 'ask_requested', '{}', 1000), ('${runId}', 102, 'approval_requested', '{}', 2000),
        ('${runId}', 103, 'ask_answered', '{}', 3000), ('${runId}', 104, 'approval_responded', '{}', 61000);
      UPDATE ai_assistant_runs SET input_tokens = 24000000, output_tokens = 1000000 WHERE id = 'x'`)
    return ['x']
  })
  // Four hours are the limit of the task tree; the extra minute is the pause from the events
  // above.
  const hours = 4 * 60 * 60_000 + 60_000
  const deadlines = database.read((db) => [runId, childRun!].map((id) => readRunExecutionDeadline(db, id)))
  expect(deadlines[0]).toBe(deadlines[1])
  const begun = database.read((db) =>
    db.prepare('SELECT started_at FROM ai_assistant_runs WHERE id = ?').pluck().get(runId),
  ) as number
  expect(deadlines[0]).toBe(begun + hours)
  // The lid was closed overnight: the clock has moved on, and nothing else.
  const night = 9 * 60 * 60_000
  // The reading above has fixed how far the clocks were apart. Now only the wall clock is nine
  // hours ahead, which counts as sleep and moves the deadline by as much.
  const inTheMorning = database.read((db) => readRunExecutionDeadline(db, runId, Date.now() + night))
  expect(inTheMorning - deadlines[0]! - night).toBeLessThan(1000)
  expect(database.read((db) => readRunResourceBudget(db, runId, Date.now() + night)).elapsedMs).toBeLessThan(
    60_000,
  )
  expect(database.read((db) => readRunResourceBudget(db, runId))).toMatchObject({ rootTokens: 25_000_000 })
  const claim = (kind: 'request' | 'wrapup') =>
    writeRunEvents(database, (db, append) => claimRunBudget(db, append, runId, { kind }))
  // The helper's 24 and 1 million tokens reach the root's limit exactly, so the request is
  // refused. The last answer ignores spent resources, but is granted once.
  expect([await claim('request'), await claim('wrapup'), await claim('wrapup')]).toEqual([false, true, false])
})

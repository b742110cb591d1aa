/*
 * Checks which conversations the session limit deletes and which it spares, against a real
 * database in memory. Each test adds sessions and perhaps runs by plain SQL, calls the limit and
 * compares the ids that remain, in order of creation. The order in which rows are inserted
 * matters, as the limit goes by rowid and not by the clock.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Connection, LocalDatabase } from '../../../runtime/index.ts'
import { deleteSessionTree, enforceAiSessionLimit, revokeSessionTree } from './session-trees.ts'

let database: LocalDatabase
let db: Connection
beforeEach(() => {
  database = new LocalDatabase(':memory:')
  // The connection is carried out of the callback so that the tests can also write through it.
  db = database.read((connection) => connection)
})
afterEach(() => database.close())

/** Each was used after the one before it. */
function add(names: string, marks: Record<string, string | number | null> = {}): void {
  for (const id of names.split(' ')) {
    // The time is the number of sessions present plus one, so it can fall behind after deletions.
    // Marks come last in the row and may override it.
    const now = (db.prepare('SELECT count(*) FROM ai_assistant_sessions').pluck().get() as number) + 1
    const row = { id, scope_type: 'global', title: id, created_at: now, updated_at: now, ...marks }
    const columns = Object.keys(row)
    db.prepare(
      `INSERT INTO ai_assistant_sessions (${columns.join()}) VALUES (${columns.map((name) => `@${name}`).join()})`,
    ).run(row)
  }
}
const left = () =>
  db.prepare('SELECT id FROM ai_assistant_sessions ORDER BY created_at').pluck().all().join(' ')
/**
 * Every run has turn 1 and an id made from the session's, so call this once for a session. The
 * later call gets the higher rowid, which makes that session the one used last.
 */
const answer = (sessionId: string, status: string) =>
  db
    .prepare(
      `INSERT INTO ai_assistant_runs (id, session_id, turn_sequence, status, provider_id, model_id, api_mode,
         started_at, updated_at) VALUES (?, ?, 1, ?, 'p', 'm', 'chat_completions', 0, 0)`,
    )
    .run(`run of ${sessionId}`, sessionId, status)
const atWork = (sessionId: string) => answer(sessionId, 'running')

test('the limit takes the conversations that were used longest ago, never one that is pinned or at work', () => {
  add('pinned', { pinned_at: 1 })
  add('a busy b c d')
  atWork('busy')
  add('child', { parent_session_id: 'b' })
  // Six trees stand against a limit of 4, so two must go: a and b are the oldest that may, and
  // child goes with b. The pinned and the busy one count towards the six but stay.
  enforceAiSessionLimit(db, 4, 9)
  expect(left()).toBe('pinned busy c d')
  // Three would have to go, but c is the one that may: d stands first and is spared as the newest.
  enforceAiSessionLimit(db, 1, 9)
  expect(left()).toBe('pinned busy d')
  add('e f')
  for (const none of [0, -1, Number.NaN]) enforceAiSessionLimit(db, none, 9)
  // A limit that isn't a positive number deletes nothing. Here d comes last because e and f were
  // added when three sessions were left, and so got the times 4 and 5, while d has 6.
  expect(left()).toBe('pinned busy e f d')
})

test('a clock that is behind costs neither a new conversation nor the one in use', () => {
  add('b a')
  // The run of b is inserted last, so b counts as used after a although it was created before it.
  for (const id of ['a', 'b']) answer(id, 'completed')
  add('new', { updated_at: 0 })
  enforceAiSessionLimit(db, 2, 0)
  // The new one has no run and the oldest time, yet stands first; of the other two, a goes.
  expect(left()).toBe('b new')
})

test('the limit takes no conversation in which something is unsent, half written or undecided', () => {
  const unsent = ['quillVane_unsent', 'quillVane_unsentImages', 'quillVane_assistantUnsent']
  add('text images answers report template plan sent published decided other')
  add('helper', { parent_session_id: 'report' })
  add('last')
  const keep = db.prepare('INSERT INTO unsaved_texts (key, kept_at, json) VALUES (?, 0, ?)')
  for (const [at, id] of ['text', 'images', 'answers'].entries()) keep.run(`${unsent[at]}:${id}`, '["So?"]')
  // A key whose text is null holds nothing unsent, so 'sent' may go.
  for (const key of unsent) keep.run(`${key}:sent`, null)
  // A text kept under another kind of key doesn't protect the conversation that it names.
  keep.run('quillVane_reportNotes:other', '["So?"]')
  // The draft belongs to 'helper', and that keeps its whole tree, 'report' included. The published
  // template and the cancelled plan are settled and protect nothing.
  db.exec(`
    INSERT INTO deconstruction_tasks (id, create_intent_id, request_hash, config_json, config_hash, status, phase,
      queue_order, created_at, updated_at) VALUES ('t', 't', '', '{}', '', 'interrupted', 'report', 0, 0, 0);
    INSERT INTO research_analysis_drafts VALUES ('t', 'helper', 'Why it holds', '{}', 1, 0);
    INSERT INTO agent_template_drafts (id, session_id, language, title, status, created_at, updated_at) VALUES
      ('a', 'template', 'en-US', '', 'editing', 0, 0), ('b', 'published', 'en-US', '', 'published', 0, 0);
    INSERT INTO template_applications (id, session_id, trigger_message_id, template_id, mode, created_at, plan_status)
      VALUES ('a', 'plan', '', '', 'new_novel', 0, 'ready_for_review'),
        ('b', 'decided', '', '', 'new_novel', 0, 'cancelled');
  `)
  // Eleven trees against a limit of 1 would mean ten deletions, but four are free to go; 'last' is
  // spared as the newest.
  enforceAiSessionLimit(db, 1, 99)
  expect(left()).toBe('text images answers report template plan helper last')
})

test('what a deletion has left behind goes as soon as nothing is at work in it', () => {
  add('root')
  add('child', { parent_session_id: 'root' })
  add('grandchild', { parent_session_id: 'child' })
  add('other')
  expect(revokeSessionTree(db, 'root', 9)).toEqual(['root', 'child', 'grandchild'])
  atWork('grandchild')
  // A limit of 0 takes no living conversation, so this shows the clearing of revoked trees alone.
  // One run at work in the grandchild holds back all three.
  enforceAiSessionLimit(db, 0, 9)
  expect(left()).toBe('root child grandchild other')
  db.exec("UPDATE ai_assistant_runs SET status = 'cancelled'")
  enforceAiSessionLimit(db, 0, 9)
  expect(left()).toBe('other')
  // An unknown id makes a tree of just itself, which matches no row.
  expect(deleteSessionTree(db, 'gone')).toBe(0)
})

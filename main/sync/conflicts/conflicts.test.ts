/*
 * Drives two computers, the desk and the train, through one test cloud and checks what becomes of
 * words that both have rewritten. The setup leaves both with the same chapter and different
 * outlines, and since the desk syncs first, the question comes up on the train. A test then reads
 * the open question, decides it with the evidence id it has just been given, syncs again, and
 * compares the rows of both computers with what was kept for recovery. The order of the computers
 * passed to sync is part of what is tested, because they run one after the other and a later one
 * sees what an earlier one has sent.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestCloud } from '../../../backend/test-cloud.ts'
import { createChapter, createProject, deleteChaptersInTransaction } from '../../novel/index.ts'
import { createAgentSkill, getAgentSkillById, updateAgentSkill } from '../../skills/index.ts'
import { createAsset, recordStateDelta } from '../../story/index.ts'
import { bindVaultOwner, recordEntityUpdate } from '../outbox/index.ts'
import { SyncedComputer } from '../synced-computer.ts'
import { listSyncConflicts, readSyncConflict, resolveSyncConflict } from './conflicts.ts'
import { exportOfRecovery, listSyncRecovery, previewSyncRecovery } from './recovery-entries.ts'

/**
 * Started once and shared by the tests below, while both computers and the chapter are made anew
 * before each of them.
 */
let cloud: TestCloud
let desk: SyncedComputer
let train: SyncedComputer
let chapterId: string
beforeAll(async () => {
  cloud = await TestCloud.start()
})
afterAll(() => cloud.stop())

/** One chapter, whose outline both computers have rewritten. */
beforeEach(async () => {
  // The user stays the same from test to test, so a new dataset keeps the rows of the last test
  // out of this one.
  cloud.backend.cloud.beginDataset(cloud.userId)
  desk = new SyncedComputer(cloud)
  train = new SyncedComputer(cloud)
  // Both computers belong to the same account before anything is written. The recovery list
  // filters by this owner, so entries under another one would not be found.
  for (const computer of [desk, train]) await computer.do((db) => bindVaultOwner(db, cloud.userId))
  // The novel and its chapter are made at the desk alone and reach the train by sync. So both rows
  // have the same id, and chapterId is good for either computer.
  const projectId = await desk.do((db) => createProject(db, { title: 'Tides', language: 'en-US' }).id)
  chapterId = await desk.do((db) => createChapter(db, { projectId, title: 'One' }).id)
  await sync(desk, train)
  await outline(desk, 'The lamp goes out.')
  await outline(train, 'A ship comes in.')
  // The desk's outline reaches the cloud first, and the train then meets it with an unsent one of
  // its own. That fixes the sides for the whole file: on the train "mine" is the ship and "theirs"
  // is the lamp.
  await sync(desk, train)
})

/**
 * One after the other and not at once: with sync(desk, train) the train can already fetch what the
 * desk has just sent, but the desk hears nothing of the train until it is named again.
 */
async function sync(...computers: SyncedComputer[]): Promise<void> {
  for (const computer of computers) await computer.syncRows()
}

/**
 * Writes the column directly, past the functions of the novel. Hence the change has to be recorded
 * by hand in the same step, or sync would not learn that there is something to send.
 */
const outline = (computer: SyncedComputer, text: string) =>
  computer.do((db) => {
    db.prepare('UPDATE chapters SET outline_summary = ? WHERE id = ?').run(text, chapterId)
    recordEntityUpdate(db, 'chapters', chapterId)
  })
/**
 * Takes the first row without asking for an id, which holds as long as a test has a single
 * chapter.
 */
const outlineIn = (computer: SyncedComputer) =>
  (computer.all('SELECT outline_summary AS text FROM chapters')[0] as { text: string }).text

/**
 * Expects exactly one open question, since matching against an array also checks its length. The
 * title is a parameter because a question is named after the train's present row, and a rename
 * changes it. Reading goes through do and not read, as readSyncConflict may settle a question in
 * which no text differs.
 */
const openConflict = async (title = 'One') => {
  const { items } = train.db.read((db) => listSyncConflicts(db))
  expect(items).toMatchObject([{ title, novelTitle: 'Tides' }])
  const view = await train.do((db) => readSyncConflict(db, items[0]!.id))
  return view!
}

test('an author takes a sentence from each, both computers have it, and both old texts can be read', async () => {
  const view = await openConflict()
  expect(view.texts).toEqual([
    { column: 'outline_summary', mine: 'A ship comes in.', theirs: 'The lamp goes out.', isWhole: false },
  ])
  const text = 'A ship comes in. The lamp goes out.'
  // mergedWords walks over the columns of AUTHOR_WORDS and not over the keys it is sent, so a key
  // outside of them does not reach the row.
  const mergedJson = JSON.stringify({ outline_summary: text, order_index: 9 })
  const decision = { id: view.id, evidenceId: view.evidenceId, choice: 'merged' as const, mergedJson }
  await train.do((db) => resolveSyncConflict(db, decision))
  // Pressed twice, it is decided once.
  await train.do((db) => resolveSyncConflict(db, decision))
  await sync(train, desk)
  for (const computer of [train, desk]) expect(outlineIn(computer)).toBe(text)
  expect(train.db.read((db) => listSyncConflicts(db).total)).toBe(0)

  // holdsAllOf compares whole lines. The merged outline is the single line "A ship comes in. The
  // lamp goes out.", which equals neither old one, so both count as replaced and both are kept,
  // although their sentences are still there.
  const kept = train.db.read((db) => listSyncRecovery(db).map(({ id }) => previewSyncRecovery(db, id)?.texts))
  expect(kept.flat()).toEqual(
    expect.arrayContaining([
      { column: 'outline_summary', text: 'A ship comes in.' },
      { column: 'outline_summary', text: 'The lamp goes out.' },
    ]),
  )
  const file = train.db.read((db) => exportOfRecovery(db, listSyncRecovery(db)[0]!.id))
  expect(JSON.parse(file!)).toMatchObject({ format: 'larkspindle-recovery-v1', sourceId: chapterId })
})

test.each([
  ['holds every paragraph of both', 'A ship comes in.\n\nThe lamp goes out.', []],
  ['has a paragraph rewritten', 'A ship comes in.\n\nThe lamp goes out again.', ['The lamp goes out.']],
])('of two texts only what is lost is kept where the chosen one %s', async (_name, text, lost) => {
  const { id, evidenceId } = await openConflict()
  const mergedJson = JSON.stringify({ outline_summary: text })
  await train.do((db) => resolveSyncConflict(db, { id, evidenceId, choice: 'merged', mergedJson }))
  await sync(train, desk)
  expect([outlineIn(train), outlineIn(desk)]).toEqual([text, text])
  const kept = train.all("SELECT payload_json ->> 'outline_summary' AS text FROM sync_recovery_entries")
  expect(kept).toEqual(lost.map((each) => ({ text: each })))
})

// Only "local" takes the train's words; "archive" runs through the same branch as "remote", which
// is why both expect the same texts.
test.each([
  ['local', 'A ship comes in.', 'The lamp goes out.'],
  ['remote', 'The lamp goes out.', 'A ship comes in.'],
  ['archive', 'The lamp goes out.', 'A ship comes in.'],
] as const)(
  'whoever decides for "%s" has the same on both, and the other text is kept',
  async (choice, text, other) => {
    const { id, evidenceId } = await openConflict()
    await train.do((db) => resolveSyncConflict(db, { id, evidenceId, choice }))
    // Its notice is gone before the next run.
    expect(train.all('SELECT failure_code AS failure FROM sync_run_state')).toEqual([{ failure: null }])
    await sync(train, desk)
    expect([outlineIn(train), outlineIn(desk)]).toEqual([text, text])
    // One entry and not two: decide first forgets what was kept of these words when the question
    // came up, and then keeps them again with the reason of the decision.
    const replaced = train.all(
      "SELECT payload_json ->> 'outline_summary' AS text, reason FROM sync_recovery_entries",
    )
    expect(replaced).toEqual([{ text: other, reason: 'conflict-deleted' }])
  },
)

// An open question holds back the outline alone. Length and title go on in both directions, and
// neither computer's outline is overwritten on the way.
test('a question waits for its author, whoever renames or lengthens the chapter meanwhile', async () => {
  const change = (computer: SyncedComputer, changes: string) =>
    computer.do((db) => {
      db.exec(`UPDATE chapters SET ${changes}`)
      recordEntityUpdate(db, 'chapters', chapterId)
    })
  const chapterOf = (computer: SyncedComputer) =>
    computer.all('SELECT title, estimated_word_count AS length, outline_summary AS text FROM chapters')
  await change(train, 'estimated_word_count = 5')
  await sync(train, desk)
  expect(chapterOf(desk)).toEqual([{ title: 'One', length: 5, text: 'The lamp goes out.' }])
  // Length and title now come from the desk and replace the train's 5 and "One", while the train
  // still shows its own outline.
  await change(desk, "estimated_word_count = 7, title = 'Ebb'")
  await sync(desk, train)
  expect(chapterOf(train)).toEqual([{ title: 'Ebb', length: 7, text: 'A ship comes in.' }])
  await change(train, "title = 'Low water'")
  await sync(train, desk)
  expect(chapterOf(desk)).toEqual([{ title: 'Low water', length: 7, text: 'The lamp goes out.' }])
  // The question now goes by the new title, but the outline is still the one text in it, since the
  // titles agree again.
  const { texts } = await openConflict('Low water')
  expect(texts).toMatchObject([{ mine: 'A ship comes in.', theirs: 'The lamp goes out.' }])
})

// The texts of the first question are outdated on both sides. One question must remain, with the
// present words, and the evidence id has to be read after the last sync to match them.
test('who writes on while the other does so, too, is asked once, about what both say now', async () => {
  await outline(train, 'A ship comes in late.')
  await outline(desk, 'The lamp is lit again.')
  await sync(desk, train)
  const { id, evidenceId, texts } = await openConflict()
  expect(texts).toMatchObject([{ mine: 'A ship comes in late.', theirs: 'The lamp is lit again.' }])
  await train.do((db) => resolveSyncConflict(db, { id, evidenceId, choice: 'remote' }))
  await sync(train, desk)
  expect([outlineIn(train), outlineIn(desk)]).toEqual(['The lamp is lit again.', 'The lamp is lit again.'])
  // Just the train's last words are kept. Those of the first question were replaced by their own
  // author, not by the decision.
  const replaced = train.all("SELECT payload_json ->> 'outline_summary' AS text FROM sync_recovery_entries")
  expect(replaced).toEqual([{ text: 'A ship comes in late.' }])
})

test.each([false, true])(
  'the other text is kept where its author writes on, never hears of the cloud, and another computer goes on (read back: %s)',
  async (isReadBack) => {
    await outline(train, 'A ship comes in late.')
    // The push arrives in the cloud but its answer does not, so the train's run fails although the
    // desk will find the new outline there.
    cloud.backend.cloud.losesAnswer = (method) => method === 'PushMetadataOperations'
    await expect(sync(train)).rejects.toThrow()
    cloud.backend.cloud.losesAnswer = () => false
    // Either the train reads back its own push before the desk goes on, or it first hears of it
    // together with the desk's next change. The lamp's text has to be in recovery both ways.
    if (isReadBack) await sync(train)
    await sync(desk)
    expect(outlineIn(desk)).toBe('A ship comes in late.')
    // A change that touches no words, so that the train receives a newer row from the desk in
    // which its own outline stands.
    await desk.do((db) => {
      db.exec('UPDATE chapters SET order_index = 5')
      recordEntityUpdate(db, 'chapters', chapterId)
    })
    await sync(desk, train)
    const kept = train.all("SELECT payload_json ->> 'outline_summary' AS text FROM sync_recovery_entries")
    expect(kept).toContainEqual({ text: 'The lamp goes out.' })
  },
)

/** Where Ada is, as a chapter tells it or the author alone; both computers have it. */
async function tellState(sourceChapterId: string | null = chapterId) {
  const projectId = desk.all('SELECT id FROM projects').map((row) => (row as { id: string }).id)[0]!
  const { id: assetId } = await desk.do((db) =>
    createAsset(db, { projectId, type: 'character', name: 'Ada' }),
  )
  // Asset, facet and source stay the same from call to call, so telling something again rewrites
  // the same state. The tests below count on a single row in asset_state_deltas.
  const state = { assetId, facet: 'place', sourceChapterId }
  // A null value means that the state has ended and is recorded as "clear"; any other one is a
  // "set".
  const tell = (computer: SyncedComputer, value: string | null, supportingQuote = '') =>
    computer.do((db) =>
      recordStateDelta(db, projectId, {
        ...state,
        action: value === null ? 'clear' : 'set',
        value,
        supportingQuote,
      }),
    )
  await tell(desk, 'At the harbour')
  await sync(desk, train)
  return tell
}
/**
 * Reads the projection that is built from the deltas, not the deltas themselves, so it shows
 * whether that was rebuilt.
 */
const now = (computer: SyncedComputer) => computer.all('SELECT value FROM asset_state_current')

test('what a chapter told is no question once the chapter is deleted, and both texts can be read', async () => {
  const tell = await tellState()
  await tell(desk, 'At sea')
  await tell(train, 'Ashore')
  await sync(desk, train)
  const count = () => train.db.read((db) => listSyncConflicts(db).total)
  // One question about the outline, left by the setup, and one about the state.
  expect(count()).toBe(2)
  await desk.do((db) => deleteChaptersInTransaction(db, [chapterId]))
  await sync(desk, train)
  expect(count()).toBe(0)
  // With the last question gone its notice has to go too, though nobody has decided anything on
  // the train.
  expect(train.all('SELECT failure_code AS failure FROM sync_run_state')).toEqual([{ failure: null }])
  const kept = train.db.read((db) => listSyncRecovery(db).map(({ id }) => previewSyncRecovery(db, id)?.texts))
  for (const text of ['At sea', 'Ashore']) expect(kept.flat()).toContainEqual({ column: 'value', text })
})

test('whoever takes over how a state has changed elsewhere has it in the present of the story', async () => {
  const tell = await tellState(null)
  await tell(desk, null)
  await tell(train, 'Ashore')
  await sync(desk, train)
  // The outline's question is open as well; the one about the state comes first in the list.
  const [question] = train.db.read((db) => listSyncConflicts(db).items)
  expect(question).toMatchObject({ title: 'Ada · place', part: 'value' })
  const { evidenceId } = (await train.do((db) => readSyncConflict(db, question!.id)))!
  expect(now(train)).toEqual([{ value: 'Ashore' }])
  // The desk's ended state has the value null, which reads as "". So mergedWords finds that side,
  // takes its null, and as the other words agree too, its action "clear" with it. Treated as a
  // text of the author's own, it would have become a "set" with an empty value.
  const mergedJson = JSON.stringify({ value: '' })
  await train.do((db) =>
    resolveSyncConflict(db, { id: question!.id, evidenceId, choice: 'merged', mergedJson }),
  )
  // Looked at before any sync: decide rebuilds the projection itself, so "Ashore" is gone at once.
  expect(now(train)).toEqual([])
  await sync(train, desk)
  const states = 'SELECT action, value FROM asset_state_deltas'
  for (const computer of [train, desk])
    expect(computer.all(states)).toEqual([{ action: 'clear', value: null }])
})

test('a state that ends here while another computer only changes its quote has ended on both', async () => {
  const tell = await tellState()
  await tell(desk, 'At the harbour', 'She stood at the quay.')
  await tell(train, null)
  // Nobody is asked here. The desk has changed just the quote, so the end that the train has told
  // holds, and the desk's second run fetches it.
  await sync(desk, train, desk)
  const states = 'SELECT action, value FROM asset_state_deltas'
  for (const computer of [train, desk])
    expect(computer.all(states)).toEqual([{ action: 'clear', value: null }])
})

test('nobody decides about words that were written since', async () => {
  const { id, evidenceId } = await openConflict()
  await outline(train, 'A ship comes in late.')
  // The evidence id is a hash of the words of both sides. The train's outline has changed since it
  // was read, so the hash differs and the decision is refused before anything is written.
  const decide = train.do((db) => resolveSyncConflict(db, { id, evidenceId, choice: 'remote' }))
  await expect(decide).rejects.toThrow()
  expect(outlineIn(train)).toBe('A ship comes in late.')
})

const ink = (bodyMarkdown: string) => [{ name: 'ink', description: 'More.', bodyMarkdown }]

/** A skill that both computers have. */
async function shareSkill() {
  const { id } = await desk.do((db) =>
    createAgentSkill(db, {
      name: 'letters',
      description: 'How letters are written.',
      bodyMarkdown: 'First the hand.',
      targetAgents: ['writing'],
      references: ink('Blue.'),
    }),
  )
  await sync(desk, train)
  const skillIn = (computer: SyncedComputer) => computer.db.read((db) => getAgentSkillById(db, id))!
  return { id, skillIn }
}

async function decideOnSkill(choice: 'local' | 'remote'): Promise<void> {
  const { items } = train.db.read((db) => listSyncConflicts(db))
  // The outline's question is open too, but it belongs to a novel. A skill belongs to none, and
  // its missing novel title tells the two apart.
  const question = items.find(({ novelTitle }) => novelTitle === null)!
  const { evidenceId } = (await train.do((db) => readSyncConflict(db, question.id)))!
  await train.do((db) => resolveSyncConflict(db, { id: question.id, evidenceId, choice }))
}

test.each([
  ['local', 'Red.'],
  ['remote', 'Black.'],
] as const)(
  'two computers come to rest while a reference of a skill is in question, and follow what its author chose: "%s"',
  async (choice, text) => {
    const { id, skillIn } = await shareSkill()
    await desk.do((db) => updateAgentSkill(db, { id, references: ink('Black.') }))
    await train.do((db) => updateAgentSkill(db, { id, references: ink('Red.') }))
    // The second run of the train follows directly on its first, so a reference in question gets
    // the chance to be sent once more before the desk looks again.
    await sync(desk, train, train, desk)
    // All else in the skill goes on.
    for (const [computer, bodyMarkdown] of [
      [desk, 'First the pen.'],
      [train, 'First the ink.'],
    ] as const) {
      await computer.do((db) => updateAgentSkill(db, { id, bodyMarkdown }))
      await sync(desk, train, desk, train)
      expect([desk, train].map((each) => skillIn(each).bodyMarkdown)).toEqual([bodyMarkdown, bodyMarkdown])
    }
    const versions = () =>
      [desk, train].map((computer) => computer.all('SELECT version FROM user_skill_contents'))
    // Four more runs must leave the versions as they are. If the two computers kept sending their
    // different references to each other, the numbers would go on rising.
    const settled = versions()
    await sync(train, desk, train, desk)
    expect(versions()).toEqual(settled)
    const inkIn = (computer: SyncedComputer) => skillIn(computer).references[0]?.bodyMarkdown
    expect([inkIn(desk), inkIn(train)]).toEqual(['Black.', 'Red.'])

    await decideOnSkill(choice)
    // Checked before the next sync: the chosen reference has to be joined into the skill by the
    // decision itself.
    expect(inkIn(train)).toBe(text)
    await sync(train, desk, train)
    expect([inkIn(desk), inkIn(train)]).toEqual([text, text])
    const [atDesk, inTrain] = versions()
    expect(atDesk).toEqual(inTrain)
  },
)

test("who takes over another computer's text of a skill and then writes their own again has that on both", async () => {
  const { id, skillIn } = await shareSkill()
  const write = (computer: SyncedComputer, bodyMarkdown: string) =>
    computer.do((db) => updateAgentSkill(db, { id, bodyMarkdown }))
  await write(desk, 'First the pen.')
  await write(train, 'First the ink.')
  await sync(desk, train)
  await decideOnSkill('remote')
  expect(skillIn(train).bodyMarkdown).toBe('First the pen.')
  // Word for word the text that was given up just before. It has to count as a new change and not
  // be taken for the old, replaced one.
  await write(train, 'First the ink.')
  await sync(train, desk)
  for (const computer of [train, desk]) expect(skillIn(computer).bodyMarkdown).toBe('First the ink.')
})

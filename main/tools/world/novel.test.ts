/*
 * Plays scripted conversations against a database and checks what the novel tools write, refuse or
 * put to the author. A message is sent together with the model answers that follow it, and
 * settling gives the state in which the run came to rest. Answers for the time after a decision
 * have to be set before deciding. Every test starts its own conversation and ends it afterwards.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { callOf, resultOf } from '../../../backend/models/index.ts'
import { getActivePlanSet } from '../../assistant/record/index.ts'
import {
  connectNovelPorts,
  createChapter,
  listChapters,
  listOutlineNodes,
  listProjects,
  listVolumeRecovery,
  requireChapterDocumentService,
  restoreVolumePackage,
} from '../../novel/index.ts'
import { listAssets } from '../../story/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
})
afterEach(() => talk.end())

const DONE = { text: ['Done.'] }
/**
 * No language is given, so the tool has to derive one.
 */
const TIDES = { title: 'Tides', genre: 'Mystery', description: 'A ferry town.' }
const person = (name: string) =>
  callOf('manage_assets', { action: 'create', type: 'character', items: [{ name, coreSetting: 'Rows.' }] })
const volumes = (...titles: string[]) =>
  callOf('manage_outline_nodes', {
    action: 'create',
    kind: 'volume',
    items: titles.map((title) => ({ title })),
  })
/**
 * The parent is an object because it is a reference into an earlier tool result, not a finished
 * id. Extra arguments, such as the flag that completes the setup, are spread over the call.
 */
const chapters = (parentId: object, titles: readonly string[], more = {}) =>
  callOf('manage_outline_nodes', {
    action: 'create',
    kind: 'chapter',
    parentId,
    items: titles.map((title) => ({ title, outlineSummary: `${title} happens.` })),
    ...more,
  })

/**
 * Switches the session to automatic approval. Proposals that insist on being asked still stop, and
 * several tests rely on that.
 */
const automatic = () => talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
const novels = () => talk.database.read(listProjects)
const lastAnswer = () => JSON.parse(talk.toolAnswers().at(-1)!) as { items: { number?: number }[] }

test('a novel comes into being in one conversation, which goes on with it and asks before it makes another', async () => {
  await talk.send('A novel about a ferry town', callOf('create_project', TIDES))
  expect(await talk.settled()).toBe('waiting_user')
  // Nothing may be stored while the proposal is still open.
  expect(novels()).toEqual([])
  const ebb = resultOf('manage_outline_nodes.items.0.ref')
  // The script calls create_project once more after the approval, and the list below must still
  // hold a single novel.
  talk.answers = [callOf('create_project', TIDES), volumes('Ebb', 'Flood')]
  expect(await talk.decide(true)).toBe('waiting_user')
  // The English genre was stored under its Chinese shelf name, and the language was filled in
  // although the call named none.
  expect(novels()).toMatchObject([{ title: 'Tides', genre: '悬疑惊悚', language: 'en-US' }])
  await automatic()
  const last = { completeNovelSetup: true }
  talk.answers = [person('Mei'), person('Wren'), chapters(ebb, ['Rain', 'Fog'], last), DONE]
  expect(await talk.decide(true)).toBe('completed')
  // The last tool answer belongs to the chapters call, so Rain and Fog are numbered 1 and 2.
  expect(lastAnswer().items).toMatchObject([{ number: 1 }, { number: 2 }])

  await talk.send('Add a villain', person('Captain Marr'), DONE)
  expect(await talk.settled()).toBe('completed')
  const [{ id } = { id: '' }] = novels()
  const people = talk.database.read((db) => listAssets(db, { projectId: id }))
  // Captain Marr came with a later message and still landed in the same novel. Sorting keeps the
  // check independent of the order in which assets are listed.
  expect(people.map(({ name }) => name).toSorted()).toEqual(['Captain Marr', 'Mei', 'Wren'])
  await talk.send('Another one', callOf('create_project', { ...TIDES, title: 'Peaks' }))
  // Approval is automatic by now, yet a second novel waits, because its intent is marked as second
  // and asks every time.
  expect(await talk.settled()).toBe('waiting_user')
  expect((await talk.proposal()).change!.notes).toEqual([{ note: 'secondNovel', first: 'Tides' }])
})

// Null stands for a refused genre. A known word is not enough: "Mystery" is accepted, "Historical
// mystery" is not. "Necromancers" contains the letters of "romance" and is refused all the same.
test.each([
  ['Mystery', '悬疑惊悚'],
  ['Cozy mystery', '悬疑惊悚'],
  ['Dark urban fantasy', '都市异能'],
  ['悬疑小说', '悬疑惊悚'],
  ['Custom', '自定义'],
  ['Historical mystery', null],
  ['Necromancers', null],
])(
  'a novel of the genre “%s” is shelved under %s, or the model hears which there are',
  async (genre, kept) => {
    await automatic()
    await talk.send('Go', callOf('create_project', { ...TIDES, genre }), DONE)
    // A refused genre also ends in a completed run, since the refusal is a tool answer from which
    // the model goes on.
    expect(await talk.settled()).toBe('completed')
    expect(novels().map((novel) => novel.genre)).toEqual(kept ? [kept] : [])
    if (!kept) expect(talk.toolAnswers().at(-1)).toContain('One of: fantasy, urban, ')
  },
)

test('of two novels in one answer the second is asked for, as any other', async () => {
  await automatic()
  const both = [TIDES, { ...TIDES, title: 'Peaks' }].map((args) => ({ name: 'create_project', args }))
  // The first answer holds both calls, the next repeats Peaks alone. By then Tides exists, so
  // Peaks is resolved as a second novel and has to wait.
  await talk.send('Go', { calls: both }, { calls: both.slice(1) })
  expect(await talk.settled()).toBe('waiting_user')
  expect(novels()).toMatchObject([{ title: 'Tides' }])
  expect((await talk.proposal()).change!.notes).toEqual([{ note: 'secondNovel', first: 'Tides' }])
})

test('where the first novel is going says nothing of the second', async () => {
  await automatic()
  const ebb = resultOf('manage_outline_nodes.items.0.ref')
  // These references are made before any tool has run, so the same script can set up either novel.
  const setUp = [volumes('Ebb'), chapters(ebb, ['Rain'], { completeNovelSetup: true }), DONE]
  const chapter = resultOf('list_chapters.items.0.ref')
  const plan = async (more = {}) => {
    const planned = { action: 'replace', chapters: [{ chapter, beats: ['It rains'] }], ...more }
    // The chapter is listed first because the later calls take their reference from that result.
    const looks = [callOf('list_chapters', {}), callOf('read_scene_state', { chapter })]
    await talk.send('Plan', ...looks, callOf('manage_chapter_plans', planned), DONE)
    await talk.settled()
    return talk.database.read((db) => getActivePlanSet(db, talk.sessionId))
  }
  await talk.send('Go', callOf('create_project', TIDES), ...setUp)
  await talk.settled()
  const masterArc = { terminalGoal: 'Home' }
  expect(await plan({ masterArc })).toMatchObject({ masterArc })
  await talk.send('Another one', callOf('create_project', { ...TIDES, title: 'Peaks' }))
  await talk.settled()
  talk.answers = setUp
  await talk.decide(true)
  // The second plan names no master arc and must get null. If "Home" from the first novel turned
  // up here, the plan of one novel would have leaked into the other.
  expect(await plan()).toMatchObject({ masterArc: null, chapters: [{ beats: ['It rains'] }] })
})

test('a volume goes as its author has seen it, with its chapters, and can be brought back', async () => {
  await automatic()
  await talk.send('Go', callOf('create_project', TIDES), volumes('Ebb'), DONE)
  await talk.settled()
  const [{ id: projectId } = { id: '' }] = novels()
  // The chapter is put straight into the database, so its text can be changed below without the
  // model taking part.
  const rain = await talk.database.writeTransaction(
    (db) => createChapter(db, { projectId, title: 'Rain' }).id,
  )
  const write = (text: string) =>
    requireChapterDocumentService().applyProseEdit(rain, { mode: 'append', text, writer: 'author' })
  await write('It rained.')
  const remove = callOf('manage_outline_nodes', {
    action: 'delete',
    kind: 'volume',
    items: [{ ref: resultOf('list_outline_nodes.items.0.ref') }],
    cascade: true,
  })
  await talk.send('Delete the volume', callOf('list_outline_nodes', {}), remove)
  // Deleting a volume with chapters waits even under automatic approval, and the notes name what
  // goes along.
  expect(await talk.settled()).toBe('waiting_user')
  expect((await talk.proposal()).change).toMatchObject({
    things: [{ name: 'Ebb' }],
    notes: [{ note: 'chaptersGo', titles: ['Rain'] }, { note: 'comesBack' }],
  })
  // The text changes between proposal and approval. The approval then no longer fits what the
  // author saw, so the chapter survives and a new proposal waits.
  await write('And rained.')
  talk.answers = [remove]
  expect(await talk.decide(true)).toBe('waiting_user')
  expect(talk.database.read((db) => listChapters(db, projectId))).toHaveLength(1)
  // Nothing has changed since the second proposal, so this approval takes effect.
  talk.answers = [DONE]
  await talk.decide(true)
  expect(talk.database.read((db) => listOutlineNodes(db, projectId))).toEqual([])
  const [kept] = talk.database.read((db) => listVolumeRecovery(db))
  await talk.database.writeTransaction((db) => restoreVolumePackage(db, kept!.id))
  // Restoring the package brings back the chapter as well as its volume.
  expect(talk.database.read((db) => listChapters(db, projectId))).toMatchObject([{ title: 'Rain' }])
})

test('a chapter whose text is still on its way is proposed for deletion once that is here', async () => {
  await automatic()
  await talk.send('Go', callOf('create_project', TIDES), volumes('Ebb'), DONE)
  await talk.settled()
  const [{ id: projectId } = { id: '' }] = novels()
  const id = await talk.database.writeTransaction((db) => {
    const rain = createChapter(db, { projectId, title: 'Rain' }).id
    // Clearing both columns leaves a chapter row without any text, as if that had yet to arrive.
    db.prepare('UPDATE chapters SET yjs_state = NULL, content = NULL WHERE id = ?').run(rain)
    return rain
  })
  const asked: string[] = []
  // Push returns the new length. The first pull of one id gives 1, so the answer is false; a
  // second gives 2 and the answer is true.
  const pullChapterTexts = async (ids: readonly string[]) => asked.push(...ids) > 1
  // What connecting returns is run when the test finishes, so this port does not reach into other
  // tests.
  onTestFinished(connectNovelPorts({ pullChapterTexts }))
  const items = [{ ref: resultOf('list_chapters.items.0.ref') }]
  const remove = callOf('manage_outline_nodes', { action: 'delete', kind: 'chapter', items })
  await talk.send('Delete the chapter', callOf('list_chapters', {}), remove, DONE)
  expect(await talk.settled()).not.toBe('waiting_user')
  expect(asked).toEqual([id])
  await talk.send('Again', callOf('list_chapters', {}), remove)
  expect(await talk.settled()).toBe('waiting_user')
})

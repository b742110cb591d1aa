/*
 * Checks what the card of a writing call shows and undoes, from the proposal to the time after the
 * write. A scripted model reads and edits the rules of a project while the test plays the author,
 * who rewrites them, approves, refuses or takes back. The cards are read from the journal of the
 * run, and their requests go through the registered handlers, so each review reflects the document
 * as it is at that moment.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { callOf, resultOf } from '../../../backend/models/index.ts'
import { projectAssistantJournal, type ToolItem } from '../../../shared/assistant/turn/index.ts'
import {
  createProject,
  deleteProject,
  getProjectInstructions,
  upsertProjectInstructions,
} from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { createAsset, deleteAsset, updateAsset } from '../../story/index.ts'
import { toolsSubsystem } from '../index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

const RULES = 'No dreams.\nNo prologue.'
const kind = 'project-rules'
const READ = { name: 'read_document', args: { kind } }
const edit = (oldText: string, newText: string) => ({
  name: 'edit_document',
  args: { kind, edits: [{ oldText, newText }] },
})

let talk: ScriptedConversation
let projectId: string
beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    projectId = await database.writeTransaction((db) => {
      const { id } = createProject(db, { title: 'Tides', language: 'en-US' })
      upsertProjectInstructions(db, { projectId: id, content: RULES })
      return id
    })
    return { scopeType: 'project', projectId }
  })
  // Takes a function, so the handlers look up the database of the current conversation when they
  // are asked.
  toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
})
afterEach(() => talk.end())

const rules = () => talk.database.read((db) => getProjectInstructions(db, projectId)!.content)
const authorWrites = (content: string) =>
  talk.database.writeTransaction((db) => upsertProjectInstructions(db, { projectId, content }))

/** The calls that write, as their cards know them. */
async function writes(): Promise<ToolItem[]> {
  const { items } = projectAssistantJournal(talk.runId, await talk.events())
  // Reading calls are left out. The order of the calls is kept, which lets the tests take them
  // apart by position.
  return items.filter((item): item is ToolItem => item.kind === 'tool' && item.toolName === 'edit_document')
}
const which = ({ toolInstanceId }: ToolItem) => ({ ...talk.run, toolInstanceId: toolInstanceId! })
const review = (item: ToolItem) => talk.ask('aiAssistantGetChapterToolPreview', which(item))
const undo = (item: ToolItem) => talk.ask('aiAssistantUndoToolWrite', which(item))
const decide = ({ interaction }: ToolItem, approved: boolean) =>
  talk.ask('aiAssistantApprovalRespond', {
    ...talk.run,
    interactionId: interaction!.interactionId,
    approved,
  })

test('a change is shown whole before it is written, and what it has overwritten comes back', async () => {
  // No automatic approval is set here, so both edits wait for the author and nothing is written
  // yet.
  await talk.send(
    'Go',
    { calls: [READ] },
    { calls: [edit('No dreams', 'No sheep'), edit('No prologue', '')] },
  )
  await talk.settled()
  const [sheep, prologue] = await writes()
  const change = { before: RULES, after: 'No sheep.\nNo prologue.', language: 'en-US' }
  expect(await review(sheep!)).toMatchObject({ status: 'ready', ...change, canUndo: false })
  // "No dreams" no longer occurs in the text, so the edit has no place to go. The card keeps the
  // two snippets but has no whole text to show.
  await authorWrites('No dream.')
  const proposed = { before: 'No dreams', after: 'No sheep', language: 'en-US' }
  expect(await review(sheep!)).toEqual({ status: 'conflict', proposed })
  // The words are back in another text, and the preview is worked out anew from that text.
  await authorWrites('No dreams. No maps.')
  expect(await review(sheep!)).toMatchObject({ before: 'No dreams. No maps.', after: 'No sheep. No maps.' })
  // Restores the text that the model had read, so that the approved edit fits again.
  await authorWrites(RULES)
  // Queued before the decisions, because the run goes on to the model once both calls are decided.
  talk.answers = [{ text: ['Done.'] }]
  await decide(prologue!, false)
  await decide(sheep!, true)
  await talk.settled()

  // After the write, the card still shows the text from before it, and now offers to undo.
  expect(await review(sheep!)).toEqual({ status: 'ready', ...change, canUndo: true })
  // What was refused can be read, too.
  expect(await review(prologue!)).toMatchObject({ status: 'ready', proposed: { before: 'No prologue' } })
  await undo(sheep!)
  expect(rules()).toBe(RULES)
  expect(await review(sheep!)).toMatchObject({ ...change, canUndo: false })
  // A second undo finds the old rules instead of what the edit wrote, and is refused.
  await expect(undo(sheep!)).rejects.toThrow('CONFLICT')
})

test('nothing is undone that the author has changed since, or that was never written', async () => {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  // The second edit looks for "No maps", which the rules don't contain, so only the first one is
  // written.
  const calls = [edit('No prologue', 'No epilogue'), edit('No maps', '')]
  await talk.send('Go', { calls: [READ] }, { calls }, { text: ['Done.'] })
  await talk.settled()
  const [written, refused] = await writes()
  expect(await review(refused!)).toMatchObject({ status: 'unavailable', proposed: { before: 'No maps' } })
  // A call that wrote nothing has nothing to take back.
  await expect(undo(refused!)).rejects.toThrow('NOT_FOUND')
  await authorWrites('Anything goes.')
  await expect(undo(written!)).rejects.toThrow('CONFLICT')
  // The refused undo must leave the author's newer text untouched.
  expect(rules()).toBe('Anything goes.')
})

// Each row changes the world after the call and names the status that the card must then give. The
// changes are functions because projectId is set only before each test, and the character's id
// only within it.
test.each<[string, string, (db: Connection, meiId: string) => unknown]>([
  ['it is another one now', 'conflict', (db, id) => updateAsset(db, { id, name: 'Mei Lin' })],
  ['it was deleted', 'gone', (db, id) => deleteAsset(db, id)],
  ['the novel was deleted', 'novelGone', (db) => deleteProject(db, projectId)],
])('whoever is asked about a character hears that %s', async (_case, status, change) => {
  const { id } = await talk.database.writeTransaction((db) =>
    createAsset(db, { projectId, type: 'character', name: 'Mei' }),
  )
  // The reference is filled in from the first item that list_assets returns, as a model would copy
  // it.
  const items = [{ ref: resultOf('list_assets.items.0.ref'), detailText: 'Never reads letters.' }]
  await talk.send(
    'Go',
    callOf('list_assets', { type: 'character' }),
    callOf('manage_assets', { action: 'update', type: 'character', items }),
  )
  await talk.settled()
  const { items: shown } = projectAssistantJournal(talk.runId, await talk.events())
  const card = shown.find(
    (item): item is ToolItem => item.kind === 'tool' && item.toolName === 'manage_assets',
  )!
  // While the character is unchanged there is no preview to show. The statuses below therefore
  // come from the change alone.
  expect(await review(card)).toEqual({ status: 'unavailable' })
  await talk.database.writeTransaction((db) => change(db, id))
  expect(await review(card)).toEqual({ status })
})

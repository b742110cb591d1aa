/*
 * Plays one conversation that an earlier version left with two drafts and a half-read book, from
 * listing them to the removal of the book's materials. The rows are put straight into the tables
 * and the model's turns are scripted. The research index is imported for its side effects alone,
 * as nothing is taken from it by name. The steps build on each other, so their order matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { insertRows } from '../../runtime/migrations/database-at.ts'
import { listAgentSkills } from '../../skills/index.ts'
import { toolsSubsystem } from '../../tools/index.ts'
import { ScriptedConversation } from '../../tools/scripted-conversation.ts'
import { fenceTaskMaterials, finishTaskMaterials } from '../deletion/tasks.ts'
import '../index.ts'

let talk: ScriptedConversation
beforeEach(async () => {
  talk = await ScriptedConversation.start()
  // The handlers get a function and not a database, since each test starts a conversation with a
  // database of its own.
  toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
})
afterEach(() => talk.end())

const left = () => talk.ask('aiAssistantListLeftTexts', { sessionId: talk.sessionId })
const listed = async () =>
  (await talk.ask('aiAssistantListSessions', { scopeType: 'global' })).map(({ id }) => id)

test('what an earlier version left unfinished is read and finished, and a draft of it discarded', async () => {
  const draft = {
    session_id: talk.sessionId,
    target_path: 'app://skills/new/SKILL.md',
    kind: 'skill',
    format_version: 1,
    operation: 'create',
    revision: 'r',
    generation: 1,
    created_at: 1,
    updated_at: 1,
  }
  await talk.database.writeTransaction((db) =>
    insertRows(db, {
      agent_document_drafts: [
        { ...draft, id: 'letters', content: '---\nname: letters\n---\nShort, and to his mother.' },
        // Whatever it was to delete is gone, too.
        {
          ...draft,
          id: 'gone',
          kind: 'volume-deletion',
          target_path: 'app://projects/p/volumes/v/outline.yaml',
          content: 'chapters: []',
        },
      ],
      agent_document_draft_files: [
        { draft_id: 'letters', relative_path: 'references/mother.md', content: 'She is deaf.', position: 0 },
      ],
      deconstruction_tasks: [
        {
          id: 'task',
          create_intent_id: 'task',
          request_hash: 'h',
          config_json: '{"title":"The Ferry"}',
          config_hash: 'h',
          status: 'interrupted',
          phase: 'analysis',
          queue_order: 0,
          created_at: 1,
          updated_at: 1,
          agent_session_id: talk.sessionId,
        },
      ],
      deconstruction_units: [
        {
          id: 'unit',
          task_id: 'task',
          unit_key: 'k',
          title: 'Ebb, and flood',
          start_offset: 0,
          end_offset: 9,
          input_hash: 'h',
          ordinal: 1,
          status: 'completed',
        },
      ],
      deconstruction_notes: [
        {
          id: 'n',
          task_id: 'task',
          unit_id: 'unit',
          attempt_id: 'a',
          created_at: 1,
          content_json:
            '{"summary":"She waits.","findings":[{"title":"Tide","content":"It counts the days."}]}',
        },
      ],
    }),
  )
  // Ties the conversation itself to the task, as one that served the task would be; it has to be
  // listed nevertheless.
  await talk.database.writeTransaction((db) =>
    db.exec("UPDATE ai_assistant_sessions SET deconstruction_task_id = 'task'"),
  )
  expect(await listed()).toEqual([talk.sessionId])
  // Drafts come first, then the notes on the book. The draft 'gone' is still listed, with an empty
  // title, and the notes can't be discarded.
  expect(await left()).toMatchObject([
    { id: 'letters', title: 'letters', canDiscard: true },
    { id: 'gone', title: '' },
    {
      title: 'The Ferry',
      text: '## Ebb, and flood\n\nShe waits.\n\n- Tide: It counts the days.',
      canDiscard: false,
    },
  ])
  const finished = { name: 'letters', description: 'How he writes to his mother.' }
  const read = (kind: string, name: string) => ({ name: 'read_document', args: { kind, name } })
  // Three scripted turns: both texts are read, the skill is proposed, and the last text comes only
  // after the author's decision.
  await talk.send(
    'Finish both.',
    { calls: [read('earlier-draft', 'letters'), read('research-notes', 'The Ferry')] },
    { calls: [{ name: 'manage_skill', args: { action: 'create', ...finished, body: 'Short.' } }] },
    { text: ['The skill is saved.'] },
  )
  // The call to manage_skill stops the run until the author decides, so 'completed' comes only
  // after decide(true).
  expect(await talk.settled()).toBe('waiting_user')
  const [skill, notes] = talk.toolAnswers()
  expect(skill).toContain('She is deaf.')
  expect(skill).toContain('manage_skill')
  expect(notes).toContain('It counts the days.')
  expect(await talk.decide(true)).toBe('completed')
  expect(talk.database.read((db) => listAgentSkills(db))).toMatchObject([finished])

  await talk.ask('aiAssistantDiscardDraft', { sessionId: talk.sessionId, draftId: 'letters' })
  // Only the draft goes; the notes on the book remain, under the id of their task.
  expect((await left()).map(({ id }) => id)).toEqual(['gone', 'task'])

  // What the author has said since is no part of the task.
  await talk.database.writeTransaction((db) => {
    // The fence has to come first: it writes the pending job without which finishTaskMaterials
    // returns at once.
    fenceTaskMaterials(db, 'task')
    finishTaskMaterials(db, 'task')
  })
  // emptyTask deletes the sessions that still carry the task's id, so this holds only if the tie
  // set above is gone by now.
  expect(await listed()).toEqual([talk.sessionId])
})

/*
 * Plays whole conversations against the template tools: the model's calls are scripted, and the
 * results are checked in tool answers, handler replies and the database. Each test starts with a
 * fresh conversation and a stored template that the author's messages refer to. That reference
 * stays on talk until a test clears it, so clearing it stands for a message that no longer names
 * the template. The tests follow a plan from first proposal through revision, confirmation,
 * refusal and messages taken back, and end with editing a template inside a novel.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { TemplateContent, TemplateDetail, TemplatePlan } from '../../../shared/templates/index.ts'
import { beginAgentCommand, findMadeProjectId, getActiveAgentCommand } from '../../assistant/record/index.ts'
import { createProject, getProject, getProjectInstructions } from '../../novel/index.ts'
import { createTemplate, deleteTemplate, getTemplate, templatesSubsystem } from '../../templates/index.ts'
import { toolsSubsystem } from '../index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

/**
 * The hero's name is a parameter, and the friend is always Ash, so that a test can make the two
 * collide. The volume has an id, which shows whether a change to the volume keeps it.
 */
const HARBOUR: TemplateContent = {
  title: 'Harbour',
  sections: [
    { id: 'price', kind: 'method', category: 'conflict', title: 'The price', content: 'Every answer costs.' },
  ],
  structure: {
    scaffoldVersion: 2,
    summary: '{{hero}} asks.',
    useCases: [],
    templateParameters: [{ key: 'hero', label: 'Hero', description: '', defaultValue: 'Wren' }],
    assetTemplates: {
      characters: [
        { id: 'hero', type: 'character', name: '{{hero}}' },
        { id: 'friend', type: 'character', name: 'Ash' },
      ],
    },
    volumesOutlineTemplate: [{ id: 'v1', volumeNumber: 1, title: 'Ashore' }],
  },
}

let talk: ScriptedConversation
let template: TemplateDetail
/**
 * The handlers get a function, not the database itself, so they follow talk when a test starts a
 * second conversation. The template has to be stored before the reference, which needs its id.
 */
async function begin(prepare?: Parameters<typeof ScriptedConversation.start>[0]) {
  talk = await ScriptedConversation.start(prepare)
  templatesSubsystem.registerTemplateHandlers!(() => talk.database)
  toolsSubsystem.registerAiAssistantHandlers!(() => talk.database)
  template = await talk.database.writeTransaction((db) =>
    createTemplate(db, { ...HARBOUR, intentId: crypto.randomUUID() }),
  )
  talk.references = [{ type: 'template', templateId: template.id, label: 'Harbour' }]
}
beforeEach(() => begin())
afterEach(() => talk.end())

const prepare = (args: object) => ({ name: 'prepare_template_plan', args })
const FIRST = { title: 'Ribs', genre: '悬疑', language: 'ja-JP', parameterValues: { hero: 'Lin' } }
/**
 * The volume is given by its number, without an id. The sentence and the change belong together:
 * the table of refused plans below shows that neither is accepted alone.
 */
const atSea = {
  changes: ['Volume 1 is at sea.'],
  templateChanges: { products: { volumesOutlineTemplate: [{ volumeNumber: 1, title: 'Afloat' }] } },
}

/** The plan of the latest card. */
async function plan(): Promise<TemplatePlan> {
  const events = await talk.events()
  const text = JSON.stringify(events)
  // The id may stand in a JSON string inside the JSON, where its quotes are escaped, so each quote
  // may have a backslash before it. Without a match this line throws and the test fails here.
  const applicationId = /\\?"applicationId\\?":\\?"([0-9a-f-]{36})/.exec(text)![1]!
  return (await talk.ask('templatePlanGet', { applicationId, sessionId: talk.sessionId }))!
}
/**
 * Sends the revision and hash of the plan passed in, so a decision counts for exactly the plan
 * that the author saw.
 */
const decide = ({ applicationId, sessionId, revision, hash }: TemplatePlan, decision: 'confirm' | 'cancel') =>
  talk.ask('templatePlanDecide', { applicationId, sessionId, revision, hash, decision })
const novels = () => talk.database.read((db) => db.prepare('SELECT title FROM projects').pluck().all())
const ownNovel = () => talk.database.read((db) => findMadeProjectId(db, talk.sessionId))

test('a plan is changed in further messages, and two windows that confirm it make one novel', async () => {
  await talk.call([prepare(FIRST)])
  const first = await plan()
  // The genre comes back in a fuller form than FIRST gave it, so it is mapped to a known genre on
  // the way in.
  expect(first).toMatchObject({ title: 'Ribs', genre: '悬疑惊悚', language: 'ja-JP', revision: 1 })
  // Nobody names the template again.
  talk.references = []
  // Sends neither title nor parameters. Revision 2 still has Ribs and Lin, so what a call leaves
  // out is carried over from the revision before.
  const [saved] = await talk.call([prepare(atSea)])
  expect(saved).toMatchObject({ saved: true, awaitingAuthorConfirmation: true })
  const second = await plan()
  expect(second).toMatchObject({ revision: 2, title: 'Ribs', parameterValues: { hero: 'Lin' } })
  // Volume 1 was matched by its number: the title is new, and the id v1 is kept.
  expect(second.structure.volumesOutlineTemplate).toEqual([{ id: 'v1', volumeNumber: 1, title: 'Afloat' }])
  // With a hash, the request gives the revision that had it, even after a newer one was saved.
  const { applicationId, sessionId, hash } = first
  const asItWas = await talk.ask('templatePlanGet', { applicationId, sessionId, hash })
  expect(asItWas).toMatchObject({ revision: 1, structure: first.structure })
  // The first plan is at revision 1 while the current one is 2, so confirming it has to fail
  // instead of creating something that the author did not see last.
  await expect(decide(first, 'confirm')).rejects.toThrow('plan_changed')
  // Both confirmations are under way together, and both have to succeed with the same project id.
  // The list of novels then shows that only one was made.
  const [one, other] = await Promise.all([decide(second, 'confirm'), decide(second, 'confirm')])
  expect(one.projectId).toBe(other.projectId)
  expect(novels()).toEqual(['Ribs'])
  // What comes next goes into that novel, and the plan is over.
  expect(ownNovel()).toBe(one.projectId)
  expect((await talk.call([prepare({ ...atSea, title: 'Other' })]))[0]).toMatchObject({ code: 'READ_ONLY' })
  expect(JSON.stringify(talk.server.requests.at(-1)!.messages)).toContain('has confirmed the novel plan')
})

test('whoever names the template again while its novel is planned asks for no second one', async () => {
  await talk.call([prepare(FIRST)])
  // The reference is still set for this second message, so the template is named twice for one
  // plan. It is cleared only after the confirmation.
  await talk.call([prepare(atSea)])
  await decide(await plan(), 'confirm')
  talk.references = []
  expect((await talk.call([prepare({ ...atSea, title: 'Other' })]))[0]).toMatchObject({ code: 'READ_ONLY' })
})

test('a book that is being taken apart stays so while a novel is made', async () => {
  const command = () => talk.database.read((db) => getActiveAgentCommand(db, talk.sessionId)?.name)
  await talk.call([prepare(FIRST)])
  // Begun between plan and confirmation, so that making the novel would be what ends the command
  // if anything did.
  await talk.database.writeTransaction((db) => beginAgentCommand(db, talk.sessionId, 'deconstruct'))
  await decide(await plan(), 'confirm')
  expect(command()).toBe('deconstruct')
  expect(ownNovel()).not.toBeNull()
})

test('while a plan awaits its author, no other novel is made', async () => {
  // With automatic approval, create_project does not wait for the author, so the refusal below can
  // only come from the open plan.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
  const create = { name: 'create_project', args: { title: 'Tides', genre: 'mystery' } }
  // Each array is one reply of the model, so the plan is already saved when the creation is tried.
  const [, refused] = await talk.call([prepare(FIRST)], [create])
  expect(refused).toMatchObject({ code: 'TEMPLATE_ACTION_REQUIRED' })
  await decide(await plan(), 'cancel')
  await talk.call([create])
  expect(novels()).toEqual(['Tides'])
})

// The first row renames the hero from Wren to Ash, which the friend is already called. The next
// three break the plan's own rules: an undeclared parameter, a sentence without a change, and a
// change without a sentence, where the later empty list overrides the one from atSea. The last row
// has a key that is not allowed at all, so it fails validation with another code.
test.each([
  ['two people of one name', { ...FIRST, parameterValues: { hero: 'Ash' } }, 'INVALID_TEMPLATE_PLAN'],
  [
    'a value that the template does not know',
    { ...FIRST, parameterValues: { x: 'y' } },
    'INVALID_TEMPLATE_PLAN',
  ],
  ['words about a change that nobody makes', { ...FIRST, changes: ['In Hull'] }, 'INVALID_TEMPLATE_PLAN'],
  ['a change that nobody explains', { ...FIRST, ...atSea, changes: [] }, 'INVALID_TEMPLATE_PLAN'],
  [
    'a change of what no template has',
    { ...FIRST, ...atSea, templateChanges: { x: 1 } },
    'VALIDATION_FAILED',
  ],
])('a plan with %s is never shown', async (_what, args, code) => {
  expect((await talk.call([prepare(args)]))[0]).toMatchObject({ code })
})

test('a novel has the overview that was written for it, not its template’s', async () => {
  const summary = 'A retired pilot takes up with a baker in Hull.'
  // No sentence in changes goes with it, so a summary written for the book does not count as an
  // adaptation to explain. The template's own would have begun with the hero's name.
  const [saved] = await talk.call([prepare({ ...FIRST, templateChanges: { products: { summary } } })])
  expect(saved).toMatchObject({ saved: true })
  const { projectId } = await decide(await plan(), 'confirm')
  expect(talk.database.read((db) => getProject(db, projectId!))).toMatchObject({ description: summary })
})

test('to look at another template gives up no plan, and to plan with it does', async () => {
  await talk.call([prepare(FIRST)])
  const { applicationId, sessionId } = await plan()
  // Asks for the first plan by its id, so it still reports on that one after another plan has
  // taken its place.
  const status = async () => (await talk.ask('templatePlanGet', { applicationId, sessionId }))!.status
  const { id: templateId } = await talk.database.writeTransaction((db) =>
    createTemplate(db, { ...HARBOUR, title: 'Island', intentId: crypto.randomUUID() }),
  )
  talk.references = [{ type: 'template', templateId, label: 'Island' }]
  // Inspecting with Island referenced leaves the Harbour plan ready for review. Only the saved
  // plan two lines on cancels it.
  await talk.call([prepare({ action: 'inspect' })])
  expect(await status()).toBe('ready_for_review')
  expect((await talk.call([prepare(FIRST)]))[0]).toMatchObject({ saved: true })
  expect(await status()).toBe('cancelled')
})

test('a plan of an earlier version makes a whole novel or none', async () => {
  await talk.call([prepare(FIRST)])
  const first = await plan()
  // Overwrites the stored plan directly, since the tool would not save such content. There is no
  // WHERE clause because the test has only one application.
  const store = (content: object) =>
    talk.database.writeTransaction((db) =>
      db.prepare('UPDATE template_applications SET plan_json = ?').run(JSON.stringify(content)),
    )
  const { language: _none, ...earlier } = first
  const structure = { ...first.structure, rulesTemplate: { content: '', pov: 'Lin' } }
  const [hero] = structure.assetTemplates!.characters!
  // The same hero twice makes the content unfit. The empty list of novels afterwards shows that
  // the failed confirmation left no half-made project behind.
  await store({ ...earlier, structure: { ...structure, assetTemplates: { characters: [hero, hero] } } })
  await expect(decide(first, 'confirm')).rejects.toThrow('template_unfit')
  expect(novels()).toEqual([])
  // The same plan without the duplicate and still without a language. The revision and hash in
  // first are still accepted, so the author can confirm after all.
  await store({ ...earlier, structure })
  const { projectId } = await decide(first, 'confirm')
  const rules = talk.database.read((db) => getProjectInstructions(db, projectId!))
  // The rules text was empty, so the instructions consist of the narrator's point of view alone.
  expect(rules?.content).toBe('叙事视角：Lin')
})

test('without a template there is no plan, and a deleted one holds up no message', async () => {
  // The reference to the deleted template stays on talk. The message is still answered, and only
  // the tool call is refused.
  await talk.database.writeTransaction((db) => deleteTemplate(db, template.id))
  expect((await talk.call([prepare(FIRST)]))[0]).toMatchObject({ code: 'TEMPLATE_INTENT_REQUIRED' })
})

/** Says something else in the place of one of the author's messages. */
async function sayInstead(place: number, ...calls: Parameters<ScriptedConversation['call']>) {
  // Ordered by sequence, so place counts the author's messages from zero.
  const ids = talk.database.read((db) =>
    db.prepare("SELECT id FROM ai_assistant_messages WHERE role = 'user' ORDER BY sequence").pluck().all(),
  ) as string[]
  talk.replaceMessageId = ids[place]
  await talk.send('Instead', ...calls.map((call) => ({ calls: call })), { text: ['Done.'] })
  await talk.settled()
  // Without this, the next message sent would replace the same one again.
  talk.replaceMessageId = undefined
}

test('a message taken back takes its plan along, and lets go of the novel that came of it', async () => {
  await talk.call([prepare(FIRST)])
  const first = await plan()
  talk.references = []
  await talk.call([prepare(atSea)])
  await decide(await plan(), 'confirm')
  // Place 1 is the message that changed the plan. Taking it back undoes revision 2 and its
  // confirmation, so revision 1 is open again without a project.
  await sayInstead(1)
  expect(ownNovel()).toBeNull()
  const place = { applicationId: first.applicationId, sessionId: first.sessionId }
  const again = await talk.ask('templatePlanGet', place)
  expect(again).toMatchObject({ revision: 1, hash: first.hash, status: 'ready_for_review', projectId: null })
  // Place 0 brought the plan into being, so now there is none. The novel itself remains: taking
  // back messages unlinks it but does not delete it.
  await sayInstead(0)
  expect(await talk.ask('templatePlanGet', place)).toBeNull()
  expect(novels()).toEqual(['Ribs'])
})

test('a plan that was refused and came again is the first one again, once the second message is taken back', async () => {
  await talk.call([prepare(FIRST)])
  const first = await plan()
  await decide(first, 'cancel')
  await talk.call([prepare(FIRST)])
  // The revision goes up while the hash stays the same, as the content is identical.
  expect(await plan()).toMatchObject({ revision: 2, hash: first.hash })
  await sayInstead(1)
  const { applicationId, sessionId, hash } = first
  const again = await talk.ask('templatePlanGet', { applicationId, sessionId })
  // Ready for review and not cancelled: the refusal does not stick to the plan that comes back.
  expect(again).toMatchObject({ revision: 1, hash, status: 'ready_for_review' })
})

test('in a novel a template serves that novel, also a message later, and its text can be changed and put back', async () => {
  // The conversation from beforeEach has to end first, as begin replaces talk and afterEach ends
  // only the one that talk then holds.
  await talk.end()
  await begin(async (database) => {
    const projectId = await database.writeTransaction((db) => createProject(db, { title: 'Tides' }).id)
    return { scopeType: 'project', projectId }
  })
  await talk.send('Use this for the opening.', { text: ['Yes.'] })
  await talk.settled()
  expect(JSON.stringify(talk.server.requests[0]!.messages)).toContain('Every answer costs.')
  // The later calls have to find the template by name because an earlier message in the
  // conversation referred to it.
  talk.references = []
  const named = { kind: 'template', name: 'Harbour' }
  // The template declares hero but not x, so this edit matches its text and then fails validation.
  // The mended edit shows that the old text is still there.
  const edit = { ...named, edits: [{ oldText: 'Every answer costs.', newText: 'Every answer {{x}}.' }] }
  const mended = { ...named, edits: [{ oldText: 'Every answer costs.', newText: 'Nothing is free.' }] }
  const [read, refused] = await talk.call(
    [{ name: 'read_document', args: named }],
    [{ name: 'edit_document', args: edit }],
    [{ name: 'edit_document', args: mended }],
  )
  expect(read).toMatchObject({ content: expect.stringContaining('title: Harbour') })
  expect(refused).toMatchObject({ code: 'VALIDATION_FAILED' })
  const [card] = await talk.cards()
  const call = { ...talk.run, toolInstanceId: card!.interactionId }
  expect(await talk.ask('aiAssistantGetChapterToolPreview', call)).toMatchObject({
    parts: [{ path: ['sections', 0, 'content'], before: 'Every answer costs.', after: 'Nothing is free.' }],
  })
  // Queued before the decision, because the model is asked again once the author has approved the
  // edit.
  talk.answers = [{ text: ['Done.'] }]
  await talk.decide(true)
  const content = () => talk.database.read((db) => getTemplate(db, template.id)!.sections[0]!.content)
  expect(content()).toBe('Nothing is free.')
  await talk.ask('aiAssistantUndoToolWrite', call)
  expect(content()).toBe('Every answer costs.')
})

/*
 * Plays whole conversations with a scripted model against a real database and looks at what the
 * tools answer, what the author is shown and what is stored. Each test starts a new conversation
 * inside the novel "Tides". `write` puts skills straight into the database, as if the author had
 * made them, while `read` and `manage` build calls for the model to make. `talk.call` takes one
 * list of calls for each answer of the model and gives back the results in one row. Where a change
 * waits for consent, `talk.decide` settles it and the run goes on with `talk.answers`, which must
 * therefore be set first.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { SkillDraft } from '../../../shared/skills/index.ts'
import { beginAgentCommand, setActiveCommandProject } from '../../assistant/record/index.ts'
import { createProject } from '../../novel/index.ts'
import {
  activateSkillForProject,
  createAgentSkill,
  deleteAgentSkill,
  evaluateSkillL1Budget,
  getAgentSkillById,
  listAgentSkills,
  listSkillBindings,
  skillsSubsystem,
  updateAgentSkill,
} from '../../skills/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'
import { parseSkillText } from './package-text.ts'

let talk: ScriptedConversation
let projectId: string
beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    // Shipped skills have to be there before the conversation starts, and the scope below needs
    // the id of the novel, so both are made in this callback.
    projectId = await database.writeTransaction((db) => {
      skillsSubsystem.seedBundledAgentSkills!(db)
      return createProject(db, { title: 'Tides' }).id
    })
    return { scopeType: 'project', projectId }
  })
  // Even so, changes to skills wait for the author in the tests below, while changes to a novel's
  // metadata are saved at once. Tests that want a card for the latter switch to `manual`.
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
})
afterEach(() => talk.end())

/**
 * Its body links to the one reference that it has, so an edit of either text passes the check for
 * dead links unless the test breaks it.
 */
const LETTERS: SkillDraft = {
  name: 'letters',
  description: 'How letters are written.',
  bodyMarkdown: 'First the hand, then [the words](references/words.md).',
  targetAgents: ['writing'],
  references: [{ name: 'words', description: 'What they say.', bodyMarkdown: 'Never the truth.' }],
}
/**
 * Goes past the tools, so nothing written here counts as seen by the model. It also takes texts
 * that the tools would refuse, such as one with a dead link.
 */
const write = (skill: Partial<SkillDraft> = {}) =>
  talk.database.writeTransaction((db) => createAgentSkill(db, { ...LETTERS, ...skill }))
const read = (...names: string[]) => ({ name: 'read_skill', args: { names } })
const manage = (args: object) => ({ name: 'manage_skill', args })

test('the assistant reads a skill and its reference, each once, and again when it has changed', async () => {
  const { id } = await write()
  // Two answers of the model with the same call. The first loads both texts, and the second finds
  // them noted as shown.
  const [first, again] = await talk.call(
    [read('letters', 'letters/words')],
    [read('letters', 'letters/words')],
  )
  expect(first).toMatchObject({
    items: [
      { body: LETTERS.bodyMarkdown, references: [{ name: 'letters/words' }] },
      { body: 'Never the truth.' },
    ],
  })
  // The list of references is told again beside a known skill, as it may have changed while the
  // body did not.
  const { references } = (first!.items as { references: object[] }[])[0]!
  expect(again).toEqual({
    items: [
      { name: 'letters', alreadyLoaded: true, references },
      { name: 'letters/words', alreadyLoaded: true },
    ],
  })
  // The skill itself is already known here, yet the note must still come through, or the model
  // would not learn that "seals" doesn't exist.
  const [missing] = await talk.call([read('letters/seals')])
  expect(missing).toMatchObject({
    items: [{ note: expect.stringContaining('no reference "seals"') as string }],
  })
  // Changes the body of the skill and leaves the reference alone, so only the first of the two
  // gets a new revision.
  await talk.database.writeTransaction((db) =>
    updateAgentSkill(db, { id, bodyMarkdown: 'First the envelope.' }),
  )
  expect((await talk.call([read('letters', 'letters/words')]))[0]).toMatchObject({
    items: [{ body: 'First the envelope.' }, { alreadyLoaded: true }],
  })
})

// Each `read` that comes with a document must work as arguments for `read_document` just as it
// stands, without the test adding anything.
test('a skill that is read as a document leads to its references, and they back to it', async () => {
  await write()
  const open = (args: object) => [{ name: 'read_document', args }]
  const [skill] = await talk.call(open({ kind: 'skill', name: 'letters' }))
  const [words] = skill!.references as { read: object }[]
  const [reference] = await talk.call(open(words!.read))
  expect(reference).toMatchObject({
    content: expect.stringContaining('Never the truth.') as string,
    related: [{ read: { kind: 'skill', name: 'letters' } }],
  })
})

// Each body is 24,000 characters of three bytes, 72,000 bytes in all. One fits into a result and a
// second does not, so the answer holds one whole text and three refusals.
test('four of the longest skills never reach the model in pieces', async () => {
  const names = ['one-', 'two-', 'three-', 'four-']
  for (const name of names) await write({ name, bodyMarkdown: '潮'.repeat(24_000), references: [] })
  const [{ items } = { items: [] }] = await talk.call([read(...names)])
  // The full length proves that the first was not cut, and `undefined` that the others came
  // without even a part of their body.
  expect((items as { body?: string; notLoaded?: string }[]).map(({ body }) => body?.length)).toEqual([
    24_000,
    undefined,
    undefined,
    undefined,
  ])
  // Its author is told of no other as read.
  const told = (await talk.events()).flatMap(({ payload }) => payload.result ?? [])
  // The result in the events is the one for the author. It leaves out the three that were refused,
  // because the model has not read them.
  expect(told).toEqual([{ items: [expect.objectContaining({ name: 'one-' })] }])
})

// A known skill is not free: 20 descriptions of 500 characters at three bytes make 30,000 bytes
// that are told again. Together with the 72,000 of "long" that is too much, though "long" would
// fit alone.
test('what is told anew of a known skill leaves no other in pieces', async () => {
  const references = Array.from({ length: 20 }, (_, place) => ({
    name: `part-${place}`,
    description: '潮'.repeat(500),
    bodyMarkdown: 'Salt.',
  }))
  await write({ references })
  await write({ name: 'long', bodyMarkdown: '潮'.repeat(24_000), references: [] })
  // The first answer makes "letters" known; the second asks for it again, ahead of the long one,
  // so its references take their room first.
  const [, again] = await talk.call([read('letters')], [read('letters', 'long')])
  expect(again).toMatchObject({
    items: [{ alreadyLoaded: true }, { name: 'long', notLoaded: expect.any(String) as string }],
  })
})

// The same call fails before the command is on record and works after it. `canCommand` alone does
// not open the skill to the model.
test('what only its author starts is loaded once they have', async () => {
  await write({ canAutoTrigger: false, canCommand: true })
  expect((await talk.call([read('letters')]))[0]).toMatchObject({ code: 'SKILL_UNAVAILABLE' })
  // Records the command directly, as if the author had typed "/letters", without sending a
  // message.
  await talk.database.writeTransaction((db) => beginAgentCommand(db, talk.sessionId, 'letters'))
  expect((await talk.call([read('letters')]))[0]).toMatchObject({ items: [{ name: 'letters' }] })
})

// Another command is already under way in this conversation. The one typed in the new message must
// still open its skill, rather than be hidden behind the running one.
test('a command that its author types while a novel is being made counts for its own run', async () => {
  await write({ canAutoTrigger: false, canCommand: true })
  await talk.database.writeTransaction((db) => {
    // The command has to begin first, as the project is then set on the active one.
    beginAgentCommand(db, talk.sessionId, 'create-novel')
    setActiveCommandProject(db, talk.sessionId, projectId)
  })
  await talk.send('/letters to his mother', { calls: [read('letters')] }, { text: ['Dear mother'] })
  await talk.settled()
  expect(talk.results()[0]).toMatchObject({ items: [{ body: LETTERS.bodyMarkdown }] })
})

// Two skills share the name "letters", and only the first is taken on by this novel. The list of
// commands, the text that is loaded and the record of the message must all point to that one.
test('in a novel a slash starts the skill that it has taken on, whichever namesake is on elsewhere', async () => {
  const { id: skillId } = await write({ canCommand: true, bodyMarkdown: 'Ours.', references: [] })
  await talk.database.writeTransaction((db) => activateSkillForProject(db, { projectId, skillId }))
  // Its own description tells the two apart in the list of commands, and its body in what the
  // model reads.
  await write({ canCommand: true, bodyMarkdown: 'Theirs.', references: [], description: 'Of others.' })
  // Without this nothing would answer `agentSkillListInvocableCommands` below.
  skillsSubsystem.registerAgentSkillHandlers!(() => talk.database)
  const offered = await talk.ask('agentSkillListInvocableCommands', { scopeType: 'project', projectId })
  expect(offered.find(({ name }) => name === 'letters')).toMatchObject({ description: LETTERS.description })
  await talk.send('/letters to his mother', { calls: [read('letters')] }, { text: ['Dear mother'] })
  await talk.settled()
  expect(talk.results()[0]).toMatchObject({ items: [{ body: 'Ours.' }] })
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  // The message keeps the id rather than just the name, which would fit both skills.
  expect(messages[0]!.commandInvocation).toMatchObject({ skillId })
})

// One change goes through the document, the other through `manage_skill`, and both touch the same
// skill. Neither may undo the other when they are saved after one consent.
test('the assistant changes a skill and its references in one answer', async () => {
  const { id } = await write()
  const [{ items } = { items: [] }] = await talk.call([
    { name: 'list_skills', args: { query: 'letters' } },
    read('letters'),
  ])
  // `manage_skill` points to a skill by the `ref` from the list, while `edit_document` finds it by
  // name.
  const { ref } = (items as { ref: string }[])[0]!
  const edits = [{ oldText: 'First the hand', newText: 'First the seal' }]
  // The whole list is given, with "words" exactly as it is stored. Its text was never read in this
  // conversation, which does no harm here since nothing of it is lost.
  const references = [
    { name: 'words', description: 'What they say.', content: 'Never the truth.' },
    { name: 'seals', description: 'How they look.', content: 'Red.' },
  ]
  await talk.call([
    { name: 'edit_document', args: { kind: 'skill', name: 'letters', edits } },
    manage({ action: 'set_references', ref, references }),
  ])
  talk.answers = [{ text: ['Done.'] }]
  expect(await talk.decide(true)).toBe('completed')
  // Looks at the stored skill: the edited body and both references have to be there together.
  expect(talk.database.read((db) => getAgentSkillById(db, id))).toMatchObject({
    bodyMarkdown: expect.stringContaining('First the seal') as string,
    references: [{ name: 'words' }, { name: 'seals' }],
  })
})

// Two guards follow one another. A skill that changed since it was listed gives `CONFLICT`; after
// that the same call meets `READ_REQUIRED`, until the model has the author's new text before it.
test('a reference that its author has changed is not replaced before the assistant has read it again', async () => {
  const { id } = await write()
  const [{ items } = { items: [] }] = await talk.call([
    { name: 'list_skills', args: { query: 'letters' } },
    read('letters/words'),
  ])
  const { ref } = (items as { ref: string }[])[0]!
  const [words] = LETTERS.references!
  await talk.database.writeTransaction((db) =>
    updateAgentSkill(db, { id, references: [{ ...words!, bodyMarkdown: 'Always the truth.' }] }),
  )
  // The name can be varied, so that the same replacement can be tried under "words" and under
  // "words ".
  const set = (content: string, name = 'words') =>
    manage({
      action: 'set_references',
      ref,
      references: [
        { name, description: 'What they say.', content },
        { name: 'seals', description: 'How they look.', content: 'Red.' },
      ],
    })
  const old = set('Never the truth.')
  expect((await talk.call([old]))[0]).toMatchObject({
    code: 'CONFLICT',
    items: [{ references: [{ name: 'words' }] }],
  })
  // The conflict has already told the model of the new state, so the `ref` is accepted now and the
  // missing read comes to light. A blank after the name must not make "words" pass for a new
  // reference.
  expect(await talk.call([old], [set('Never the truth.', 'words ')])).toMatchObject([
    { code: 'READ_REQUIRED' },
    { code: 'READ_REQUIRED' },
  ])
  // Once the reference is read, the very same call gets as far as the author.
  await talk.call([read('letters/words')], [old])
  expect(await talk.status()).toBe('waiting_user')
  // What it has written itself it need not read.
  talk.answers = [{ calls: [set('Sometimes the truth.')] }]
  // The text has changed through the model's own approved call, so this next replacement needs no
  // read and waits for consent at once.
  expect(await talk.decide(true)).toBe('waiting_user')
})

// A name that fits two skills brings candidates instead of a text. Each of them must open its own
// skill, and lead on to the reference of that skill and not of its namesake.
test('each of two skills of one name can be read as a document, and its references with it', async () => {
  for (const bodyMarkdown of ['One.', 'Two.'])
    await write({ bodyMarkdown, references: [{ ...LETTERS.references![0]!, bodyMarkdown }] })
  const open = (places: object[]) => talk.call(places.map((args) => ({ name: 'read_document', args })))
  // The candidates are used below as arguments without any change.
  const [{ candidates } = {}] = await open([{ kind: 'skill', name: 'letters' }])
  const skills = await open(candidates as object[])
  const words = await open(skills.map(({ references }) => (references as { read: object }[])[0]!.read))
  // The last four characters are the body, "One." or "Two.", without the header before it. Skills
  // and references have to come in the same order.
  for (const texts of [skills, words])
    expect(texts.map(({ content }) => (content as string).slice(-4))).toEqual(['Two.', 'One.'])
})

// Saving a reference must leave the body of its skill as it was. The body is set to other words
// than `LETTERS` has, so one written back from elsewhere would show.
test('the assistant changes a reference, and the text that its author sees stays', async () => {
  const { id } = await write()
  const seen = 'First the seal, then [the words](references/words.md).'
  // Earlier versions kept what was saved on an English page beside the first text.
  await talk.database.writeTransaction((db) =>
    db.prepare('UPDATE agent_skills SET body_markdown_en = ? WHERE id = ?').run(seen, id),
  )
  const edits = [{ oldText: 'Never', newText: 'Always' }]
  await talk.call(
    [read('letters/words')],
    [{ name: 'edit_document', args: { kind: 'skill-reference', name: 'words', edits } }],
  )
  await talk.decide(true)
  // The reference has the new word, and the body is still the one from the column that was set by
  // hand.
  expect(talk.database.read((db) => getAgentSkillById(db, id))).toMatchObject({
    bodyMarkdown: seen,
    references: [{ bodyMarkdown: 'Always the truth.' }],
  })
})

// The name is free when the skill is proposed and taken when it is approved. The check must
// therefore run again on saving, and the author's own skill must come out untouched.
test('a name that its author has given away before agreeing to a new skill is theirs', async () => {
  const salt = { name: 'salt', description: 'Salt.' }
  await talk.call([manage({ ...salt, action: 'create', body: 'The assistant’s.' })])
  const [shown] = (await talk.proposal()).change!.things
  // The card shows description, audience, slash command and body, in this order.
  expect(shown!.fields.map(({ after }) => after)).toEqual(['Salt.', 'writing', '/salt', 'The assistant’s.'])
  await write({ ...salt, bodyMarkdown: 'Mine.', references: [] })
  talk.answers = [{ text: ['Done.'] }]
  await talk.decide(true)
  expect(talk.results().at(-1)).toMatchObject({ code: 'NAME_CONFLICT' })
  const named = talk.database.read((db) => listAgentSkills(db)).filter(({ name }) => name === 'salt')
  // Exactly one skill of the name is left, and it is switched on as the author made it.
  expect(named).toMatchObject([{ enabled: true }])
})

// Covers both sides of `locked`: an edit of the author's skill waits for consent, and one of a
// shipped skill is refused with `READ_ONLY`.
test("an author's skill is a document that the assistant edits with their consent, a shipped one is not", async () => {
  const { id } = await write()
  // The text to replace is a parameter, because the two skills have different words.
  const edit = (name: string, oldText: string) => ({
    name: 'edit_document',
    args: { kind: 'skill', name, edits: [{ oldText, newText: 'Ink' }] },
  })
  // The second answer stops the run to wait for the author, so the third is never played and has
  // no result.
  const [, , locked] = await talk.call(
    [read('letters', 'prose-craft')],
    [edit('letters', 'First the hand')],
    [edit('prose-craft', 'a')],
  )
  expect(locked).toBeUndefined()
  expect(await talk.status()).toBe('waiting_user')
  // A switch is no text: what was approved is written all the same.
  await talk.database.writeTransaction((db) => updateAgentSkill(db, { id, enabled: false }))
  // The run goes on after the consent, and the edit of the shipped skill finally gets its turn.
  talk.answers = [{ calls: [edit('prose-craft', 'a')] }, { text: ['Done.'] }]
  await talk.decide(true)
  expect(talk.results().at(-1)).toMatchObject({ code: 'READ_ONLY' })
  const skill = talk.database.read((db) => getAgentSkillById(db, id))
  expect(skill).toMatchObject({ enabled: false, references: [{ name: 'words' }] })
  // "First the hand" has become "Ink", and the rest of the sentence follows it as before.
  expect(skill!.bodyMarkdown).toContain('Ink, then')
})

// A style made for one novel stays switched off in general and is bound to that novel instead. The
// card has to hold the text of the reference too, as the author agrees to all of it.
test('a style of its own for one novel is shown whole, made once, and taken on at once', async () => {
  const style = {
    action: 'create',
    name: 'salt',
    displayName: 'Salt',
    description: 'Short sentences, no weather.',
    body: 'No weather.',
    projectStyle: true,
    references: [{ name: 'page', description: 'A page.', content: 'It rained. No.' }],
  }
  await talk.call([manage(style)])
  const { change } = await talk.proposal()
  // One entry for the skill and one for its reference. Audience and slash command, which the card
  // of an ordinary new skill shows, are missing here.
  expect(change!.things.map(({ fields }) => fields.map(({ after }) => after))).toEqual([
    ['Short sentences, no weather.', 'No weather.'],
    ['A page.', 'It rained. No.'],
  ])
  // After the consent the model sends the same call again. It must not leave a second "salt"
  // behind.
  talk.answers = [{ calls: [manage(style)] }, { text: ['Done.'] }]
  expect(await talk.decide(true)).toBe('completed')
  const made = talk.database.read((db) => listAgentSkills(db).filter(({ name }) => name === 'salt'))
  expect(made).toMatchObject([{ enabled: false, category: 'style', containsUserProse: true }])
  const bound = talk.database.read((db) => listSkillBindings(db, projectId))
  // The binding points to the skill that was just made, so the author doesn't have to take it on
  // separately.
  expect(bound).toMatchObject([{ resolvedSkillId: made[0]!.id }])
})

// Both texts have a dead link, and each edit mends one of them. If a check looked at both, neither
// could be saved first.
test('links that lead nowhere are mended one text after the other', async () => {
  const [words] = LETTERS.references!
  const dead = 'See [ink](references/ink.md).'
  const { id } = await write({ bodyMarkdown: dead, references: [{ ...words!, bodyMarkdown: dead }] })
  const edits = [{ oldText: dead, newText: 'Blue.' }]
  // The skill goes first while its reference is still broken; then the reference follows. Each
  // round needs its own read and its own consent.
  for (const [kind, name] of [
    ['skill', 'letters'],
    ['skill-reference', 'words'],
  ]) {
    await talk.call(
      [read('letters', 'letters/words')],
      [{ name: 'edit_document', args: { kind, name, edits } }],
    )
    talk.answers = [{ text: ['Done.'] }]
    expect(await talk.decide(true)).toBe('completed')
  }
  expect(talk.database.read((db) => getAgentSkillById(db, id))).toMatchObject({
    bodyMarkdown: 'Blue.',
    references: [{ bodyMarkdown: 'Blue.' }],
  })
})

/**
 * Valid by itself, so that in the cases below only the changed or repeated part is the cause of
 * the refusal.
 */
const PAGE = { name: 'page', description: 'A page.', content: 'It rained.' }
// Each case replaces one part of a valid skill and names the code that must come back at once, as
// the result of the call itself.
test.each([
  ['with a link that leads nowhere', { body: 'See [this](references/none.md).' }, 'MISSING_REFERENCE'],
  ['with the name of another', { name: 'prose-craft' }, 'NAME_CONFLICT'],
  ['with the name of a command', { name: 'compact' }, 'VALIDATION_FAILED'],
  [
    'with a reference that has no file name',
    { references: [PAGE, { ...PAGE, name: 'Page 2' }] },
    'VALIDATION_FAILED',
  ],
  ['with two references of one name', { references: [PAGE, PAGE] }, 'VALIDATION_FAILED'],
])('a skill %s is refused before its author is asked', async (_, part, code) => {
  // `part` is spread last, so that it wins over the valid values before it.
  const skill = { action: 'create', name: 'salt', description: 'Salt.', body: 'Salt.', ...part }
  expect((await talk.call([manage(skill)]))[0]).toMatchObject({ code })
})

// The third case is about the shared budget and not about length: "letters are" gives way to 350
// characters, which makes the description 363 long, still under its limit of 400. To use up the
// budget, the test tries to write 20 more skills of 400 characters each and passes over those that
// are refused.
test.each([
  [
    'skill',
    { name: 'letters' },
    'First the hand',
    'See [ink](references/ink.md)',
    { code: 'MISSING_REFERENCE' },
  ],
  ['skill', { name: 'letters' }, 'description: How', 'about: How', { code: 'VALIDATION_FAILED' }],
  [
    'skill',
    { name: 'letters' },
    'letters are',
    'long '.repeat(70),
    {
      code: 'SKILL_BUDGET',
      issues: [{ message: expect.stringMatching(/^Used \d+, candidate \d+/) as string }],
    },
  ],
  ['skill-reference', { name: 'words' }, 'Never', '[Never](ink.md)', { code: 'MISSING_REFERENCE' }],
])(
  'a %s that could not be saved is refused before its author is asked',
  async (kind, place, oldText, newText, refusal) => {
    await write()
    // What all skills say of themselves has little room left.
    for (let count = 0; count < 20; count++)
      await write({ name: `more-${count}`, description: 'x'.repeat(400), references: [] }).catch(() => {})
    // `place` gives the name, and `kind` decides whether it means the skill or its reference.
    const edit = { kind, ...place, edits: [{ oldText, newText }] }
    const [, refused] = await talk.call(
      [read('letters', 'letters/words')],
      [{ name: 'edit_document', args: edit }],
    )
    expect(refused).toMatchObject(refusal)
  },
)

// A blank text is too little and 24,001 characters are one too many. Both stand in the second
// reference, so the message has to say which of the two is meant.
test.each([' ', '潮'.repeat(24_001)])(
  'of several references the one that is wrong is named',
  async (content) => {
    const references = [PAGE, { ...PAGE, name: 'second', content }]
    const skill = { action: 'create', name: 'salt', description: 'Salt.', body: 'Salt.', references }
    const [refused] = await talk.call([manage(skill)])
    expect(refused).toMatchObject({
      code: 'VALIDATION_FAILED',
      message: expect.stringContaining('second') as string,
    })
  },
)

test('a fault in the header of a skill is told by its line in the whole text', () => {
  const text = '---\ndescription: Salt.\ndescription: Sand.\n---\nDry.'
  expect(() => parseSkillText(text)).toThrow(
    expect.objectContaining({ issues: [expect.objectContaining({ line: 3, column: 1 })] }),
  )
})

// Deleting is held back twice: by a text that changed since the list was made, and by a novel that
// took the skill on while the author was being asked.
test('a skill that is listed can be deleted, but not after it was changed or another novel has taken it on', async () => {
  const { id } = await write()
  const [{ items } = { items: [] }] = await talk.call([{ name: 'list_skills', args: { query: 'letters' } }])
  const [listed] = items as { ref: string; editable: boolean }[]
  expect(listed).toMatchObject({ editable: true, readableByName: true, enabled: true })
  // As an earlier version kept what was saved on an English page.
  await talk.database.writeTransaction((db) =>
    db.prepare("UPDATE agent_skills SET body_markdown_en = 'Changed.' WHERE id = ?").run(id),
  )
  const remove = manage({ action: 'delete', ref: listed!.ref })
  const skill = () => talk.database.read((db) => getAgentSkillById(db, id))
  // The refusal brings the changed text along. After that the same `ref` is good again, and the
  // next call reaches the author.
  expect((await talk.call([remove]))[0]).toMatchObject({ code: 'CONFLICT', items: [{ body: 'Changed.' }] })
  await talk.call([remove])
  // Its author has not seen that a novel would lose it.
  await talk.database.writeTransaction((db) => activateSkillForProject(db, { projectId, skillId: id }))
  // The consent no longer fits what was shown, so nothing is deleted. The model asks again, and
  // this time the card has to name the novel.
  talk.answers = [{ calls: [remove] }, { text: ['Done.'] }]
  await talk.decide(true)
  expect(skill()).not.toBeNull()
  expect((await talk.proposal()).change!.notes).toMatchObject([{ novel: 'Tides' }, { note: 'noWayBack' }])
  await talk.decide(true)
  expect(skill()).toBeNull()
})

/** What stands before the conversation in the latest request. */
const told = () => JSON.stringify(talk.server.requests.at(-1)!.messages[1])

// Follows one conversation through several messages. A bound style stands in the request with its
// text, a skill that only its author starts is missing until the slash, and from then on it stays
// open for later messages.
test('a novel’s requests hold its style in full, and what its author begins with a slash stays the conversation’s', async () => {
  await write({ canAutoTrigger: false, canCommand: true })
  await talk.send('Hello', { text: ['Hi.'] })
  await talk.settled()
  expect(told()).toContain('- prose-craft: ')
  expect(told()).not.toContain('letters')
  await talk.database.writeTransaction((db) =>
    activateSkillForProject(db, { projectId, skillId: 'style-plain-realism' }),
  )
  // A slash alone makes no command: no skill is called "etc", so this is an ordinary message.
  await talk.send('/etc is a folder', { text: ['Yes.'] })
  await talk.settled()
  // The first line of the style is enough to show that its text, and not just its name, is in the
  // request.
  const [line] = talk.database
    .read((db) => getAgentSkillById(db, 'style-plain-realism')!.bodyMarkdown)
    .split('\n')
  expect(told()).toContain(line)

  await talk.send('/letters to his mother', { text: ['Dear mother'] })
  await talk.settled()
  expect(told()).toContain('/letters: load this skill first.')
  // Only the message with "/letters" may carry a command, so "/etc" has left no trace in the list.
  const { messages } = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  expect(messages.map(({ commandInvocation }) => commandInvocation?.slug).filter(Boolean)).toEqual([
    'letters',
  ])
  // A later request lists the skill with its description, which it did not do before the slash.
  expect(told()).toContain(`- letters: ${LETTERS.description}`)
  // This message has no slash, and the skill loads all the same.
  expect((await talk.call([read('letters')]))[0]).toMatchObject({ items: [{ name: 'letters' }] })

  // What is damaged in one run keeps nobody from reading the conversation, or from wording a message anew.
  await talk.database.writeTransaction((db) =>
    db.prepare("UPDATE ai_assistant_runs SET turn_context_json = '{' WHERE turn_sequence = 1").run(),
  )
  // The broken JSON belongs to the first turn. The history must still come back, and longer than
  // before by what was said since.
  const again = await talk.ask('aiAssistantChatHydrate', { threadId: talk.sessionId })
  expect(again.messages.length).toBeGreaterThan(messages.length)
  // Writes the message with the slash anew without it. The command goes with the old message, so
  // the skill is closed again.
  talk.replaceMessageId = messages.find(({ commandInvocation }) => commandInvocation)!.id
  await talk.call([read('letters')])
  expect(talk.results()).toMatchObject([{ code: 'SKILL_UNAVAILABLE' }])
})

// In `auto` mode these changes need no consent, so their results come back at once. "chapter-sync"
// is refused, as not every shipped skill can be taken on by a novel.
test('the assistant lets its novel take on a style and give it up again', async () => {
  const change = (args: object) => ({ name: 'manage_project_metadata', args })
  const readNovel = { name: 'read_project_metadata', args: {} }
  // The metadata is read first, and the two changes follow in answers of their own, so the refusal
  // can't touch the one that was saved.
  const [, done, none] = await talk.call(
    [readNovel],
    [change({ enableSkill: 'style-plain-realism' })],
    [change({ enableSkill: 'chapter-sync' })],
  )
  expect([done, none]).toMatchObject([{ saved: true }, { code: 'SKILL_UNAVAILABLE' }])
  expect((await talk.call([readNovel]))[0]).toMatchObject({
    enabledSkills: [{ skillName: 'style-plain-realism' }],
  })
  await talk.call([change({ disableSkill: 'style-plain-realism' })])
  expect(talk.database.read((db) => listSkillBindings(db, projectId))).toEqual([])
})

// The text of a newly taken style is not in the requests of the running turn. The result must
// therefore tell the model to load it, both when an existing novel takes it on and when a new
// novel is made with it.
test('a style that the assistant gives a novel is loaded before it writes on in the same turn', async () => {
  const enableSkill = 'style-plain-realism'
  const [, taken] = await talk.call(
    [{ name: 'read_project_metadata', args: {} }],
    [{ name: 'manage_project_metadata', args: { enableSkill } }],
  )
  const [line] = talk.database.read((db) => getAgentSkillById(db, enableSkill)!.bodyMarkdown).split('\n')
  expect(told()).not.toContain(line)
  // Used for both tools, so the hint has to be worded alike in `manage_project_metadata` and
  // `create_project`.
  const next = expect.stringContaining(`read_skill: ${enableSkill}`) as string
  expect(taken).toMatchObject({ next })

  await talk.database.writeTransaction((db) =>
    db.prepare("UPDATE ai_assistant_sessions SET scope_type = 'global', project_id = NULL").run(),
  )
  const novel = { title: 'Peaks', genre: 'mystery', style: enableSkill }
  const [made, loaded] = await talk.call([{ name: 'create_project', args: novel }], [read(enableSkill)])
  expect(made).toMatchObject({ next })
  expect(loaded).toMatchObject({ items: [{ body: expect.any(String) as string }] })
})

// The calls use names such as "style-lyrical-flowing", while the card must show the display names.
// The first card also shows what the novel already follows.
test('cards call a style as it is called on the screen of their author', async () => {
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  await talk.database.writeTransaction((db) =>
    activateSkillForProject(db, { projectId, skillId: 'style-plain-realism' }),
  )
  // Reads the last field of the first entry, which is where both cards show the style.
  const shown = async () => (await talk.proposal()).change!.things[0]!.fields.at(-1)
  const enableSkill = 'style-lyrical-flowing'
  await talk.call(
    [{ name: 'read_project_metadata', args: {} }],
    [{ name: 'manage_project_metadata', args: { enableSkill } }],
  )
  expect(await shown()).toMatchObject({ before: 'Plain realism', after: 'Plain realism · Lyrical' })
  talk.answers = [{ text: ['Done.'] }]
  // Refused on purpose, so that the first card is out of the way before the second is asked for.
  await talk.decide(false)

  await talk.database.writeTransaction((db) =>
    db.prepare("UPDATE ai_assistant_sessions SET scope_type = 'global', project_id = NULL").run(),
  )
  const novel = { title: 'Peaks', genre: 'mystery', style: enableSkill }
  await talk.call([{ name: 'create_project', args: novel }])
  expect(await shown()).toMatchObject({ after: 'Lyrical' })
})

// The binding outlives the skill. It gives `null` for the skill and the display name "Letters
// home" instead of the plain name "letters".
test('a novel calls a skill that was deleted by the name that its author knows', async () => {
  skillsSubsystem.registerAgentSkillHandlers!(() => talk.database)
  const { id } = await write({ displayName: 'Letters home' })
  await talk.database.writeTransaction((db) => {
    activateSkillForProject(db, { projectId, skillId: id })
    deleteAgentSkill(db, id)
  })
  const bindings = await talk.ask('agentSkillListBindings', { projectId })
  expect(bindings).toMatchObject([{ skill: null, missingName: 'Letters home' }])
})

// A missing skill is called by its name as long as nothing else has that name. Once the novel
// follows a new "letters", the missing one goes by its id, so that each can still be given up by
// itself.
test('the assistant sees that a skill of its novel is missing on this computer, and can let go of it', async () => {
  const { id } = await write()
  await talk.database.writeTransaction((db) => {
    activateSkillForProject(db, { projectId, skillId: id })
    deleteAgentSkill(db, id)
  })
  const followed = async () =>
    (await talk.call([{ name: 'read_project_metadata', args: {} }]))[0]!.enabledSkills
  expect(await followed()).toEqual([{ skillName: 'letters', isMissing: true }])
  // Its author has written it anew.
  const { id: skillId } = await write()
  await talk.database.writeTransaction((db) => activateSkillForProject(db, { projectId, skillId }))
  expect(await followed()).toEqual([{ skillName: id, isMissing: true }, { skillName: 'letters' }])
  // The id is what the list above gave as `skillName`, so the model can use it as it stands.
  const letGo = { name: 'manage_project_metadata', args: { disableSkill: id } }
  expect((await talk.call([letGo]))[0]).toMatchObject({ saved: true })
  expect(await followed()).toEqual([{ skillName: 'letters' }])
})

// Leaves 500 characters in the budget. One style with a description of 400 fits, and two with 800
// do not, so the second can only come in exchange for the first.
test('a novel is only offered a style that there is room for, if need be in the place of another', async () => {
  const style = { category: 'style', enabled: false, description: 'x'.repeat(400) }
  const { id: skillId } = await write({ ...style, name: 'first' })
  const second = await write({ ...style, name: 'second' })
  await talk.database.writeTransaction((db) => {
    // Measured before the first style is taken on. Both are switched off, so neither is meant to
    // be part of `usedChars` yet.
    const { usedChars, budgetChars } = evaluateSkillL1Budget(db, { agent: 'writing', candidateChars: 0 })
    // Room for one of the two.
    db.prepare("UPDATE agent_skills SET description = description || ? WHERE name = 'prose-craft'").run(
      'x'.repeat(budgetChars - usedChars - 500),
    )
    activateSkillForProject(db, { projectId, skillId })
  })
  await talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'manual' })
  const change = (args: object) => [{ name: 'manage_project_metadata', args }]
  // Enabling alone is refused at once. The exchange in the last answer waits for the author, so it
  // is settled by the `decide` below.
  const [, refused] = await talk.call(
    [{ name: 'read_project_metadata', args: {} }],
    change({ enableSkill: 'second' }),
    change({ enableSkill: 'second', disableSkill: 'first' }),
  )
  expect(refused).toMatchObject({ code: 'SKILL_UNAVAILABLE' })
  talk.answers = [{ text: ['Done.'] }]
  expect(await talk.decide(true)).toBe('completed')
  const bound = talk.database.read((db) => listSkillBindings(db, projectId))
  expect(bound).toMatchObject([{ resolvedSkillId: second.id }])
})

// A cursor belongs to the list as it was when the page was given. With one item a page, the second
// must differ from the first; after a new skill is written, the old cursor is refused rather than
// skipping or repeating an entry.
test('a list of skills goes on where it ended, unless it has changed', async () => {
  const list = (args: object) => talk.call([{ name: 'list_skills', args: { ...args, limit: 1 } }])
  const [first] = await list({})
  const [second] = await list({ cursor: first!.nextCursor })
  expect(second).toMatchObject({ items: [expect.anything()] })
  expect(second!.items).not.toEqual(first!.items)
  await write()
  expect(await list({ cursor: first!.nextCursor })).toMatchObject([{ code: 'STALE_CURSOR' }])
})

// The limits that the model is told must be those that a write is checked against. The header
// differs, 400 against 800 characters, while the body may hold 24,000 in both.
test.each([
  ['skill', 400],
  ['skill-reference', 800],
])('a %s tells what its header and its text can hold', async (name, maxLength) => {
  const format = { kind: 'format', name, section: 'schema' }
  // The schema comes as text in `content`, so it has to be parsed before it can be compared.
  const [schema] = await talk.call([{ name: 'read_document', args: format }])
  expect(JSON.parse(schema!.content as string)).toMatchObject({
    frontmatter: { required: ['description'], properties: { description: { maxLength } } },
    body: { maxLength: 24_000 },
  })
})

// Two styles of 24,000 characters are bound, and only one of them fits into the request. The other
// must be marked for the author and named to the model, which then loads it itself.
test('a novel says which of its styles have no room in a request, and the assistant is told to load them', async () => {
  skillsSubsystem.registerAgentSkillHandlers!(() => talk.database)
  for (const name of ['first', 'second']) {
    const { id } = await write({ name, category: 'style', bodyMarkdown: '潮'.repeat(24_000), references: [] })
    await talk.database.writeTransaction((db) => activateSkillForProject(db, { projectId, skillId: id }))
  }
  const bindings = await talk.ask('agentSkillListBindings', { projectId })
  const leftOut = bindings.filter(({ isTooLong }) => isTooLong).map(({ skill }) => skill?.name)
  // Exactly one is left out. Which one is up to the bindings, so the test takes its name from
  // there instead of assuming it.
  expect(leftOut).toHaveLength(1)
  const loaded = { items: [{ name: leftOut[0], body: expect.any(String) as string }] }
  expect(await talk.call([read(leftOut[0]!)])).toMatchObject([loaded])
  expect(JSON.stringify(talk.server.requests.at(-1))).toContain(`read_skill: ${leftOut[0]}`)

  // A conversation outside of novels goes on writing the one that it has made.
  await talk.database.writeTransaction((db) => {
    db.prepare("UPDATE ai_assistant_sessions SET scope_type = 'global', project_id = NULL").run()
    // Forgets what was shown before; otherwise the read below would answer `alreadyLoaded` without
    // a body.
    db.prepare('DELETE FROM agent_shown_texts').run()
    beginAgentCommand(db, talk.sessionId, 'create-novel')
    // The novel now comes from the running command and no longer from the scope of the session,
    // and its two bound styles must still be found.
    setActiveCommandProject(db, talk.sessionId, projectId)
  })
  const followed = { name: 'list_skills', args: { scope: 'bound' } }
  expect(await talk.call([read(leftOut[0]!)], [followed])).toMatchObject([
    loaded,
    { items: [{ boundToProject: true }, { boundToProject: true }] },
  ])
  expect(JSON.stringify(talk.server.requests.at(-1))).toContain(`read_skill: ${leftOut[0]}`)
})

/*
 * Exercises how skills are stored, shipped, bound to novels, sent between devices and withdrawn
 * from the marketplace, against real databases instead of mocks. `db` is the device at hand and is
 * made anew before each test; where a second device is needed, `other` stands for it, and `send`
 * carries single rows from `db` to it, so that a test decides what arrives and when. States that
 * the skill functions would not produce by themselves are written straight into the tables with
 * SQL.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { MarketplaceSkillDetail, SkillDraft } from '../../shared/skills/index.ts'
import { createProject, deleteProject } from '../novel/index.ts'
import { type Connection, createEmptyAccountDatabase } from '../runtime/index.ts'
import { patchAppPreferences } from '../shell/index.ts'
import { bindVaultOwner, type EntityPayload, snapshotEntityPayload } from '../sync/outbox/index.ts'
import {
  activateSkillForProject,
  countProjectsBoundToSkill,
  createAgentSkill,
  deactivateSkillForProject,
  deleteAgentSkill,
  getAgentSkillById,
  joinSkillReferences,
  listAgentSkills,
  listSkillBindings,
  projectUserSkillContent,
  resolveSkillRowIdForAgent,
  resolveTurnSkills,
  updateAgentSkill,
} from './index.ts'
import { applyMarketplaceTakedowns, installMarketplaceSkill } from './marketplace/installed-skills.ts'
import {
  hasShippedSkills,
  restoreBuiltInAgentSkill,
  seedBundledAgentSkills,
  seedSkill,
} from './shipped/seed-skills.ts'
import { findBundledAgentSkill } from './shipped/shipped-skills.ts'

/**
 * Helpers such as `send` read this variable when they are called, so they work on the database of
 * the running test.
 */
let db: Connection
beforeEach(() => {
  db = createEmptyAccountDatabase()
})

/**
 * The smallest draft that is accepted. Tests spread it and override what they are about; switches
 * that it leaves out take their defaults, and a skill made from it starts enabled.
 */
const LETTERS: SkillDraft = {
  name: 'letters',
  description: 'How letters are written.',
  bodyMarkdown: 'First the hand, then the words.',
  targetAgents: ['writing'],
}
const reference = (name: string) => ({ name, description: 'More.', bodyMarkdown: `About ${name}.` })

test('every shipped skill is there in both languages, styles wait for a novel, and no later start or version touches their switches', () => {
  expect(hasShippedSkills(db)).toBe(false)
  seedBundledAgentSkills(db)
  expect(hasShippedSkills(db)).toBe(true)
  const skills = listAgentSkills(db, 'en-US')
  expect(skills).toHaveLength(18)
  for (const { id, displayName, category, enabled } of skills) {
    expect(displayName).toMatch(/^[A-Z]/)
    expect(enabled).toBe(category !== 'style')
    const chinese = getAgentSkillById(db, id, 'zh-CN')!
    const english = getAgentSkillById(db, id, 'en-US')!
    // Without the `m` flag both alternatives look at the start of the whole text: a body that
    // begins with three dashes still carries its header, and the other alternative catches a body
    // with nothing in it.
    for (const part of [english, ...english.references]) expect(part.bodyMarkdown).not.toMatch(/^---|^$/)
    expect(chinese.bodyMarkdown).not.toBe(english.bodyMarkdown)
    // Korean has a name and a description of its own but no body, so the body falls back to the
    // English one.
    expect(getAgentSkillById(db, id, 'ko-KR')).toMatchObject({
      displayName: expect.stringMatching(/\p{Script=Hangul}/u),
      description: expect.stringMatching(/\p{Script=Hangul}/u),
      bodyMarkdown: english.bodyMarkdown,
    })
  }
  // Seeding again stands for the next start of the program. It must not bring back the default of
  // a switch that the author has turned.
  updateAgentSkill(db, { id: 'prose-craft', enabled: false })
  seedBundledAgentSkills(db)
  expect(getAgentSkillById(db, 'prose-craft')!.enabled).toBe(false)
})

// Two names are taken before seeding, to show both outcomes: for `prose-craft` the author's skill
// stays on and the shipped one comes in switched off, while `chapter-sync` is always on and
// switches its namesake off.
test("a shipped skill never pushes aside the author's own of that name, unless it is always on", () => {
  const own = createAgentSkill(db, { ...LETTERS, name: 'prose-craft' })
  const rules = createAgentSkill(db, { ...LETTERS, name: 'chapter-sync' })
  seedBundledAgentSkills(db)
  const isOn = (id: string) => getAgentSkillById(db, id)!.enabled
  expect([isOn(own.id), isOn('prose-craft'), isOn(rules.id), isOn('chapter-sync')]).toEqual([
    true,
    false,
    false,
    true,
  ])
  // Restoring brings the skill back but does not hand it the name, which the author's own skill
  // still holds.
  expect(restoreBuiltInAgentSkill(db, 'prose-craft').enabled).toBe(false)
  // Matches the refusal by a part of its Chinese message, the one that
  // `assertNameSlotNotLockedByProtected` throws.
  expect(() => updateAgentSkill(db, { id: rules.id, enabled: true })).toThrow('始终开启')
})

test('a new version brings new texts, but not where an author has changed them', () => {
  const shipped = findBundledAgentSkill('prose-craft')!
  seedSkill(db, shipped)
  // Changes the Chinese body alone and goes round `updateAgentSkill`, which would make the text
  // one for both languages. The English body stays as shipped.
  db.prepare("UPDATE agent_skills SET body_markdown = 'Mine.' WHERE id = 'prose-craft'").run()
  const newer = { description: 'Newer.', body: 'Newer.' }
  seedSkill(db, { ...shipped, chinese: newer, english: newer, references: [] })
  const { bodyMarkdown, references } = getAgentSkillById(db, 'prose-craft')!
  // Changes are judged text by text: the edited Chinese body is kept, while the references, which
  // nobody touched, follow the new version down to an empty list. The English body below moves on
  // too.
  expect([bodyMarkdown, references]).toEqual(['Mine.', []])
  expect(getAgentSkillById(db, 'prose-craft', 'en-US')!.bodyMarkdown).toBe('Newer.')
})

test('a shipped skill that comes no longer leaves behind what its author has made of it', () => {
  const shipped = findBundledAgentSkill('story-architect')!
  // Seeds one shipped text under two names that the later full seeding does not bring, so both
  // count as skills that are no longer shipped. The first stays untouched and the second gets an
  // edit and a novel.
  for (const name of ['hosted-serial', 'novel-pitch']) seedSkill(db, { ...shipped, name })
  const projectId = createProject(db, { title: 'Tides' }).id
  activateSkillForProject(db, { projectId, skillId: 'novel-pitch' })
  db.prepare("UPDATE agent_skills SET body_markdown_en = 'Mine.' WHERE id = 'novel-pitch'").run()
  seedBundledAgentSkills(db)
  const own = listAgentSkills(db).filter(({ source }) => source === 'user')
  // The edited skill lives on as the author's own, under its old name and still enabled. It has a
  // new id, which is why the next checks take the id from the list.
  expect(own).toMatchObject([{ name: 'novel-pitch', enabled: true }])
  expect(getAgentSkillById(db, own[0]!.id, 'en-US')).toMatchObject({
    bodyMarkdown: 'Mine.',
    references: shipped.references.map(({ name }) => ({ name })),
  })
  // The novel's binding was made for the old id and must now lead to the author's copy, or the
  // novel would lose the skill.
  expect(listSkillBindings(db, projectId)).toMatchObject([{ resolvedSkillId: own[0]!.id }])
  expect(listAgentSkills(db).some(({ name }) => name === 'hosted-serial')).toBe(false)
})

// Each row holds the end of the test's title, the one thing wrong with the draft, and a part of
// the expected message. The long reference has 24001 characters, one more than a body may have.
test.each<[string, Partial<SkillDraft>, string]>([
  ['whose name is no slug', { name: 'My letters' }, 'lowercase slug'],
  ['with the name of a command', { name: 'compact' }, '保留名称'],
  ['that nothing starts', { canAutoTrigger: false }, '触发方式'],
  ['without a text', { bodyMarkdown: ' ' }, 'content is required'],
  [
    'with a reference too long to be loaded',
    { references: [{ ...reference('ink'), bodyMarkdown: '字'.repeat(24_001) }] },
    '24000 characters',
  ],
  ['with two references of one name', { references: [reference('ink'), reference('ink')] }, 'Duplicate'],
])('a skill %s is refused, and nothing of it is kept', (_, part, message) => {
  expect(() => createAgentSkill(db, { ...LETTERS, ...part })).toThrow(message)
  expect(listAgentSkills(db)).toEqual([])
  // The outbox is checked as well as the list, since an operation left there would tell other
  // devices of a skill that was refused.
  expect(db.prepare('SELECT count(*) FROM sync_operations').pluck().get()).toBe(0)
})

test('the same request twice makes one skill', () => {
  // The id given by the caller is what makes the second call a repetition. Without it two skills
  // of one name would be made, as the test on namesakes does.
  createAgentSkill(db, LETTERS, { id: 'one' })
  createAgentSkill(db, LETTERS, { id: 'one' })
  expect(listAgentSkills(db)).toHaveLength(1)
})

// `textHash` covers texts but not switches. So the hash from the creation is still good after
// `enabled` has changed, and goes stale with the first new body; the second save that brings it is
// turned down with a conflict.
test('whoever saves over texts that somebody else has changed meanwhile hears of them, and a switch is no text', () => {
  const { id, textHash } = createAgentSkill(db, LETTERS)
  updateAgentSkill(db, { id, enabled: false })
  updateAgentSkill(db, { id, textHash, bodyMarkdown: 'The envelope first.' })
  const late = () => updateAgentSkill(db, { id, textHash, bodyMarkdown: 'The stamp first.' })
  expect(late).toThrow(expect.objectContaining({ code: 'CONFLICT' }))
  expect(getAgentSkillById(db, id)).toMatchObject({ bodyMarkdown: 'The envelope first.', enabled: false })
})

// The author edits the description while looking at the English page. The English body they saw is
// then written for Chinese as well, so that the new description does not end up beside a text they
// never had before them.
test('what an author saves is the one text in every language, with the rest of what they saw', () => {
  const { id } = createAgentSkill(db, LETTERS)
  db.prepare("UPDATE agent_skills SET body_markdown_en = 'English.', description_en = 'In English.'").run()
  updateAgentSkill(db, { id, description: 'New.', locale: 'en-US' })
  for (const locale of ['zh-CN', 'en-US'] as const)
    expect(getAgentSkillById(db, id, locale)).toMatchObject({ description: 'New.', bodyMarkdown: 'English.' })
})

test('what all skills say of themselves has a limit', () => {
  const long = { description: 'x'.repeat(400), targetAgents: ['writing' as const] }
  // Nineteen descriptions of 400 characters, 7600 in all, still fit. One more would make 8000 and
  // is refused, unless it comes in switched off, since a skill that is off takes nothing from the
  // budget.
  for (let count = 0; count < 19; count++) createAgentSkill(db, { ...LETTERS, ...long, name: `s${count}-` })
  expect(() => createAgentSkill(db, { ...LETTERS, ...long, name: 'last' })).toThrow('预算已满')
  expect(createAgentSkill(db, { ...LETTERS, ...long, name: 'last', enabled: false }).enabled).toBe(false)
})

/** Hands copies to another device, in the order in which they are given. */
function send(to: Connection, copies: readonly ['skill' | 'reference', string][]): void {
  for (const [kind, id] of copies) {
    const table = kind === 'skill' ? 'user_skill_contents' : 'user_skill_reference_contents'
    // Always reads from `db`, as it is at this moment: a copy sent again after an edit or a
    // deletion carries the new state.
    const row = snapshotEntityPayload(db, table, id) as EntityPayload
    const hash = db.prepare(`SELECT content_hash FROM ${table} WHERE id = ?`).pluck().get(id)
    const columns = Object.keys(row)
    // The column list comes from the snapshot's own keys, so it follows the table. Replacing an
    // existing row lets a test send the same copy twice.
    to.prepare(
      `INSERT OR REPLACE INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((name) => `@${name}`).join(', ')})`,
    ).run({ ...row, content_hash: hash })
    // Storing the row is not enough. This call brings it into the tables that the skill lists
    // read, once the parts belonging together are there.
    projectUserSkillContent(to, table, id)
  }
}

test('a skill reaches another device whole, switched off, in whatever order its parts arrive', () => {
  const { id } = createAgentSkill(db, { ...LETTERS, references: [reference('ink'), reference('paper')] })
  const parts = db
    .prepare('SELECT id FROM agent_skill_references ORDER BY position')
    .pluck()
    .all() as string[]
  const copies = [
    ['skill', id],
    ['reference', parts[0]!],
    ['reference', parts[1]!],
  ] as ['skill' | 'reference', string][]
  // Each row is an order of places in `copies`: `[2, 0, 1]` sends the reference `paper`, then the
  // skill, then `ink`. After two of three parts nothing may be listed yet, whichever part is
  // lacking.
  for (const order of [
    [0, 1, 2],
    [2, 0, 1],
    [1, 2, 0],
  ]) {
    const other = createEmptyAccountDatabase()
    const [first, second, third] = order.map((place) => copies[place]!)
    send(other, [first!, second!])
    expect(listAgentSkills(other)).toEqual([])
    send(other, [third!])
    expect(getAgentSkillById(other, id)).toMatchObject({
      enabled: false,
      bodyMarkdown: LETTERS.bodyMarkdown,
      references: [{ name: 'ink' }, { name: 'paper' }],
    })
    // Switches belong to the device. The skill arrives off, is turned on here, and a repeated copy
    // of its content must not turn it off again.
    updateAgentSkill(other, { id, enabled: true })
    send(other, [copies[0]!])
    expect(getAgentSkillById(other, id)!.enabled).toBe(true)
  }
  const other = createEmptyAccountDatabase()
  send(other, copies)
  // The deleted rows remain in `db` and can still be sent, which is how the other device learns of
  // the deletion. The id stays used up: creating a skill with it again is refused.
  deleteAgentSkill(db, id)
  send(other, copies)
  expect(listAgentSkills(other)).toEqual([])
  expect(() => createAgentSkill(db, LETTERS, { id })).toThrow('copied to a new skill')
})

describe('a skill whose next version has arrived only in part', () => {
  let id: string
  let other: Connection
  // Finds the id by name in the table that is synced. It also finds a reference that was deleted,
  // which the last test here needs.
  const partOf = (name: string) =>
    db.prepare('SELECT id FROM user_skill_reference_contents WHERE name = ?').pluck().get(name) as string
  beforeEach(() => {
    ;({ id } = createAgentSkill(db, { ...LETTERS, references: [reference('ink')] }))
    other = createEmptyAccountDatabase()
    // Gives the second device an owner and turns its sync on, so that its own edits take the path
    // of a device that sends changes too.
    bindVaultOwner(other, 'mei')
    patchAppPreferences(other, { cloudSyncEnabled: true })
    send(other, [
      ['skill', id],
      ['reference', partOf('ink')],
    ])
  })

  test('can be switched on, but gets no other texts before the rest has come', () => {
    const references = [reference('ink'), reference('wax')]
    updateAgentSkill(db, { id, bodyMarkdown: 'First the seal.', references })
    // The skill's new content names `wax`, which has not been sent, so `other` knows of a version
    // it cannot show whole.
    send(other, [['skill', id]])
    updateAgentSkill(other, { id, enabled: true })
    const write = () => updateAgentSkill(other, { id, description: 'For letters.' })
    expect(write).toThrow(expect.objectContaining({ code: 'CONFLICT' }))
    // Neither the switch nor the refused edit may touch the content row. If it differed from the
    // one in `db`, a half-received version would count as an edit made here.
    const copies = [db, other].map((each) => snapshotEntityPayload(each, 'user_skill_contents', id))
    expect(copies[1]).toEqual(copies[0])
    send(other, [['reference', partOf('wax')]])
    const whole = { enabled: true, bodyMarkdown: 'First the seal.', references }
    expect(getAgentSkillById(other, id)).toMatchObject(whole)
    // The very call that was refused succeeds now that `wax` is there, and it keeps the switch,
    // the new body and both references.
    expect(write()).toMatchObject(whole)
  })

  // Here `wax` arrives ahead of the skill content that names it, so the author on `other` still
  // sees `ink` alone. Saving an empty list removes what they saw; `wax` must survive, since they
  // could not have meant it.
  test('loses no reference but those that were removed here', () => {
    updateAgentSkill(db, { id, references: [reference('ink'), reference('wax')] })
    send(other, [['reference', partOf('wax')]])
    updateAgentSkill(other, { id, references: [] })
    const living = other.prepare('SELECT name FROM user_skill_reference_contents WHERE deleted_at IS NULL')
    expect(living.pluck().all()).toEqual(['wax'])
  })

  // The opposite gap: the deletion of `ink` arrives, but the skill content on `other` still lists
  // it. That must block neither the switch nor the deletion.
  test('can be switched and deleted while it still names a reference that is gone', () => {
    updateAgentSkill(db, { id, references: [] })
    send(other, [['reference', partOf('ink')]])
    expect(updateAgentSkill(other, { id, enabled: true }).enabled).toBe(true)
    deleteAgentSkill(other, id)
    expect(listAgentSkills(other)).toEqual([])
  })
})

test('references to which two computers have given one name get names of their own, however long that is', () => {
  const [long, longer] = ['x'.repeat(62), 'x'.repeat(63)] as const
  // `ink-2` is taken from the start, so the second `ink` has to go on to `ink-3`.
  const given = [long, 'ink', longer, 'ink-2']
  const { id } = createAgentSkill(db, { ...LETTERS, references: given.map(reference) })
  const { position: _, ...copy } = snapshotEntityPayload(
    db,
    'user_skill_reference_contents',
    db.prepare("SELECT id FROM agent_skill_references WHERE name = 'ink'").pluck().get() as string,
  )!
  const columns = Object.keys(copy)
  // Places 10 to 12 put the newcomers behind the four references that are there, which keep their
  // names. The position is taken out of the copy above because each row gets its own.
  for (const [place, name] of [long, 'ink', longer].entries())
    db.prepare(
      `INSERT INTO user_skill_reference_contents (${columns.join(', ')}, position)
       VALUES (${columns.map((column) => `@${column}`).join(', ')}, ${10 + place})`,
    ).run({ ...copy, id: `other ${place}`, name })
  joinSkillReferences(db)
  const names = getAgentSkillById(db, id)!.references.map(({ name }) => name)
  // Long names are cut to make room for the number: 61 characters and `-2` make 63. Both long
  // names shrink to the same 61 letters, so the second of them gets `-3`.
  expect(names).toEqual([...given, `${'x'.repeat(61)}-2`, 'ink-3', `${'x'.repeat(61)}-3`])
  // Joining again must change nothing, or devices that repeat it would keep renaming each other's
  // references.
  joinSkillReferences(db)
  expect(getAgentSkillById(db, id)!.references.map(({ name }) => name)).toEqual(names)
})

// The description is given but equal to the stored one, and `enabled` is local, so no operation is
// added to the outbox.
test('saving the same texts again sends nothing', () => {
  const { id } = createAgentSkill(db, { ...LETTERS, references: [reference('ink')] })
  const sent = () => db.prepare('SELECT count(*) FROM sync_operations').pluck().get()
  const before = sent()
  updateAgentSkill(db, { id, description: LETTERS.description, enabled: false })
  expect(sent()).toBe(before)
})

test('a novel takes on a style, changes it for another, and the assistant gets its whole text', () => {
  seedBundledAgentSkills(db)
  const projectId = createProject(db, { title: 'Tides', language: 'en-US' }).id
  const bind = (skillId: string, replaceBindingIds?: string[]) =>
    activateSkillForProject(db, { projectId, skillId, ...(replaceBindingIds && { replaceBindingIds }) })
  const first = bind('style-plain-realism')
  // Binding the same style twice answers with the same binding instead of adding a second one.
  expect(bind('style-plain-realism')).toEqual(first)
  expect(bind('chapter-sync')).toEqual({ ok: false, reason: 'not_bindable' })
  const bindingId = first.ok ? first.bindingId : ''
  // A refused skill must not cost the novel the style it was to replace.
  expect(bind('story-architect', [bindingId])).toEqual({ ok: false, reason: 'not_bindable' })
  expect(bind('style-lyrical-flowing', [bindingId])).toMatchObject({ ok: true })

  // The turn is in Chinese but the novel is in English, and the style's body comes in the novel's
  // language. The style it replaced is gone from the turn.
  const turn = resolveTurnSkills(db, { agent: 'writing', language: 'zh-CN', projectId })
  expect(turn.styles).toEqual([
    {
      name: 'style-lyrical-flowing',
      body: getAgentSkillById(db, 'style-lyrical-flowing', 'en-US')!.bodyMarkdown,
    },
  ])
  expect(turn.advertised.map(({ name }) => name)).toContain('style-lyrical-flowing')
  // The style is off by default, so outside the novel it is neither applied nor advertised.
  const elsewhere = resolveTurnSkills(db, { agent: 'writing', language: 'zh-CN', projectId: null })
  expect(elsewhere.styles).toEqual([])
  expect(elsewhere.advertised.map(({ name }) => name)).not.toContain('style-lyrical-flowing')

  // Taking on the first style again revives its old binding, with the same id, and places it last
  // in the list.
  expect(bind('style-plain-realism')).toEqual(first)
  expect(listSkillBindings(db, projectId).at(-1)?.id).toBe(bindingId)
  expect(deactivateSkillForProject(db, { projectId, skillId: 'style-plain-realism' })).toEqual(first)
})

// `deleteProject` moves a novel to the recycle bin. Of two novels with the skill, the one outside
// the bin is counted.
test('a novel in the recycle bin is none that a skill is used in', () => {
  const { id: skillId } = createAgentSkill(db, LETTERS)
  const [tides, peaks] = ['Tides', 'Peaks'].map((title) => createProject(db, { title }).id)
  for (const projectId of [tides!, peaks!]) activateSkillForProject(db, { projectId, skillId })
  deleteProject(db, tides!)
  expect(countProjectsBoundToSkill(db, skillId)).toBe(1)
})

test('in its novel a skill that was taken on answers before its namesakes', () => {
  const everywhere = createAgentSkill(db, { ...LETTERS, canCommand: true })
  // May share the name because it is switched off. It is reached through a binding alone, and then
  // wins over the skill that is on.
  const { id } = createAgentSkill(db, { ...LETTERS, description: 'To his mother.', enabled: false })
  expect(resolveSkillRowIdForAgent(db, 'letters', 'writing')).toBe(everywhere.id)
  expect(resolveSkillRowIdForAgent(db, 'letters', 'writing', [id])).toBe(id)
  // The name exists, but neither skill is meant for the agent `general`.
  expect(resolveSkillRowIdForAgent(db, 'letters', 'general')).toBe(null)

  const projectId = createProject(db, { title: 'Tides' }).id
  activateSkillForProject(db, { projectId, skillId: id })
  const told = (command?: string) => {
    const turn = { agent: 'writing', language: 'en-US', projectId, invokedCommandSkillId: command } as const
    return resolveTurnSkills(db, turn).advertised.map(({ description }) => description)
  }
  // Of one name a single skill is advertised. By default that is the bound one; a command that
  // starts the other by its id puts that in its place for the turn.
  expect([told(), told(everywhere.id)]).toEqual([['To his mother.'], [LETTERS.description]])
})

describe('a skill whose listing is withdrawn while two computers have it', () => {
  const listing = {
    id: 7,
    slug: 'salt',
    description: 'Dry.',
    bodyMarkdown: 'No adjectives.',
    targetAgents: ['writing'],
    canAutoTrigger: true,
    canCommand: false,
    isStyle: true,
    references: [reference('ink')],
    category: 'user',
    currentVersion: 1,
    authorLabel: 'Mei',
  } as unknown as MarketplaceSkillDetail
  // Overwritten by each `add`, so it holds the novel of the database that was filled last.
  // `follows` must therefore be asked about that database.
  let projectId: string
  const add = (to: Connection) => {
    const { id: skillId } = installMarketplaceSkill(to, listing).installed
    projectId = createProject(to, { title: 'Tides' }).id
    activateSkillForProject(to, { projectId, skillId })
  }
  // Answers the id of the author's own skill that takes the place of the withdrawn one, or
  // undefined when nothing was detached.
  const withdraw = (from: Connection) =>
    applyMarketplaceTakedowns(from, [
      { id: 7, currentVersion: 1, hasUpdate: false, removed: true, takedownReason: 'unshared' },
    ]).detached[0]?.id
  const copiesOf = (from: Connection) =>
    ['user_skill_contents', 'user_skill_reference_contents'].map((table) =>
      from.prepare(`SELECT id, content_hash FROM ${table} WHERE deleted_at IS NULL`).all(),
    )
  const follows = (from: Connection) =>
    listSkillBindings(from, projectId).map(({ resolvedSkillId }) => resolvedSkillId)
  let other: Connection
  beforeEach(() => {
    other = createEmptyAccountDatabase()
    add(db)
    add(other)
  })

  // Nothing is sent between the two. Ids and hashes must come out equal on their own, or a later
  // sync would leave the author with two copies of one skill.
  test('is the same on both, whichever hears of it first', () => {
    withdraw(db)
    withdraw(other)
    expect(copiesOf(other)).toEqual(copiesOf(db))
    expect(copiesOf(db)[1]).toHaveLength(1)
  })

  test('gives way to the one that has arrived, once that is whole', () => {
    const id = withdraw(db)!
    const [part] = copiesOf(db)[1] as { id: string }[]
    send(other, [['skill', id]])
    // The author's copy has arrived without its reference. Until that comes, the marketplace skill
    // stays in use, so the novel is not left with half a skill.
    expect(withdraw(other)).toBeUndefined()
    expect(listAgentSkills(other)).toMatchObject([{ source: 'marketplace', enabled: true }])
    send(other, [['reference', part!.id]])
    // Asking again finishes the exchange with the copy from `db`: one skill remains, and the novel
    // on `other` follows it.
    expect(withdraw(other)).toBe(id)
    expect(listAgentSkills(other)).toMatchObject([{ id, source: 'user', enabled: true }])
    expect(follows(other)).toEqual([id])
  })

  test('is a new one where the author has deleted the first', () => {
    const id = withdraw(db)!
    // A deleted id must not return, so installing and withdrawing the same listing again has to
    // lead to a fresh one.
    deleteAgentSkill(db, id)
    add(db)
    const next = withdraw(db)
    expect(next).not.toBe(id)
    expect(follows(db)).toEqual([next])
  })
})

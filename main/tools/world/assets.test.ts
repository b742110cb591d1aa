/*
 * The tools that change characters, bonds and outline nodes are tested here from the model's call
 * to the stored result. Each test starts with a novel that has the characters Mei and Wren; the
 * scripted model lists them first, and placeholders such as `mei` then stand for the handles in
 * that list. A change either stops at a card, which `decide` answers, or runs at once after
 * `automatic`. Many tests alter the data through `edit` while a card is open or between two
 * answers, and then compare the database with what was approved.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { callOf, resultOf } from '../../../backend/models/index.ts'
import {
  createChapter,
  createOutlineNode,
  createProject,
  listChapters,
  listOutlineNodes,
  placeOfNumber,
  updateOutlineNode,
} from '../../novel/index.ts'
import { type Connection, systemEnv } from '../../runtime/index.ts'
import {
  applyAuthorAssetStateEdits,
  createAsset,
  deleteAsset,
  getAsset,
  listAssets,
  readRelationsAtOrder,
  updateAsset,
} from '../../story/index.ts'
import { ScriptedConversation } from '../scripted-conversation.ts'

/**
 * 5,399 characters, too long to be shown whole in a list or beside another character.
 */
const NOTES = 'She keeps a list of debts. '.repeat(200).trim()

let talk: ScriptedConversation
let projectId: string
/**
 * Filled anew before each test. Functions that use it have to look up the id when they run, since
 * it is empty while the file loads.
 */
const ids: Record<string, string> = {}

beforeEach(async () => {
  talk = await ScriptedConversation.start(async (database) => {
    await database.writeTransaction((db) => {
      projectId = createProject(db, { title: 'Tides' }).id
      // Both are created at time 1, and the update below uses the ordinary clock. That makes Mei
      // the one changed last, on which the positions behind `mei` and `wren` rest.
      for (const name of ['Mei', 'Wren'])
        ids[name] = createAsset(
          db,
          { projectId, type: 'character', name },
          {},
          { ...systemEnv, now: () => 1 },
        ).id
      updateAsset(db, { id: ids.Mei!, supplementarySettings: NOTES })
    })
    return { scopeType: 'project', projectId }
  })
})
afterEach(() => talk.end())

const assets = (action: string, ...items: object[]) => ({
  name: 'manage_assets',
  args: { action, type: 'character', items },
})
/** Mei comes first: she has changed since. */
const LIST = callOf('list_assets', { type: 'character' })
/**
 * Paths into an answer, not handles: they are resolved when the call is made, so a list has to
 * come before any call that uses them.
 */
const [mei, wren] = [resultOf('list_assets.items.0.ref'), resultOf('list_assets.items.1.ref')]
/**
 * The same path under a name for narrowed lists: after a search for "Wren" the first item is Wren.
 */
const found = mei
const DONE = { text: ['Done.'] }

/**
 * Changes data as if from outside the conversation, so the model doesn't know of it.
 */
const edit = <T>(task: (db: Connection) => T) => talk.database.writeTransaction(task)
const asset = (name: string) => talk.database.read((db) => getAsset(db, ids[name]!))
const names = () => talk.database.read((db) => listAssets(db, { projectId }).map(({ name }) => name))
const automatic = () => talk.ask('agentSetSettings', { sessionId: talk.sessionId, approvalMode: 'auto' })
const lastAnswer = () => talk.toolAnswers().at(-1)

test('a fact joins a long setting, and nothing is lost when the author changes the character meanwhile', async () => {
  const notes = `${NOTES}\nShe can't swim.`
  // The new text replaces the whole setting, so the tool may take it only from a model that has
  // seen the old one in full.
  const add = { calls: [assets('update', { ref: mei, supplementarySettings: notes })] }
  await talk.send('She cannot swim.', LIST, add, callOf('read_assets', { ids: [mei, wren] }), add)
  // Continues the queue of the run that `send` has started: the third attempt follows a reading of
  // Mei alone and gets as far as the card.
  talk.answers.push(callOf('read_assets', { ids: [mei] }), add)
  expect(await talk.settled()).toBe('waiting_user')
  // Unread, and read beside others, it was shown only in part.
  expect(talk.toolAnswers().filter((text) => text.includes('READ_REQUIRED'))).toHaveLength(2)
  expect((await talk.proposal()).change).toEqual({
    action: 'update',
    things: [{ kind: 'character', name: 'Mei', fields: [{ field: 'notes', before: NOTES, after: notes }] }],
  })

  // Makes the open card outdated. Approving it then writes nothing: the model gets Mei as she is
  // now, proposes the change again, and a second card waits.
  await edit((db) => updateAsset(db, { id: ids.Mei!, name: 'Mei Lin' }))
  // Set before `decide`, because the run goes on with these answers as soon as the decision is
  // made.
  talk.answers = [add]
  expect(await talk.decide(true)).toBe('waiting_user')
  expect(lastAnswer()).toContain('"name":"Mei Lin"')
  expect(asset('Mei')!.supplementarySettings).toBe(NOTES)
  talk.answers = [DONE]
  expect(await talk.decide(true)).toBe('completed')
  // The author's new name and the added fact are both there, so the second card was applied to the
  // current character.
  expect(asset('Mei')).toMatchObject({ name: 'Mei Lin', supplementarySettings: notes })
})

test('what else somebody is called, and would never do, stays until the model has seen what it replaces', async () => {
  await automatic()
  const known = { aliases: ['The ferrywoman'], taboos: 'Swim.' }
  const typedDetail = { type: 'character', detail: { taboos: known.taboos } } as const
  // Both fields have a value that the list doesn't show in a way that would allow replacing it.
  await edit((db) => updateAsset(db, { id: ids.Mei!, aliases: known.aliases, typedDetail }))
  const aliases = { calls: [assets('update', { ref: mei, aliases: ['The ferrywoman', 'Mei-mei'] })] }
  const taboos = { calls: [assets('update', { ref: mei, detailText: 'Swim, or lie.' })] }
  await talk.send('She never lies.', LIST, aliases, taboos, DONE)
  await talk.settled()
  // The first result belongs to the list and is left out; the two updates were refused separately.
  expect(talk.results(1)).toMatchObject([{ code: 'READ_REQUIRED' }, { code: 'READ_REQUIRED' }])
  expect(asset('Mei')).toMatchObject({ aliases: known.aliases, typedDetail })

  // One reading serves both updates, although the first of them has changed Mei before the second
  // one runs.
  await talk.send('Look first.', callOf('read_assets', { ids: [mei] }), aliases, taboos, DONE)
  await talk.settled()
  expect(asset('Mei')).toMatchObject({
    aliases: ['The ferrywoman', 'Mei-mei'],
    typedDetail: { detail: { taboos: 'Swim, or lie.' } },
  })
})

test('changes of one answer to one character are all written, and one that is outdated takes back its whole batch', async () => {
  await automatic()
  // Three calls that rest on the same list. Each changes Mei or ties a bond to her, and the
  // changes made by the earlier ones must not make the later ones look outdated.
  const changes = [
    assets('update', { ref: mei, importance: 5, aliases: ['The ferrywoman'] }),
    assets('update', { ref: mei, name: 'Mei Lin' }),
    { name: 'manage_asset_relationship', args: { action: 'create', items: [relate] } },
  ]
  // Wren stands first and is up to date, so her renaming would succeed by itself. It has to be
  // undone when the item for Mei fails.
  const batch = assets('update', { ref: wren, name: 'Old Wren' }, { ref: mei, tags: ['ferry'] })
  await talk.send('Go', LIST, { calls: changes }, DONE)
  expect(await talk.settled()).toBe('completed')
  expect(asset('Mei')).toMatchObject({ name: 'Mei Lin', importance: 5, aliases: ['The ferrywoman'] })
  expect(talk.database.read((db) => readRelationsAtOrder(db, projectId, placeOfNumber(1)))).toHaveLength(1)

  // The model isn't shown this change, and its next answer comes without a new list, so what it
  // knows of Mei is outdated.
  await edit((db) => updateAsset(db, { id: ids.Mei!, importance: 1 }))
  await talk.send('Go', { calls: [batch] }, DONE)
  expect(await talk.settled()).toBe('completed')
  expect(lastAnswer()).toContain('CONFLICT')
  // Wren has kept her name: nothing of the batch stayed.
  expect(names().toSorted()).toEqual(['Mei Lin', 'Wren'])
})

test('deleting asks in every mode, and the card says what goes along in which novel', async () => {
  await edit((db) => {
    const other = createProject(db, { title: 'The other shore' }).id
    // Links Wren to a second novel and gives her one state there, so the deletion reaches beyond
    // the novel of this conversation.
    updateAsset(db, { id: ids.Wren!, linkedProjectId: other, linkType: 'linked' })
    const entries = [{ facet: 'place', value: 'on the quay' }]
    applyAuthorAssetStateEdits(db, { projectId: other, assetId: ids.Wren!, entries })
  })
  await automatic()
  await talk.send('Go', callOf('list_assets', { name: 'Wren' }), {
    calls: [assets('delete', { ref: found })],
  })
  // Waits although `automatic` was called: deletion can't be taken back, as the second note on the
  // card says.
  expect(await talk.settled()).toBe('waiting_user')
  expect((await talk.proposal()).change).toMatchObject({
    things: [{ name: 'Wren' }],
    notes: [{ note: 'goesAlong', records: { states: 1 }, novel: 'The other shore' }, { note: 'noWayBack' }],
  })
  talk.answers = [DONE]
  await talk.decide(true)
  expect(names()).toEqual(['Mei'])
})

test('somebody who is known in two novels of one title can be deleted', async () => {
  await edit((db) => {
    // Two novels called "Untitled", with two states in one and one in the other. The title can't
    // tell them apart, so a card or a check that went by title would mix them up.
    for (const facets of [['place', 'mood'], ['place']]) {
      const other = createProject(db, { title: 'Untitled' }).id
      updateAsset(db, { id: ids.Wren!, linkedProjectId: other, linkType: 'linked' })
      const entries = facets.map((facet) => ({ facet, value: 'calm' }))
      applyAuthorAssetStateEdits(db, { projectId: other, assetId: ids.Wren!, entries })
    }
  })
  await talk.send('Go', callOf('list_assets', { name: 'Wren' }), {
    calls: [assets('delete', { ref: found })],
  })
  await talk.settled()
  talk.answers = [DONE]
  await talk.decide(true)
  expect(names()).toEqual(['Mei'])
})

/**
 * Holds placeholders, so it can stand at the top level and be used by tests above and below; their
 * bodies run after the file has loaded.
 */
const relate = { sourceAssetId: mei, targetAssetId: wren, relationType: 'sister of' }
const VOLUME = resultOf('list_outline_nodes.items.0.ref')

// In each row the card is approved after `meanwhile` has changed something it relied on. `refusal`
// is what the model's answer must contain: the new name where something was renamed, otherwise a
// code.
test.each<{
  what: string
  call: { name: string; args: object }
  meanwhile: (db: Connection) => unknown
  refusal: string
}>([
  {
    what: 'a bond with somebody who is called otherwise',
    call: { name: 'manage_asset_relationship', args: { action: 'create', items: [relate] } },
    meanwhile: (db: Connection) => updateAsset(db, { id: ids.Wren!, name: 'Old Wren' }),
    refusal: 'Old Wren',
  },
  {
    what: 'a chapter told through somebody who is gone',
    call: {
      name: 'manage_outline_nodes',
      args: {
        action: 'create',
        kind: 'chapter',
        parentId: VOLUME,
        items: [{ title: 'Rain', povAssetId: wren }],
      },
    },
    meanwhile: (db: Connection) => deleteAsset(db, ids.Wren!),
    refusal: 'OBJECT_UNAVAILABLE',
  },
  {
    what: 'a chapter in a volume that is called otherwise',
    call: {
      name: 'manage_outline_nodes',
      args: { action: 'create', kind: 'chapter', parentId: VOLUME, items: [{ title: 'Rain' }] },
    },
    meanwhile: (db: Connection) =>
      updateOutlineNode(db, listOutlineNodes(db, projectId)[0]!.id, { title: 'Flood' }),
    refusal: 'Flood',
  },
  {
    what: 'the end of somebody of whom more is known',
    call: assets('delete', { ref: wren }),
    // The card was drawn up when Wren had no states. Deleting her now would take along more than
    // the author was shown.
    meanwhile: (db: Connection) =>
      applyAuthorAssetStateEdits(db, {
        projectId,
        assetId: ids.Wren!,
        entries: [{ facet: 'place', value: 'on the quay' }],
      }),
    refusal: 'CONFLICT',
  },
])('nobody has approved $what by now', async ({ call, meanwhile, refusal }) => {
  // Has to exist before the outline is listed, or `VOLUME` would lead nowhere.
  await edit((db) => createOutlineNode(db, { projectId, nodeType: 'volume', title: 'Ebb' }))
  await talk.send('Go', LIST, callOf('list_outline_nodes', {}), { calls: [call] })
  expect(await talk.settled()).toBe('waiting_user')
  await edit(meanwhile)
  // Counts chapters, characters and bonds. It is taken after `meanwhile`, since one row deletes
  // Wren there, and compared again after the approval, which must add or remove nothing.
  const state = () =>
    talk.database.read((db) => [
      listChapters(db, projectId).length,
      listAssets(db, { projectId }).length,
      readRelationsAtOrder(db, projectId, placeOfNumber(1)).length,
    ])
  const before = state()
  talk.answers = [DONE]
  // The run completes instead of stopping again: the model hears the refusal and ends with its
  // text.
  expect(await talk.decide(true)).toBe('completed')
  expect(lastAnswer()).toContain(refusal)
  expect(state()).toEqual(before)
})

test('what a novel has already is not made again, also by a model that repeats itself', async () => {
  await automatic()
  const create = { calls: [assets('create', { name: 'Đức', coreSetting: 'He mends nets.' })] }
  // Differs from the first in the case of a letter outside ASCII, so a comparison that folds ASCII
  // alone would take them for two names. The content differs too, which makes it a duplicate and
  // not a repetition.
  const twin = { calls: [assets('create', { name: 'đức', coreSetting: 'Another.' })] }
  await talk.send('Go', create, create, twin, DONE)
  expect(await talk.settled()).toBe('completed')
  const [first, repeated, refused] = talk.toolAnswers()
  // The repeated call gets the first answer again, with a mark that it was saved before, and
  // creates nothing: Mei, Wren and Đức make three.
  expect(JSON.parse(repeated!)).toEqual({ ...(JSON.parse(first!) as object), alreadySaved: true })
  expect(refused).toContain('DUPLICATE_ASSET')
  expect(names()).toHaveLength(3)
})

test('a name that was given away while the card was open, or by another call of the answer, is not given twice', async () => {
  const create = (name: string, coreSetting: string) => assets('create', { name, coreSetting })
  // One approval covers all three. The first is created, the second then meets the same name in
  // other letters, and the third meets the Tam that was made while the card was open.
  const calls = [create('Elara', 'A stranger.'), create('elara', 'A smuggler.'), create('Tam', 'A boy.')]
  await talk.send('Go', { calls })
  expect(await talk.settled()).toBe('waiting_user')
  await edit((db) => createAsset(db, { projectId, type: 'character', name: 'Tam' }))
  talk.answers = [DONE]
  expect(await talk.decide(true)).toBe('completed')
  expect(names().toSorted()).toEqual(['Elara', 'Mei', 'Tam', 'Wren'])
  expect(talk.toolAnswers().filter((text) => text.includes('DUPLICATE_ASSET'))).toHaveLength(2)

  await automatic()
  // The characters made above may stand first in the list by now, so `mei` and `wren` need not
  // mean Mei and Wren here. Any two will do, since just one may become "Nobody".
  const rename = (ref: object) => assets('update', { ref, name: 'Nobody' })
  await talk.send(
    'Go',
    callOf('list_assets', { name: 'Mei' }),
    callOf('list_assets', { name: 'Wren' }),
    LIST,
    {
      calls: [rename(mei), rename(wren)],
    },
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  expect(names().filter((name) => name === 'Nobody')).toHaveLength(1)
})

test('a bond is made once, holds from the beginning, and its history can be set right', async () => {
  await automatic()
  // Many models have to name every field, and say null where they mean nothing.
  const fields = ['ref', 'sourceAssetId', 'targetAssetId', 'relationType', 'description']
  // Every field is null and the item overrides what it means. A null must count as not given: it
  // may neither fail the call nor empty a stored field.
  const nothing = Object.fromEntries(fields.map((field) => [field, null]))
  const bond = (action: string, item: object) =>
    callOf('manage_asset_relationship', { action, items: [{ ...nothing, ...item }] })
  const ends = { sourceAssetId: mei, targetAssetId: wren }
  const read = callOf('read_assets', { ids: [mei], includeRelationshipHistory: true })
  // The update needs the handle of the bond, and the correction needs that of an entry in its
  // history; hence a reading before each.
  await talk.send(
    'Go',
    LIST,
    bond('create', { ...ends, relationType: 'Friend' }),
    bond('create', { ...ends, relationType: 'friend' }),
    read,
    bond('update', { ref: resultOf('read_assets.items.0.relations.0.ref'), description: 'Since the flood.' }),
    read,
    bond('correct_history', {
      ref: resultOf('read_assets.items.0.relationshipHistory.0.changes.0.ref'),
      relationType: 'rival',
    }),
    DONE,
  )
  expect(await talk.settled()).toBe('completed')
  // Index 0 is the list and 1 the first bond; "friend" is refused because case makes no
  // difference.
  expect(talk.toolAnswers()[2]).toContain('DUPLICATE_RELATION')
  const relations = talk.database.read((db) => readRelationsAtOrder(db, projectId, placeOfNumber(1)))
  // The correction changed the type and left the description from the update in place, although it
  // passed null for it.
  expect(relations).toMatchObject([{ relationType: 'rival', description: 'Since the flood.' }])
})

test('of two characters with one name only that is written at which the author has pointed', async () => {
  await automatic()
  await edit((db) => {
    createChapter(db, { projectId, title: 'Mei' })
    createAsset(db, { projectId, type: 'event', name: 'Mei' })
    const known = { ...systemEnv, now: () => 1 }
    // The alias "mei" is enough to make the name ambiguous, while the chapter and the event called
    // Mei don't count. The clock at 1 keeps this character behind Mei in the list, so `mei` still
    // means her.
    createAsset(db, { projectId, type: 'character', name: 'The other one', aliases: ['mei'] }, {}, known)
  })
  const change = { calls: [assets('update', { ref: mei, importance: 5 })] }
  await talk.send('Mei matters.', LIST, change, DONE)
  expect(await talk.settled()).toBe('completed')
  // Nothing is written; the answer names both candidates so that the model can ask which one is
  // meant.
  expect(lastAnswer()).toMatch(/character \\"Mei\\" of this novel; character \\"The other one\\"/)
  // The reference points by id, and its label is not her present name, so the id alone settles
  // which of the two may be changed.
  talk.references = [{ type: 'asset', projectId, assetId: ids.Mei!, label: 'Mei as she was' }]
  await talk.send('She matters.', change, DONE)
  expect(await talk.settled()).toBe('completed')
  expect(asset('Mei')!.importance).toBe(5)
})

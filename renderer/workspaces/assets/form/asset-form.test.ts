/*
 * Checks the pure steps between an edited asset form and a save: which fields count as changed,
 * how a form takes in what others have stored meanwhile, and how knowledge and state rows are
 * matched with stored ones. Plain objects stand in for records, so nothing is rendered and no
 * bridge is called. `changedFields` serves as the measure in the first three tests: a form is
 * right when comparing it with the one that was opened yields exactly the expected patch.
 */
import { expect, test } from 'vitest'
import type { AssetDetail, ClaimStance, KnowledgeEntry } from '../../../../shared/story/index.ts'
import { type AssetForm, changeKind, changeNovel, createAssetForm, type KnowledgeRow } from './asset-form.ts'
import { catchUp, restoreCaughtUp } from './catch-up.ts'
import { restoreForm } from './kept-forms.ts'
import { changedFields, diffKnowledgeRows } from './save-asset.ts'

/**
 * Every case starts from this one object and also compares with it. The changes must therefore
 * return new forms and leave it as it is, or one case would spoil the next.
 */
const opened: AssetForm = {
  ...createAssetForm('character', 'tides'),
  name: 'Wren',
  tags: ['courier'],
  typedDetail: { type: 'character', detail: { taboos: 'Opens a letter.' } },
  linkedPlotlineIds: ['unsent'],
}

// The last column is the whole patch, so a field that is sent needlessly fails the case. Moving to
// `dunes` empties the plotlines in the form, yet the patch names just the two novels and the link.
// After leaving and coming back to `tides`, `unsent` has to come from `opened`, because the form
// in between has lost it.
test.each<[string, (form: AssetForm) => AssetForm, ReturnType<typeof changedFields>]>([
  ['nothing', (form) => form, {}],
  ['another name', (form) => ({ ...form, aliases: ['Renny'] }), { aliases: ['Renny'] }],
  ['a mended name', (form) => ({ ...form, name: 'Wrenna' }), { name: 'Wrenna' }],
  ['a kind that was tried and left again', (form) => changeKind(changeKind(form, 'rule'), 'character'), {}],
  ['another kind, which it may have been before', (form) => changeKind(form, 'rule'), { type: 'rule' }],
  [
    'another novel',
    (form) => changeNovel(form, opened, 'dunes'),
    { leaveProjectId: 'tides', linkedProjectId: 'dunes', linkType: 'owned' },
  ],
  ['no novel any more', (form) => changeNovel(form, opened, null), { leaveProjectId: 'tides' }],
  [
    'a novel that was left and chosen again',
    (form) => changeNovel(changeNovel(form, opened, null), opened, 'tides'),
    {},
  ],
  [
    'a taboo that is gone',
    (form) => ({ ...form, typedDetail: { type: 'character', detail: { taboos: null } } }),
    { typedDetail: { type: 'character', detail: { taboos: null } } },
  ],
])('a save sends only what was changed: %s', (_, change, sent) => {
  expect(changedFields(opened, change(opened))).toEqual(sent)
})

test('an event has its era again when its novel is chosen again', () => {
  const { typedDetail } = createAssetForm('event', 'tides')
  const detail = { ...typedDetail.detail, eraId: 'flood' }
  const event = { ...createAssetForm('event', 'tides'), typedDetail: { type: 'event', detail } } as AssetForm
  // The event serves as form and as `opened`. `changeNovel` clears the era since it belongs to
  // `tides`; on the way back it reads `flood` from `opened`, not from `left`, where it is already
  // null.
  const left = changeNovel(event, event, 'dunes')
  expect(left.typedDetail.detail).toMatchObject({ eraId: null })
  expect(changedFields(event, changeNovel(left, event, 'tides'))).toEqual({})
})

test('a form catches up with what others have saved, and names the texts that would be lost', () => {
  const before = { ...opened, coreSetting: 'A courier.', supplementarySettings: 'Left-handed.' }
  // Four fields are changed here, and the stored asset differs in some of the same ones. Name and
  // aliases are untouched, so the stored values must win there without showing up as changes of
  // the author.
  const mine: AssetForm = {
    ...before,
    tags: ['keeper'],
    coreSetting: 'A courier. She limps.',
    supplementarySettings: 'Left-handed. Fears water.',
    typedDetail: { type: 'character', detail: { taboos: 'Opens a letter. Lies.' } },
  }
  const stored = {
    ...before,
    name: 'Wrenna',
    aliases: ['The post girl'],
    tags: ['courier', 'spy'],
    coreSetting: 'A spy.',
    supplementarySettings: 'Left-handed. ',
  } as unknown as AssetDetail
  const now = catchUp(before, mine, stored)
  // `supplementarySettings` is missing although both sides differ from it as written: the stored
  // text has gained just a trailing space, and texts are compared trimmed. `coreSetting` was
  // rewritten on both sides, so the other version has to be named.
  expect(now.unseen).toEqual({ coreSetting: 'A spy.' })
  // Tags are joined word by word. `courier` goes because the author took it out, `spy` stays
  // because it is new in the store, and `keeper` follows as the author's own.
  expect(changedFields(now.opened, now.form)).toEqual({
    tags: ['spy', 'keeper'],
    coreSetting: mine.coreSetting,
    supplementarySettings: mine.supplementarySettings,
    typedDetail: mine.typedDetail,
  })
  // Whoever has seen them may replace them.
  expect(catchUp(now.opened, now.form, stored).unseen).toEqual({})

  // The same holds for what was kept when the program ended, and is found again later.
  const kept = { keptAt: 0, changes: { coreSetting: mine.coreSetting, tags: mine.tags }, before }
  // `before` puts `A courier.` back as the text the author started from. Compared with
  // `now.opened`, which already holds `A spy.`, the stored text would not count as news.
  const restored = restoreCaughtUp(now.opened, kept, stored)
  expect(restored.unseen).toEqual({ coreSetting: 'A spy.' })
  expect(restored.form).toMatchObject({ name: 'Wrenna', tags: ['spy', 'keeper'] })
})

test('knowledge that somebody else has deleted is written anew only where the author has changed it', () => {
  // The stored entry has nothing but an id, so the fact of a row differs from the stored one
  // unless a case says otherwise, and the row counts as changed.
  const row = (id: string, part: Partial<KnowledgeRow> = {}): KnowledgeRow => ({
    key: id,
    fact: id,
    stance: 'believes',
    learnedChapterId: null,
    stored: { id } as KnowledgeEntry,
    removed: false,
    ...part,
  })
  const changed = [
    row('blanked', { fact: ' ' }),
    row('removed', { removed: true }),
    row('reworded'),
    row('gone'),
    row('gone and removed', { removed: true }),
    row('new', { stored: null }),
    row('new and blank', { stored: null, fact: '' }),
  ]
  // The ids that still exist. `gone` and `gone and removed` have a stored entry but are absent
  // here, which is how a deletion by somebody else looks.
  const live = ['blanked', 'removed', 'reworded'].map((id) => ({ id }) as KnowledgeEntry)
  const { deleted, updated, created } = diffKnowledgeRows(changed, live)
  // Blanking a fact deletes it just as removing the row does. `gone and removed` is not listed, as
  // there is nothing left to delete.
  expect(deleted).toEqual(['blanked', 'removed'])
  expect(updated.map(({ id }) => id)).toEqual(['reworded'])
  // `gone` is created because its entry can't be updated any more, while a new row without a fact
  // is dropped.
  expect(created.map(({ key }) => key)).toEqual(['gone', 'new'])
})

// In the first case the record of chapter 1 moves to 2 and that of 2 to 3. Moving 1 first would
// overwrite the other, so 2 has to make room. In the second case either order of two plain moves
// loses a record.
test.each([
  ['one moves to where the other was', ['2', '3']],
  ['they change places', ['2', '1']],
])('of two records of one fact none is lost when %s', (_, [first, second]) => {
  const entry = (stance: ClaimStance, learnedChapterId: string) =>
    ({ id: learnedChapterId, fact: 'The gate is shut', stance, learnedChapterId }) as KnowledgeEntry
  const live = [entry('suspects', '1'), entry('believes', '2')]
  const rows = live.map((stored, index) => ({
    ...stored,
    key: stored.id,
    learnedChapterId: [first, second][index]!,
    stored,
    removed: false,
  }))
  const { deleted, updated, created } = diffKnowledgeRows(rows, live)
  // The ledger has one record for each chapter.
  const ledger = new Map(live.map(({ id, stance }) => [id, stance]))
  // The three lists are applied as deletions, updates, creations, and the updates in the order
  // they are returned. That order is part of what is tested.
  for (const id of deleted) ledger.delete(id)
  for (const { id, row } of updated) {
    ledger.delete(id)
    ledger.set(row.learnedChapterId!, row.stance)
  }
  for (const row of created) ledger.set(row.learnedChapterId!, row.stance)
  expect(Object.fromEntries(ledger)).toEqual({ [first!]: 'suspects', [second!]: 'believes' })
})

test('a form that is restored shows what has changed since, except where the author was writing', () => {
  // `value` is what the row shows, `storedValue` what was stored when it was read. Left out, they
  // are equal and the row counts as unchanged.
  const state = (facet: string, value: string, storedValue = value) => ({
    key: facet,
    facet,
    value,
    stored: { deltaRef: facet, facet, value: storedValue, sourceChapter: null },
    verb: 'revise' as const,
  })
  const now = {
    ...opened,
    name: 'Wrenna',
    stateRows: [state('Place', 'Third landing'), state('Mood', 'calm')],
  }
  // `Place` was kept unchanged, so the present `Third landing` replaces it. `Mood` was being
  // rewritten from `sad` to `angry`: the author's word stays, but it now stands against the stored
  // `calm`.
  const changes = { stateRows: [state('Place', 'Old lighthouse'), state('Mood', 'angry', 'sad')] }
  const { name, stateRows } = restoreForm(now, { changes })
  expect(name).toBe('Wrenna')
  expect(stateRows.map(({ value, stored }) => [value, stored?.value])).toEqual([
    ['Third landing', 'Third landing'],
    ['angry', 'calm'],
  ])
})

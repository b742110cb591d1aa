/*
 * Tests the skills workspace and its forms as a user would work them, against a fake main process.
 * The hoisted store holds the one skill that the fake knows and records what it was asked to
 * write; the fake bridge reads it at each call, so a test changes store.skill to play somebody
 * else's edit or deletion. Unmounting and rendering again stands for a new start of the program,
 * since unsaved words outlast it. Several tests select an account of their own for those words.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { SkillChange, SkillDetail, SkillDraft } from '../../../shared/skills/index.ts'
import { useAiAssistantStore } from '../../assistant/index.ts'
import { keepUnsaved, loadAssistantTexts, selectAccountStorage } from '../../shell/index.ts'
import { SkillDetailPanel } from './detail/skill-detail-panel.tsx'
import { hasSkillDraft, readOpenedSkill } from './detail/use-skill-draft.ts'
import { SkillsWorkspace } from './skills-workspace.tsx'

/** What the main process has, and what it was asked to write. */
const store = vi.hoisted(() => ({
  skill: null as SkillDetail | null,
  changes: [] as SkillChange[],
  /** Words that nobody has saved yet. */
  kept: '',
}))
/**
 * vi.mock factories run before the ordinary imports, so what they use has to be hoisted as well;
 * hence the import inside the call.
 */
const news = await vi.hoisted(async () => (await import('../../shell/data/scripted-news.ts')).scriptedNews())
const bridge = vi.hoisted(() => ({
  listAgentSkills: async () => (store.skill ? [store.skill] : []),
  // Answers are remembered by their ids, also from one test to the next.
  getAgentSkill: async ({ id }: { id: string }) => (store.skill?.id === id ? store.skill : null),
  countProjectsBoundToSkill: async () => ({ count: 0 }),
  listAgentTools: async () => [],
  keepUnsavedTexts: async (input: object) => void (store.kept += JSON.stringify(input)),
  checkMarketplaceUpdates: async () => [],
  updateAgentSkill: async (change: SkillChange) => {
    const { skill } = store
    if (!skill) throw Object.assign(new Error('Skill not found.'), { code: 'NOT_FOUND' })
    // Stands for the check against lost edits: a change must name the hash of the text it began
    // from. One based on 'first' is refused once the store holds 'second', and is not recorded, so
    // store.changes has only accepted writes.
    if (change.textHash !== skill.textHash)
      throw Object.assign(new Error(), { code: 'CONFLICT', details: { reason: 'text_changed' } })
    store.changes.push(change)
    // The store itself keeps the old skill, so a later read gives the words from before the save
    // unless the test replaces them.
    return { ...skill, ...change }
  },
  createAgentSkill: vi.fn(async (draft: SkillDraft & { id?: string }) => ({ ...store.skill, ...draft })),
}))
vi.mock('../../shell/quill-vane.ts', () => ({ quillVane: { ...bridge, onDataChanged: news.onDataChanged } }))
vi.mock('../../shell/account/auth-store.ts', () => ({
  requireSignedInAccount: () => true,
  useAuthStore: (read: (auth: object) => unknown) => read({ isAuthenticated: true }),
}))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => () => {} }))

const ink = { name: 'ink', description: 'For the hand.', bodyMarkdown: 'Blue.', position: 0 }
/**
 * Only the fields that these tests need, hence the cast. The hash is just a word that differs from
 * the later 'second' and 'third'.
 */
const letters = {
  id: 'letters',
  name: 'letters',
  displayName: 'Letters',
  description: 'For letters.',
  bodyMarkdown: 'First the envelope.',
  references: [ink],
  targetAgents: ['writing'],
  source: 'user',
  textHash: 'first',
} as unknown as SkillDetail

beforeAll(loadAssistantTexts)
beforeEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
  // Fills the same object anew, because the bridge holds on to this one.
  Object.assign(store, { skill: letters, changes: [], kept: '' })
})
afterEach(cleanup)

const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))
const write = async (name: string, text: string) =>
  fireEvent.change(await screen.findByRole('textbox', { name }), { target: { value: text } })
/** The next new skill is made, but nobody hears of it. It is asked for once its id is on the disk. */
const endBeforeAnswer = () =>
  bridge.createAgentSkill.mockImplementationOnce(({ id }) => {
    expect(store.kept).toContain(id)
    return new Promise(() => {})
  })
async function edit() {
  render(<SkillsWorkspace />)
  await press('Edit')
}

test('what others have written meanwhile is kept, or stands beside what its author writes until they save again', async () => {
  await edit()
  await write('Skill content', 'First the stamp.')
  const paper = { ...ink, name: 'paper', position: 1 }
  const references = [ink, paper]
  // Others have changed the body and added a reference since the form began with 'first', so the
  // next save does not go through.
  store.skill = { ...letters, textHash: 'second', bodyMarkdown: 'First the wax.', references }
  await press('Save')
  await screen.findByRole('group', { name: 'Written elsewhere' })
  expect(store.changes).toEqual([])
  // The second save counts as a decision: it carries the new hash and the author's body, yet keeps
  // the reference that others have added.
  await press('Save')
  await waitFor(() => expect(store.changes).toHaveLength(1))
  expect(store.changes[0]).toMatchObject({
    textHash: 'second',
    bodyMarkdown: 'First the stamp.',
    references: [{ name: 'ink' }, { name: 'paper' }],
  })
  // Saving words must not carry the switch along, or it could undo what was switched elsewhere.
  expect(store.changes[0]).not.toHaveProperty('enabled')
})

test('whoever types on after a save presses no button', async () => {
  await edit()
  await write('Skill content', 'First the stamp.')
  await press('Save')
  await screen.findByRole('button', { name: 'Edit' })
  // Were the focus on Edit, a space or Enter typed on would open the form again; so it rests on
  // plain text.
  expect(document.activeElement).toBe(screen.getByText('Saved'))
})

test('a skill that can’t be read again after a save is shown as it was saved', async () => {
  await edit()
  await write('Skill content', 'First the stamp.')
  const reading = vi.spyOn(bridge, 'getAgentSkill').mockRejectedValue(new Error('busy'))
  onTestFinished(() => reading.mockRestore())
  await press('Save')
  await screen.findByRole('button', { name: 'Edit' })
  screen.getByText('First the stamp.')
})

test('a reference that others have added meanwhile is not replaced unseen', async () => {
  await edit()
  await write('Skill content', 'First the stamp.')
  const paper = { ...ink, name: 'paper', position: 1 }
  const changed = { ...letters, bodyMarkdown: 'First the wax.' }
  store.skill = { ...changed, textHash: 'second', references: [ink, paper] }
  await press('Save')
  await screen.findByRole('group', { name: 'Written elsewhere' })
  await press(/^paper/)
  await write('Text', 'Thin.')
  // The main text was what others had changed against the author's words; paper has only one
  // stored version so far, so nothing stands beside it.
  expect(screen.queryByRole('group', { name: 'Written elsewhere' })).toBeNull()
  // Now paper itself has changed under the author's hand, 'Thick.' against 'Thin.', so the
  // conflict already seen in the main text must not let this one pass.
  store.skill = { ...changed, textHash: 'third', references: [ink, { ...paper, bodyMarkdown: 'Thick.' }] }
  await press('Save')
  await screen.findByRole('group', { name: 'Written elsewhere' })
  expect(store.changes).toEqual([])
})

test('a reference that lacks something is marked, and an empty one is none', async () => {
  await edit()
  await press('Add a reference')
  // Leaves the newly added reference empty. It is neither marked nor sent, so only ink is in the
  // change below.
  await press(/^ink/)
  // A lone space counts as nothing, since checkText trims before it compares.
  await write('When to read it', ' ')
  await press('Save')
  await screen.findAllByText('Say when it is needed: the assistant decides by that.')
  expect(store.changes).toEqual([])
  // One more than the 800 characters allowed; the message follows the typing, without another
  // save.
  await write('When to read it', 'x'.repeat(801))
  await screen.findAllByText('800 characters at most.')
  await write('When to read it', 'For the hand.')
  await write('Text', 'Black.')
  await press('Save')
  await waitFor(() => expect(store.changes).toHaveLength(1))
  expect(store.changes[0]!.references).toEqual([
    { name: 'ink', description: 'For the hand.', bodyMarkdown: 'Black.' },
  ])
})

test('a new reference in which nothing is left is no change', async () => {
  await edit()
  await press('Add a reference')
  await write('Name', 'paper')
  await press('Add a reference')
  expect(screen.getAllByRole('button', { name: /^(ink|paper|Untitled)/ })).toHaveLength(3)
  await write('When to read it', 'Thin.')
  // Written and emptied again, a part of an unsaved reference counts as never written;
  // withoutEmptyDrafts turns it into undefined.
  await write('When to read it', '')
  await press(/^paper/)
  await press('Remove this reference')
  expect(hasSkillDraft('letters')).toBe(false)
  await press('Cancel')
  await screen.findByRole('button', { name: 'Edit' })
})

test('what was written in a skill that is gone becomes a new one, on another day, too', async () => {
  selectAccountStorage('mei')
  store.skill = { ...letters, category: 'style', containsUserProse: true }
  await edit()
  await write('Skill content', 'First the stamp.')
  store.skill = null
  // Holds for one call only: the first day gets no answer, the second is answered as usual.
  endBeforeAnswer()
  for (let day = 1; day <= 2; day++) {
    cleanup()
    render(<SkillsWorkspace />)
    await press('Save')
    await screen.findByRole('button', { name: 'Save as new skill' })
    expect(hasSkillDraft('letters')).toBe(true)
    await press('Save as new skill')
    await waitFor(() => expect(bridge.createAgentSkill).toHaveBeenCalledTimes(day))
  }
  const [[made], [again]] = bridge.createAgentSkill.mock.calls as [[SkillDraft & { id: string }], [object]]
  // The same id and words on both days mark the two requests as one and the same skill.
  expect(again).toEqual(made)
  expect(made).toMatchObject({
    name: 'letters',
    bodyMarkdown: 'First the stamp.',
    references: [{ name: 'ink' }],
    category: 'style',
    containsUserProse: true,
  })
  expect(made.id).not.toBe('letters')
})

test('saving one skill leaves another as it stood when its author began, should that be deleted', async () => {
  selectAccountStorage('ana')
  const seals = { ...letters, id: 'seals', name: 'seals', displayName: 'Seals' }
  store.skill = seals
  await edit()
  await write('Skill content', 'First the wax.')
  cleanup()
  store.skill = letters
  const leave = () => {}
  // The panel stands alone because the workspace would open seals: firstShown asks readOpenedSkill
  // first.
  render(
    <SkillDetailPanel id="letters" onBack={leave} onDestroy={leave} onGone={leave} onSavedAsNew={leave} />,
  )
  await press('Edit')
  await write('Skill content', 'First the stamp.')
  await press('Save')
  await waitFor(() => expect(store.changes).toHaveLength(1))
  // Without it, nothing could open once the skill is deleted elsewhere.
  await waitFor(() => expect(readOpenedSkill()).toEqual(seals))
})

test('a name that no reference can have is marked while it is written', async () => {
  render(<SkillsWorkspace />)
  await press('New skill')
  fireEvent.click(await screen.findByRole('tab', { name: 'Write it yourself' }))
  await press('Add a reference')
  // The skill has a Name box of its own, and that of the reference comes after it.
  const name = () => screen.getAllByRole('textbox', { name: 'Name' }).at(-1)!
  // Empty is too early to judge. A space is not empty but trims to nothing, which is no slug; Ink
  // has a capital; and ink between spaces is fine once trimmed.
  for (const [text, isMarked] of [
    ['', null],
    [' ', 'true'],
    ['Ink', 'true'],
    [' ink ', null],
  ] as const) {
    fireEvent.change(name(), { target: { value: text } })
    await waitFor(() => expect(name().getAttribute('aria-invalid')).toBe(isMarked))
  }
})

test('a new skill is made once, however often its request was sent, and anew after a refusal', async () => {
  render(<SkillsWorkspace />)
  await press('New skill')
  fireEvent.click(await screen.findByRole('tab', { name: 'Write it yourself' }))
  await press('Create')
  expect(await screen.findAllByRole('alert')).not.toHaveLength(0)
  expect(bridge.createAgentSkill).not.toHaveBeenCalled()

  await write('Name', 'stamps')
  await write('When to use it', 'For stamps.')
  await write('Skill content', 'Lick them.')
  fireEvent.click(screen.getByRole('checkbox', { name: 'The assistant decides when to use it' }))
  const refusal = Object.assign(new Error(), {
    code: 'CONFLICT',
    details: { reason: 'catalogue_full', count: 120, cap: 120 },
  })
  // A lost answer leaves open whether the skill was made, so the next try repeats the id. A
  // refusal is a clear no, so the try after it takes a new one. The third call gets the usual
  // answer.
  bridge.createAgentSkill.mockRejectedValueOnce(new Error('lost')).mockRejectedValueOnce(refusal)
  await press('Create')
  await screen.findByText('Unable to create the skill. Please try again.')
  await press('Create')
  await screen.findByText('There is no room for another skill (120 of 120). Delete one first.')
  await press('Create')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  const ids = bridge.createAgentSkill.mock.calls.map(([{ id }]) => id)
  expect([ids[0] === ids[1], ids[1] === ids[2]]).toEqual([true, false])
  // What the assistant is not to use by itself needs another way to begin.
  expect(bridge.createAgentSkill.mock.calls[2]![0]).toMatchObject({ canAutoTrigger: false, canCommand: true })
})

test('a new skill stands in the list, even if that can’t be read again', async () => {
  selectAccountStorage('ben')
  render(<SkillsWorkspace />)
  await press('New skill')
  fireEvent.click(await screen.findByRole('tab', { name: 'Write it yourself' }))
  await write('Name', 'stamps')
  await write('When to use it', 'For stamps.')
  await write('Skill content', 'Lick them.')
  const reading = vi.spyOn(bridge, 'listAgentSkills').mockRejectedValue(new Error('busy'))
  onTestFinished(() => reading.mockRestore())
  await press('Create')
  await screen.findByRole('button', { name: 'stamps' })
})

test('a new skill is made once, even if the program ends before it knows of it, and other words make another', async () => {
  selectAccountStorage('kai')
  const words = { Name: 'stamps', 'When to use it': 'For stamps.', 'Skill content': 'Lick them.' }
  // Day 0 writes the words, day 1 sends them again as they were kept, day 2 changes one first. No
  // request is answered.
  for (let day = 0; day < 3; day++) {
    cleanup()
    render(<SkillsWorkspace />)
    await press('New skill')
    if (day === 0) {
      fireEvent.click(await screen.findByRole('tab', { name: 'Write it yourself' }))
      for (const [name, text] of Object.entries(words)) await write(name, text)
    }
    if (day === 2) await write('Skill content', 'Lick them twice.')
    endBeforeAnswer()
    await press('Create')
    await waitFor(() => expect(bridge.createAgentSkill).toHaveBeenCalledTimes(day + 1))
  }
  const ids = bridge.createAgentSkill.mock.calls.map(([{ id }]) => id)
  // The id belongs to the words: the same ones repeat it, changed ones get another.
  expect([ids[0] === ids[1], ids[1] === ids[2]]).toEqual([true, false])
})

test('a wish that an earlier version has kept is still there, and so are the words beside it', async () => {
  selectAccountStorage('eva')
  const changes = { wish: 'Write like rain', targets: ['general'], name: 'stamps' }
  // The earlier form, with the wish among the words. Pressing New skill copies wish and targets to
  // the key of the wish; name is left over, so the entry under this key is kept, without the wish.
  keepUnsaved('quillVane_skill:new', { changes, before: { wish: '', targets: ['writing'], name: '' } })
  render(<SkillsWorkspace />)
  await press('New skill')
  await screen.findByDisplayValue('stamps')
  fireEvent.click(await screen.findByRole('tab', { name: 'Let the assistant write it' }))
  await screen.findByDisplayValue('Write like rain')
})

test('a wish that is handed over leaves what its author has written by themselves', async () => {
  selectAccountStorage('ida')
  render(<SkillsWorkspace />)
  const turnTo = async (name: string) => fireEvent.click(await screen.findByRole('tab', { name }))
  const wish = 'How should the assistant work from now on?'
  await press('New skill')
  await turnTo('Write it yourself')
  await write('When to use it', 'For stamps.')
  await turnTo('Let the assistant write it')
  await write(wish, 'Write like rain')
  await press('Hand it over')
  // Plays the composer, which takes the text and says so through onTaken. No composer is rendered
  // here that would do it.
  useAiAssistantStore.getState().consumeComposerPrefill('any')?.onTaken?.()

  await press('New skill')
  await screen.findByDisplayValue('For stamps.')
  await turnTo('Let the assistant write it')
  expect(await screen.findByRole('textbox', { name: wish })).toHaveProperty('value', '')
})

test('a reference in which its author has written stays whole when others delete it, on every later day', async () => {
  selectAccountStorage('noor')
  await edit()
  await press(/^ink/)
  await write('Text', 'Black.')
  // The new display name is there to show when the news has arrived; what is tested is the missing
  // reference.
  store.skill = { ...letters, displayName: 'Post', textHash: 'second', references: [] }
  act(() => news.tell(null, 'skills'))
  await screen.findByText('Post')
  for (let day = 0; day < 2; day++) {
    cleanup()
    render(<SkillsWorkspace />)
    await screen.findByRole('button', { name: /^ink/ })
  }
  await press('Save')
  await waitFor(() => expect(store.changes).toHaveLength(1))
  // Only the body was changed, yet the reference is sent whole: its name and description come from
  // the version that the author began with.
  expect(store.changes[0]).toMatchObject({
    textHash: 'second',
    references: [{ name: 'ink', description: 'For the hand.', bodyMarkdown: 'Black.' }],
  })
})

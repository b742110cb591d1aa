/*
 * Renders the whole skills workspace over a scripted bridge and follows three paths: updating an
 * added skill, copying one, and deleting one that is shared. The bridge answers from a small
 * mutable store, so a test sets its scene by assigning a skill before it renders, and then checks
 * which calls were made and what the author gets to read.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { SkillDetail } from '../../../../shared/skills/index.ts'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { SkillsWorkspace } from '../skills-workspace.tsx'

/**
 * Vitest moves the mocks above the imports, so whatever their factories use has to be hoisted as
 * well.
 */
const store = vi.hoisted(() => ({ skill: null as unknown as SkillDetail, hasUpdate: true }))
/**
 * Imported dynamically, because the static imports of the module haven't run yet at this point.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../shell/data/scripted-news.ts')).scriptedNews(),
)
/**
 * The functions read the store when they are called and not when they are made, so a later
 * assignment takes effect. Only the calls that tests inspect or override are mock functions.
 */
const bridge = vi.hoisted(() => ({
  listAgentSkills: async () => [store.skill],
  getAgentSkill: async () => store.skill,
  countProjectsBoundToSkill: async () => ({ count: 0 }),
  keepUnsavedTexts: async () => {},
  listMySharedSkills: async () => [],
  // Matches the `marketplaceId` of `salt`, and that is what makes the update appear.
  checkMarketplaceUpdates: async () => [{ id: 7, hasUpdate: store.hasUpdate }],
  downloadMarketplaceSkill: vi.fn(async () => {
    // The next check for updates then finds none. `beforeEach` restores the skill but not this
    // flag, so it stays false for the tests that follow.
    store.hasUpdate = false
    return { installed: store.skill, budgetDeferred: true }
  }),
  createAgentSkill: vi.fn(async () => store.skill),
  unshareSkill: vi.fn(async () => ({ ok: true })),
  deleteAgentSkill: vi.fn(async () => ({ deleted: true })),
}))
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: { ...bridge, onDataChanged: news.onDataChanged },
}))
// Signed in throughout, so no action stops at the account check.
vi.mock('../../../shell/account/auth-store.ts', () => ({
  requireSignedInAccount: () => true,
  useAuthStore: (read: (auth: object) => unknown) => read({ isAuthenticated: true }),
}))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => () => {} }))

/**
 * The cast allows for a skill with only the fields that these tests need.
 */
const salt = {
  id: 'salt-id',
  name: 'salt',
  displayName: null,
  category: 'style',
  description: 'Dry.',
  bodyMarkdown: 'No adjectives.',
  references: [{ name: 'examples', description: 'To compare.', bodyMarkdown: 'The boat sank.', position: 0 }],
  targetAgents: ['writing'],
  source: 'marketplace',
  marketplaceId: 7,
} as unknown as SkillDetail

beforeAll(loadAssistantTexts)
// Clearing drops the recorded calls and keeps the implementations given above.
beforeEach(() => {
  vi.clearAllMocks()
  store.skill = salt
})
afterEach(cleanup)

/**
 * Waits for the button, as the workspace reads its data asynchronously. The name has to match in
 * full, so "Copy" doesn't find "Copy to my skills".
 */
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))

test('an added skill is brought up to date, and says when that has switched it off', async () => {
  // Only the first download fails. The flag in the store is untouched by it, so the offer stays
  // and can be pressed again.
  bridge.downloadMarketplaceSkill.mockRejectedValueOnce(new Error('lost'))
  render(<SkillsWorkspace />)
  await press('Update')
  await screen.findByRole('alert')
  await press('Update')
  // Comes from `budgetDeferred`, which the scripted download answers with true.
  await screen.findByText(/too many skills are on/)
  expect(bridge.downloadMarketplaceSkill).toHaveBeenCalledWith({ id: 7 })
  expect(screen.queryByRole('button', { name: 'Update' })).toBeNull()
})

test('a copy is whole, and needs a name of its own', async () => {
  render(<SkillsWorkspace />)
  await press('Copy to my skills')
  const name = await screen.findByRole('textbox', { name: 'Name' })
  // The space at the end is trimmed, which leaves the name of the skill that is being copied.
  fireEvent.change(name, { target: { value: 'salt ' } })
  await press('Copy')
  await screen.findAllByText('There is a skill of this name already.')
  expect(bridge.createAgentSkill).not.toHaveBeenCalled()
  fireEvent.change(name, { target: { value: 'pepper' } })
  await press('Copy')
  await waitFor(() => expect(bridge.createAgentSkill).toHaveBeenCalledOnce())
  // The copy is off because its category is style. Fields that aren't named here go unchecked, but
  // `references` must have exactly one entry.
  expect(bridge.createAgentSkill.mock.calls[0]).toMatchObject([
    { name: 'pepper', category: 'style', enabled: false, references: [{ name: 'examples' }] },
  ])
})

test('a skill that is deleted is withdrawn first, unless its author lets it stay', async () => {
  // Turns `salt` into a skill of the author's own that is shared as listing 9.
  store.skill = { ...salt, source: 'user', sharedMarketplaceId: 9, shareStatus: 'published' }
  render(<SkillsWorkspace />)
  await press('Delete')
  const question = await screen.findByRole('alertdialog')
  // The box starts out ticked, so this click is the one that lets the listing stay.
  fireEvent.click(within(question).getByRole('checkbox', { name: 'Withdraw it from the marketplace, too' }))
  fireEvent.click(within(question).getByRole('button', { name: 'Delete' }))
  await waitFor(() => expect(bridge.deleteAgentSkill).toHaveBeenCalledOnce())
  expect(bridge.unshareSkill).not.toHaveBeenCalled()

  // The store still returns the skill after the deletion, so the same page serves for a second
  // round with the box left as it is.
  await press('Delete')
  fireEvent.click(within(await screen.findByRole('alertdialog')).getByRole('button', { name: 'Delete' }))
  // Two calls, because the one from the first round still counts within the same test.
  await waitFor(() => expect(bridge.deleteAgentSkill).toHaveBeenCalledTimes(2))
  expect(bridge.unshareSkill).toHaveBeenCalledWith({ sharedMarketplaceId: 9 })
})

/*
 * Renders the skills of one novel against a mocked bridge and checks what a reader sees and which
 * calls go out. Each test first sets the lists of skills and bindings, then shows the page and
 * works its switches and buttons. The cases cover the grouping of rows, the question about a
 * second style, the lack of room, and the opening of rows. Changes from elsewhere are played by
 * setting a new answer and then telling the news.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import type { SkillBindingResult, SkillBindingView, SkillSummary } from '../../../../shared/skills/index.ts'
import { loadAssistantTexts } from '../../../shell/index.ts'
import { NovelSkills } from './novel-skills.tsx'

/**
 * Calls to `vi.mock` are lifted above the imports, so what their factories use has to be hoisted
 * too. That is also why the helper is imported dynamically in here.
 */
const news = await vi.hoisted(async () =>
  (await import('../../../shell/data/scripted-news.ts')).scriptedNews(),
)
const bridge = vi.hoisted(() => ({
  listAgentSkills: vi.fn(async (): Promise<Partial<SkillSummary>[]> => []),
  // The text names the id it was asked for, so a test can tell whose text is on show.
  getAgentSkill: async ({ id }: { id: string }) => ({ bodyMarkdown: `The text of ${id}.`, references: [] }),
  listSkillBindings: vi.fn(async (): Promise<Partial<SkillBindingView>[]> => []),
  bindSkillToProject: vi.fn(async (_wanted: object): Promise<SkillBindingResult> => ({
    ok: true,
    bindingId: 'b',
  })),
  unbindSkillFromProject: vi.fn(async (_wanted: object) => ({ ok: true, bindingId: 'b' })),
}))
// Loading goes to the mocks, while news of changed data comes when a test tells it.
vi.mock('../../../shell/quill-vane.ts', () => ({
  quillVane: { ...bridge, onDataChanged: news.onDataChanged },
}))
vi.mock('../../../shell/account/auth-store.ts', () => ({ requireSignedInAccount: () => true }))

/**
 * The id is the name unless `part` says otherwise, which lets two skills share a name under
 * different ids.
 */
const skill = (name: string, part: Partial<SkillSummary> = {}): Partial<SkillSummary> => ({
  id: name,
  name,
  displayName: null,
  description: `About ${name}.`,
  targetAgents: ['writing'],
  source: 'built_in',
  canAutoTrigger: true,
  bindable: true,
  ...part,
})
const style = { category: 'style' }
const command = { canAutoTrigger: false, canCommand: true, bindable: false }
const crisp = skill('crisp', { ...style, canCommand: true })
const bound = { id: 'binding', skillRef: 'crisp', skill: crisp as SkillSummary, truncated: false }

beforeAll(loadAssistantTexts)
// Forgets the calls but not the answers set with `mockResolvedValue`, so each test has to set both
// lists itself.
beforeEach(() => vi.clearAllMocks())
afterEach(cleanup)

const show = () => render(<NovelSkills project={{ id: 'tides' } as ProjectRecord} />)
const findSwitch = (name: string) =>
  screen.findByRole<HTMLInputElement>('switch', { name: `Use “${name}” in this novel` })

test('skills stand by how they come to the assistant of the novel', async () => {
  bridge.listAgentSkills.mockResolvedValue([
    skill('craft', { enabled: true }),
    skill('letters'),
    // Being on everywhere, it is only told of: the novel can still take it on.
    skill('lyrical', { ...style, enabled: true }),
    // The slashes of two of these start others in this novel.
    skill('crisp', { ...command, id: 'crisp elsewhere' }),
    crisp,
    skill('audit', command),
    skill('audit', { ...command, id: 'later audit' }),
    skill('elsewhere', { targetAgents: ['general'] }),
    skill('salt', { source: 'marketplace', marketplaceId: 7, quarantined: true }),
    skill('pepper', { source: 'marketplace', marketplaceId: 8, quarantined: true }),
  ])
  // Two bindings come without their skill: one brings a name along, the other has just a
  // reference, which equals the `marketplaceId` of “salt”.
  bridge.listSkillBindings.mockResolvedValue([
    bound,
    { id: 'lost', skillRef: 'a41c', skill: null, missingName: 'from-afar' },
    { id: 'taken down', skillRef: '7', skill: null },
  ])
  show()
  await findSwitch('crisp')
  // Asking for buttons that are not expanded finds the heads of the rows and passes over the copy
  // buttons, which have no such state.
  const groups = screen.getAllByRole('list').map((list) =>
    within(list)
      .getAllByRole('button', { expanded: false })
      .map(({ textContent }) => textContent),
  )
  // “salt” gets its name through reference 7, while “pepper” is quarantined without a binding and
  // shows nowhere, as does “elsewhere”, meant for another agent. “lyrical” is a style and precedes
  // “letters”, though listed after it. The command that shares its name with the bound “crisp” is
  // left out, and of the two audits one remains.
  expect(groups).toEqual([['crisp', 'from-afar', 'salt'], ['lyrical', 'letters'], ['craft'], ['audit']])
  expect((await findSwitch('craft')).getAttribute('aria-disabled')).toBe('true')
  // A binding can be switched off even though its skill can't be found.
  fireEvent.click(await findSwitch('from-afar'))
  await waitFor(() =>
    expect(bridge.unbindSkillFromProject.mock.calls).toEqual([[{ projectId: 'tides', bindingId: 'lost' }]]),
  )
})

const takenDown = skill('salt', { ...style, source: 'marketplace', marketplaceId: 7, quarantined: true })
// Each row holds the answer, the first style, its binding and the binding ids to be replaced.
// Following both sends an empty list. In the last row the binding has no skill, but reference 7
// leads to a style, so it has to be replaced like the others.
test.each([
  ['Change to it', crisp, bound, ['binding']],
  ['Follow both', crisp, bound, []],
  // It would be back beside the second.
  ['Change to it', takenDown, { id: 'taken down', skillRef: '7', skill: null }, ['taken down']],
])('a second style asks what becomes of the first: %s', async (answer, first, binding, replaceBindingIds) => {
  bridge.listAgentSkills.mockResolvedValue([first, skill('lyrical', style)])
  bridge.listSkillBindings.mockResolvedValue([binding])
  show()
  fireEvent.click(await findSwitch('lyrical'))
  // The click alone binds nothing; the call goes out with the answer.
  expect(bridge.bindSkillToProject).not.toHaveBeenCalled()
  fireEvent.click(await screen.findByRole('button', { name: answer }))
  await waitFor(() =>
    expect(bridge.bindSkillToProject.mock.calls).toEqual([
      [{ projectId: 'tides', skillId: 'lyrical', replaceBindingIds }],
    ]),
  )
  await waitFor(() => expect(screen.queryByRole('button', { name: answer })).toBeNull())
})

test('the question is about the style that the novel follows by now, and ends with it', async () => {
  const plain = skill('plain', style)
  // Sets what the next load will return, so it has to come before the news is told. The binding
  // ids carry the skill's id, which shows below whose binding is replaced.
  const follow = (...followed: Partial<SkillSummary>[]) =>
    bridge.listSkillBindings.mockResolvedValue(
      followed.map((one) => ({ ...bound, id: `of ${one.id}`, skill: one as SkillSummary })),
    )
  bridge.listAgentSkills.mockResolvedValue([crisp, plain, skill('lyrical', style)])
  follow(crisp)
  show()
  fireEvent.click(await findSwitch('lyrical'))
  await screen.findByText('The novel now follows “crisp”.')
  follow(plain)
  act(() => news.tell('tides', 'skills'))
  await screen.findByText('The novel now follows “plain”.')
  // The question was opened about “crisp”, but the answer has to replace the binding of “plain”.
  fireEvent.click(screen.getByRole('button', { name: 'Change to it' }))
  await waitFor(() =>
    expect(bridge.bindSkillToProject.mock.calls).toEqual([
      [{ projectId: 'tides', skillId: 'lyrical', replaceBindingIds: ['of plain'] }],
    ]),
  )
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())

  // The mocked bindings still name “plain” alone, so “lyrical” is off and asks again. Once no
  // style is followed, the question closes without an answer.
  fireEvent.click(await findSwitch('lyrical'))
  await screen.findByRole('dialog')
  follow()
  act(() => news.tell('tides', 'skills'))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})

test('a skill for which there is no room stays off and says by how much', async () => {
  bridge.listAgentSkills.mockResolvedValue([skill('letters')])
  bridge.listSkillBindings.mockResolvedValue([])
  // 7990 and 31 make 8021, which is 21 above the budget of 8000. The message has to show all three
  // figures.
  const figures = { usedChars: 7990, budgetChars: 8000, candidateChars: 31 }
  bridge.bindSkillToProject.mockResolvedValueOnce({
    ok: false,
    reason: 'budget_blocked',
    blockedBy: 'l1',
    ...figures,
  })
  show()
  fireEvent.click(await findSwitch('letters'))
  const alert = await screen.findByRole('alert')
  for (const figure of Object.values(figures)) expect(alert.textContent).toContain(String(figure))
  expect((await findSwitch('letters')).checked).toBe(false)
})

test('one skill shows its text at a time, and one that is on its way from the cloud says so', async () => {
  bridge.listAgentSkills.mockResolvedValue([skill('letters'), skill('seals')])
  const arriving = { id: 'far', skillRef: 'from-afar', skill: null, contentSyncStatus: 'waiting' } as const
  bridge.listSkillBindings.mockResolvedValue([arriving])
  show()
  for (const name of ['letters', 'seals']) {
    fireEvent.click(await screen.findByRole('button', { name }))
    await screen.findByText(`The text of ${name}.`)
  }
  expect(screen.queryByText('The text of letters.')).toBeNull()
  // `getAllByText` throws when it finds nothing, so this line is a check in itself.
  screen.getAllByText('Still on its way from the cloud.')
  expect(screen.queryByText('Not on this computer')).toBeNull()
})

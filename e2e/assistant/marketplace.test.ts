/*
 * Lets two authors on two computers meet at one local marketplace: one shares a skill, the other
 * adds it and binds it to a novel, and the first withdraws it. Both programs talk to the same
 * backend, which keeps its data in a temporary folder. The test goes back and forth between the
 * two windows, and each step needs the one before it to have taken effect.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Backend, startBackend } from '../../backend/server.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer, type Program } from '../program.ts'

const folder = mkdtempSync(join(tmpdir(), 'marketplace-'))
const computers = [new Computer(), new Computer()] as const
let backend: Backend
let mei: Program
let lin: Program

beforeAll(async () => {
  // The backend goes first, as the programs are started with its addresses.
  backend = await startBackend({ folder })
  mei = await computers[0].start(backend.addresses)
  lin = await computers[1].start(backend.addresses)
  await mei.signIn('mei')
  await lin.signIn('lin')
})
afterAll(async () => {
  // The programs end before the backend they talk to, and the folder goes last, when nothing uses
  // it.
  await Promise.all(computers.map((computer) => computer.dispose()))
  await backend.close()
  rmSync(folder, { recursive: true })
})

const button = ({ page }: Program, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const openSkills = ({ page }: Program) => page.evaluate("location.hash = '#/skills'")

test('a skill that one author shares is added by another, whose novel keeps it when it is withdrawn', async () => {
  await mei.ask((api) =>
    api.createAgentSkill({
      name: 'salt',
      description: 'For prose without adjectives.',
      bodyMarkdown: 'No adjectives. See [examples](references/examples.md).',
      targetAgents: ['writing'],
      category: 'style',
      references: [{ name: 'examples', description: 'To compare.', bodyMarkdown: 'The boat sank.' }],
    }),
  )
  await openSkills(mei)
  await button(mei, 'Share in the marketplace').click()
  expect(await accessibilityFaultsOf(mei.page, '[role=dialog], dialog')).toEqual([])
  await button(mei, 'Share').click()
  await mei.page.getByText('Sent to the marketplace.').waitFor()

  await openSkills(lin)
  await lin.page.getByRole('tab', { name: 'Marketplace' }).click()
  await button(lin, /^salt/).click()
  await lin.page.getByText('No adjectives.').waitFor()
  await button(lin, 'Add').click()
  await lin.page.getByText('Added. The assistant uses it.').waitFor()
  expect(await accessibilityFaultsOf(lin.page, 'main')).toEqual([])
  // The binding is made before the skill is withdrawn, for what is tested is whether it outlasts
  // that.
  const novelId = await lin.ask(async (api) => {
    const { id } = await api.createProject({ title: 'Tides', language: 'en-US' })
    const skill = (await api.listAgentSkills()).find(({ name }) => name === 'salt')!
    await api.bindSkillToProject({ projectId: id, skillId: skill.id })
    return id
  })

  await button(mei, 'Withdraw').click()
  // The first click only asks; the second one, inside the alert dialog, confirms. Both buttons
  // have the same name, so the search is limited to the dialog.
  await mei.page.getByRole('alertdialog').getByRole('button', { name: 'Withdraw' }).click()
  await expect.poll(() => mei.page.getByRole('dialog').count()).toBe(0)

  // Setting the hash to the value it already has does nothing, so the page is left and then opened
  // again.
  await lin.page.evaluate("location.hash = '#/'")
  await openSkills(lin)
  await lin.page.getByText('They stay here, as your own: salt').waitFor()
  const followed = await lin.ask((api, projectId) => api.listSkillBindings({ projectId }), novelId)
  // The source is now `user`: the novel follows a copy that belongs to its author, still with its
  // category.
  expect(followed).toMatchObject([{ skill: { name: 'salt', source: 'user', category: 'style' } }])
})

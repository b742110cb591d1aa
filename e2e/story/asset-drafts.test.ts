/*
 * Lets a scripted model turn a description into drafts, and checks which of them become assets of
 * the novel. The program reaches the model server as a custom provider, and the server takes its
 * replies from the shared array answers, which the test fills before each request. Hobb is in the
 * novel from the start, so that one of the drafts meets a name that is taken.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Answer, type ModelServer, startModelServer } from '../../backend/models/index.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
const answers: Answer[] = []
let server: ModelServer
let program: Program
beforeAll(async () => {
  // Each request uses up the first reply. With none left the server still answers, with a text
  // that holds no drafts.
  server = await startModelServer({ answers: () => answers.shift() ?? { text: ['Nothing.'] } })
  program = await computer.start()
  await program.ask(async (api, baseUrl) => {
    await api.createModelProvider({
      name: 'Scripted',
      type: 'custom',
      baseUrl,
      apiKey: 'any',
      defaultModel: 'm',
    })
    const { id: projectId } = await api.createProject({ title: 'Tideline', language: 'en-US' })
    await api.createAsset({ projectId, type: 'character', name: 'Hobb' })
  }, server.url)
  // The page was loaded before the api made the provider and the novel, and shows them after
  // loading again.
  await program.page.reload()
})
afterAll(async () => {
  await computer.dispose()
  await server.close()
})

const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true })
const dialog = () => program.page.getByRole('dialog')
/**
 * The same tag is given in two spellings, and an asset made from the draft ends up with sea alone.
 */
const draft = (name: string, type: string) => ({
  type,
  name,
  coreSetting: `All about ${name}`,
  tags: ['sea', 'Sea'],
  importance: 3,
})

test('a description becomes drafts, and those that the author keeps become assets of the novel', async () => {
  await program.page.getByRole('main').getByRole('button', { name: 'Tideline' }).first().click()
  await button('Assets').click()
  await button('New asset').click()
  await program.page.getByRole('menuitem', { name: 'Character' }).click()
  await dialog().getByRole('radio', { name: 'Draft from a description' }).click()
  await dialog().getByRole('button', { name: 'Draft', exact: true }).click()
  // Nothing is described yet: it leads there.
  await program.page.keyboard.type('Two rivals and their ship')

  const assets = [draft('Marr', 'character'), draft('Hobb', 'character'), draft('Packet', 'item')]
  // Neither reply holds any JSON. There are two, so that a second attempt at the same request
  // would fail as well.
  answers.push({ text: ['I would rather not.'] }, { text: ['I would rather not.'] })
  await dialog().getByRole('button', { name: 'Draft', exact: true }).click()
  await dialog().getByText(/model/i).last().waitFor()
  // Empties the array in place, since the server reads this very array, and puts the good reply
  // in. A refusal left over from before would otherwise be served first.
  answers.splice(0, answers.length, { text: [JSON.stringify({ assets })] })
  await dialog().getByRole('button', { name: 'Draft', exact: true }).click()

  // The author has one already.
  const known = dialog().getByRole('listitem').filter({ hasText: 'already exists: Character' })
  await expect.poll(() => known.getByRole('heading').allTextContents()).toEqual(['Hobb'])
  await dialog().getByRole('checkbox', { name: 'Hobb' }).uncheck()
  await dialog().getByRole('listitem').filter({ hasText: 'Marr' }).getByRole('button').click()
  await dialog().getByRole('textbox', { name: 'Name' }).fill('Captain Marr')
  // Of three drafts Hobb is unticked, which leaves two, and the label has to say so.
  await dialog().getByRole('button', { name: 'Create selected ( 2 )' }).click()
  await dialog().waitFor({ state: 'detached' })
  for (const name of ['Captain Marr', 'Packet']) await button(name).waitFor()

  const made = await program.ask(async (api) => {
    const [novel] = await api.listProjects()
    const listed = (await api.listAssets({ projectId: novel!.id })).toSorted((one, other) =>
      one.name < other.name ? -1 : 1,
    )
    return listed.map(({ name, type, tags }) => [name, type, tags.join()])
  })
  // Hobb still has no tags: the draft of the same name has changed nothing about him.
  expect(made).toEqual([
    ['Captain Marr', 'character', 'sea'],
    ['Hobb', 'character', ''],
    ['Packet', 'item', 'sea'],
  ])
})

/*
 * Walks through the relationship graph of one character in the running program. The setup records
 * two characters, shared by two novels, through the api. The first test opens one novel, steps
 * through the two relationships on a single line and edits one. The second deletes the character
 * behind the open graph. It goes on from the page the first one leaves, so the two must run in
 * this order.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
  // Marr and Hobb are in both novels, and something else stands between them in each.
  await program.ask(async (api) => {
    const { id: tideline } = await api.createProject({ title: 'Tideline', language: 'en-US' })
    const { id: harbour } = await api.createProject({ title: 'Harbour', language: 'en-US' })
    // An asset is created with one linked novel, so the second novel is added by an update.
    const make = async (name: string) => {
      const { id } = await api.createAsset({
        projectId: tideline,
        linkedProjectId: tideline,
        scope: 'project',
        type: 'character',
        name,
        importance: 3,
        coreSetting: `About ${name}`,
      })
      await api.updateAsset({ id, linkedProjectId: harbour })
      return id
    }
    const marr = await make('Marr')
    const hobb = await make('Hobb')
    const relate = (projectId: string, sourceAssetId: string, targetAssetId: string, relationType: string) =>
      api.recordAssetRelationChange({
        projectId,
        action: 'set',
        sourceAssetId,
        targetAssetId,
        relationType,
        description: null,
        sourceChapterId: null,
      })
    await relate(harbour, marr, hobb, 'knows')
    // Runs the other way between the same pair, yet has to share one line with the relationship
    // above.
    await relate(harbour, hobb, marr, 'enemy_of')
    // Must stay out of the graph of Harbour, where it would make a third label on the line.
    await relate(tideline, marr, hobb, 'sails with')
  })
  await program.page.reload()
})
afterAll(() => computer.dispose())

test('each of two relationships on one line can be changed, and only those of the open novel are there', async () => {
  const { page } = program
  await page.getByRole('main').getByRole('button', { name: 'Harbour' }).first().click()
  await page.getByRole('button', { name: 'Assets', exact: true }).click()
  await page.getByRole('button', { name: 'Marr', exact: true }).click()
  await page.getByRole('button', { name: 'Show the relationship graph' }).click()

  const graph = page.getByRole('dialog', { name: 'Marr: relationships' })
  // A string name matches any part of a button's name, so the dot between two labels finds the
  // line.
  const line = graph.getByRole('button', { name: ' · ' })
  // Which of them is first is not the matter here.
  const said = async () => (await line.textContent())!.split(' · ').toSorted()
  // Read before the edit, since the label changes with it.
  const [, second] = (await line.textContent())!.split(' · ')
  expect(await said()).toEqual(['Enemy', 'Knows'])
  // The words let the press through to the line, which moves at first, until all is in view.
  const press = () => line.click({ force: true })
  // Each poll presses again until the count shows. Ending on "2 of 2" makes the second label the
  // one edited below.
  for (const shown of ['1 of 2', '2 of 2'])
    await expect.poll(() => press().then(() => graph.getByText(shown).isVisible())).toBe(true)
  await graph.getByRole('button', { name: 'Edit the relationship' }).click()
  await page.getByRole('combobox', { name: 'Relationship' }).fill('trusts')
  await page.getByRole('button', { name: 'Save', exact: true }).click()

  // If the line read "Enemy · Knows", Knows is replaced and Enemy stays. Capitals sort before
  // small letters, so "trusts" comes last either way.
  const left = second === 'Knows' ? 'Enemy' : 'Knows'
  await expect.poll(said).toEqual([left, 'trusts'])
  await graph.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: /^trusts · | · trusts$/ }).waitFor()
})

test('the graph of an asset that was deleted elsewhere closes, and the next asset opens none', async () => {
  const { page } = program
  await page.getByRole('button', { name: 'Show the relationship graph' }).click()
  await page.getByRole('dialog').waitFor()
  await program.ask(async (api) => {
    const marr = (await api.listAssets({})).find(({ name }) => name === 'Marr')!
    await api.deleteAsset({ id: marr.id })
  })
  // The deletion went through the api, not the page's own controls. The focus event plays the
  // author coming back to the window.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Hobb', exact: true }).click()
  // count() does not wait, so Hobb's panel has to be there first. Counted earlier, zero could just
  // mean that nothing had opened yet.
  await page.getByRole('complementary', { name: 'Hobb' }).getByText('About Hobb').waitFor()
  expect(await page.getByRole('dialog').count()).toBe(0)
})

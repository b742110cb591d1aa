/*
 * Walks through the official reports and templates of the References page on one signed-in
 * computer, first with the service and then without it. Both tests share `program` and must run in
 * order: the second quits it and starts it again on the same computer, so what it reads there is
 * what the first one opened. The computer is disposed of only after both.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

test('an official report is read with the template made from it, which becomes the author’s own', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'References' }).click()
  await page.getByRole('tab', { name: 'Writing templates' }).click()
  // Who has none of their own is led to those that are there.
  await page.getByRole('button', { name: 'Official templates' }).click()
  await page.getByRole('link', { name: /The one she sent away/ }).waitFor()
  await page.getByRole('tab', { name: 'Research reports' }).click()
  await page.getByRole('combobox', { name: 'From' }).click()
  await page.getByRole('option', { name: 'Official reports' }).click()
  await page.getByRole('link', { name: /Persuasion/ }).waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await page.getByRole('link', { name: /Persuasion/ }).click()
  await page.getByRole('article').waitFor()
  await page.getByText('Writing template made from this report').click()
  // Brought into view before the check, so that the opened template is looked over as an author
  // sees it at this point.
  await page.getByRole('button', { name: 'Copy to my templates' }).scrollIntoViewIfNeeded()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  // Clicked twice on purpose: an impatient author must still get one copy, which the list of
  // titles at the end proves.
  await page.getByRole('button', { name: 'Copy to my templates' }).dblclick()
  await page.getByRole('button', { name: 'Write a new novel' }).waitFor()

  await page.getByRole('link', { name: 'References' }).click()
  await page.getByRole('tab', { name: 'Writing templates' }).click()
  await page.getByRole('combobox', { name: 'From' }).click()
  await page.getByRole('option', { name: 'Official templates' }).click()
  await page.getByRole('link', { name: /The last boat/ }).waitFor()
  // Whoever uses the keyboard goes on from where they have chosen.
  await page.locator('[role=combobox]:focus', { hasText: 'Official templates' }).waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await page.getByRole('link', { name: /The last boat/ }).click()
  await page.getByRole('button', { name: 'Copy to my templates' }).waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  const titles = await program.ask((api) =>
    api.listTemplates({}).then(({ items }) => items.map(({ title }) => title)),
  )
  // One title and no more. The double click made a single copy, and “The last boat”, opened but
  // not copied, isn't among the author's own.
  expect(titles).toEqual(['The one she sent away'])
})

test('without its service the program still has every official report and template that was seen', async () => {
  await program.quit()
  // The test counts on nothing answering at this port of the local machine.
  const nobody = 'http://127.0.0.1:9'
  program = await computer.start({
    LARKSPINDLE_API_URL: nobody,
    LARKSPINDLE_GRPC_URL: nobody,
    LARKSPINDLE_SYNC_GRPC_URL: nobody,
  })
  // Taken from the program just started, as the page of the first test went with the one that was
  // quit.
  const { page } = program
  await page.getByRole('link', { name: 'References' }).click()
  // As it was chosen last.
  await page.getByRole('combobox', { name: 'From' }).getByText('Official reports').waitFor()
  await page.getByRole('link', { name: /Persuasion/ }).click()
  await page.getByText('Writing template made from this report').waitFor()
  // The exact name leaves out longer ones that contain “Back”, and `first` is needed because
  // Playwright refuses to click when several elements match.
  await page.getByRole('button', { name: 'Back', exact: true }).first().click()
  await page.getByRole('tab', { name: 'Writing templates' }).click()
  await page.getByRole('combobox', { name: 'From' }).click()
  await page.getByRole('option', { name: 'Official templates' }).click()
  await page.getByRole('link', { name: /The last boat/ }).waitFor()
})

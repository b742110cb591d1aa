import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Awaited<ReturnType<Computer['start']>>
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

const listed = () =>
  program.ask((api) => api.listTemplates({}).then(({ items }) => items.map(({ title }) => title)))

test('an author designs a template, is led to what is missing, and makes a novel of it', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'References' }).click()
  await page.getByRole('button', { name: 'New template' }).click()
  const kinds = page.getByRole('navigation', { name: 'What the template holds' })
  const field = (name: string) => page.getByRole('textbox', { name, exact: true })

  await kinds.getByRole('button', { name: 'Variables and choices' }).click()
  await page.getByRole('button', { name: 'Add · Variables' }).click()
  await field('Name').fill('Hero')
  await field('Default').fill('Wren')

  await kinds.getByRole('button', { name: 'Plotlines' }).click()
  await page.getByRole('button', { name: 'Add · Plotlines' }).click()
  await page.keyboard.type('The missing part')
  await field('What it is after').click()
  await page.keyboard.type('Dear {{variable_1}}, where does it go?')
  expect(await field('What it is after').textContent()).toBe('Dear Hero, where does it go?')
  await page
    .getByRole('complementary', { name: 'Preview' })
    .getByText('Dear Wren, where does it go?')
    .waitFor()

  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await page.getByText('Fill this in first.').first().waitFor()
  await page.keyboard.type('A craft nobody wants')
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await page.getByRole('button', { name: 'Create', exact: true }).dblclick()
  await page.getByRole('button', { name: 'Write a new novel' }).waitFor()
  expect(await listed()).toEqual(['A craft nobody wants'])
})

import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { Computer } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
afterAll(() => computer.dispose())

test('the device is cleared of all accounts while somebody types in another window, and what comes after it stays', async () => {
  let program = await computer.startWithWindows()
  await program.ask((api) => api.createProject({ title: 'Tides' }))
  await program.signIn('mei')
  for (const title of ['Embers', 'Ashes'])
    await program.ask((api, name) => api.createProject({ title: name }), title)
  const other = await program.openWindow()
  await other.evaluate("location.hash = '#/settings?tab=general'")
  const goal = other.getByRole('spinbutton')
  await goal.fill('1234')

  const { page } = program
  await page.evaluate("location.hash = '#/settings?tab=local'")
  await page.getByRole('button', { name: 'Reset the app on this device' }).click({ timeout: 5000 })
  const dialog = page.getByRole('alertdialog')
  await dialog.getByText('novels 3, accounts 2').waitFor({ timeout: 5000 })
  await dialog.getByRole('textbox').fill(' Clear this computer')
  await dialog.getByRole('button', { name: 'Reset' }).click()
  await page.getByRole('button', { name: 'Clear everything' }).click()

  program = await computer.startedAnew(program)
  await program.page.getByRole('heading', { name: 'Start writing your book' }).waitFor()
  const greeting = program.page.getByRole('dialog', { name: 'Start writing your book' })
  await greeting.getByText('The data on this computer was cleared.').waitFor()
  const control = join(computer.dataFolder, 'reset-control')
  await expect.poll(() => readdirSync(join(control, 'trash')), { timeout: 10_000 }).toEqual([])
  await greeting.getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => existsSync(join(control, 'marker.json'))).toBe(false)

  await program.signIn('mei')
  expect(await program.ask((api) => api.listProjects())).toEqual([])
  await program.ask((api) => api.createProject({ title: 'After the fire' }))
  await program.quit()
  program = await computer.start()
  expect(await program.ask((api) => api.listProjects())).toMatchObject([{ title: 'After the fire' }])
})

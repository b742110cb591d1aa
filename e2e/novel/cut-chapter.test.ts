import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

test('whoever cuts an old chapter is not told of fewer than no words today', async () => {
  const { page } = program
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Import manuscript').click()
  const dialog = page.getByRole('dialog', { name: 'Import manuscript' })
  const file = { name: 'Tides.txt', mimeType: 'text/plain', buffer: Buffer.from('The lamp went out.') }
  await dialog.locator('input[type=file]').setInputFiles(file)
  await dialog.getByRole('button', { name: 'Import' }).click()
  await button('Writing').click()
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
  await prose.click()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  await button('Novel').click()
  await page.getByText('1 chapter · 0 words').waitFor()
  await page.reload()
  expect(await page.getByRole('region', { name: 'Words written' }).innerText()).not.toMatch(/[-−]\d/)
})

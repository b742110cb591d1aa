/*
 * Puts the host's dialogs through real keys and clicks in a real browser: message boxes, the file
 * dialog and the save dialog. A dialog's promise stays pending until the author answers, so the
 * tests start it without awaiting it, act on the page and await the answer afterwards. Tests that
 * need just a ready page take it from openPage; the others build their own host.
 */
import { existsSync, mkdirSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDesktopHost } from '../desktop-host.ts'
import { driven, ORIGIN, SIZE, testHost, testSettings } from '../windows/test-host.ts'

/**
 * Waits for the app's own address, so that a test does not act on a page that is about to be
 * navigated away.
 */
async function openPage() {
  const host = testHost()
  const window = await host.openWindow({ path: '/', ...SIZE })
  const { page } = await driven(host)
  await page.waitForURL(`${ORIGIN}/**`)
  return { host, window, page }
}

test('a message box answers what the author chose, and outlives a reload under it', async () => {
  const { host, window, page } = await openPage()
  // A page that takes no input, as ours does while it waits to be closed, leaves the author's keys to the box.
  await page.evaluate(() => addEventListener('keydown', (event) => event.preventDefault(), true))
  const question = {
    message: 'Delete the chapter?',
    detail: 'It has 2,410 words.',
    buttons: ['Delete', 'Keep', 'Cancel'],
  }
  const ask = () =>
    host.showMessage({ ...question, kind: 'warning', defaultButton: 1, cancelButton: 2 }, window)
  const box = page.getByRole('alertdialog', { name: 'Delete the chapter?' })
  const chosen: number[] = []
  for (const answer of [
    // The blanks of a sentence that somebody is writing when the box comes answer nothing.
    async () => {
      // Each blank presses the focused button, Keep, but follows the drawing or the blank before
      // it by less than 800 ms and is ignored.
      await page.keyboard.type('once upon a time')
      await page.keyboard.press('Shift+Tab')
      // An ignored Enter starts the 800 ms again, so the presses have to lie further apart than
      // that; with 1000 ms between them the second one counts.
      const press = () => page.keyboard.press('Enter').then(() => box.isVisible())
      await expect.poll(press, { interval: 1000 }).toBe(false)
    },
    () => page.keyboard.press('Escape'),
    () => page.reload().then(() => box.getByRole('button', { name: 'Delete' }).click()),
  ]) {
    const asked = ask()
    await box.waitFor()
    // The page's own code cannot answer for the author.
    await box.getByRole('button', { name: 'Cancel' }).evaluate((button: HTMLElement) => button.click())
    await answer()
    chosen.push(await asked)
    await box.waitFor({ state: 'detached' })
  }
  // Enter on Delete gives 0, Escape gives cancelButton 2, and the click gives 0 from the box drawn
  // anew after the reload.
  expect(chosen).toEqual([0, 2, 0])
  const last = ask()
  await box.waitFor()
  // No button is pressed here: the drawing ends without an answer, and showMessage falls back to
  // cancelButton.
  await window.close()
  expect(await last).toBe(2)
})

test('a message box outlives its browser, and is dismissed when the program ends', async () => {
  const settings = testSettings()
  const host = createDesktopHost(settings)
  const window = await host.openWindow({ path: '/', ...SIZE })
  const asked = host.showMessage({ message: 'Quit?', buttons: ['Quit', 'Cancel'], cancelButton: 1 }, window)
  // Fetches the page at each call, since the first one dies with the killed browser.
  const boxIsShown = async () => {
    const { page } = await driven(host)
    await page.waitForURL(`${ORIGIN}/**`)
    await page.getByRole('dialog', { name: 'Quit?' }).waitFor()
  }
  await boxIsShown()
  const address = host.devtoolsAddress
  // The link's target ends in a hyphen and the process id; the last piece is right even for a
  // machine name with hyphens: my-host-4242 gives 4242.
  const lock = readlinkSync(join(settings.dataFolder, 'SingletonLock')) // ends with the browser's process
  process.kill(Number(lock.split('-').at(-1)), 'SIGKILL')
  // The old address may still stand just after the kill; its change shows that the host has
  // noticed.
  await expect.poll(() => host.devtoolsAddress).not.toBe(address)
  await boxIsShown()
  await host.close()
  expect(await asked).toBe(1)
})

test('a message box stands alone before there is any window', async () => {
  const host = testHost()
  const answer = host.showMessage({
    kind: 'error',
    message: 'The library cannot be read.',
    buttons: ['Quit', 'Try again'],
  })
  await expect.poll(() => host.devtoolsAddress).toBeDefined()
  const { page } = await driven(host)
  await page.getByRole('alertdialog').waitFor()
  expect(host.windows).toEqual([])
  await page.getByRole('button', { name: 'Try again' }).click()
  expect(await answer).toBe(1)
  const window = await host.openWindow({ path: '/', ...SIZE })
  await window.painted
})

test.each([
  ['has no language', 'C'],
  ['lacks the one it names', 'xx_XX.UTF-8'],
])('chosen files come with their real paths, also where the system %s', async (_, language) => {
  // Has to come before openPage, because a process gets its environment when it starts.
  vi.stubEnv('LC_ALL', language)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { host, window, page } = await openPage()
  const { dataFolder } = testSettings()
  mkdirSync(dataFolder)
  const paths = ['one.txt', 'zwei ö.txt'].map((name) => join(dataFolder, name))
  for (const path of paths) writeFileSync(path, 'text')
  const chosen = page.waitForEvent('filechooser').then((chooser) => chooser.setFiles(paths))
  await page.evaluate(() => {}) // from now on the dialog is answered here
  expect(await host.chooseFiles({ several: true, extensions: ['txt'] }, window)).toEqual(paths)
  await chosen
})

test('a save path is chosen before there is content, and touches no file', async () => {
  const { host, window, page } = await openPage()
  const folder = join(testSettings().dataFolder, 'Bücher')
  mkdirSync(join(folder, 'Drafts'), { recursive: true })
  const existing = join(folder, 'Drafts', 'The Lighthouse.docx')
  writeFileSync(existing, 'precious')
  const choose = () =>
    host.chooseSavePath({ title: 'Export', suggestedName: 'The Lighthouse.docx', extension: 'docx' }, window)
  const dialog = page.getByRole('dialog', { name: 'Export' })
  const name = dialog.getByRole('textbox')

  const taken = choose()
  // The full path of a folder, typed as a name, opens that folder and puts the suggested name
  // back.
  await name.fill(folder)
  await name.press('Enter')
  // Entering a folder keeps the name in the field, so that Save now meets the existing file.
  await dialog.getByRole('button', { name: 'Drafts' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.getByRole('alert').getByText('already exists').waitFor()
  await dialog.getByRole('button', { name: 'Replace' }).click()
  expect(await taken).toBe(existing)
  expect(readFileSync(existing, 'utf8')).toBe('precious')

  const fresh = choose() // starts where the last one ended
  await name.fill('Second draft')
  await name.press('Enter')
  expect(await fresh).toBe(join(folder, 'Drafts', 'Second draft.docx'))
  expect(existsSync(join(folder, 'Drafts', 'Second draft.docx'))).toBe(false)

  const cancelled = choose()
  // Becomes /nowhere/at/all.docx, whose folder /nowhere/at is not there; the dialog stays open
  // with a notice until Escape ends it.
  await name.fill('/nowhere/at/all')
  await name.press('Enter')
  await dialog.getByText('This folder does not exist').waitFor()
  await page.keyboard.press('Escape')
  expect(await cancelled).toBeUndefined()
  await dialog.waitFor({ state: 'detached' })
})

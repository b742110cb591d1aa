/*
 * Checks the frame around the pages: the sidebar, the scroll position on going back, the zoom and
 * the account menu. One signed-in program serves the tests, replaced once by the restart in the
 * first. Signing out comes last, because an earlier test still needs the button of the account
 * 'lin'.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

const main = () => program.page.getByRole('main')
/**
 * The main area begins where the sidebar ends, so its left edge gives the sidebar's width, and 0
 * when the sidebar is hidden.
 */
const sidebarWidth = async () => (await main().boundingBox())?.x

test('the sidebar is as wide as it was dragged, also after a restart', async () => {
  const handle = program.page.getByRole('separator', { name: 'Sidebar width' })
  await handle.hover()
  const { x, y } = (await handle.boundingBox())!
  const { mouse, keyboard } = program.page
  await mouse.down()
  // From 220 the drag leads to about 280; the limit of 250 leaves room for where on the handle it
  // began.
  await mouse.move(x + 60, y + 100, { steps: 4 })
  await expect.poll(sidebarWidth).toBeGreaterThan(250)
  // Escape comes while the mouse button is still down, so it has to call off the drag and bring
  // back the old width.
  await keyboard.press('Escape')
  await expect.poll(sidebarWidth).toBe(220)
  await mouse.up()

  // The End key takes the sidebar to 360, and this width must be found again after the restart.
  await handle.press('End')
  await expect.poll(sidebarWidth).toBe(360)
  await program.quit()
  program = await computer.start()
  await expect.poll(sidebarWidth).toBe(360)
})

test('hidden, the sidebar leaves the whole width to the page and none of its links to the keyboard', async () => {
  await program.page.getByRole('button', { name: 'Hide sidebar' }).click()
  await expect.poll(sidebarWidth).toBe(0)
  // A search by role passes over elements that are hidden from assistive technology, so 0 means
  // more than a link moved out of sight.
  expect(await program.page.getByRole('link', { name: 'Home' }).count()).toBe(0)
  await program.page.getByRole('button', { name: 'Show sidebar' }).click()
  await program.page.getByRole('link', { name: 'Home' }).waitFor()
})

test('a page opens at its top, and going back finds it where it was left', async () => {
  const scrollTop = () => main().evaluate((element) => element.scrollTop)
  // The low window makes the settings taller than the space they have; otherwise the scroll to 150
  // would be cut short.
  await program.page.setViewportSize({ width: 1140, height: 300 })
  await program.page.getByRole('button', { name: 'lin', exact: true }).click()
  await program.page.getByRole('button', { name: 'Settings' }).click()
  await program.page.getByRole('heading', { name: 'Settings', level: 1 }).waitFor()
  await main().evaluate((element) => element.scrollTo(0, 150))

  await program.page.getByRole('link', { name: 'Home' }).click()
  await program.page.getByRole('textbox', { name: 'Story idea' }).waitFor()
  await expect.poll(scrollTop).toBe(0)
  const back = program.page.getByRole('button', { name: 'Back', exact: true })
  await back.press('Enter')
  await expect.poll(scrollTop).toBe(150)
  // There is nothing before the first page: the button takes no more keys, and the page does.
  await back.press('Enter')
  await expect.poll(() => main().evaluate((element) => element === document.activeElement)).toBe(true)
  // Puts back a larger window for the tests that follow.
  await program.page.setViewportSize({ width: 1440, height: 860 })
})

test('the size of everything can be changed from the palette', async () => {
  const { page } = program
  // The zoom of the page shows in `devicePixelRatio`, so one step in takes a ratio of 1 to 1.1.
  const scale = () => page.evaluate<number>('devicePixelRatio')
  const before = await scale()
  const run = async (command: string) => {
    await page.keyboard.press('Control+k')
    await page.keyboard.type(command)
    // Enter runs what the palette offers at that moment, so the command must be listed first.
    await page.getByRole('option', { name: command }).waitFor()
    await page.keyboard.press('Enter')
  }
  await run('Zoom in')
  await expect.poll(scale).toBeCloseTo(before * 1.1)
  await run('Actual size')
  await expect.poll(scale).toBe(before)
})

test('the account leads to the settings, and out', async () => {
  const account = program.page.getByRole('button', { name: 'lin', exact: true })
  await account.click()
  await program.page.getByRole('dialog', { name: 'Account' }).getByText('lin@example.com').waitFor()
  await program.page.getByRole('button', { name: 'Settings' }).click()
  await program.page.getByRole('heading', { name: 'Settings', level: 1 }).waitFor()
  expect(await program.page.getByRole('dialog', { name: 'Account' }).count()).toBe(0)

  await account.click()
  await program.page.getByRole('button', { name: 'Sign out' }).click()
  // A call that fails during the sign-out becomes a text, which is not null, so the poll simply
  // asks again.
  await expect.poll(() => program.ask((api) => api.authGetSession()).catch(String)).toBeNull()
})

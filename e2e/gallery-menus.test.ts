/*
 * Checks the gallery's menus with real keys and a real mouse: opening, moving, choosing, closing,
 * and where focus goes afterwards. One browser page serves all tests, but the menus section is
 * loaded anew before each, so no open menu or earlier choice carries over. Most tests follow focus
 * by name and then read the status line, which tells what was chosen last.
 */
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { openGallery } from './gallery-page.ts'

let gallery: Awaited<ReturnType<typeof openGallery>>
beforeAll(async () => {
  gallery = await openGallery()
})
afterAll(() => gallery?.close())

const named = (role: Parameters<Locator['getByRole']>[0], name: string) =>
  gallery.page.getByRole(role, { name, exact: true })
const press = async (...keys: string[]) => {
  for (const key of keys) await gallery.page.keyboard.press(key)
}

/** The accessible name or the text of whatever has focus. */
const focused = () =>
  gallery.page.evaluate(() => {
    // A label wins over the text. `textContent` joins the parts of an entry without a space, which
    // is why names such as "Earlier versions12" are expected below.
    const active = document.activeElement
    return active?.getAttribute('aria-label') ?? active?.textContent
  })
/**
 * Polled, because focus may move a moment after the key press has returned.
 */
const expectFocus = (name: string) => expect.poll(focused).toBe(name)

describe('menus', () => {
  beforeEach(() => gallery.show({ section: 'menus' }))
  const menus = () => gallery.page.getByRole('menu')
  const done = () => gallery.page.getByRole('status').textContent()

  test('the keyboard opens a menu, walks past what is disabled, finds by letters, and comes back', async () => {
    await named('button', 'Chapter').focus()
    await press('Enter')
    await expectFocus('Rename chapter')
    await press('ArrowDown', 'ArrowDown')
    await expectFocus('Move to')
    // Two presses lead back to "Rename chapter"; the third goes round from the top to "Delete
    // chapter".
    await press('ArrowUp', 'ArrowUp', 'ArrowUp')
    await expectFocus('Delete chapter')
    await press('e')
    await expectFocus('Earlier versions12')
    await press('Escape')
    await expectFocus('Chapter')
    expect(await menus().count()).toBe(0)
    // The arrow opens the menu from its trigger just as Enter does, and Space chooses the first
    // entry, hence "renamed".
    await press('ArrowDown', 'Space')
    await expectFocus('Chapter')
    expect(await done()).toBe('Done: renamed')
  })

  test('a submenu opens and closes by arrow, and a choice in it closes both', async () => {
    await named('button', 'Chapter').focus()
    await press('Enter', 'm', 'ArrowRight')
    await expectFocus('First volume')
    await press('ArrowLeft')
    await expectFocus('Move to')
    // Only the submenu has closed; its parent is still open and has focus again.
    expect(await menus().count()).toBe(1)
    await press('Enter')
    await expectFocus('First volume')
    await press('ArrowDown', 'Enter')
    await expectFocus('Chapter')
    expect(await menus().count()).toBe(0)
    expect(await done()).toBe('Done: moved to the second volume')
  })

  test('Tab leaves an open menu and goes on from its trigger', async () => {
    await named('button', 'Chapter').focus()
    await press('Enter')
    await expectFocus('Rename chapter')
    await press('Tab')
    await expectFocus('More')
    expect(await menus().count()).toBe(0)
  })

  test('a key that is held down opens the menu and chooses nothing', async () => {
    await named('button', 'Chapter').focus()
    // Pressing down again without letting go sends repeats, as a held key does. The first opens
    // the menu; the other three must not choose "Rename chapter", or the status would read "Done:
    // renamed".
    for (let repeat = 0; repeat < 4; repeat++) await gallery.page.keyboard.down('Enter')
    await gallery.page.keyboard.up('Enter')
    await expectFocus('Rename chapter')
    expect(await done()).toBe('Done: nothing yet')
  })

  test('a dialog that a menu opens gives focus back to the trigger', async () => {
    await named('button', 'Chapter').focus()
    await press('Enter', 'd', 'Enter')
    await expectFocus('Keep it')
    await press('Enter')
    await expectFocus('Chapter')
  })

  test('the pointer opens with one click and closes with the next, or with one elsewhere', async () => {
    const trigger = named('button', 'Chapter')
    // Ends with the menu open, so that the click elsewhere has something to close.
    for (const expected of [1, 0, 1]) {
      await trigger.click()
      await expect.poll(() => menus().count()).toBe(expected)
    }
    await gallery.page.mouse.click(900, 800)
    expect(await menus().count()).toBe(0)
  })

  test('resting on an entry opens its submenu, and the way there may cross a neighbour', async () => {
    const { mouse } = gallery.page
    await named('button', 'Chapter').click()
    await named('menuitem', 'Move to').hover()
    const inner = named('menuitem', 'Second volume')
    await inner.waitFor()
    const [from, over, to] = [
      await named('menuitem', 'Move to').boundingBox(),
      await named('menuitem', 'Delete chapter').boundingBox(),
      await inner.boundingBox(),
    ]
    if (!from || !over || !to) throw new Error('An entry has no box')
    // First onto the neighbour, then across to the submenu. The steps send moves in between, as a
    // hand would, instead of one jump.
    await mouse.move(from.x + 100, over.y + 10, { steps: 4 })
    await mouse.move(to.x + 20, to.y + 10, { steps: 4 })
    // Time for a delayed closing to happen, if crossing the neighbour had set one off.
    await gallery.page.waitForTimeout(400)
    expect(await inner.isVisible()).toBe(true)
    // Resting on another entry, unlike passing over it, does close the submenu.
    await named('menuitem', 'Rename chapter').hover()
    await inner.waitFor({ state: 'hidden' })
  })

  test.each([
    ['more entries than the window has room for', 'Chapters', 'Chapter 200'],
    ['a trigger near the edge', 'Commands', 'Look for contradictions'],
  ])('a menu with %s stays inside the window', async (_case, trigger, last) => {
    await named('button', trigger).focus()
    await press('Enter', 'End')
    await expectFocus(last)
    const entry = await named('menuitem', last).boundingBox()
    const menu = await menus().boundingBox()
    if (!entry || !menu) throw new Error('The menu has no box')
    // 900 is the height that `openGallery` gives the window.
    expect(menu.y >= 0 && menu.y + menu.height <= 900).toBe(true)
    // The last entry must also lie within the menu's own box: one that has focus but is scrolled
    // out of sight would fail here.
    expect(entry.y >= menu.y && entry.y + entry.height <= menu.y + menu.height).toBe(true)
  })

  test('one of several choices is announced, changed and remembered; the page can open the menu too', async () => {
    await named('button', 'Open it from here').click()
    await expectFocus('QuickFor drafts and questions')
    // Both conditions must hold for the same entry: "Careful" is the current choice, although
    // focus stands on "Quick". The Enter below therefore changes the model, and the trigger's name
    // shows it.
    await named('menuitemradio', 'Careful For whole chapters')
      .and(gallery.page.locator('[aria-checked=true]'))
      .waitFor()
    await press('Enter')
    await named('button', 'Model: quick').waitFor()
    expect(await menus().count()).toBe(0)
  })

  test('a context menu opens at the pointer and by its key, and a press elsewhere closes it', async () => {
    const { mouse } = gallery.page
    const paper = await gallery.page.getByText('The lamp had been out').boundingBox()
    if (!paper) throw new Error('The trigger has no box')
    // Whole pixels, so that the menu's corner can be compared exactly with the place of the click.
    const pointer = { x: Math.round(paper.x) + 60, y: Math.round(paper.y) + 20 }
    await mouse.click(pointer.x, pointer.y, { button: 'right' })
    // Compares only `x` and `y`; the menu's size is left open.
    await expect.poll(() => menus().boundingBox()).toMatchObject(pointer)
    await press('ArrowDown')
    await expectFocus('Rename chapter')
    await mouse.click(900, 800)
    expect(await menus().count()).toBe(0)

    await named('button', 'By the menu key').focus()
    await press('ContextMenu')
    await expectFocus('Rename chapter')
    await press('Enter')
    await expectFocus('By the menu key')
    expect(await done()).toBe('Done: renamed')
  })
})

/*
 * Tests menus, selectors and tables as an author meets them: by keyboard, by pointer, through an
 * input method and in a narrow window. One browser page serves the whole file, and each block
 * loads its section anew before a case. Menus move real focus from entry to entry, so they are
 * followed with `expectFocus`. Selectors keep focus on a field and name the highlighted option by
 * its id, so they are followed with `expectHighlight`. Lists and tables with thousands of rows
 * draw a small part of them, and their tests check that the part in view is there.
 */
import type { Locator } from 'playwright-core'
import { afterAll, beforeEach, describe, expect, test } from 'vitest'
import { openGallery } from './gallery-page.ts'

const gallery = await openGallery()
/**
 * `expectFocus` compares the label or, without one, the whole text. Parts of an entry therefore
 * run together, as in 'Earlier versions12'.
 */
const { press, expectFocus } = gallery

/**
 * Exact, because some names begin alike: 'Select all' must not match 'Select all, some selected'.
 */
const named = (role: Parameters<Locator['getByRole']>[0], name: string) =>
  gallery.page.getByRole(role, { name, exact: true })

describe('menus', () => {
  beforeEach(() => gallery.show({ section: 'menus' }))
  // An open submenu is a menu of its own, so its closing alone brings the count from 2 to 1, and 0
  // means that all is shut.
  const menus = () => gallery.page.getByRole('menu')
  const done = () => gallery.page.getByRole('status').textContent()

  test('the keyboard opens a menu, walks past what is disabled, finds by letters, and comes back', async () => {
    await named('button', 'Chapter').focus()
    await press('Enter')
    await expectFocus('Rename chapter')
    await press('ArrowDown', 'ArrowDown')
    await expectFocus('Move to')
    // Two steps lead back to the first entry, and the third goes round to the last.
    await press('ArrowUp', 'ArrowUp', 'ArrowUp')
    await expectFocus('Delete chapter')
    await press('e')
    await expectFocus('Earlier versions12')
    await press('Escape')
    await expectFocus('Chapter')
    expect(await menus().count()).toBe(0)
    // The down arrow opens the menu from its trigger as Enter does, and Space chooses the first
    // entry.
    await press('ArrowDown', 'Space')
    await expectFocus('Chapter')
    expect(await done()).toBe('Done: renamed')
  })

  test('a submenu opens and closes by arrow, and a choice in it closes both', async () => {
    await named('button', 'Chapter').focus()
    // The letter finds 'Move to', and the right arrow opens its submenu on the first entry there.
    await press('Enter', 'm', 'ArrowRight')
    await expectFocus('First volume')
    await press('ArrowLeft')
    await expectFocus('Move to')
    // The left arrow closes the submenu alone; the menu around it stays.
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
    // 'More' follows the trigger on the page. Tab goes on from there and not to the next entry.
    await expectFocus('More')
    expect(await menus().count()).toBe(0)
  })

  test('a key that is held down opens the menu and chooses nothing', async () => {
    await named('button', 'Chapter').focus()
    // Pressing down again without letting go sends repeats, as a held key does. The first opens
    // the menu, and the other three meet the focused entry, which must not take them for a choice.
    for (let repeat = 0; repeat < 4; repeat++) await gallery.page.keyboard.down('Enter')
    await gallery.page.keyboard.up('Enter')
    await expectFocus('Rename chapter')
    expect(await done()).toBe('Done: nothing yet')
  })

  test('a dialog that a menu opens gives focus back to the trigger', async () => {
    await named('button', 'Chapter').focus()
    await press('Enter', 'd', 'Enter')
    // The dialog starts on the button that keeps the chapter. After it closes, focus has to go to
    // the trigger, since the entry that opened the dialog belonged to the menu.
    await expectFocus('Keep it')
    await press('Enter')
    await expectFocus('Chapter')
  })

  test('the pointer opens with one click and closes with the next, or with one elsewhere', async () => {
    const trigger = named('button', 'Chapter')
    // The third click leaves the menu open, so that the click elsewhere has something to close.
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
    // Each try starts again from 'Move to' and waits for the submenu, so the poll can repeat it
    // after one that failed.
    const cross = async () => {
      await named('menuitem', 'Move to').hover()
      await inner.waitFor()
      // The way leads over 'Delete chapter' before it turns to the submenu. The steps send moves
      // in between, without which the pointer would jump past the neighbour.
      await mouse.move(from.x + 100, over.y + 10, { steps: 4 })
      await mouse.move(to.x + 20, to.y + 10, { steps: 4 })
      // Time for the submenu to close, if crossing the neighbour had set that off.
      await gallery.page.waitForTimeout(400)
      return inner.isVisible()
    }
    // On a busy machine the pointer may rest there for longer than any hand would.
    await expect.poll(cross).toBe(true)
    // Resting on another entry, with no move towards the submenu, does close it.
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
    // 900 is the height of the window that `openGallery` sets.
    expect(menu.y >= 0 && menu.y + menu.height <= 900).toBe(true)
    // The last entry must also lie within the menu's own box: focus on an entry that is scrolled
    // out of sight would be of no use.
    expect(entry.y >= menu.y && entry.y + entry.height <= menu.y + menu.height).toBe(true)
  })

  test('one of several choices is announced, changed and remembered; the page can open the menu too', async () => {
    await named('button', 'Open it from here').click()
    await expectFocus('QuickFor drafts and questions')
    // Both conditions have to hold for the same entry: its name and its being checked.
    await named('menuitemradio', 'Careful For whole chapters')
      .and(gallery.page.locator('[aria-checked=true]'))
      .waitFor()
    // Focus is on 'Quick' and not on the checked entry, so Enter changes the choice, and the
    // trigger then shows it in its name.
    await press('Enter')
    await named('button', 'Model: quick').waitFor()
    expect(await menus().count()).toBe(0)
  })

  test('a context menu opens at the pointer and by its key, and a press elsewhere closes it', async () => {
    const { mouse } = gallery.page
    const paper = await gallery.page.getByText('The lamp had been out').boundingBox()
    if (!paper) throw new Error('The trigger has no box')
    // Whole pixels, because the same point is compared with the corner of the menu.
    const pointer = { x: Math.round(paper.x) + 60, y: Math.round(paper.y) + 20 }
    await mouse.click(pointer.x, pointer.y, { button: 'right' })
    await expect.poll(() => menus().boundingBox()).toMatchObject(pointer)
    // Opened by pointer, the menu waits for the first arrow to go to an entry. Opened by key, as
    // below, it starts on the first one.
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

describe('selectors', () => {
  beforeEach(() => gallery.show({ section: 'selectors' }))
  const field = (name: string) => named('combobox', name)
  const list = () => gallery.page.getByRole('listbox')
  const options = () => list().getByRole('option')

  /** The option that assistive technology is told about, by whichever element has focus. */
  const highlighted = () =>
    gallery.page.evaluate(() => {
      const id = document.activeElement?.getAttribute('aria-activedescendant')
      // An id that leads to no element gives a text that no option has. That tells a broken
      // reference from having no highlight at all, which is `undefined`.
      return id
        ? (document.getElementById(id)?.textContent ?? 'an option that is not in the page')
        : undefined
    })
  const expectHighlight = (name: string | undefined) => expect.poll(highlighted).toBe(name)

  test('the keyboard opens on the chosen option, moves, chooses, and goes on with Tab', async () => {
    await field('Point of view').focus()
    await press('Enter')
    await expectHighlight('One person')
    // The list does not go round. Down has nowhere to go from 'One person', so the step up alone
    // counts and leads to 'Unset'; one more step up stays there.
    await press('ArrowDown', 'ArrowUp')
    await expectHighlight('Unset')
    await press('ArrowUp', 'Space')
    expect(await list().count()).toBe(0)
    await expect.poll(() => field('Point of view').textContent()).toContain('Unset')
    // A letter on the closed field opens the list on the option that it finds.
    await press('o')
    await expectHighlight('One person')
    await press('Tab')
    expect(await list().count()).toBe(0)
    expect(await field('Over its trigger').evaluate((element) => element === document.activeElement)).toBe(
      true,
    )
  })

  test('a disabled option takes no click and tells its reason; one that is free closes the list', async () => {
    await field('Point of view').click()
    await gallery.page.getByText('Per volume only').click()
    // The list must still be open: a click on what is disabled neither chooses nor closes.
    expect(await list().count()).toBe(1)
    await named('option', 'Unset').click()
    expect(await list().count()).toBe(0)
    await expect.poll(() => field('Point of view').textContent()).toContain('Unset')
  })

  test('a long reason stands whole under the option that it is about', async () => {
    await field('Plotlines').click()
    const option = await gallery.page.getByText('The old war').boundingBox()
    const reason = await gallery.page.getByText('Closed in chapter 12').boundingBox()
    const box = await list().boundingBox()
    if (!option || !reason || !box) throw new Error('The option has no box')
    // Less than 25 pixels means that the option keeps to a single line. The reason has to start
    // below it and end inside the list.
    expect(option.height).toBeLessThan(25)
    expect(reason.y).toBeGreaterThanOrEqual(option.y + option.height)
    expect(reason.x + reason.width).toBeLessThan(box.x + box.width)
  })

  test('a second click on the trigger closes the list, and so does one elsewhere', async () => {
    for (const expected of [1, 0, 1]) {
      await field('Kind').click()
      await expect.poll(() => list().count()).toBe(expected)
    }
    // One click closes the list of 'Kind' and opens that of 'Small'. With both open, the locator
    // would match two elements and the check would fail.
    await field('Small').click({ position: { x: 5, y: 5 } })
    await expect.poll(() => list().getAttribute('aria-label')).toBe('Small')
  })

  test('a Chinese author searches through an input method; Enter takes the candidate, then the option', async () => {
    const input = await gallery.page.context().newCDPSession(gallery.page)
    const compose = (text: string) =>
      input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    const enterAsCandidate = { windowsVirtualKeyCode: 229, key: 'Enter', code: 'Enter' }
    const search = named('combobox', 'Search options')

    await field('Volume').focus()
    await press('Enter')
    await expectFocus('Search options')
    for (const typed of ['d', 'de', 'den', 'deng']) await compose(typed)
    expect(await search.inputValue()).toBe('deng')
    // The provisional letters are searched for already, and no volume contains 'deng'.
    await gallery.page.getByText('No volume is called that.').waitFor()
    // The method has a character with options to it, and the arrow goes through its own candidates.
    await compose('灯')
    await expect.poll(() => options().count()).toBe(2)
    await press('ArrowDown')
    // The list must outlive this key press, which is why it is counted before the candidate is
    // handed over.
    await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enterAsCandidate })
    expect(await list().count()).toBe(1)
    await input.send('Input.insertText', { text: '灯' })
    await input.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enterAsCandidate })
    expect(await search.inputValue()).toBe('灯')
    expect(await options().allTextContents()).toEqual(['第二卷 灯塔', '灯下黑'])

    // Nothing is highlighted yet, so a real Enter leaves the list open. Had the arrow during the
    // composition moved the highlight, this would choose an option and close the list.
    await press('Enter')
    expect(await list().count()).toBe(1)
    // Down twice reaches the second of the two options, '灯下黑'.
    await press('ArrowDown', 'ArrowDown', 'Enter')
    await expect.poll(() => field('Volume').textContent()).toContain('灯下黑')
    expect(await field('Volume').evaluate((element) => element === document.activeElement)).toBe(true)
  })

  test('letters typed on the closed field arrive in the search, each once', async () => {
    await field('Search five thousand').focus()
    // The first key also opens the list and moves focus to the search. It must neither be lost,
    // which gives '999', nor arrive twice, which gives '44999'.
    await gallery.page.keyboard.type('4999')
    await expect.poll(() => named('combobox', 'Search options').inputValue()).toBe('4999')
    expect(await options().allTextContents()).toEqual(['Chapter 4999'])
    await press('Tab')
    await expectFocus('Clear Search options')
    await press('Enter')
    await expectFocus('Search options')
    await press('Escape')
    expect(await list().count()).toBe(0)
  })

  test('of five thousand options few are drawn, and the highlighted one always is, where it can be seen', async () => {
    await field('Five thousand chapters').focus()
    await press('Enter')
    await expectHighlight('Chapter 1')
    // The rest of the five thousand are not in the page at all, so moving the highlight has to
    // draw its row first.
    expect(await options().count()).toBeLessThan(100)
    for (const [key, name] of [
      ['End', 'Chapter 5000'],
      ['ArrowUp', 'Chapter 4999'],
      ['Home', 'Chapter 1'],
    ] as const) {
      await press(key)
      await expectHighlight(name)
      const row = await named('option', name).boundingBox()
      const box = await list().boundingBox()
      // Being drawn is not enough; the whole row has to lie within the visible box of the list.
      expect(row && box && row.y >= box.y && row.y + row.height <= box.y + box.height).toBe(true)
    }
    // The wheel leaves the highlight behind, and with it stays what names it.
    await list().hover()
    // At about 32 pixels a row, 60,000 pixels lead to the neighbourhood of 'Chapter 1880', far
    // from the highlighted row.
    await gallery.page.mouse.wheel(0, 60_000)
    await gallery.page.mouse.move(0, 0)
    await named('option', 'Chapter 1880').waitFor()
    // The field still points to the highlighted option, so that row must remain in the page. If it
    // had gone, the text for a missing option would come back and not match.
    expect(await highlighted()).toMatch(/^Chapter \d+$/)
    await press('End', 'Enter')
    // The second opening has to start at the chosen option, even though it is the last of five
    // thousand.
    await press('Enter')
    await expectHighlight('Chapter 5000')
  })

  test('a long list keeps its width while it scrolls, and a search shows what it finds from the top', async () => {
    const width = () => list().evaluate((element: HTMLElement) => element.offsetWidth)
    await field('Search five thousand').click()
    await named('option', 'Chapter 1').waitFor()
    // Measured at the top, where the names are shortest. Rows with longer numbers must not widen
    // the list later on.
    const atFirst = await width()
    expect(atFirst).toBeGreaterThan(300)
    await list().hover()
    await gallery.page.mouse.wheel(0, 60_000)
    await named('option', 'Chapter 1880').waitFor()
    expect(await width()).toBe(atFirst)
    await gallery.page.keyboard.type('3')
    await expect.poll(() => options().first().textContent()).toBe('Chapter 3')
    // The list was scrolled far down when the search began. Keeping that position would hide the
    // first results.
    expect(await list().evaluate(({ scrollTop }) => scrollTop)).toBe(0)
    expect(await width()).toBe(atFirst)
  })

  test('the pointer highlights without scrolling, and keys scroll past a pointer that rests', async () => {
    await field('A hundred chapters').click()
    await named('option', 'Chapter 5').hover()
    await expectHighlight('Chapter 5')
    // From 'Chapter 5', twenty steps lead to 'Chapter 25'. The rows slide along under the resting
    // pointer, which must not draw the highlight back to itself.
    for (let step = 0; step < 20; step++) await press('ArrowDown')
    await gallery.page.waitForTimeout(200)
    await expectHighlight('Chapter 25')
  })

  test('a disabled field explains itself and does not open', async () => {
    await field('Unavailable').focus()
    await gallery.page.getByRole('tooltip', { name: 'Choose a novel first' }).waitFor()
    await press('Enter', 'Space', 'ArrowDown')
    expect(await list().count()).toBe(0)
  })

  test('the chosen option of a list without a side of its own lies over the trigger', async () => {
    await field('Over its trigger').click()
    await expect
      .poll(async () => {
        const option = await named('option', 'One person').boundingBox()
        const trigger = await field('Over its trigger').boundingBox()
        // The distance between the two vertical centres. A box that is not there yet gives no
        // number, and the poll tries again.
        return option && trigger && Math.abs(option.y + option.height / 2 - trigger.y - trigger.height / 2)
      })
      .toBeLessThan(2)
  })

  test('several are chosen one after the other; what was chosen comes first at the next opening', async () => {
    const text = () => field('Plotlines').textContent()
    const chosen = () => list().locator('[aria-selected=true]').allTextContents()
    await field('Plotlines').focus()
    await press('o')
    await expectHighlight('One step too few')
    await press('Enter')
    // Two were chosen from the start, and the third joins them while the list stays open.
    expect(await chosen()).toEqual(['Letters never sent', 'The lamp', 'One step too few'])
    await press('Home', 'Space')
    // The option is no longer chosen but keeps its place while the list is open, so rows do not
    // move under the author's hand. The next opening sorts anew, and 'The lamp' comes first.
    expect(await options().first().textContent()).toBe('Letters never sent')
    expect(await text()).toBe('2 selected')
    await press('Escape', 'Enter')
    expect(await options().first().textContent()).toBe('The lamp')
    // On the closed field, Backspace takes back all that was chosen.
    await press('Escape', 'Backspace')
    expect(await text()).not.toContain('selected')
  })

  test('one row chooses all that can be chosen, and none of them again', async () => {
    await field('By name').click()
    await named('option', 'Select all, some selected').click()
    expect(await list().locator('[aria-selected=true]').count()).toBe(6)
    expect(await field('By name').textContent()).toMatch(/, \+2$/)
    // Once all are chosen, the row drops 'some selected' from its name, and pressing it again
    // clears the choice.
    await named('option', 'Select all').click()
    expect(await list().locator('[aria-selected=true]').count()).toBe(0)
  })
})

test.each(['light', 'dark'] as const)('an open list shuts nobody out (%s)', async (scheme) => {
  const { page } = gallery
  for (const [section, role, triggers] of [
    ['menus', 'button', ['Chapter', 'Model: careful']],
    ['selectors', 'combobox', ['Point of view', 'Volume', 'Empty', 'By name']],
  ] as const) {
    await gallery.show({ section, scheme })
    for (const trigger of triggers) {
      await page.locator('button').and(named(role, trigger)).click()
      // The trigger goes along as the message, so a failure says which list it was.
      expect(await gallery.accessibilityFaults(), trigger).toEqual([])
      // Closed again before the next trigger, which the open list might cover.
      await press('Escape')
    }
  }
})

describe('tables', () => {
  beforeEach(() => gallery.show({ section: 'tables' }))
  const long = () => gallery.page.getByRole('table', { name: 'five thousand' })
  const rows = () => long().locator('tbody [data-list-row]')

  test('a table that is wider than its place is reached by Tab and scrolls by arrow; others are passed', async () => {
    const areas = gallery.page.getByRole('group', { name: 'Table', exact: true })
    const tabStops = await areas.evaluateAll((found) => found.map((area) => area.getAttribute('tabindex')))
    // The first table fits its place and gets no Tab stop; the second is wider and gets one.
    expect(tabStops).toEqual([null, '0'])
    await areas.last().focus()
    await press('ArrowRight', 'ArrowRight')
    await expect.poll(() => areas.last().evaluate(({ scrollLeft }) => scrollLeft)).toBeGreaterThan(0)
  })

  test('five thousand rows scroll without a gap, and few of them are drawn', async () => {
    await named('button', 'Show five thousand').click()
    // The whole walk runs inside the page, so that no traffic with the browser gives the table
    // extra time between scrolling and looking.
    const missing = await named('region', 'All rows').evaluate(async (scroller) => {
      let gaps = 0
      // `elementFromPoint` finds nothing outside the window, and each probe would count as a gap.
      scroller.scrollIntoView()
      const { left, top: edge, height } = scroller.getBoundingClientRect()
      for (let top = 0; top <= scroller.scrollHeight; top += 9000) {
        scroller.scrollTop = top
        // One frame is all the time that the table has to draw the rows for the new position.
        await new Promise((resolve) => requestAnimationFrame(resolve))
        // Probes near the top, in the middle and near the bottom. A point that meets neither a row
        // nor the head counts as a gap.
        for (const share of [0.1, 0.5, 0.9]) {
          const found = document.elementFromPoint(left + 50, edge + height * share)
          if (!found?.closest('[data-list-row], thead')) gaps++
        }
      }
      scroller.scrollTop = scroller.scrollHeight
      return gaps
    })
    expect(missing).toBe(0)
    expect(await rows().count()).toBeLessThan(80)
    // The head counts as the first row, so the last of five thousand has the number 5001.
    await expect.poll(() => rows().last().getAttribute('aria-rowindex')).toBe('5001')
    expect(await long().getAttribute('aria-rowcount')).toBe('5001')
  })

  test('a cell has a menu of its own, wherever in the cell it is asked for', async () => {
    const cell = named('cell', '陆见潮').last()
    const box = await cell.boundingBox()
    if (!box) throw new Error('The cell has no box')
    // Three pixels from the corner, so that the click falls on the cell and not on its words.
    await gallery.page.mouse.click(box.x + box.width - 3, box.y + 3, { button: 'right' })
    await named('menuitem', 'Open 陆见潮').click()
    await gallery.page.getByText('Opened: 陆见潮').waitFor()
  })
})

describe('in a narrow window', () => {
  const mouse = () => gallery.page.mouse
  const sheet = (name: string) => gallery.page.getByRole('dialog', { name, exact: true })
  beforeEach(async () => {
    // Narrowed before the section loads, so the page is laid out for 500 pixels from the start.
    await gallery.page.setViewportSize({ width: 500, height: 900 })
    await gallery.show({ section: 'menus' })
  })
  afterAll(() => gallery.page.setViewportSize({ width: 1280, height: 900 }))

  test('a menu is a sheet whose submenus take the place of their list', async () => {
    await named('button', 'Adaptive menu').focus()
    await gallery.page.keyboard.down('Enter')
    await expectFocus('Rename chapter')
    // The key is still down, and chooses nothing.
    await gallery.page.keyboard.down('Enter')
    await gallery.page.keyboard.up('Enter')
    await expectFocus('Rename chapter')
    // Inside the sheet the entries are buttons, not menu items.
    await named('button', 'Move to').focus()
    await press('Enter')
    // The place of the list is taken by the submenu, where a control of the same name has focus.
    await expectFocus('Move to')
    await press('Escape')
    // On its way out the sheet has the name of the button already.
    await gallery.page.getByRole('dialog').waitFor({ state: 'hidden' })
    await expectFocus('Adaptive menu')
    await press('Enter')
    await expectFocus('Rename chapter')
    await press('Enter')
    await gallery.page.getByText('Done: renamed').waitFor()
    await expectFocus('Adaptive menu')
    // A dialog that it opens gives focus back as well.
    await press('Enter')
    await expectFocus('Rename chapter')
    await named('button', 'Delete chapter').focus()
    await press('Enter')
    await expectFocus('Keep it')
    await gallery.page.waitForTimeout(400)
    await press('Enter')
    await expectFocus('Adaptive menu')
  })

  test('a selector is a sheet that the keyboard walks as ever', async () => {
    const field = named('combobox', 'Adaptive selector')
    await field.focus()
    await press('Enter')
    // The sheet's list holds focus itself, so the arrow keys go straight to it.
    await expect
      .poll(() => gallery.page.evaluate(() => document.activeElement?.getAttribute('role')))
      .toBe('listbox')
    await press('ArrowDown', 'Enter')
    await expect.poll(() => field.textContent()).toContain('One person')
    await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true)
  })

  test('a sheet rests where it is dragged to, and leaves when it is thrown down', async () => {
    await named('button', 'Sheet').click()
    // Without a box the result is -1, which matches none of the expected places, so the poll goes
    // on.
    const top = async () => Math.round((await sheet('Notes').boundingBox())?.y ?? -1)
    await expect.poll(top).toBe(48)
    // Leaves the button down on purpose: the caller decides when and how fast to let go.
    const drag = async (from: number, to: number) => {
      await mouse().move(250, from)
      await mouse().down()
      await mouse().move(250, to, { steps: 6 })
    }
    await drag(56, 430)
    await gallery.page.waitForTimeout(300)
    // One pixel after a long rest makes the release slow, so it counts as putting down and not as
    // throwing.
    await mouse().move(250, 431)
    await mouse().up()
    // The drag went down 375 pixels, from a top of 48 to 423. The sheet then settles at 450, half
    // the height of the window.
    await expect.poll(top).toBe(450)
    // A throw is a matter of milliseconds, which a busy machine does not keep; so each event brings its own time.
    const devtools = await gallery.page.context().newCDPSession(gallery.page)
    // The protocol counts event times in seconds, not milliseconds.
    const start = Date.now() / 1000
    // From 458 to 700 in a tenth of a second is 2,420 pixels a second, and the release follows a
    // hundredth later, with no rest in between.
    for (const [type, y, after] of [
      ['mousePressed', 458, 0],
      ['mouseMoved', 580, 0.05],
      ['mouseMoved', 700, 0.1],
      ['mouseReleased', 700, 0.11],
    ] as const) {
      const button = { button: 'left', buttons: 1, clickCount: 1 } as const
      await devtools.send('Input.dispatchMouseEvent', {
        type,
        x: 250,
        y,
        timestamp: start + after,
        ...button,
      })
    }
    await sheet('Notes').waitFor({ state: 'hidden' })
    await expectFocus('Sheet')
  })
})

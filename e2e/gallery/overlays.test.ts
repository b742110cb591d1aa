/*
 * Drives the overlays section of the gallery in a browser and checks how popovers, lists, dialogs
 * and tooltips open, close, stack and hand focus on. One gallery page serves all the tests, and
 * the section is shown again before each of them. A test acts with keys, the pointer or raw
 * DevTools commands, then reads back which layer is visible and what has the focus. The steps
 * within a test depend on each other: each starts from the focus and the open layers that the one
 * before has left.
 */
import type { Locator } from 'playwright-core'
import { beforeEach, describe, expect, test } from 'vitest'
import { openGallery } from './gallery-page.ts'

const gallery = await openGallery()
const { press, focused, expectFocus } = gallery
beforeEach(() => gallery.show({ section: 'overlays' }))

/**
 * Exact names matter because Playwright otherwise takes a string as a part of the name, in any
 * case. Pass a dialog as `inside` when the page may hold the same name elsewhere. The locator is
 * looked up anew at each use, so it can be kept while layers come and go.
 */
const button = (name: string, inside: Pick<Locator, 'getByRole'> = gallery.page) =>
  inside.getByRole('button', { name, exact: true })
/**
 * Role lookups skip what is hidden, and `isVisible` answers at once with false when nothing
 * matches. A check right after a key press therefore gives a closing layer no extra time.
 */
const dialog = (name: string) => gallery.page.getByRole('dialog', { name, exact: true })

describe('popovers', () => {
  test('one Escape closes the inner of two, and focus goes back the way it came', async () => {
    await button('Edit chapter').focus()
    await press('Enter')
    await expectFocus('Chapter title')
    await press('Tab', 'Enter')
    await expectFocus('First volume')

    // Only Volume may go here. Chapter has to stay, with focus on the button inside it, or the
    // second Escape would have nothing left to close.
    await press('Escape')
    await expectFocus('Move to volume')
    expect(await dialog('Volume').isVisible()).toBe(false)
    expect(await dialog('Chapter').isVisible()).toBe(true)

    await press('Escape')
    await expectFocus('Edit chapter')
    expect(await dialog('Chapter').isVisible()).toBe(false)
  })

  test('Escape belongs to the input method while text is composed', async () => {
    // Playwright's keyboard cannot leave a composition open, so the raw protocol does it. The
    // caret stands at 4, the end of the four letters.
    const input = await gallery.page.context().newCDPSession(gallery.page)
    await button('Edit chapter').focus()
    await press('Enter')
    await expectFocus('Chapter title')
    await input.send('Input.imeSetComposition', { text: 'deng', selectionStart: 4, selectionEnd: 4 })
    await press('Escape')
    expect(await dialog('Chapter').isVisible()).toBe(true)
    // Inserting the text ends the composition, so the same key that was ignored a moment ago now
    // closes the popover.
    await input.send('Input.insertText', { text: '灯' })
    await press('Escape')
    expect(await dialog('Chapter').isVisible()).toBe(false)
  })

  test('Tab goes round inside, past a close button that shows only while it has focus', async () => {
    await button('Edit chapter').focus()
    await press('Enter')
    await expectFocus('Chapter title')
    await press('Shift+Tab')
    await expectFocus('Close')
    // Measured while the button has the focus, since it takes up room only then. A missing box
    // gives undefined, which fails the comparison too.
    const shown = await button('Close', dialog('Chapter')).boundingBox()
    expect(shown?.height).toBeGreaterThan(20)
    await press('Tab')
    await expectFocus('Chapter title')
  })

  test.each(['Edit chapter', 'Bookmarks'])(
    'a second click on "%s" closes what the first opened',
    async (name) => {
      // An auto popover is dismissed by the press itself, before the click arrives. A trigger that
      // simply opened on click would bring it straight back, and the second count would be 1. The
      // third click shows that closing leaves nothing behind that swallows the next opening.
      const open = gallery.page.locator('[popover=auto]:popover-open')
      await button(name).click()
      expect(await open.count()).toBe(1)
      await button(name).click()
      expect(await open.count()).toBe(0)
      await button(name).click()
      expect(await open.count()).toBe(1)
    },
  )

  test('a press elsewhere closes it and leaves focus where the author put it', async () => {
    await button('Edit chapter').click()
    await expectFocus('Chapter title')
    // Moves the focus without any pointer event, so the click on the radio button is the first
    // press outside the popover.
    await button('Notice').focus()
    await gallery.page.getByRole('radio', { name: 'Outline' }).click()
    expect(await dialog('Chapter').isVisible()).toBe(false)
    // Closing by Escape sends focus back to the trigger. Here the press has already chosen a new
    // place, and a late return to "Edit chapter" would take it away.
    expect(await focused()).toBe('Outline')
  })

  test('content longer than the window scrolls inside', async () => {
    await button('All chapters').click()
    const list = dialog('Long list')
    const box = await list.boundingBox()
    // The window is 900 high. Without a box the expression is null, not true, so the check fails.
    expect(box && box.y >= 0 && box.y + box.height <= 900).toBe(true)
    await list.getByText('Chapter 60').scrollIntoViewIfNeeded()
    // A `scrollTop` above 0 on the dialog itself proves that it did the scrolling, and not the
    // page behind it.
    expect(await list.evaluate((element) => element.scrollTop)).toBeGreaterThan(0)
  })

  test.each([
    ['below start', { below: true, alignedAt: 'left' }],
    ['above end', { below: false, alignedAt: 'right' }],
  ] as const)('stands %s of its trigger', async (name, { below, alignedAt }) => {
    await button(name).click()
    const edges = (locator: Locator) =>
      locator.evaluate((element) => {
        const { left, right, top, bottom } = element.getBoundingClientRect()
        return { left, right, top, bottom }
      })
    // Polled, so the panel may take a moment to find its place. With the trigger's bottom at 140
    // and the panel's top at 144 the gap is 4; for "above" the same distance is taken from the
    // panel's bottom to the trigger's top. `shift` compares the same edge of both, and rounding
    // lets 4.3 pass as 4.
    await expect
      .poll(async () => {
        const trigger = await edges(button(name))
        const panel = await edges(dialog(name))
        const gap = below ? panel.top - trigger.bottom : trigger.top - panel.bottom
        return { gap: Math.round(gap), shift: Math.round(panel[alignedAt] - trigger[alignedAt]) }
      })
      .toEqual({ gap: 4, shift: 0 })
  })
})

describe('layers', () => {
  test('a control that belongs to an open list does not close it, by press or by click', async () => {
    // The locator is only a description, so it can be written down before the list exists.
    const list = gallery.page.locator('[popover=auto]').getByText('Heron Bay')
    await gallery.page.getByRole('combobox', { name: 'Place' }).fill('Her')
    await expectFocus('Place')
    expect(await list.isVisible()).toBe(true)
    await button('Clear').click()
    expect(await gallery.page.getByRole('combobox', { name: 'Place' }).inputValue()).toBe('')
    expect(await list.isVisible()).toBe(true)
    // A point near the lower left corner of the window. It shows that the list still closes on a
    // press elsewhere, and that Clear was an exception.
    await gallery.page.mouse.click(20, 880)
    expect(await list.isVisible()).toBe(false)
  })

  test('a list that opens with the focus stays open when the focus came by a press', async () => {
    // The press gives focus, which opens the list, and the rest of the same click follows. That
    // remainder must not count as a press outside.
    await gallery.page.getByRole('combobox', { name: 'Place' }).click()
    const list = gallery.page.locator('[popover=auto]').getByText('Heron Bay')
    await list.waitFor()
    await press('Escape')
    await list.waitFor({ state: 'hidden' })
    await expectFocus('Place')
  })

  test('a layer at a fixed place covers the window until Escape', async () => {
    await button('Spotlight').click()
    const light = gallery.page.getByText('Escape puts the light out.')
    // The box has to equal the whole window, from its corner to 1280 by 900.
    expect(await light.boundingBox()).toEqual({ x: 0, y: 0, width: 1280, height: 900 })
    await press('Escape')
    expect(await light.isVisible()).toBe(false)
  })
})

describe('dialogs', () => {
  test.each([
    { name: 'Notice', byEscape: true, byPressOutside: true },
    { name: 'Form', byEscape: true, byPressOutside: false },
    { name: 'Required', byEscape: false, byPressOutside: false },
  ])('$name: what closes it', async ({ name, byEscape, byPressOutside }) => {
    await button(name).focus()
    await press('Enter')
    await expectFocus('Keep it')
    await press('Escape')
    expect(await dialog(name).isVisible()).toBe(!byEscape)
    // Where Escape has closed the dialog, focus is on its trigger again and Enter reopens it for
    // the second half. "Required" is still open at this point and goes straight on to the press
    // outside.
    if (byEscape) {
      await expectFocus(name)
      await press('Enter')
      await expectFocus('Keep it')
    }
    await gallery.page.mouse.click(20, 880)
    expect(await dialog(name).isVisible()).toBe(!byPressOutside)
  })

  test('a popover inside closes first, by key and by a press outside both', async () => {
    await button('Notice').click()
    const reason = button('Reason', dialog('Notice'))
    // Both ways out run against the same open Notice. Notice closes on either of them when it is
    // alone, as the table above shows, so one key or one press must take away the top layer and no
    // more.
    for (const leave of [() => press('Escape'), () => gallery.page.mouse.click(20, 880)]) {
      await reason.click()
      await expectFocus('Reason')
      expect(await dialog('Reason').isVisible()).toBe(true)
      await leave()
      expect(await dialog('Reason').isVisible()).toBe(false)
      expect(await dialog('Notice').isVisible()).toBe(true)
    }
    await press('Escape')
    expect(await dialog('Notice').isVisible()).toBe(false)
  })

  test('focus finds its way back when the dialog has closed the popover it came from', async () => {
    await button('Edit chapter').focus()
    await press('Enter')
    await expectFocus('Chapter title')
    // Two Tabs from the title reach the button that opens the dialog. That button goes away with
    // the popover, so after "Done" focus has to fall back one step further, to the button that
    // opened the popover.
    await press('Tab', 'Tab', 'Enter')
    await expectFocus('Done')
    await press('Enter')
    await expectFocus('Edit chapter')
  })

  test('a title names the dialog and has its first focus', async () => {
    await button('With a title').focus()
    await press('Enter')
    // Focus starts on the title, although the first stop for Tab is the Close button after it.
    await expectFocus('Older versions')
    expect(await dialog('Older versions').isVisible()).toBe(true)
    await press('Tab')
    await expectFocus('Close')
    await press('Enter')
    await expectFocus('With a title')
  })

  test('Tab never leaves it, and the page behind stands still', async () => {
    await button('Form').focus()
    await press('Enter')
    await expectFocus('Keep it')
    // Eight Tabs are more than the four stops, so the round has to start over. The set drops
    // repeats, while any stop outside the dialog would add a fifth name and fail the comparison.
    const visited = new Set<string | null | undefined>()
    for (let step = 0; step < 8; step++) {
      await press('Tab')
      visited.add(await focused())
    }
    expect(visited).toEqual(new Set(['Keep it', 'Delete chapter', 'Reason', 'Say it']))
    // A fixed body cannot scroll. The value has to be back at static once the dialog is gone, or
    // the page would stay stuck.
    expect(await gallery.page.evaluate(() => getComputedStyle(document.body).position)).toBe('fixed')
    await press('Escape')
    expect(await gallery.page.evaluate(() => getComputedStyle(document.body).position)).toBe('static')
  })

  test('messages are heard while a modal dialog is open', async () => {
    await button('Form').click()
    await button('Say it', dialog('Form')).click()
    // A modal dialog makes the rest of the page inert, and a status region out there would fall
    // silent. The browser's own accessibility tree shows what is still exposed.
    const { nodes } = await (
      await gallery.page.context().newCDPSession(gallery.page)
    ).send('Accessibility.getFullAXTree')
    const heard = nodes.filter(({ ignored, role }) => !ignored && role?.value === 'status')
    // The tree comes as a flat list, so the text of a status node is found through the ids of its
    // children.
    const texts = heard.flatMap(({ childIds }) =>
      nodes.filter(({ nodeId }) => childIds?.includes(nodeId)).map(({ name }) => name?.value),
    )
    expect(texts).toContain('Chapter saved')
  })
})

describe('tooltips', () => {
  const tip = (name: string) => gallery.page.getByRole('tooltip', { name })

  test('keyboard focus shows it, Escape hides it and closes nothing else', async () => {
    await button('Form').focus()
    await press('Enter')
    await expectFocus('Keep it')
    // Tooltips come just after the page has been painted.
    await expect.poll(() => button('Reason').getAttribute('aria-describedby')).toBeTruthy()
    await press('Shift+Tab', 'Shift+Tab')
    await expectFocus('Reason')
    await tip('Why is this asked?').waitFor()
    // Form closes on Escape too, so the tooltip has to use up this key press.
    await press('Escape')
    await tip('Why is this asked?').waitFor({ state: 'hidden' })
    expect(await dialog('Form').isVisible()).toBe(true)
  })

  test('focus that comes back from what has closed does not bring it, so the next Escape closes more', async () => {
    await button('Form').focus()
    await press('Enter')
    await expectFocus('Keep it')
    await press('Shift+Tab', 'Shift+Tab')
    await expectFocus('Reason')
    await press('Enter')
    await dialog('Reason').waitFor()
    await press('Escape')
    await expectFocus('Reason')
    // That something does not appear cannot be polled for, so the test gives the tooltip 300 ms to
    // come. If it did, it would take the next Escape and Form would stay open.
    await gallery.page.waitForTimeout(300)
    expect(await tip('Why is this asked?').isVisible()).toBe(false)
    await press('Escape')
    await dialog('Form').waitFor({ state: 'hidden' })
  })

  test('the pointer can move onto it; a click on its button sends it away', async () => {
    const { mouse } = gallery.page
    const today = button('Today')
    const text = tip('Written on 30 December, 1,860 words')
    await today.hover()
    await text.waitFor()
    const [from, to] = [await today.boundingBox(), await text.boundingBox()]
    if (!from || !to) throw new Error('The trigger or its tooltip has no box')
    // Twelve steps from the middle of the button to the height of the tooltip's middle, so the
    // pointer crosses the space between them as a hand would and does not jump.
    await mouse.move(from.x + from.width / 2, to.y + to.height / 2, { steps: 12 })
    await gallery.page.waitForTimeout(300)
    expect(await text.isVisible()).toBe(true)
    await mouse.move(600, 880)
    await text.waitFor({ state: 'hidden' })

    await today.hover()
    await text.waitFor()
    // The pointer stays on the button, so it is the click and not leaving that hides the tooltip.
    await today.click()
    await text.waitFor({ state: 'hidden' })
  })

  test('a layer declared inside a paragraph is drawn beside the paragraph', async () => {
    await gallery.page.locator('p').getByText('Heron Bay').and(gallery.page.locator('[tabindex]')).focus()
    await tip('A harbour town in the north').waitFor()
    // A paragraph may hold only inline content, so the popover has to be placed outside it.
    expect(await gallery.page.locator('p [popover]').count()).toBe(0)
  })
})

test('arrow keys move through a group that has one place in the Tab order', async () => {
  await button('With a title').focus()
  await press('Tab')
  await expectFocus('Plotlines')
  await press('ArrowRight', 'ArrowRight')
  await expectFocus('Outline')
  // One Tab leaves the whole group. Coming back lands on Outline, where the arrows stopped, and
  // not on the first item.
  await press('Tab')
  await expectFocus('Say it')
  await press('Shift+Tab')
  await expectFocus('Outline')
})

test.each(['light', 'dark'] as const)('an open dialog shuts nobody out (%s)', async (scheme) => {
  // One popover and one modal dialog, each on a freshly shown section so that the first is not
  // open behind the second.
  for (const open of ['Edit chapter', 'Form']) {
    await gallery.show({ section: 'overlays', scheme })
    await button(open).click()
    expect(await gallery.accessibilityFaults()).toEqual([])
  }
})

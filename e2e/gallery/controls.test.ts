/*
 * Tries the gallery's smaller controls in a real browser: buttons, cut-off text, lists, scrolling
 * areas, hints, inputs and layouts. Each test first loads the section it needs, so it starts from
 * a fresh page although the browser is shared. Much of what is checked is set by scripts after
 * loading or follows focus, so the tests poll for an attribute or wait for a text before they go
 * on. Where the look itself matters, they read computed styles and boxes.
 */
import { describe, expect, test } from 'vitest'
import { openGallery } from './gallery-page.ts'

/**
 * Awaited while the module loads, so the helpers can be taken out of it before any test is
 * declared.
 */
const gallery = await openGallery()
const { press, focused, expectFocus } = gallery

const button = (name: string) => gallery.page.getByRole('button', { name, exact: true })

describe('buttons', () => {
  test('a disabled one with a reason is reached by Tab and explains itself; others are passed over', async () => {
    await gallery.show({ section: 'buttons' })
    // Gives Tab a known place to start from; the next stop must be the disabled button that has a
    // reason.
    await gallery.page.getByRole('link', { name: 'Open the sheet' }).focus()
    await press('Tab')
    await expectFocus('Copy for the platform')
    await gallery.page.getByText('Choose a platform first').waitFor()
  })

  test('a press during its own work is ignored', async () => {
    await gallery.show({ section: 'buttons' })
    await button('Save').focus()
    // The second and third press fall into the work that the first began, so the count stands at
    // 1.
    await press('Enter', 'Enter', 'Space')
    await button('Saved 1').waitFor()
    // Leads to 2, which shows both that the button works again and that the ignored presses were
    // not saved up.
    await press('Enter')
    await button('Saved 2').waitFor()
  })

  test('pressing darkens a button under the pointer further', async () => {
    await gallery.show({ section: 'buttons' })
    // The shade is laid over the button as a background image, so its colour alone would not show
    // the change.
    const overlay = () => button('Medium 32').evaluate((element) => getComputedStyle(element).backgroundImage)
    const atRest = await overlay()
    await button('Medium 32').hover()
    const hovered = await overlay()
    await gallery.page.mouse.down()
    const pressed = await overlay()
    await gallery.page.mouse.up()
    // Three members only if all three states differ from one another; which is darker is not
    // measured.
    expect(new Set([atRest, hovered, pressed]).size).toBe(3)
  })
})

describe('text', () => {
  test('shows itself whole in a tooltip exactly when it is cut off', async () => {
    await gallery.show({ section: 'text' })
    const tooltip = gallery.page.getByRole('tooltip').filter({ visible: true })
    for (const name of ['one-line', 'three-lines']) {
      const text = gallery.page.getByTestId(name)
      // Only then has the tooltip's code come.
      await expect.poll(() => text.getAttribute('aria-describedby')).not.toBeNull()
      await text.hover()
      expect(await tooltip.textContent()).toBe(await text.textContent())
      // Takes the pointer off the text, so that the first tooltip is gone before the next one is
      // looked for.
      await gallery.page.mouse.move(0, 0)
      await tooltip.waitFor({ state: 'hidden' })
    }
    const fits = gallery.page.getByTestId('fits')
    // Can be read at once: the loop has already waited for the tooltip's code, so a missing
    // attribute means that the text fits, not that the code is still to come.
    expect(await fits.getAttribute('aria-describedby')).toBeNull()
    // The box stays as wide as it was; only the text is another.
    await fits.evaluate((text) => text.replaceChildren('She counted the steps of the lighthouse again'))
    // The longer text no longer fits, and this has to be noticed without any change in the box's
    // size.
    await expect.poll(() => fits.getAttribute('aria-describedby')).not.toBeNull()
  })

  test('all spinners turn together, whenever they came', async () => {
    await gallery.show({ section: 'text' })
    const starts = () =>
      gallery.page.evaluate(() =>
        [...document.querySelectorAll('[role="status"] svg')].flatMap((ring) =>
          ring.getAnimations({ subtree: true }).map((animation) => animation.startTime),
        ),
      )
    // Animations with the same start time on the page's timeline are at the same point of their
    // turn. The time is null while an animation is still pending, hence the polling.
    await expect.poll(async () => new Set(await starts())).toEqual(new Set([0]))
    // The set above folds equal times into one, so the number is checked separately.
    expect((await starts()).length).toBe(5)
  })
})

describe('lists', () => {
  test('a click anywhere on a row chooses it, but not a click on a control at its end', async () => {
    await gallery.show({ section: 'lists' })
    const row = gallery.page.getByRole('listitem').filter({ hasText: 'Low tide' })
    // Comes before the click on the row: "The lighthouse" must still be the chosen chapter after
    // it.
    await button('More on Low tide').click()
    await gallery.page.getByText('Chapters, The lighthouse').waitFor()
    // Two pixels from the corner, away from the row's text and its controls.
    await row.click({ position: { x: 2, y: 2 } })
    await gallery.page.getByText('Chapters, Low tide').waitFor()
  })

  test('the keyboard chooses a row through the button inside it', async () => {
    await gallery.show({ section: 'lists' })
    await button('The letter 3,200 words').focus()
    await press('Enter')
    await gallery.page.getByText('Chapters, The letter').waitFor()
  })

  test('a row that stands for a checkbox passes the click on, once', async () => {
    await gallery.show({ section: 'lists' })
    await gallery.page.getByText('A click here reaches the checkbox').click()
    // A click passed on twice would have switched the box back again.
    expect(await gallery.page.getByRole('checkbox', { name: 'Weather report' }).isChecked()).toBe(true)
  })
})

describe('scrolling areas', () => {
  const strip = () => gallery.page.getByRole('group', { name: 'Scene', exact: true })

  test('Tab goes straight on to the first button, and Shift+Tab back out', async () => {
    await gallery.show({ section: 'keyboard' })
    // The area becomes a stop for Tab only once a script has set this; pressing Tab earlier would
    // test nothing.
    await expect.poll(() => strip().getAttribute('tabindex')).toBe('0')
    await button('Before').focus()
    await press('Tab')
    // The area itself could take focus here, since it has a `tabindex`, yet focus ends on the
    // button inside it.
    await expectFocus('Scene 1')
    await press('Shift+Tab')
    await expectFocus('Before')
    // Passing through must not take the area out of the tab order for the next time.
    expect(await strip().getAttribute('tabindex')).toBe('0')
  })

  test('a script that focuses the area means the area', async () => {
    await gallery.show({ section: 'keyboard' })
    await expect.poll(() => strip().getAttribute('tabindex')).toBe('0')
    // The listener cancels the browser's own move and focuses the area by script instead. A Tab
    // key has just been pressed, so the area must tell this focus from one that Tab brought, and
    // keep it.
    await strip().evaluate((area) => {
      document.addEventListener('keydown', (event) => {
        if (event.key === 'Tab') (area as HTMLElement).focus()
        event.preventDefault()
      })
    })
    await button('Before').focus()
    await press('Tab')
    await expectFocus('Scene')
  })

  // Each case sets one attribute on the first element that its selector finds, and then Tab must
  // stay on the area instead of going on to "Scene 1". A positive `tabindex`, as in the last case,
  // takes a button out of the document's order.
  test.each([
    ['opens a menu', '[data-scroll-content] button', 'aria-haspopup', 'menu'],
    ['is a tab', '[data-scroll-content] button', 'role', 'tab'],
    ['follows another element’s keys', '[data-scroll-content]', 'aria-activedescendant', 'somewhere'],
    ['stands in editable text', '[data-scroll-content]', 'contenteditable', 'true'],
    ['has an order of its own', '[data-scroll-content] button:last-child', 'tabindex', '2'],
  ])('Tab stops at the area when its first control %s', async (_, selector, attribute, value) => {
    await gallery.show({ section: 'keyboard' })
    await expect.poll(() => strip().getAttribute('tabindex')).toBe('0')
    await strip()
      .locator(selector)
      .first()
      .evaluate((element, [name, text]) => element.setAttribute(name!, text!), [attribute, value])
    await button('Before').focus()
    await press('Tab')
    await expectFocus('Scene')
  })

  test('says whether it scrolls and which end it stands at', async () => {
    await gallery.show({ section: 'keyboard' })
    await expect.poll(() => strip().getAttribute('data-scroll-inline-start')).toBe('true')
    // More than the area can scroll; the browser stops at the end.
    await strip().evaluate((area) => area.scrollTo({ left: area.scrollWidth }))
    await expect.poll(() => strip().getAttribute('data-scroll-inline-end')).toBe('true')
    // Away from the start, the attribute is gone altogether rather than set to "false".
    expect(await strip().getAttribute('data-scroll-inline-start')).toBeNull()

    const single = gallery.page.getByRole('group', { name: 'Single', exact: true })
    // This group has nothing to scroll, so it is no stop for Tab, and `clip` keeps it from being a
    // scroll container at all.
    expect(await single.getAttribute('tabindex')).toBeNull()
    expect(await single.evaluate((area) => getComputedStyle(area).overflow)).toBe('clip')
  })

  test('right-to-left text starts at the other side', async () => {
    await gallery.show({ section: 'keyboard' })
    await strip().evaluate((area) => area.setAttribute('dir', 'rtl'))
    await expect.poll(() => strip().getAttribute('data-scroll-inline-start')).toBe('true')
    // In right-to-left text the offset runs from 0 down into negative numbers, so the far end lies
    // at the negative side.
    await strip().evaluate((area) => area.scrollTo({ left: -area.scrollWidth }))
    await expect.poll(() => strip().getAttribute('data-scroll-inline-end')).toBe('true')
  })
})

describe('keyboard hint', () => {
  const hint = () => gallery.page.getByText('to move').filter({ visible: true })

  test('shows for the keyboard only, and never again after an arrow key', async () => {
    await gallery.show({ section: 'keyboard' })
    // This puts focus in the group by pointer, which must not bring up the hint.
    await button('Bea').click()
    expect(await hint().count()).toBe(0)
    await button('Before').focus()
    await press('Shift+Tab')
    await hint().waitFor()
    await press('ArrowRight')
    await hint().waitFor({ state: 'hidden' })
    // Out of the group and back in by keyboard, which had brought up the hint before the arrow key
    // was used.
    await press('Tab', 'Shift+Tab')
    // Makes sure that focus has really come back into the group, as the missing hint would
    // otherwise prove nothing.
    await expect.poll(focused).not.toBe('Before')
    expect(await hint().count()).toBe(0)
  })

  test('typing a letter moves through the names that begin with it', async () => {
    await gallery.show({ section: 'keyboard' })
    await button('Ada').focus()
    // From "Ada", each b goes to the next name with that letter, and after "Brida" round to "Bea"
    // again.
    for (const name of ['Bea', 'Ben', 'Brida', 'Bea']) {
      await press('b')
      await expectFocus(name)
    }
    // "Brida" does not begin with r, so the letter must have been read together with the b before
    // it.
    await press('r')
    await expectFocus('Brida')
  })
})

describe('inputs', () => {
  test('a click on the box reaches the input, and the status explains itself', async () => {
    await gallery.show({ section: 'keyboard' })
    // The click lands on the words, not on the input, and still has to focus it.
    await gallery.page.getByText('Pen name').click()
    await expectFocus('Pen name')
    await press('Tab')
    await expectFocus('Warning details')
    // Focus alone brings up the explanation; nothing was pressed or hovered.
    await gallery.page.getByText('Another novel uses this name').waitFor()
  })

  test('the ring of a hidden checkbox shows for the keyboard, not for the pointer', async () => {
    await gallery.show({ section: 'keyboard' })
    const indicator = gallery.page.getByTestId('indicator')
    const ring = () => indicator.evaluate((element) => getComputedStyle(element).outlineStyle)
    await gallery.page.getByText('Hidden checkbox').click()
    expect(await ring()).toBe('none')
    // Leaves the checkbox and returns to it. It has focus both times, but now by keyboard, so the
    // ring appears.
    await press('Shift+Tab', 'Tab')
    expect(await ring()).toBe('solid')
  })
})

describe('layouts', () => {
  test('content is padded by what stands around it, and held to its width', async () => {
    await gallery.show({ section: 'layout' })
    const paddings = (name: string) =>
      gallery.page.getByTestId(name).evaluate((element) => {
        // Measures a section directly inside the element if there is one, otherwise the element
        // itself.
        const style = getComputedStyle(element.querySelector(':scope > .velmor-section') ?? element)
        // A margin takes back the room that focus rings have where there is no padding.
        const top = parseFloat(style.paddingTop) + parseFloat(style.marginTop)
        const bottom = parseFloat(style.paddingBottom) + parseFloat(style.marginBottom)
        // Top, right, bottom, left, as in the CSS shorthand: "24px 8px 8px 8px" has more room only
        // at the top.
        return `${top}px ${style.paddingRight} ${bottom}px ${style.paddingLeft}`
      })
    expect(await paddings('beside-panel')).toBe('16px 16px 16px 16px')
    expect(await paddings('under-header')).toBe('0px 16px 0px 16px')
    expect(await paddings('padded-section')).toBe('24px 8px 8px 8px')
    expect(await paddings('section-inside')).toBe('8px 8px 8px 8px')
    const aligned = gallery.page.getByTestId('aligned')
    const [area, column] = await aligned.evaluate((element) => [
      element.getBoundingClientRect(),
      element.firstElementChild!.getBoundingClientRect(),
    ])
    expect(column!.width).toBe(480)
    expect(area!.width).toBeGreaterThan(1000)
    // Equal room on both sides means that the column is centred. With 0 digits, the two may differ
    // by less than half a pixel.
    expect(column!.left - area!.left).toBeCloseTo(area!.right - column!.right, 0)
  })

  test('a long dialog is read from its title, and scrolls between its header and footer', async () => {
    await gallery.show({ section: 'layout' })
    await button('Show a long dialog').click()
    // Focus goes to the title and not to the first control, which could lie further down and
    // scroll the beginning out of sight.
    await expectFocus('The rules of the sea')
    const rules = gallery.page.getByTestId('rules')
    expect(await rules.evaluate((area) => area.scrollHeight > area.clientHeight)).toBe(true)
    expect(await button('Understood').isVisible()).toBe(true)
    // The dialog's own box has nothing to scroll, so the header and footer stay in place while the
    // rules move between them.
    expect(
      await gallery.page.getByRole('dialog').evaluate((box) => box.scrollHeight - box.clientHeight),
    ).toBe(0)
  })

  test('a control at the edge of what scrolls shows its whole ring', async () => {
    await gallery.show({ section: 'layout' })
    await button('Show a long dialog').click()
    await expectFocus('The rules of the sea')
    await press('Tab', 'Tab')
    await expectFocus('Read aloud')
    const cutOff = await button('Read aloud').evaluate((control) => {
      const { outlineOffset, outlineWidth } = getComputedStyle(control)
      // The ring's upper edge: the control's top less the gap and the thickness of the outline.
      // With a control at 104, a gap of 2 and a width of 2, it lies at 100.
      const ring = control.getBoundingClientRect().top - parseFloat(outlineOffset) - parseFloat(outlineWidth)
      return control.closest('.velmor-layout-content')!.getBoundingClientRect().top - ring
    })
    // Above zero, the ring would begin higher than the scrolling content and lose that much of its
    // top. Content that starts at 100 with a ring at 100 gives 0, which just fits.
    expect(cutOff).toBeLessThanOrEqual(0)
  })
})

/*
 * Drives the text fields, choices, sliders, tokens and the alert dialog of the built gallery in a
 * real browser, and judges them by value, focus and picture. All tests share one page that is
 * opened before they are declared. The blocks load their section anew through `show`, so what one
 * case typed or chose is gone for the next. Window size and emulated media outlive such a load, so
 * whoever changes them has to put them back. Checks that may run ahead of the page go through
 * small polling helpers, while a plain `expect` reads the state once, at that very moment.
 */
import type { CDPSession, Locator } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { openGallery } from './gallery-page.ts'

const gallery = await openGallery()
const { press } = gallery

/**
 * Without `exact`, Playwright also accepts a name that merely contains the words, in any case of
 * letters, and a second match would then make the action fail.
 */
const byRole = (role: Parameters<typeof gallery.page.getByRole>[0], name: string) =>
  gallery.page.getByRole(role, { name, exact: true })
/**
 * One reading, compared inside the page because elements cannot be compared across the connection.
 * `expectFocus` repeats it for focus that arrives a little after the key press.
 */
const hasFocus = (control: Locator) => control.evaluate((element) => element === document.activeElement)
const expectFocus = (control: Locator) => expect.poll(() => hasFocus(control)).toBe(true)
const expectValue = (field: Locator, value: string) => expect.poll(() => field.inputValue()).toBe(value)
/**
 * Returns an assertion that is not finished: the caller must add a matcher and await it, or
 * nothing is checked.
 */
const isChecked = (control: Locator) => expect.poll(() => control.isChecked())

describe('an input method', () => {
  let ime: CDPSession
  beforeEach(async () => {
    await gallery.show({ section: 'inputs' })
    // Compositions go through the DevTools protocol, since `press` sends finished key presses and
    // cannot leave text provisional.
    ime = await gallery.page.context().newCDPSession(gallery.page)
  })

  /** Letter by letter, as a phonetic input method shows them while the author types. */
  async function compose(letters: string) {
    // Each call replaces the provisional text of the one before, with the caret at its end: 'deng'
    // goes out as 'd', 'de', 'den', 'deng'.
    for (let length = 1; length <= letters.length; length++) {
      const text = letters.slice(0, length)
      await ime.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length })
    }
  }
  /** The key press that the input method keeps for itself, then the candidate that it hands over. */
  async function confirmWithEnter(candidate: string) {
    // The key calls itself Enter but carries 229, the code that browsers report while an input
    // method handles a key. A field that looks at `key` alone would take it for a real Enter.
    const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 }
    await ime.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...enter })
    // The candidate takes the place of the provisional letters and ends the composition. The key
    // comes up only afterwards, so a handler of `keyup` meets an Enter with no composition around
    // it.
    await ime.send('Input.insertText', { text: candidate })
    await ime.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter })
  }

  test.each([
    ['a text input', 'Motto', '灯塔'],
    ['an input whose owner changes what is typed', 'Call sign', '灯塔'],
    ['an input in a group', 'New alias', '灯塔'],
    ['a text area', 'Summary', '一个替死人送信的人，收到了自己写的信。灯塔'],
    ['a text area that is saved with every change', 'Note', 'Kept as it is typed灯塔'],
  ])('writes into %s without losing or doubling a character', async (_, name, whole) => {
    const field = byRole('textbox', name)
    await field.focus()
    // Some fields hold text already, and the new text has to follow it: 'Note' starts as 'Kept as
    // it is typed' and ends as the same words with '灯塔' behind them.
    await press('Control+End')
    const before = await field.inputValue()
    await compose('deng')
    // Provisional letters must already stand in the field. An owner that rewrites the value at
    // this point would break the composition and lose or double letters.
    expect(await field.inputValue()).toBe(`${before}deng`)
    await confirmWithEnter('灯')
    await compose('ta')
    await confirmWithEnter('塔')
    await expectValue(field, whole)
    // What stands there is what the owner has, and not a leftover of the composition.
    await press('Tab')
    await expectValue(field, whole)
  })

  // The form also holds disabled controls that can be reached; they must not be sent with it.
  test('confirms with Enter; only the next Enter sends the form', async () => {
    const sent = gallery.page.getByTestId('sent')
    await byRole('textbox', 'Novel').focus()
    await compose('dengta')
    await confirmWithEnter('灯塔')
    // The Enter that took the candidate must not have counted as sending.
    expect(await sent.textContent()).toBe('Sent 0: ')
    await press('Enter')
    // Had the confirming Enter sent the form as well, the count would go on to 2.
    await expect.poll(() => sent.textContent()).toBe('Sent 1: 灯塔 2,000')
  })

  test('leaves a number alone until it has confirmed it, and full-width digits count', async () => {
    const goal = byRole('spinbutton', 'Words a day')
    await goal.focus()
    // With the old number selected, the composition replaces it instead of joining it.
    await press('Control+A')
    await compose('３５００')
    // During a composition the arrow belongs to the input method. A field that stepped its number
    // here would overwrite the digits being composed.
    await press('ArrowUp')
    await confirmWithEnter('３５００')
    // Confirming leaves the full-width digits as they are; it takes the real Enter below to read
    // them as a number.
    await expectValue(goal, '３５００')
    await press('Enter')
    await expectValue(goal, '3500')
    // The novel is left empty in this test, hence the two spaces before the number.
    await expect.poll(() => gallery.page.getByTestId('sent').textContent()).toBe('Sent 1:  3500')
  })
})

describe('fields', () => {
  beforeEach(() => gallery.show({ section: 'inputs' }))

  test('pressing the cross empties the input and leaves the caret in it', async () => {
    const search = byRole('textbox', 'Search')
    await search.focus()
    await byRole('button', 'Clear Search').click()
    expect(await search.inputValue()).toBe('')
    // A click would normally move focus to the button, so the field has to get it back, and by the
    // time the click is over.
    expect(await hasFocus(search)).toBe(true)
  })

  test('a disabled input with a reason is reached, explains itself and takes no text', async () => {
    const locked = byRole('textbox', 'Locked')
    await locked.focus()
    // `focus()` also works on elements that Tab passes over. Going away and coming back shows that
    // the field is a real Tab stop.
    await press('Shift+Tab', 'Tab')
    await expectFocus(locked)
    await gallery.page.getByText('Open the chapter first').waitFor()
    await press('x')
    expect(await locked.inputValue()).toBe('First draft')
  })

  test('a number steps by keys and wheel, and keeps its last value when the text says none', async () => {
    const goal = byRole('spinbutton', 'Daily goal in words')
    await goal.focus()
    // Two steps up and one down make one step of 100: 3,000 becomes 3100. The comma is absent
    // while the field has focus.
    await press('ArrowUp', 'ArrowUp', 'ArrowDown')
    await expectValue(goal, '3100')
    // The wheel acts on what lies under the pointer, so the pointer has to be over the field
    // first. A negative distance turns the wheel up, and 3100 becomes 3200.
    await goal.hover()
    await gallery.page.mouse.wheel(0, -100)
    await expectValue(goal, '3200')
    // Words give no number, so leaving the field brings back 3200, now grouped as '3,200'.
    await goal.fill('three thousand')
    await press('Tab')
    await expectValue(goal, '3,200')
  })

  test('a number that Tab reaches is selected, and the next key replaces it', async () => {
    const goal = byRole('spinbutton', 'Daily goal in words')
    await expectValue(goal, '3,000')
    await goal.focus()
    // Out and in again by keyboard, because the selection is promised for arrival by Tab.
    await press('Tab', 'Shift+Tab')
    await expectValue(goal, '3000')
    await press('5')
    // If the number were not selected, the 5 would join it, as in '30005'.
    await expectValue(goal, '5')
  })

  test.each([
    ['spinbutton', 'Daily goal in words', '200'],
    ['textbox', 'Motto', 'Sail'],
  ] as const)('a drag from the left edge of the %s “%s” selects all of it', async (role, name, typed) => {
    const field = byRole(role, name)
    if (role === 'textbox') await field.fill('Land')
    // `fill` leaves focus in the field, but the drag has to begin on one without it. For the
    // number this matters most: its text changes from '3,000' to '3000' on focus, in the middle of
    // the drag.
    await field.evaluate((element) => (element as HTMLElement).blur())
    // The parent is measured, not the input itself, so that the press lands three pixels inside
    // the edge of the whole control.
    const { x, y, width, height } = (await field.locator('..').boundingBox())!
    const { mouse } = gallery.page
    await mouse.move(x + 3, y + height / 2)
    await mouse.down()
    await mouse.move(x + width / 2, y + height / 2, { steps: 5 })
    await mouse.up()
    // What is typed replaces the selection, so a letter that the drag missed would remain: with
    // just 'La' selected, 'Land' would become 'Sailnd'.
    await gallery.page.keyboard.type(typed)
    await expectValue(field, typed)
  })

  test('numbers are read and shown as the author’s language writes them', async () => {
    // Loads the page a second time, because the locale is part of its address.
    await gallery.show({ section: 'inputs', locale: 'vi-VN' })
    const price = byRole('spinbutton', 'Price')
    await price.fill('12,5')
    await press('Tab')
    // Vietnamese writes a decimal comma. Read the English way, '12,5' would be 125.
    await expectValue(price, '12,5')
    await price.focus()
    await press('ArrowUp')
    // One step here is a tenth, and the result is written with the comma again.
    await expectValue(price, '12,6')
  })
})

describe('choices', () => {
  beforeEach(() => gallery.show({ section: 'choices' }))

  test('a box shows its new state while that is stored, ignores presses, and goes back when refused', async () => {
    for (const [name, kept] of [
      ['Stored', true],
      ['Refused', false],
    ] as const) {
      const box = byRole('checkbox', name)
      await box.focus()
      await press('Space')
      await isChecked(box).toBe(true)
      // The second press comes while the first is still being stored. If it counted, the box would
      // be unchecked in the next line.
      await press('Space')
      expect([await box.isChecked(), await box.getAttribute('aria-busy')]).toEqual([true, 'true'])
      // The attribute is removed once the answer is there, and from then on the box shows the
      // owner's state: still checked for 'Stored', unchecked again for 'Refused'.
      await expect.poll(() => box.getAttribute('aria-busy')).toBeNull()
      expect(await box.isChecked()).toBe(kept)
    }
  })

  test('a change whose default is prevented still leaves the box as its owner has it', async () => {
    const box = byRole('checkbox', 'Held back')
    // Three presses in a row, since a box that has drifted from its owner may look right after the
    // first and be wrong after the second.
    for (const state of [true, false, true]) {
      await box.press('Space')
      await isChecked(box).toBe(state)
    }
  })

  test('the keyboard enters an empty radio list at the first choice, and backwards at the last', async () => {
    await byRole('checkbox', 'I have the rights Required').focus()
    await press('Tab')
    await expectFocus(byRole('radio', 'Appearing'))
    // 'A5' comes after the list in the Tab order, so going back from it enters the list at its
    // end.
    await byRole('radio', 'A5').focus()
    await press('Shift+Tab')
    await expectFocus(byRole('radio', 'Dropped'))
    // Focus has been on 'Dropped', but nothing was chosen. Coming from the front therefore has to
    // begin at the first choice again.
    await byRole('checkbox', 'I have the rights Required').focus()
    await press('Tab')
    await expectFocus(byRole('radio', 'Appearing'))
    // Tab leaves the list as a whole instead of going on to the second radio button, and Shift+Tab
    // then enters it from behind.
    await press('Tab', 'Shift+Tab')
    await expectFocus(byRole('radio', 'Dropped'))
    await press('ArrowUp')
    await isChecked(byRole('radio', 'Finished')).toBe(true)
  })

  test('a press on the words of a radio button or a switch reaches it, and the keyboard goes on there', async () => {
    await gallery.page.getByText('A chapter every week').click()
    await isChecked(byRole('radio', 'Appearing')).toBe(true)
    await expectFocus(byRole('radio', 'Appearing'))
    await gallery.page.getByText('Marks repetition and stiff phrases').click()
    // This switch starts turned on, so one press turns it off. A press that counted twice would
    // leave it on.
    await isChecked(byRole('switch', 'Phrasing hints')).toBe(false)
    await expectFocus(byRole('switch', 'Phrasing hints'))
  })

  test('reading more about a switch does not turn it', async () => {
    // The element that opens the explanation lies inside the label, where a click would normally
    // reach the switch as well.
    await gallery.page.locator('label', { hasText: 'Phrasing hints' }).locator('[tabindex]').click()
    await gallery.page.getByText('Only you see them').waitFor()
    await isChecked(byRole('switch', 'Phrasing hints')).toBe(true)
  })

  test('a disabled choice with a reason is reached and explains itself, and cannot be changed', async () => {
    for (const [role, name, reason] of [
      ['checkbox', 'With a reason', 'Choose a model first'],
      ['switch', 'Check each finished chapter', 'Choose a model for the assistant first'],
      ['radio', 'Calm', 'Sign in to hear them'],
      ['radio', 'By volume', 'Write a chapter first'],
    ] as const) {
      // A name may occur more than once in this section; the last one is the disabled control.
      const control = byRole(role, name).last()
      const before = await control.isChecked()
      await control.focus()
      await press('Shift+Tab', 'Tab')
      await expectFocus(control)
      await gallery.page.getByText(reason, { exact: true }).waitFor()
      await press('Space')
      // Compared with the state before, as these controls may start on or off.
      expect(await control.isChecked()).toBe(before)
    }
  })

  test('arrow keys choose a segment; arriving there does not', async () => {
    const outline = gallery.page.getByRole('radiogroup', { name: 'Outline', exact: true })
    const segment = (name: string) => outline.getByRole('radio', { name })
    await segment('By volume').focus()
    await press('ArrowLeft')
    await isChecked(segment('Promises')).toBe(true)
    // Returning lands on the chosen segment, and the way there goes past the group as one stop.
    await press('Tab', 'Shift+Tab')
    await expectFocus(segment('Promises'))
  })

  test('a strip of tabs has one Tab stop, and choosing one moves none of the others', async () => {
    const tab = (name: string) => gallery.page.getByRole('tab', { name })
    const widths = () =>
      gallery.page
        .getByRole('tab')
        .evaluateAll((tabs) => tabs.map((each) => each.getBoundingClientRect().width))
    const before = await widths()
    await tab('General').focus()
    await press('ArrowRight', 'Enter')
    await gallery.page.getByText('Settings: Writing').waitFor()
    // Compared exactly: a chosen tab that grew, for example through heavier type, would push its
    // neighbours along.
    expect(await widths()).toEqual(before)
    await press('Tab')
    await expectFocus(byRole('link', 'Write'))
  })

  test('in a narrow place a tab keeps its icon, and its words show whole under the pointer', async () => {
    const tab = byRole('button', 'Read')
    const titleAt = async (width: number) => {
      // The pointer leaves first, so that the hover below is a new arrival at the new width.
      await gallery.page.mouse.move(0, 0)
      await tab.evaluate((element, size) => (element.style.width = `${size}px`), width)
      await tab.hover()
      return tab.getAttribute('title')
    }
    // At 100 pixels the words fit and need no title. At 60 and 30 they are cut, and the title
    // gives them whole.
    expect(await titleAt(100)).toBeNull()
    expect(await titleAt(60)).toBe('Read')
    expect(await titleAt(30)).toBe('Read')
    expect((await tab.locator('svg').boundingBox())?.width).toBe(16)
  })
})

describe('sliders', () => {
  beforeEach(() => gallery.show({ section: 'choices' }))
  const valueOf = (thumb: Locator) => expect.poll(() => thumb.getAttribute('aria-valuenow'))

  test('the thumb follows the pointer from where it was taken, and stops half its width inside', async () => {
    const thumb = byRole('slider', 'Reading speed')
    const box = (await thumb.boundingBox())!
    const { mouse } = gallery.page
    // Taken two pixels from its left edge, the thumb must stay at 62. One that jumped to centre
    // itself under the pointer would change its value on the press alone.
    await mouse.move(box.x + 2, box.y + 10)
    await mouse.down()
    expect(await thumb.getAttribute('aria-valuenow')).toBe('62')
    await gallery.page.getByRole('tooltip').filter({ visible: true, hasText: '62 %' }).waitFor()
    // Far beyond the end of the track, where the value has to stop at 100.
    await mouse.move(box.x + 2000, box.y + 10, { steps: 3 })
    await valueOf(thumb).toBe('100')
    await mouse.up()
    const [track, end] = await thumb.evaluate((element) => {
      const area = element.closest('.velmor-slider')!.getBoundingClientRect()
      return [area.right, element.getBoundingClientRect().right]
    })
    // At 100 the edge of the thumb meets the edge of the track, so its centre stays half a width
    // inside. Zero digits allow less than half a pixel of difference.
    expect(end).toBeCloseTo(track!, 0)
  })

  test('a press on the track takes the nearer thumb along; Escape takes a drag back', async () => {
    const low = byRole('slider', 'Minimum value')
    const high = byRole('slider', 'Maximum value')
    const area = (await gallery.page.locator('.velmor-slider').nth(1).boundingBox())!
    // Twelve pixels from the right end the upper thumb is the nearer one, and it goes to the top
    // value of 50.
    await gallery.page.mouse.click(area.x + area.width - 12, area.y + 10)
    await valueOf(high).toBe('50')
    await gallery.page.mouse.move(area.x + 12, area.y + 10)
    await gallery.page.mouse.down()
    await valueOf(low).toBe('0')
    // The button is still down, so the drag is not finished. Escape restores 20, the value from
    // before the press.
    await press('Escape')
    await valueOf(low).toBe('20')
    await gallery.page.mouse.up()
  })

  test('the words at the ends of a track reach no further than the track', async () => {
    const slider = gallery.page.locator('.velmor-slider').nth(1)
    const track = (await slider.boundingBox())!
    const none = (await slider.getByText('none').boundingBox())!
    const most = (await slider.getByText('5,000').boundingBox())!
    expect(none.x).toBeCloseTo(track.x, 0)
    expect(most.x + most.width).toBeCloseTo(track.x + track.width, 0)
  })

  test('the thumbs of a range keep their distance', async () => {
    const low = byRole('slider', 'Minimum value')
    await low.focus()
    await press('End')
    // End would go to the top of the track, but the lower thumb halts at 25 to keep clear of the
    // upper one.
    await valueOf(low).toBe('25')
    await press('PageDown', 'ArrowRight')
    await valueOf(low).toBe('5')
  })
})

describe('high contrast takes all fills away, but not', () => {
  beforeAll(() => gallery.page.emulateMedia({ forcedColors: 'active' }))
  // The emulation survives a page load, so without this the blocks that follow would run in high
  // contrast too.
  afterAll(() => gallery.page.emulateMedia({ forcedColors: null }))

  test('which radio button is chosen', async () => {
    await gallery.show({ section: 'choices' })
    const row = gallery.page.locator('.velmor-radio-list-item', { hasText: 'A4' })
    const before = await row.locator('.velmor-radio').screenshot()
    await byRole('radio', 'A4').click()
    // Pictures are compared because the checked state would be correct even if nobody could see
    // it.
    expect(await row.locator('.velmor-radio').screenshot()).not.toEqual(before)
  })

  test('where a slider stands', async () => {
    await gallery.show({ section: 'choices' })
    const slider = gallery.page.locator('.velmor-slider').first()
    const before = await slider.screenshot()
    await slider.click({ position: { x: 12, y: 10 } })
    expect(await slider.screenshot()).not.toEqual(before)
  })

  test('which option the keyboard has come to', async () => {
    await gallery.show({ section: 'selectors' })
    await byRole('combobox', 'Point of view').focus()
    await press('Enter')
    const option = byRole('option', 'Unset')
    // The list has to come to rest first; a picture taken while it is still opening would differ
    // without any highlight.
    await gallery.page.waitForTimeout(300)
    const before = await option.screenshot()
    await press('ArrowUp')
    expect(await option.screenshot()).not.toEqual(before)
  })
})

describe('questions and tokens', () => {
  beforeEach(() => gallery.show({ section: 'tokens' }))

  test('an alert dialog starts on the button that does nothing', async () => {
    await byRole('button', 'Delete chapter…').press('Enter')
    const dialog = byRole('alertdialog', 'Delete this chapter?')
    await expectFocus(dialog.getByRole('button', { name: 'Cancel' }))
    const left = async (name: string) => (await dialog.getByRole('button', { name }).boundingBox())!
    // Side by side in a wide window, with 'Cancel' on the left. In a narrow one they are stacked,
    // and 'Delete chapter' stands on top.
    expect((await left('Cancel')).x).toBeLessThan((await left('Delete chapter')).x)
    await gallery.page.setViewportSize({ width: 480, height: 900 })
    await expect.poll(async () => (await left('Delete chapter')).y < (await left('Cancel')).y).toBe(true)
    // The window belongs to all tests of the file and has to get its width back.
    await gallery.page.setViewportSize({ width: 1280, height: 900 })
    // Focus is still on 'Cancel' after both changes of size, so Enter closes the dialog.
    await press('Enter')
    await dialog.waitFor({ state: 'detached' })
  })

  test('the cross of a token removes, the rest of it presses, and a disabled one does neither', async () => {
    const last = gallery.page.getByTestId('last')
    await byRole('button', 'Remove Lin').click()
    expect(await last.textContent()).toBe('removed Lin')
    await gallery.page.getByText('12', { exact: true }).click()
    expect(await last.textContent()).toBe('pressed Lin')
    // `force` skips Playwright's wait for an enabled element, which would otherwise run into its
    // timeout.
    await gallery.page.getByText('Locked').click({ force: true })
    expect(await last.textContent()).toBe('pressed Lin')
    await gallery.page.getByText('Lighthouse').click()
    // This token is a link, so pressing it changes the address and not the message.
    expect(new URL(gallery.page.url()).hash).toBe('#lighthouse')
  })
})

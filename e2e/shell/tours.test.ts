/*
 * Walks through two guided tours by keyboard, waiting for the title of each step before going on.
 * A step is found as a group of exactly that name, and press sends Enter only once the expected
 * button has the focus. Both tests share one program, and each goes to its own page by the hash.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
})
afterAll(() => computer.dispose())

const title = (name: string) => program.page.getByRole('group', { name, exact: true })

/** Where the tour has put the keyboard. In between the page itself has it, and all words are in that. */
async function press(button: string): Promise<void> {
  const focused = () =>
    program.page.evaluate(() => {
      // The label comes before the text: the || falls through to textContent only where ariaLabel
      // is null or empty.
      const active = document.activeElement
      return active?.matches('button, [role=menuitem]') ? active.ariaLabel || active.textContent : ''
    })
  await expect.poll(focused).toContain(button)
  await program.page.keyboard.press('Enter')
}

test('the tour of the asset library leads to its end by the keyboard alone', async () => {
  const { page } = program
  await page.evaluate("location.hash = '#/assets'")
  await page.getByRole('button', { name: 'Show me around this page' }).press('Enter')
  await title('All of your story').waitFor()
  await press('Next')
  await title('Make a new one').waitFor()
  await press('New asset')
  await press('Character')
  await title('The name').waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await press('Next')
  // From word to word the keyboard stays where it is, for those who press it quickly.
  const next = await page.evaluateHandle(() => document.activeElement)
  for (const step of ['The kind', 'Core setting', 'Importance']) {
    await title(step).waitFor()
    // Compares the element itself. A button drawn anew under the same label would satisfy press,
    // but not this, which is why Enter goes to the page directly in this loop.
    expect(await next.evaluate((button) => button === document.activeElement)).toBe(true)
    await page.keyboard.press('Enter')
  }
  // No novel is chosen, so there are no relations to speak of.
  await title('That is all').waitFor()
  await press('Close')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await expect.poll(() => title('That is all').count()).toBe(0)
})

test('the tour of the skills goes on from the author’s own to those of others', async () => {
  const { page } = program
  await page.evaluate("location.hash = '#/skills'")
  await page.getByRole('heading', { name: 'Skills', exact: true }).waitFor()
  await page.getByRole('button', { name: 'Show me around this page' }).press('Enter')
  await title('Your skills').waitFor()
  await press('Next')
  await title('Write one of your own').waitFor()
  await press('New skill')
  await title('Write it yourself').waitFor()
  await press('Write it yourself')
  // Each title is waited for before Next is pressed, because the step before has a button of that
  // name too and could take the press.
  for (const step of ['Its command', 'Description', 'Where it works', 'What it can do', 'The text itself']) {
    await title(step).waitFor()
    await press('Next')
  }
  await title('That is all').waitFor()
  await press('Close')
  await title('What others do').waitFor()
  await press('Marketplace')
  await title('Marketplace').waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
  await press('Done')
  await expect.poll(() => title('Marketplace').count()).toBe(0)
  // The tour is over, but the tab that it led to stays chosen.
  expect(await page.getByRole('tab', { name: 'Marketplace' }).getAttribute('aria-selected')).toBe('true')
})

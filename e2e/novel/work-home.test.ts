/*
 * Checks the first page of a novel before and after something is written in it, and once more in
 * Vietnamese. One novel with eight chapters is made before the tests, which share it and run in
 * order. The second test writes five words into Watch 7 and ends on the novel's page; the third
 * only reloads that page and looks for the same chapter there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { Computer, type Program } from '../program.ts'
import { openWritingRoom } from '../writing-room.ts'

const computer = new Computer({ isSignedIn: true })
let program: Program
beforeAll(async () => {
  program = await computer.start()
  await program.ask(async (api) => {
    const { id: projectId } = await api.createProject({ title: 'Tides', language: 'en-US' })
    // The chapters are made one after another, so the number in a title is also the chapter's own:
    // Watch 7 is Chapter 7.
    for (let number = 1; number <= 8; number++)
      await api.createChapter({ projectId, title: `Watch ${number}` })
  })
  await program.page.reload()
})
afterAll(() => computer.dispose())

const button = (name: string | RegExp) =>
  program.page.getByRole('button', { name, exact: typeof name === 'string' })
const latest = () => program.page.getByRole('region', { name: 'Written lately' }).getByRole('listitem')

test('a novel in which nobody has written yet begins with its first chapters', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'Tides' }).click()
  const chapters = page.getByRole('region', { name: 'Chapters' }).getByRole('listitem')
  // `allInnerTexts` does not wait, and would answer an empty list while the page is still loading.
  await chapters.first().waitFor()
  expect(await chapters.allInnerTexts()).toEqual(
    [1, 2, 3].map((number) => `Watch ${number}\nChapter ${number}`),
  )
  await button('Bookshelf').click()
})

test('whoever comes home from a sentence finds it counted, and the same room again from the shelf', async () => {
  const { page } = program
  await openWritingRoom(page)
  await button(/Watch 7$/).click()
  await page.getByRole('heading', { name: 'Watch 7' }).waitFor()
  const prose = page.getByRole('textbox', { name: 'Chapter prose' })
  await expect.poll(() => prose.getAttribute('contenteditable')).toBe('true')
  // There is no click into the prose first: opening the chapter must have given it the keyboard.
  // The sentence has five words, which is the 5 looked for below.
  await page.keyboard.type('The keeper lights the lamp.')
  await button('Novel').click()

  await latest()
    .first()
    .getByText(/Chapter 7 · .*5/)
    .waitFor()
  await page
    .getByRole('region', { name: 'Tides' })
    .getByText(/8 chapters · .*5/)
    .waitFor()
  // With `exact`, a count such as 15 does not pass here, as it would with the looser patterns
  // above.
  await page.getByRole('region', { name: 'Words written' }).getByText('5', { exact: true }).waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])

  await button('Bookshelf').click()
  await page.getByRole('link', { name: 'Tides' }).click()
  await latest().first().waitFor()
})

test('the first page of a novel can be read by ear in the longest language, too', async () => {
  const { page } = program
  await page.evaluate("localStorage.setItem('quillVane_language', 'vi-VN')")
  await page.reload()
  await page.getByRole('heading', { level: 1, name: 'Tides' }).waitFor()
  // The title reads the same in either language, so only a translated label shows that the faults
  // are looked for in the Vietnamese page.
  await page.getByText('Chương 7').first().waitFor()
  expect(await accessibilityFaultsOf(page)).toEqual([])
})

/*
 * Shows the rankings charts that the tests publish themselves, on one computer that four tests use
 * in turn. Their order matters: the first has pictures of covers drawn and the second chooses the
 * official reports, and the last expects to find both again after a start without the service.
 * `chart`, `cover` and `isDrawn` find things on the page of whichever program runs at the moment.
 */
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { idOf, TestCatalogue } from '../../backend/rankings/test-catalogue.ts'
import { accessibilityFaultsOf } from '../accessibility.ts'
import { messageField } from '../conversation.ts'
import { Computer, type Program } from '../program.ts'

const computer = new Computer({ isSignedIn: true })
/**
 * Kept within the computer's own folder, so the computer has to be made first.
 */
const catalogue = new TestCatalogue(join(computer.folder, 'catalogue'))
let program: Program

/** The program's service has a report on it. */
const PERSUASION = {
  bookId: '49498590-639c-50f9-bc77-f1a61015a69a',
  title: 'Persuasion',
  author: 'Jane Austen',
}

beforeAll(async () => {
  // Of the entries published here, only this one is given as a book that has an official report.
  // The filter in the second test therefore leaves one cover.
  await catalogue.publish({ id: 'most-read', entries: { 2: PERSUASION } })
  await catalogue.publish({ id: 'new', name: 'New books', firstBook: 51 })
  // Books are numbered from `firstBook`, so this chart begins with book 101, its third is 103, and
  // 149 stands far down as the 49th.
  await catalogue.publish({ id: 'hot', name: '热读榜', language: 'zh-CN', firstBook: 101 })
  program = await computer.start({ LARKSPINDLE_BACKEND_CATALOGUE: catalogue.folder })
})
afterAll(() => computer.dispose())

/**
 * These read `program` when they are called, not when they are defined, so they go on working
 * after the last test has replaced it.
 */
const chart = (name: string) => program.page.getByRole('region', { name })
const cover = (book: number) => program.page.locator(`[data-book-cover="${idOf('book', book)}"]`)
/**
 * An image has a natural width of 0 until it has loaded, and also when loading failed, so the mere
 * presence of an `img` isn't enough.
 */
const isDrawn = (picture: Locator) =>
  picture.locator('img').evaluate((img) => (img as HTMLImageElement).naturalWidth > 0)

test('an author scrolls through the charts of a market and has the third book taken apart', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'References' }).click()
  await page.getByRole('tab', { name: 'Rankings' }).click()
  await chart('Most read').waitFor()
  // `count` doesn't wait. It means something only because the chart before it is known to be on
  // the page.
  expect(await chart('热读榜').count()).toBe(0)
  await page.getByRole('combobox', { name: 'Market' }).click()
  await page.getByRole('option', { name: '简体中文' }).click()
  await chart('热读榜').waitFor()
  expect(await chart('Most read').count()).toBe(0)
  expect(await accessibilityFaultsOf(page, 'main')).toEqual([])

  // Nothing is fetched for a book that nobody has seen.
  expect(await cover(149).locator('img').count()).toBe(0)
  await cover(149).scrollIntoViewIfNeeded()
  await expect.poll(() => isDrawn(cover(149))).toBe(true)
  // Book 110 lies between the top of the chart and book 149. That it still has no picture shows
  // that jumping past a book doesn't fetch it.
  expect(await cover(110).locator('img').count()).toBe(0)

  await page.getByRole('button', { name: 'Deconstruct this book · Book 103' }).click()
  // `\s+` and `[^]*` also match line breaks, so the pattern holds however the message is broken
  // into lines.
  await expect
    .poll(() => messageField(page).innerText())
    .toMatch(/\/deconstruct\s+Book 103\s+Title: Book 103[^]*Source: https:\/\/harbour.example\/books\/103/)
})

test('what has been found out about a book already is one click away, and the choice of reports is kept', async () => {
  const { page } = program
  await page.getByRole('link', { name: 'References' }).click()
  await page.getByRole('tab', { name: 'Rankings' }).click()
  await page.getByRole('checkbox', { name: 'Only with official reports' }).click()
  await expect.poll(() => page.locator('[data-book-cover]').count()).toBe(1)
  await page.getByRole('button', { name: 'Official report' }).click()
  await page.getByText('Writing template made from this report').waitFor()
  await page.goBack()
  // The filter is still on after going back, so this click takes it off, and “New books”, which
  // has no official report, returns.
  await page.getByRole('checkbox', { name: 'Only with official reports' }).click()
  await chart('New books').waitFor()

  await page.getByRole('tab', { name: 'Research reports' }).click()
  await page.getByRole('combobox', { name: 'From' }).click()
  // The last test relies on this choice being kept.
  await page.getByRole('option', { name: 'Official reports' }).click()
  await page.getByRole('link', { name: 'Persuasion' }).first().waitFor()
})

test('whoever follows a link to a chart that was renewed meanwhile finds the others', async () => {
  const { page } = program
  // The callback runs in the browser and can't see the variables of the test, so the id is handed
  // over as an argument.
  await page.evaluate(
    (id) => (location.hash = `#/references?view=rankings&chart=hot&snapshot=${id}`),
    idOf('snapshot', 9),
  )
  await page.getByText('This chart has been renewed.').waitFor()
  await chart('Most read').waitFor()
})

test('without its service the program still shows every chart, report and picture that was seen', async () => {
  await program.quit()
  const nobody = 'http://127.0.0.1:9'
  program = await computer.start({
    LARKSPINDLE_API_URL: nobody,
    LARKSPINDLE_GRPC_URL: nobody,
    LARKSPINDLE_SYNC_GRPC_URL: nobody,
  })
  const { page } = program
  await page.getByRole('link', { name: 'References' }).click()
  // As the author has left it.
  await page.getByRole('combobox', { name: 'From' }).getByText('Official reports').waitFor()
  await page.getByRole('tab', { name: 'Rankings' }).click()
  // A locator looks for its element anew at each use, so this one serves before and after the
  // pages change.
  const onlyOfficial = page.getByRole('checkbox', { name: 'Only with official reports' })
  await onlyOfficial.click()
  await page.getByRole('button', { name: 'Official report' }).click()
  await page.getByText('Writing template made from this report').waitFor()
  await page.goBack()
  await onlyOfficial.click()
  await page.getByRole('combobox', { name: 'Market' }).click()
  await page.getByRole('option', { name: '简体中文' }).click()
  // The first test had this picture drawn. With no service to ask, it has to come from what the
  // computer kept.
  await cover(149).scrollIntoViewIfNeeded()
  await expect.poll(() => isDrawn(cover(149))).toBe(true)

  await page.getByRole('button', { name: 'Full chart · 热读榜' }).click()
  await page.getByRole('heading', { name: '热读榜' }).waitFor()
  await expect.poll(() => isDrawn(cover(101))).toBe(true)
  expect(await accessibilityFaultsOf(page, 'main')).toEqual([])
  // A filter set here doesn't hide the way back: the list is the one that was left.
  await onlyOfficial.click()
  await page.getByText('No book on this chart has an official report yet.').waitFor()
  const entries = () => page.evaluate(() => history.length)
  // Going back in the history leaves its length as it is, whereas opening the rankings as a new
  // page would add an entry. Equal numbers before and after show that the button really went back.
  const before = await entries()
  await page.getByRole('button', { name: 'Back to the rankings' }).click()
  await chart('热读榜').waitFor()
  expect(await entries()).toBe(before)
})

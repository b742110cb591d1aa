/*
 * Checks the gallery as a whole: the accessibility of its sections in both colour schemes, the
 * controls for scheme and language, and the theme variables that components draw from. One page
 * serves all tests, and each loads the view that it needs.
 */
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { openGallery } from './gallery-page.ts'

const gallery = await openGallery()

/**
 * Read from the folder, so a new section is tested without being listed here. The bare file name
 * is what `show` takes as `section`.
 */
const sections = readdirSync(join(import.meta.dirname, '../../renderer/gallery/sections')).map((file) =>
  basename(file, '.tsx'),
)

describe.each(['light', 'dark'] as const)('in the %s scheme', (scheme) => {
  test.each(sections)('the section %s shuts nobody out', async (section) => {
    await gallery.show({ section, scheme, locale: 'zh-CN' })
    // A page without its section would have no faults either, so the section must be there first.
    await gallery.page.locator('main > section').waitFor()
    expect(await gallery.accessibilityFaults()).toEqual([])
  })
})

test('scheme and language are chosen by keyboard and hold for the whole page', async () => {
  const { page } = gallery
  await gallery.show({ scheme: 'light', section: 'messages' })
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor)
  const light = await background()

  await page.getByLabel('Scheme').focus()
  await page.keyboard.type('dark')
  await page.keyboard.press('Tab')
  await page.keyboard.type('ja')
  // The Japanese text shows that the page has been drawn anew, so background and language can be
  // read.
  await page.getByText('閉じる').first().waitFor()
  expect(await background()).not.toBe(light)
  expect(await page.evaluate(() => document.documentElement.lang)).toBe('ja-JP')
})

test('the theme stands before any script has run, and a theme inside it begins anew', async () => {
  const { page } = gallery
  const tokens = (selector: string) =>
    page
      .locator(selector)
      .first()
      .evaluate((element) => {
        const style = getComputedStyle(element)
        const values = ['--radius-element', '--font-family-body', '--cat-item', '--color-accent']
        return values.map((name) => style.getPropertyValue(name))
      })

  // With scripts blocked, the variables can come from markup and styles alone. The block is lifted
  // before `show`, which waits for the running page.
  await page.route('**/*.js', (route) => route.abort())
  await page.goto(`${gallery.origin}/gallery.html`)
  const bare = await tokens('body')
  await page.unroute('**/*.js')
  expect(bare).toEqual([
    '6px',
    expect.stringContaining('Inter'),
    expect.stringContaining('light-dark'),
    expect.any(String),
  ])

  await gallery.show({ section: 'theme', locale: 'en' })
  expect(await tokens('main')).toEqual(bare)
  const [radius, , category, accent] = await tokens('[data-velmor-theme="sage"]')
  expect(radius).toBe('8px')
  expect(accent).not.toBe(bare[3])
  // The inner theme changes radius and accent, but the category colour stays the outer one.
  expect(category).toBe(bare[2])
})

test('a theme decides what components draw from variables', async () => {
  await gallery.show({ section: 'theme' })
  const ring = gallery.page.locator('[data-velmor-theme="sage"]').getByRole('status')
  expect(await ring.boundingBox()).toMatchObject({ width: 24, height: 24 })
})

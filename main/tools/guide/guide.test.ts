import { expect, test } from 'vitest'
import { GUIDE_LOCALES, guideIn } from './pages.ts'
import { searchProductGuide } from './search.ts'

test.each([
  ['en', 'daily goal', 'daily-goal'],
  ['en', 'restore deleted chapter', 'trash'],
  ['zh-CN', '每日字数目标在哪里设', 'daily-goal'],
  ['zh-CN', '深色', 'appearance'],
  ['ja-JP', 'ゴミ箱', 'trash'],
  ['en', 'DAILY GÖAL', 'daily-goal'],
] as const)('in %s "%s" is answered by the page %s', (locale, query, path) => {
  const [best] = searchProductGuide(guideIn(locale).pages, query, locale)
  expect(best?.page.path).toBe(path)
})

test('every page names what its reader sees, and each name is there', () => {
  for (const locale of GUIDE_LOCALES)
    for (const { content } of guideIn(locale).pages) expect(content).not.toMatch(/undefined|[{}]/)
  expect(
    guideIn('ja-JP')
      .pages.map(({ content }) => content)
      .join(),
  ).toContain('**ホーム**')
})
